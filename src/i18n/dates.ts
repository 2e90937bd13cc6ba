import { dateLocale } from "./tr";

type Moment = string | number | Date;

export const formatDay = (moment: Moment): string =>
  new Date(moment).toLocaleDateString(dateLocale(), { day: "2-digit", month: "2-digit" });
export const formatTime = (moment: Moment): string =>
  new Date(moment).toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit" });
export const formatDayAndTime = (moment: Moment): string => `${formatDay(moment)} ${formatTime(moment)}`;
