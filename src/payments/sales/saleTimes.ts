import { dateLocale } from "@/i18n";

const DAY = { day: "2-digit", month: "2-digit" } as const;
const TIME = { hour: "2-digit", minute: "2-digit" } as const;

export const dayMonth = (moment: string): string => new Date(moment).toLocaleDateString(dateLocale(), DAY);
export const hourMinute = (moment: string): string => new Date(moment).toLocaleTimeString(dateLocale(), TIME);
export const dayAndTime = (moment: string): string => `${dayMonth(moment)} ${hourMinute(moment)}`;
