import { boundsOfDay } from "@/core/business/today";
import { readDecimal } from "@/core/lib/money";
import { shiftDateKey } from "@/core/time";

/** What the list is narrowed down by besides its quick choices. An empty text is no filter. */
export interface HistoryFilters {
  /** Days and local times; a time counts only with its day, and a day without one is the business day. */
  dateFrom: string;
  dateTo: string;
  timeFrom: string;
  timeTo: string;
  paymentMethod: string;
  serviceMode: string;
  userId: string;
  /** As typed. */
  minTotal: string;
  maxTotal: string;
}

export const NO_FILTERS: HistoryFilters = {
  dateFrom: "",
  dateTo: "",
  timeFrom: "",
  timeTo: "",
  paymentMethod: "",
  serviceMode: "",
  userId: "",
  minTotal: "",
  maxTotal: "",
};

type HistoryQuery = Partial<
  Record<"from" | "to" | "paymentMethod" | "serviceMode" | "userId", string> & Record<"minTotal" | "maxTotal", number>
>;

const instant = (day: string, time: string): Date => new Date(`${day}T${time}`);

const startOf = (day: string, time: string): Date => (time ? instant(day, `${time}:00`) : boundsOfDay(day).start);

/** The last minute is part of the range. */
const endOf = (day: string, time: string): Date =>
  time ? instant(day, `${time}:59.999`) : new Date(boundsOfDay(day).end.getTime() - 1);

/** One evening from 22:00 to 02:00 ends on the day after. */
function endOfRange({ dateFrom, dateTo, timeFrom, timeTo }: HistoryFilters): Date {
  const end = endOf(dateTo, timeTo);
  const isNextDay = dateFrom === dateTo && end < startOf(dateFrom, timeFrom);
  return isNextDay ? endOf(shiftDateKey(dateTo, -1), timeTo) : end;
}

function amountBound<K extends "minTotal" | "maxTotal">(name: K, text: string): Partial<Record<K, number>> {
  const amount = text.trim() === "" ? Number.NaN : readDecimal(text);
  return Number.isFinite(amount) && amount >= 0 ? ({ [name]: amount } as Record<K, number>) : {};
}

export function historyFiltersToQuery(filters: HistoryFilters): HistoryQuery {
  const { dateFrom, dateTo, timeFrom, paymentMethod, serviceMode, userId, minTotal, maxTotal } = filters;

  return {
    ...(dateFrom ? { from: startOf(dateFrom, timeFrom).toISOString() } : {}),
    ...(dateTo ? { to: endOfRange(filters).toISOString() } : {}),
    ...(paymentMethod ? { paymentMethod } : {}),
    ...(serviceMode ? { serviceMode } : {}),
    ...(userId ? { userId } : {}),
    ...amountBound("minTotal", minTotal),
    ...amountBound("maxTotal", maxTotal),
  };
}

export const activeFilterCount = (filters: HistoryFilters): number =>
  [
    filters.dateFrom || filters.dateTo,
    filters.paymentMethod,
    filters.serviceMode,
    filters.userId,
    filters.minTotal || filters.maxTotal,
  ].filter(Boolean).length;

const PAGE_BUTTONS = 5;

/** The page numbers offered around the current one. */
export function pageNumbers(page: number, totalPages: number): number[] {
  const count = Math.min(PAGE_BUTTONS, totalPages);
  const first = Math.min(Math.max(1, page - 2), totalPages - count + 1);
  return Array.from({ length: count }, (_, index) => first + index);
}
