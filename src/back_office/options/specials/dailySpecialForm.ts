/*
 * Converts daily specials between their record and the text fields of an edit form, checks that
 * form, and works out which specials fall on a calendar day. A form starts empty or from a record,
 * is checked for missing choices and faulty amounts, and is then turned into a payload of numbers
 * and nulls. The payload builder checks nothing itself, so validity has to be tested first.
 * Weekdays are computed in UTC from day keys and count from 0 for Sunday.
 */
import type { DailySpecial, DailySpecialFields } from "@/back_office/shared/catalogue/dailySpecials";
import { isTypedPriceOrBlank, parsePriceInput } from "@/back_office/shared/catalogue/prices";
import { dayKeyToUtc, utcToDayKey } from "@/core/time";
import { tr } from "@/i18n";

export interface DailySpecialForm {
  productId: string;
  specialPrice: string;
  discountPercent: string;
  /** "YYYY-MM-DD", or empty. */
  date: string;
  /** 0 is Sunday. */
  dayOfWeek: number | null;
  badge: string;
  isActive: boolean;
  specialType: "date" | "recurring";
}

/**
 * Listed from Monday for display, while the values follow getUTCDay, which is why 0 stands last.
 * The labels are functions so that tr runs when a label is shown, not once when the module loads.
 */
export const WEEKDAY_OPTIONS: ReadonlyArray<{ value: number; label: () => string }> = [
  { value: 1, label: () => tr("Lundi") },
  { value: 2, label: () => tr("Mardi") },
  { value: 3, label: () => tr("Mercredi") },
  { value: 4, label: () => tr("Jeudi") },
  { value: 5, label: () => tr("Vendredi") },
  { value: 6, label: () => tr("Samedi") },
  { value: 0, label: () => tr("Dimanche") },
];

/** A badge is kept in French, and translated where it is shown. */
export const SPECIAL_BADGES: ReadonlyArray<{ value: string; label: () => string }> = [
  { value: "", label: () => tr("Aucun") },
  { value: "Suggestion du chef", label: () => tr("Suggestion du chef") },
  { value: "Nouveau", label: () => tr("Nouveau") },
  { value: "Populaire", label: () => tr("Populaire") },
  { value: "Fait maison", label: () => tr("Fait maison") },
  { value: "Promo", label: () => tr("Promo") },
];

export const emptyDailySpecialForm = (date = ""): DailySpecialForm => ({
  productId: "",
  specialPrice: "",
  discountPercent: "",
  date,
  dayOfWeek: null,
  badge: "",
  isActive: true,
  specialType: "date",
});

/**
 * Cuts a timestamp at its "T" and keeps the day; a special without a date gives an empty string,
 * which the form reads as no date chosen.
 */
const dayOf = (special: Pick<DailySpecial, "date">): string => special.date?.split("T")[0] ?? "";

export const dailySpecialToForm = (special: DailySpecial): DailySpecialForm => ({
  productId: special.productId ?? "",
  specialPrice: String(special.specialPrice ?? ""),
  discountPercent: String(special.discountPercent ?? ""),
  date: dayOf(special),
  dayOfWeek: special.dayOfWeek,
  badge: special.badge ?? "",
  isActive: special.isActive,
  specialType: special.date ? "date" : "recurring",
});

/**
 * Blank text, spaces included, means no amount and becomes null before the parser sees it. The
 * percentage goes through the same price parser.
 */
const amount = (text: string): number | null => (text.trim() === "" ? null : parsePriceInput(text));

/**
 * Only the half picked by specialType is kept. Switching a recurring special to a date therefore
 * sends dayOfWeek as null even if the form still remembers 3.
 */
export const buildDailySpecialPayload = (form: DailySpecialForm) =>
  ({
    productId: form.productId,
    specialPrice: amount(form.specialPrice),
    discountPercent: amount(form.discountPercent),
    date: form.specialType === "date" ? form.date : null,
    dayOfWeek: form.specialType === "recurring" ? form.dayOfWeek : null,
    badge: form.badge || null,
    isActive: form.isActive,
  }) satisfies DailySpecialFields;

/** What is wrong with the two amounts. A price that cannot be read must not pass for none. */
export function amountFaults({
  specialPrice,
  discountPercent,
}: Pick<DailySpecialForm, "specialPrice" | "discountPercent">): {
  specialPrice: string | false;
  discountPercent: string | false;
} {
  const percent = amount(discountPercent);

  // The range test is negated as a whole so that NaN, for which both comparisons are false, counts
  // as a fault. 0 and 100 pass, 100.5 does not, and a blank percentage is no fault.
  return {
    specialPrice: !isTypedPriceOrBlank(specialPrice) && tr("Prix illisible."),
    discountPercent:
      percent !== null && !(percent >= 0 && percent <= 100) && tr("Indiquez un pourcentage entre 0 et 100."),
  };
}

/** What is still to be chosen before it can be saved. */
export function missingChoice({ specialType, date, dayOfWeek, productId }: DailySpecialForm): string | undefined {
  // Only the first missing choice is reported, the article last. The weekday is compared with null
  // because 0, Sunday, is a valid choice.
  if (specialType === "date" && date === "") return tr("Choisissez une date.");
  if (specialType === "recurring" && dayOfWeek === null) return tr("Choisissez un jour de la semaine.");
  return productId === "" ? tr("Choisissez un article.") : undefined;
}

export function isDailySpecialFormValid(form: DailySpecialForm): boolean {
  const faults = amountFaults(form);
  return !missingChoice(form) && !faults.specialPrice && !faults.discountPercent;
}

/** The days of a month, behind as many blank cells as a week that begins on Sunday needs. A month is "YYYY-MM". */
export function buildMonthGrid(month: string): Array<string | null> {
  const first = dayKeyToUtc(`${month}-01`) ?? 0;
  // getUTCDay is exactly the number of blanks needed: a month that begins on a Wednesday gets
  // three nulls, one that begins on a Sunday none.
  const cells: Array<string | null> = Array.from({ length: new Date(first).getUTCDay() }, () => null);
  // Steps by 86,400,000 ms, one day. UTC has no clock changes, so no day is skipped or doubled,
  // and the month prefix ends the loop without a table of month lengths.
  for (let time = first; utcToDayKey(time).startsWith(month); time += 86_400_000) cells.push(utcToDayKey(time));
  return cells;
}

const weekdayOf = (day: string): number => new Date(dayKeyToUtc(day) ?? 0).getUTCDay();

/**
 * A dated special matches its own day only, even if it also has a weekday. One with neither never
 * matches, since null equals no weekday number. Inactive specials are returned too.
 */
export const specialsForDay = (specials: readonly DailySpecial[], day: string): DailySpecial[] =>
  specials.filter((special) => (special.date ? dayOf(special) === day : special.dayOfWeek === weekdayOf(day)));

/** One that was made offline does not carry its article yet. */
export const specialDisplayName = (
  special: DailySpecial,
  products: ReadonlyArray<{ id: string; name: string }>,
): string =>
  special.product?.name ?? products.find(({ id }) => id === special.productId)?.name ?? special.customName ?? "";
