import { ArrowDownLeft, ArrowUpRight } from "lucide-react";
import { type FormEvent, useId } from "react";
import type { CashMovement } from "@/core/cash/reports";
import { currencySymbol, shortAmount, tr } from "@/i18n";
import { formatMovementReason, movementTypeLabels } from "@/payments/session/cashTexts";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { CASH_MOVEMENT_REASONS } from "./cashMovements";
import { useCashMovement } from "./useCashMovement";

function MovementList({ movements }: { movements: readonly CashMovement[] }) {
  if (movements.length === 0) return null;

  return (
    <section className="mt-5">
      <h3 className={ds.text.eyebrow}>{tr("Session en cours")}</h3>
      <ul className="mt-2 max-h-40 divide-y divide-border overflow-y-auto rounded-md border border-border">
        {movements.map(({ id, type, reason, amount }) => {
          const isIn = type === "IN";
          const Icon = isIn ? ArrowDownLeft : ArrowUpRight;

          return (
            <li key={id} className="flex min-h-11 items-center gap-3 px-3 py-2 text-sm">
              <Icon aria-hidden size={18} className={isIn ? "text-success" : "text-error"} />
              <span className="min-w-0 flex-1 truncate">{formatMovementReason(reason)}</span>
              <span dir="ltr" className="font-semibold tabular-nums">
                {isIn ? "+" : "-"}
                {shortAmount(amount)}
              </span>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

const CHOSEN_TYPE = { OUT: "bg-error-solid text-white", IN: "bg-success-solid text-varno-green-900" } as const;

/** Records cash put into the drawer or taken out of it, one movement after the other. */
export function CashMovementDialog({ onClose }: { onClose: () => void }) {
  const id = useId();
  const form = useCashMovement();

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (form.canSave) void form.save();
  };

  return (
    // Hung from its top: the list of movements that arrives below must not push the buttons up under the finger.
    <DialogFrame
      label={tr("Mouvements de caisse")}
      maxWidth="max-w-[500px]"
      onDismiss={onClose}
      layerClassName="items-start! pt-[12dvh]"
    >
      <DialogHeader onClose={onClose}>{tr("Mouvement d'espèces")}</DialogHeader>
      <form noValidate onSubmit={submit} className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-5">
        <div
          role="group"
          aria-label={tr("Sens du mouvement")}
          className="grid grid-cols-2 gap-1 rounded-md border border-border p-1"
        >
          {(["OUT", "IN"] as const).map((type) => (
            <button
              key={type}
              type="button"
              aria-pressed={form.type === type}
              onClick={() => form.chooseType(type)}
              className={cn(
                "focus-halo h-11 rounded-sm text-sm font-semibold transition-colors",
                form.type === type ? CHOSEN_TYPE[type] : "text-muted can-hover:text-main",
              )}
            >
              {movementTypeLabels(type).tab}
            </button>
          ))}
        </div>

        <fieldset className="mt-5">
          <legend className={ds.text.eyebrow}>{tr("Motif")}</legend>
          <div className="mt-2 flex flex-wrap gap-2">
            {CASH_MOVEMENT_REASONS[form.type].map((reason) => (
              <button
                key={reason}
                type="button"
                aria-pressed={form.reason === reason}
                onClick={() => form.setReason(reason)}
                className={cn(
                  "focus-halo h-11 rounded-full border px-4 text-sm font-medium transition-colors",
                  form.reason === reason
                    ? "border-action-text bg-action/12 text-action-text"
                    : "border-border text-main can-hover:bg-surface-2",
                )}
              >
                {formatMovementReason(reason)}
              </button>
            ))}
          </div>
        </fieldset>

        <label htmlFor={`${id}amount`} className={cn(ds.text.eyebrow, "mt-5 block")}>
          {tr("Montant")}
        </label>
        <input
          id={`${id}amount`}
          type="number"
          inputMode="decimal"
          step="0.01"
          min="0.01"
          placeholder={`0,00 ${currencySymbol()}`}
          value={form.amount}
          onChange={(event) => form.setAmount(event.target.value)}
          className={cn(ds.form.input, "mt-2 h-14 font-display text-2xl font-semibold tabular-nums")}
        />
        <input
          type="text"
          maxLength={120}
          aria-label={tr("Note")}
          placeholder={tr("Note (ex. lait + fraises, Halles de Lyon)")}
          value={form.note}
          onChange={(event) => form.setNote(event.target.value)}
          className={cn(ds.form.input, "mt-3 h-12")}
        />

        <POSButton type="submit" variant="action" size="lg" disabled={!form.canSave} className="mt-4 w-full">
          {form.isSaving
            ? tr("Enregistrement…")
            : tr("Enregistrer · {{p0}}", { p0: movementTypeLabels(form.type).action })}
        </POSButton>
        <p className="mt-3 text-center text-xs text-muted">
          {tr(
            "Le tiroir s'ouvre pour une sortie, le montant est retiré des espèces attendues et tracé avec l'employé connecté.",
          )}
        </p>
        <MovementList movements={form.movements} />
      </form>
    </DialogFrame>
  );
}
