import { customerLocale } from "@/customers/i18n";

const TWO_DIGITS = { day: "2-digit", month: "2-digit" } as const;

const written = (date: string, form: Intl.DateTimeFormatOptions): string => {
  const moment = new Date(date);
  return Number.isNaN(moment.getTime()) ? "" : moment.toLocaleString(customerLocale(), form);
};

/** "07/03/2026" */
export const customerDay = (date: string): string => written(date, { ...TWO_DIGITS, year: "numeric" });

/** "07/03" */
export const customerShortDay = (date: string): string => written(date, TWO_DIGITS);

/** "sam. 07/03/2026" */
export const customerWeekday = (date: string): string =>
  written(date, { ...TWO_DIGITS, year: "numeric", weekday: "short" });

/** "20:30" */
export const customerTime = (date: string): string => written(date, { hour: "2-digit", minute: "2-digit" });
