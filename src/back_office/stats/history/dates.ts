import { dateLocale } from "@/i18n";

const format = (options: Intl.DateTimeFormatOptions) => (date: string) =>
  new Date(`${date}T12:00:00Z`).toLocaleDateString(dateLocale(), { ...options, timeZone: "UTC" });

export const dayShort = format({ day: "numeric", month: "short" });
export const dayShortYear = format({ day: "numeric", month: "short", year: "numeric" });
export const dayLong = format({ day: "numeric", month: "long" });
export const dayLongYear = format({ day: "numeric", month: "long", year: "numeric" });
export const monthLong = (month: string): string => format({ month: "long", year: "numeric" })(`${month}-01`);

export const wholeNumber = (value: number): string => value.toLocaleString(dateLocale());
