import { dateLocale, tr } from "@/i18n";

export const articleCountText = (count: number): string => tr("{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" });
export const orderTimeText = (moment: string): string => new Date(moment).toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit" });
export const orderDateText = (moment: string): string => new Date(moment).toLocaleDateString(dateLocale(), { day: "2-digit", month: "2-digit", year: "numeric" });
