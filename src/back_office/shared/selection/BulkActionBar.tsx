import { CircleCheck, CircleSlash, Clock, Trash2 } from "lucide-react";
import { useState } from "react";
import { toDatetimeLocalValue } from "@/core/menu/availability";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { DateTimeField } from "@/ui/date";
import { ModalShell } from "@/ui/dialogs";
import { CloseButton, cn, ds, POSButton } from "@/ui/kit";
import { Field } from "../Field";
import { inHours, isReturnPast, tomorrowMorning } from "../saleStop";
import { FloatingBar } from "./FloatingBar";

interface BulkActionBarProps {
  count: number;
  onMarkAvailable: () => void;
  /** `until` is an ISO time. */
  onMarkTemporaryUnavailable: (until: string, reason: string) => void;
  onMarkUnavailable: () => void;
  onDelete: () => void;
  onClear: () => void;
  /** An action is under way. */
  isBusy?: boolean;
  /** What is selected, in words. */
  countText?: (count: number) => string;
}

const articleCount = (count: number) => trPlural(count, "{{n}} article sélectionné", "{{n}} articles sélectionnés");

/** What can be done with everything that is selected. */
export function BulkActionBar({
  count,
  onMarkAvailable,
  onMarkTemporaryUnavailable,
  onMarkUnavailable,
  onDelete,
  onClear,
  isBusy = false,
  countText = articleCount,
}: BulkActionBarProps) {
  const [asksEnd, setAsksEnd] = useState(false);
  if (count === 0) return null;

  return (
    <FloatingBar label={tr("Selection")}>
      <p className="px-2 text-sm font-semibold tabular-nums">
        {trPlural(count, "{{n}} sélectionné", "{{n}} sélectionnés")}
      </p>
      <POSButton variant="success" size="sm" disabled={isBusy} onClick={onMarkAvailable} className="gap-1.5">
        <CircleCheck aria-hidden size={16} />
        {tr("Disponible")}
      </POSButton>
      <POSButton variant="secondary" size="sm" disabled={isBusy} onClick={() => setAsksEnd(true)} className="gap-1.5">
        <Clock aria-hidden size={16} />
        {tr("Rupture temporaire")}
      </POSButton>
      <POSButton variant="secondary" size="sm" disabled={isBusy} onClick={onMarkUnavailable} className="gap-1.5">
        <CircleSlash aria-hidden size={16} />
        {tr("Rupture")}
      </POSButton>
      <POSButton variant="danger" size="sm" disabled={isBusy} onClick={onDelete} className="gap-1.5">
        <Trash2 aria-hidden size={16} />
        {tr("Supprimer")}
      </POSButton>
      <CloseButton label={tr("Vider la selection")} onClick={onClear} />
      {asksEnd && (
        <SaleStopSheet
          text={countText(count)}
          onClose={() => setAsksEnd(false)}
          onConfirm={(until, reason) => {
            setAsksEnd(false);
            onMarkTemporaryUnavailable(until, reason);
          }}
        />
      )}
    </FloatingBar>
  );
}

/** The reasons stay in French: they are part of the record and not of the screen. */
const presets = () => [
  { label: tr("1 heure"), until: () => inHours(1), reason: "1 heure" },
  { label: tr("2 heures"), until: () => inHours(2), reason: "2 heures" },
  { label: tr("24 heures"), until: () => inHours(24), reason: "24 heures" },
  { label: tr("Demain"), until: () => tomorrowMorning(), reason: "Jusqu a demain" },
];

function SaleStopSheet({
  text,
  onClose,
  onConfirm,
}: {
  text: string;
  onClose: () => void;
  onConfirm: (until: string, reason: string) => void;
}) {
  const [chosen, setChosen] = useState<{ until: Date; reason: string; preset?: string }>();

  const confirm = () => {
    if (!chosen) return;
    if (isReturnPast(chosen.until)) toast(tr("La date de retour est déjà passée."), "error");
    else onConfirm(chosen.until.toISOString(), chosen.reason);
  };

  const ownDate = chosen && !chosen.preset ? toDatetimeLocalValue(chosen.until.toISOString()) : "";

  return (
    <ModalShell
      title={tr("Rupture temporaire")}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={!chosen} onClick={confirm}>
            {tr("Valider")}
          </POSButton>
        </div>
      }
    >
      <p className="mb-4 text-sm text-muted">{text}</p>
      <div className="mb-4 grid grid-cols-2 gap-2">
        {presets().map(({ label, until, reason }) => (
          <button
            key={label}
            type="button"
            aria-pressed={chosen?.preset === label}
            onClick={() => setChosen({ until: until(), reason, preset: label })}
            className={cn(
              ds.button.base,
              ds.focusRing,
              "h-12 px-3 text-sm",
              chosen?.preset === label ? ds.button.action : ds.button.secondary,
            )}
          >
            {label}
          </button>
        ))}
      </div>
      <Field label={tr("Date personnalisee")}>
        <DateTimeField
          label={tr("Date personnalisee")}
          value={ownDate}
          onChange={(date) => setChosen(date ? { until: new Date(date), reason: "Date personnalisee" } : undefined)}
        />
      </Field>
    </ModalShell>
  );
}
