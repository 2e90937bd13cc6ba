/*
 * Loads, checks and saves the weekly opening hours, and adds or removes special closures.
 * useOpeningHours ties the load and save steps into a settings draft; saving validates first, then
 * sends the week and shares the normalized answer through businessStore. One endpoint returns both
 * week and closures, while closures are changed through another that answers with the new list.
 */
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { minutesToTime } from "@/core/time";
import {
  computeDayStartMinutes,
  isClockTime,
  normalizeOpeningHours,
  type OpeningHoursWeek,
  WEEK_DAYS,
  type Weekday,
} from "@/core/time/openingHours";
import { tr } from "@/i18n";
import { refusal, RefusedEntry, useSettingsDraft } from "@/ui/settings";

export interface SpecialClosure {
  /** "YYYY-MM-DD" */
  date: string;
  reason: string;
}

const HOURS = "/api/admin/settings/hours";
const CLOSURE = "/api/admin/settings/special-closure";

interface HoursAnswer {
  /**
   * Left unknown so that it has to pass through normalizeOpeningHours before being used as a week.
   */
  openingHours: unknown;
  specialClosures?: SpecialClosure[];
}

/**
 * A function rather than a constant, so the names are translated when asked for and not once at
 * import.
 */
export const weekdayLabels = (): Readonly<Record<Weekday, string>> => ({
  monday: tr("Lundi"),
  tuesday: tr("Mardi"),
  wednesday: tr("Mercredi"),
  thursday: tr("Jeudi"),
  friday: tr("Vendredi"),
  saturday: tr("Samedi"),
  sunday: tr("Dimanche"),
});

/** What keeps the week from being saved, or nothing. */
export function validateOpeningHours(week: OpeningHoursWeek): string | undefined {
  // Stops at the first day with a problem, in the order of WEEK_DAYS, so one message is shown at a
  // time.
  for (const day of WEEK_DAYS) {
    const hours = week[day];
    // The times of a closed day are not checked, so leftovers there do not block saving.
    if (hours.closed) continue;

    const name = weekdayLabels()[day];
    if (!isClockTime(hours.open) || !isClockTime(hours.close)) return tr("{{p0}} : horaires invalides.", { p0: name });
    // Equal times are refused, but a closing time before the opening one passes: 18:00 to 02:00 is
    // an evening that runs past midnight.
    if (hours.open === hours.close)
      return tr("{{p0}} : l'ouverture et la fermeture ne peuvent pas être identiques.", { p0: name });
  }

  return undefined;
}

/** What the hours decide, the business day among it. */
export function openingHoursFooter(week: OpeningHoursWeek): string {
  // Minutes after midnight. At 0 the business day is the calendar day and the sentence about it is
  // left out.
  const dayStart = computeDayStartMinutes(week);

  return dayStart > 0
    ? tr(
        "La borne et les plateformes de livraison s'appuient sur ces horaires. Journée de caisse : de {{p0}} à {{p0}} le lendemain (ticket Z, statistiques et rapports) — les ventes après minuit comptent pour la veille.",
        { p0: minutesToTime(dayStart) },
      )
    : tr("La borne et les plateformes de livraison s'appuient sur ces horaires.");
}

export async function fetchOpeningHours(): Promise<{ week: OpeningHoursWeek; closures: SpecialClosure[] }> {
  try {
    const { data } = await getClient().get<HoursAnswer>(HOURS);
    return { week: normalizeOpeningHours(data.openingHours), closures: data.specialClosures ?? [] };
  } catch (error) {
    // Reported here, then thrown again so that the loader asking for the hours can show its
    // failure.
    reportError("OpeningHours:load", error);
    throw error;
  }
}

async function saveOpeningHours(openingHours: OpeningHoursWeek, before: OpeningHoursWeek): Promise<OpeningHoursWeek> {
  const problem = validateOpeningHours(openingHours);
  // Thrown before any request, so an invalid week does not reach the server.
  if (problem) throw new RefusedEntry(problem);

  // Taken before the request, since the restaurant could change while the answer is awaited.
  const isHere = sameRestaurant();
  const { data } = await getClient().put<HoursAnswer>(HOURS, withStart({ openingHours }, { openingHours: before }));
  const week = normalizeOpeningHours(data.openingHours);
  // The day start is derived from the same normalized week and stored with it, so the two cannot
  // disagree.
  if (isHere())
    businessStore.getState().applyConfig({ openingHours: week, dayStartMinutes: computeDayStartMinutes(week) });
  toast(tr("Horaires d'ouverture enregistrés"), "success");
  return week;
}

export const useOpeningHours = () =>
  useSettingsDraft<OpeningHoursWeek>("opening-hours", {
    load: async () => (await fetchOpeningHours()).week,
    save: saveOpeningHours,
    onRefused: refusal("OpeningHours:save", tr("Impossible d'enregistrer les horaires")),
  });

export const addSpecialClosure = async (closure: SpecialClosure): Promise<SpecialClosure[]> =>
  (await getClient().post<{ specialClosures: SpecialClosure[] }>(CLOSURE, closure)).data.specialClosures;

/**
 * The date travels in the request body, which a delete call takes through its config.
 */
export const removeSpecialClosure = async (date: string): Promise<SpecialClosure[]> =>
  (await getClient().delete<{ specialClosures: SpecialClosure[] }>(CLOSURE, { data: { date } })).data.specialClosures;
