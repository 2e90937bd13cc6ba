/*
 * Shows one of two faces: the current stop with a button to end it, or a form that schedules one.
 * The form is a local draft, checked by schedule and written through the callbacks of the parent.
 * Both scheduling and ending run through save, which locks the buttons and empties the draft only
 * after a success. The unsaved guard uses the same schedule function as the button, so leaving the
 * panel cannot skip the checks.
 */
import { useState } from "react";
import { isReturnPast } from "@/back_office/shared/saleStop";
import { type Shortage, ShortageForm } from "@/back_office/shared/stock/ShortageForm";
import { toast } from "@/core/notify/notifStore";
import { formatDayAndTime, tr } from "@/i18n";
import { ds, POSButton } from "@/ui/kit";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { PanelSection } from "./PanelSection";

interface ShortageSectionProps {
  /** Off sale by hand, with or without an end. */
  isStopped: boolean;
  /**
   * The end of the stop, or null for none. If set, it counts as off sale here even when isStopped
   * is false.
   */
  until: string | null;
  reason: string | null;
  /** Tells whether it was saved. */
  onSchedule: (until: string, reason: string | null) => Promise<boolean>;
  onCancel: () => Promise<boolean>;
}

const NONE: Shortage = { until: "", reason: "" };

/** Takes something off sale for a while, or back before its time. */
export function ShortageSection({ isStopped, until, reason, onSchedule, onCancel }: ShortageSectionProps) {
  const [shortage, setShortage] = useState(NONE);
  const [isSaving, setSaving] = useState(false);

  // An end date or a stop by hand is enough. A stop without a date still needs its button for the
  // return to sale.
  const isOff = Boolean(until) || isStopped;

  // Relies on write answering false on a failure, as the save of the panel does by catching its
  // errors. The draft then stays for another try.
  const save = async (write: () => Promise<boolean>): Promise<boolean> => {
    setSaving(true);
    const isSaved = await write();
    if (isSaved) setShortage(NONE);
    setSaving(false);
    return isSaved;
  };

  // The answer tells the unsaved guard whether the draft was written; each refusal counts as not
  // written.
  const schedule = async (): Promise<boolean> => {
    const refuse = (why: string) => {
      toast(why, "error");
      return false;
    };

    if (isSaving) return false;
    if (!shortage.until) return refuse(tr("Choisis une date de retour"));
    if (isReturnPast(shortage.until)) return refuse(tr("La date de retour est déjà passée."));
    // Has to follow the checks, because toISOString throws on a date that cannot be read. The
    // result is in UTC. A reason of nothing but spaces is sent as null.
    return save(() => onSchedule(new Date(shortage.until).toISOString(), shortage.reason.trim() || null));
  };

  // One tap fills the form in, and it looks done: the dish would stay on sale.
  useUnsavedGuard(
    !isOff && (shortage.until !== "" || shortage.reason.trim() !== ""),
    isSaving ? stillSaving : schedule,
    () => setShortage(NONE),
  );

  return (
    <PanelSection title={tr("Rupture programmee")} count={isOff ? 1 : 0} isOpenAtFirst={isStopped}>
      {isOff ? (
        <div className="flex items-center justify-between gap-3 rounded-md bg-warning-solid/15 px-3 py-2 text-sm text-warning">
          <div className="min-w-0">
            <p className="font-semibold">
              {until ? `${tr("Jusqu'au")} ${formatDayAndTime(until)}` : tr("Retiré de la vente, sans date de retour")}
            </p>
            {reason && <p className="break-words">{reason}</p>}
          </div>
          <POSButton variant="secondary" disabled={isSaving} onClick={() => void save(onCancel)}>
            {until ? tr("Annuler") : tr("Remettre en vente")}
          </POSButton>
        </div>
      ) : (
        <>
          <ShortageForm
            shortage={shortage}
            onChange={(changes) => setShortage((current) => ({ ...current, ...changes }))}
            dateLabel={tr("Indisponible jusqu’au")}
            reasonOf={(hours) => `Rupture temporaire (${hours})`}
          />
          <input
            value={shortage.reason}
            maxLength={500}
            aria-label={tr("Raison (optionnel)")}
            placeholder={tr("Raison (optionnel)")}
            onChange={(event) => setShortage((current) => ({ ...current, reason: event.target.value }))}
            className={ds.form.input}
          />
          <POSButton disabled={isSaving} onClick={() => void schedule()}>
            {tr("Programmer")}
          </POSButton>
        </>
      )}
    </PanelSection>
  );
}
