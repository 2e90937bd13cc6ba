import { useId, useState } from "react";
import { formatMoney, tr } from "@/i18n";
import { tableLabel } from "@/tables/tableName";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";

/** Why a table leaves without paying. They go through `tr` when they are shown, and are kept as they were read. */
export const DEFER_REASONS = ["Client parti sans payer", "Paiera plus tard", "Compte client"] as const;
const OTHER = "Autre";

export interface Deferral {
  reason: string;
  customerName: string;
}

export interface CloseTableDialogProps {
  tableName: string;
  amountDue: number;
  /** Some order of the table is still to be paid. */
  canDefer: boolean;
  /** Money that is no cash was taken at the table: it cannot stay behind as a deposit. */
  hasPartialPayments: boolean;
  cashDeposit: number;
  defaultName: string;
  busy: boolean;
  allowDefer: boolean;
  allowCancel: boolean;
  onClose: () => void;
  onDefer: (deferral: Deferral) => void;
  onCancelTable: () => void;
}

type Way = "defer" | "cancel";

function deferralHint({ hasPartialPayments, cashDeposit, canDefer }: CloseTableDialogProps): string {
  if (hasPartialPayments) return tr("Une partie a déjà été payée au TPE : encaisse le reste à la table, ou annule.");
  if (cashDeposit > 0)
    return tr("Les {{p0}} déjà reçus en espèces restent en acompte sur l’impayé.", { p0: formatMoney(cashDeposit) });
  if (canDefer) return tr("La table se libère, la commande va dans Ventes › Impayés pour être encaissée plus tard.");
  return tr("Rien n’a été envoyé en cuisine : il n’y a rien à devoir.");
}

/** A table is closed although something is left to pay: either somebody owes it, or nothing was served. */
export function CloseTableDialog(props: CloseTableDialogProps) {
  const {
    tableName,
    amountDue,
    canDefer,
    hasPartialPayments,
    defaultName,
    busy,
    allowDefer,
    allowCancel,
    onClose,
    onDefer,
    onCancelTable,
  } = props;
  const [way, setWay] = useState<Way | null>(null);
  const [chosen, setChosen] = useState<string>(DEFER_REASONS[0]);
  const [text, setText] = useState("");
  const [customerName, setCustomerName] = useState(defaultName);
  const [reasonId, nameId] = [useId(), useId()];
  const reason = chosen === OTHER ? text.trim() : tr(chosen);
  const name = customerName.trim();

  return (
    <ModalShell
      title={tr("Fermer la table")}
      header={tr("Fermer {{p0}}", { p0: tableLabel(tableName) })}
      onClose={onClose}
      maxWidth="max-w-lg"
    >
      <div className="flex flex-col gap-3">
        <p className="text-muted">
          {tr("Il reste {{p0}} à payer. Que s’est-il passé ?", { p0: formatMoney(amountDue) })}
        </p>
        {allowDefer && (
          <WayButton
            isChosen={way === "defer"}
            disabled={!canDefer || hasPartialPayments}
            title={tr("Le client paiera plus tard (impayé)")}
            hint={deferralHint(props)}
            onClick={() => setWay("defer")}
          />
        )}
        {way === "defer" && (
          <div className="flex flex-col gap-4 rounded-md bg-surface-2 p-4">
            <div>
              <span id={reasonId} className={ds.form.label}>
                {tr("Motif")}
              </span>
              <div role="group" aria-labelledby={reasonId} className="mt-1.5 flex flex-wrap gap-2">
                {[...DEFER_REASONS, OTHER].map((label) => (
                  <button
                    key={label}
                    type="button"
                    aria-pressed={label === chosen}
                    onClick={() => setChosen(label)}
                    className={cn(
                      ds.button.base,
                      ds.focusRing,
                      label === chosen ? ds.button.action : ds.button.secondary,
                      "min-h-11 px-3 text-sm",
                    )}
                  >
                    {tr(label)}
                  </button>
                ))}
              </div>
              {chosen === OTHER && (
                <input
                  aria-label={tr("Motif")}
                  maxLength={200}
                  value={text}
                  onChange={(event) => setText(event.target.value)}
                  className={cn(ds.form.input, "mt-2")}
                />
              )}
            </div>
            <div>
              <label htmlFor={nameId} className={ds.form.label}>
                {tr("Nom du client")}
              </label>
              <input
                id={nameId}
                maxLength={100}
                data-suggested={defaultName}
                value={customerName}
                onChange={(event) => setCustomerName(event.target.value)}
                className={cn(ds.form.input, "mt-1.5")}
              />
            </div>
            <POSButton
              variant="action"
              disabled={busy || !reason || !name}
              onClick={() => onDefer({ reason, customerName: name })}
              className="h-auto min-h-12 py-2 leading-tight"
            >
              {busy ? tr("Envoi...") : tr("Mettre en impayé et libérer la table")}
            </POSButton>
          </div>
        )}
        {allowCancel && (
          <WayButton
            isChosen={way === "cancel"}
            title={tr("Rien n’a été servi : annuler la table")}
            hint={tr("Les commandes envoyées en cuisine sont annulées. Rien n’est dû.")}
            onClick={() => setWay("cancel")}
          />
        )}
        {way === "cancel" && (
          <POSButton variant="danger" disabled={busy} onClick={onCancelTable}>
            {busy ? tr("Envoi...") : tr("Annuler la table")}
          </POSButton>
        )}
      </div>
    </ModalShell>
  );
}

function WayButton({
  isChosen,
  disabled = false,
  title,
  hint,
  onClick,
}: {
  isChosen: boolean;
  disabled?: boolean;
  title: string;
  hint: string;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={disabled}
      onClick={onClick}
      className={cn(
        "focus-halo flex flex-col gap-0.5 rounded-md border px-4 py-3 text-start transition-colors disabled:cursor-not-allowed",
        isChosen ? "border-action-text bg-action/10" : "border-border bg-surface can-hover:bg-surface-2",
      )}
    >
      <span className={cn("font-semibold", disabled && "text-muted")}>{title}</span>
      <span className="text-sm text-muted">{hint}</span>
    </button>
  );
}
