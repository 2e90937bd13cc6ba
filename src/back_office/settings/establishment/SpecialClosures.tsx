/*
 * Lists the exceptional closing days and lets them be added or removed. The loaded list is kept
 * sorted by date; add and remove both go through run, which calls the server, replaces the list
 * with the answer and reports the outcome. The new day's date and reason are local state until the
 * server accepts them. A date left in the form also registers with the unsaved guard, which is
 * given add to finish the job.
 */
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { dayKeyToUtc } from "@/core/time";
import { dateLocale, tr } from "@/i18n";
import { DateField } from "@/ui/date";
import { cn, ds, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { SettingsLoader, SettingsRow, SettingsSection } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";
import { addSpecialClosure, fetchOpeningHours, removeSpecialClosure, type SpecialClosure } from "./openingHours";

/**
 * The pattern checks the shape alone and would let 2025-13-45 through, so dayKeyToUtc must also
 * find a day for it.
 */
const isDateKey = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text) && dayKeyToUtc(text) !== undefined;

/**
 * Year, month and day stand in that order with fixed widths, so comparing the text compares the
 * dates: "2025-12-25" comes before "2026-01-01". The copy leaves the given array as it was.
 */
const sortClosures = (closures: readonly SpecialClosure[]) => [...closures].sort((a, b) => (a.date < b.date ? -1 : 1));

/**
 * The added T00:00:00 makes the date local midnight. A bare "2025-12-25" is read as UTC and would
 * show as the 24th west of Greenwich. Text that is no valid date is returned unchanged.
 */
export const formatClosureDate = (date: string): string =>
  isDateKey(date)
    ? new Date(`${date}T00:00:00`).toLocaleDateString(dateLocale(), {
        weekday: "long",
        day: "numeric",
        month: "long",
        year: "numeric",
      })
    : date;

/** Days on which the restaurant stays closed. Each change is saved at once. */
export function SpecialClosures() {
  const { value, error, reload, change } = useLoaded("special-closures", async () =>
    sortClosures((await fetchOpeningHours()).closures),
  );
  const [date, setDate] = useState("");
  const [reason, setReason] = useState("");
  const [isBusy, setBusy] = useState(false);
  const title = tr("Fermetures exceptionnelles");

  /** One at a time: each answer is the whole list. */
  const run = async (
    work: () => Promise<SpecialClosure[]>,
    done: string,
    failed: string,
    context: string,
  ): Promise<boolean> => {
    // Disables the add and remove buttons and rests the unsaved guard while the request is under
    // way.
    setBusy(true);

    try {
      const closures = sortClosures(await work());
      change(() => closures);
      toast(done, "success");
      return true;
    } catch (failure) {
      // The failure is reported and turned into false rather than thrown, so callers need no
      // catch; the list stays as it was.
      reportError(context, failure);
      toast(failed, "error");
      return false;
    } finally {
      // Runs after success and failure alike, or one refused request would leave the buttons
      // disabled.
      setBusy(false);
    }
  };

  // Serves both the button and the unsaved guard, hence the boolean: false means the day was not
  // added and the form still holds it.
  const add = async (): Promise<boolean> => {
    const refuse = (why: string) => {
      toast(why, "error");
      return false;
    };

    if (!isDateKey(date)) return refuse(tr("Choisis une date valide"));
    // Spares a request for a day already listed, going by the list as last loaded or answered.
    if (value?.some((closure) => closure.date === date)) return refuse(tr("Cette date est déjà dans la liste"));

    const isAdded = await run(
      () => addSpecialClosure({ date, reason: reason.trim() }),
      tr("Fermeture ajoutée"),
      tr("Impossible d'ajouter la fermeture"),
      "OpeningHours:addClosure",
    );

    if (!isAdded) return false;

    // Emptying the date also lifts the unsaved guard, which goes by the date alone; a reason
    // without a date does not raise it.
    setDate("");
    setReason("");
    return true;
  };

  // Below a form with a button that saves, the one that adds the day is easily forgotten.
  useUnsavedGuard(date !== "" && !isBusy, add);

  const remove = (closure: SpecialClosure) =>
    run(
      () => removeSpecialClosure(closure.date),
      tr("Fermeture supprimée"),
      tr("Impossible de supprimer la fermeture"),
      "OpeningHours:removeClosure",
    );

  return (
    <SettingsLoader of={{ values: value, error, reload }} title={title}>
      {(closures) => (
        <SettingsSection
          title={title}
          footer={tr("Jours fériés, congés, travaux : le restaurant est considéré fermé ces jours-là.")}
        >
          {closures.length === 0 && <SettingsRow label={tr("Aucune fermeture prévue")} />}
          {closures.map((closure) => (
            <SettingsRow key={closure.date} label={formatClosureDate(closure.date)} description={closure.reason}>
              <button
                type="button"
                aria-label={tr("Supprimer la fermeture du {{p0}}", { p0: closure.date })}
                disabled={isBusy}
                onClick={() => void remove(closure)}
                className={cn(ds.iconButton, "text-error")}
              >
                <Trash2 aria-hidden size={18} />
              </button>
            </SettingsRow>
          ))}
          <div className="flex flex-wrap items-center gap-2 px-4 py-3">
            <DateField
              label={tr("Date de fermeture")}
              value={date}
              onChange={setDate}
              clearable
              className="w-48 max-sm:w-full"
            />
            <input
              aria-label={tr("Motif de fermeture")}
              placeholder={tr("Motif (optionnel)")}
              maxLength={120}
              value={reason}
              onChange={(event) => setReason(event.target.value)}
              className={cn(ds.input, "min-w-40 flex-1")}
            />
            <POSButton disabled={!date || isBusy} onClick={() => void add()}>
              {tr("Ajouter")}
            </POSButton>
          </div>
        </SettingsSection>
      )}
    </SettingsLoader>
  );
}
