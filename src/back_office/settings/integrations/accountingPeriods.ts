import { formatLocalDate } from "@/core/time";
import { dateLocale, tr } from "@/i18n";

export type AccountingPeriodPreset = "lastMonth" | "thisMonth" | "lastYear" | "thisYear" | "custom";

export const ACCOUNTING_PERIOD_PRESETS = (): ReadonlyArray<{ value: AccountingPeriodPreset; label: string }> => [
  { value: "lastMonth", label: tr("Mois dernier") },
  { value: "thisMonth", label: tr("Ce mois") },
  { value: "lastYear", label: tr("Année dernière") },
  { value: "thisYear", label: tr("Cette année") },
  { value: "custom", label: tr("Personnalisé") },
];

export interface DayPeriod {
  from: string;
  to: string;
}

export function accountingPresetRange(preset: AccountingPeriodPreset, today = new Date()): DayPeriod {
  const year = today.getFullYear();
  const month = today.getMonth();
  const days = (from: Date, to: Date): DayPeriod => ({ from: formatLocalDate(from), to: formatLocalDate(to) });
  if (preset === "thisMonth") return days(new Date(year, month, 1), new Date(year, month + 1, 0));
  if (preset === "thisYear") return days(new Date(year, 0, 1), new Date(year, 11, 31));
  if (preset === "lastYear") return days(new Date(year - 1, 0, 1), new Date(year - 1, 11, 31));
  return days(new Date(year, month - 1, 1), new Date(year, month, 0));
}

const isDateKey = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text);

export function validateExportRange({ from, to }: DayPeriod): string | undefined {
  if (!isDateKey(from) || !isDateKey(to)) return tr("Choisis une date de début et une date de fin.");
  return from > to ? tr("La date de début doit être avant la date de fin.") : undefined;
}

export function formatExportRange({ from, to }: DayPeriod): string {
  const day = (key: string) =>
    new Date(`${key}T00:00:00`).toLocaleDateString(dateLocale(), { day: "numeric", month: "short", year: "numeric" });

  return from === to ? day(from) : `${day(from)} → ${day(to)}`;
}
