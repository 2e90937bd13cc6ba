import { twoDigits } from "@/core/lib/text";
import { minutesToTime, wallClockOf } from "@/core/time/businessDay";
import type { PrintPayload } from "../model/printPayload";
import type { ReceiptBuilder } from "../model/receiptBuilder";

/* Dates are written day first in every receipt language. */

/** A moment as a date whose hours are those of the restaurant's clock, wherever the program runs that prints it. */
export function onRestaurantClock<T extends string | Date>(moment: T, timeZone: string | undefined): T | string {
  const instant = new Date(moment);
  if (!timeZone || Number.isNaN(instant.getTime())) return moment;
  const { date, minutes } = wallClockOf(instant, timeZone);
  return `${date}T${minutesToTime(minutes)}`;
}

const MOMENTS = ["date", "openedAt", "closedAt", "reportedAt"] as const;

export const withRestaurantClock = (payload: PrintPayload): PrintPayload => ({
  ...payload,
  ...Object.fromEntries(
    MOMENTS.flatMap((field) => (payload[field] ? [[field, onRestaurantClock(payload[field], payload.timeZone)]] : [])),
  ),
  ...(payload.cashMovements
    ? {
        cashMovements: payload.cashMovements.map((movement) => ({
          ...movement,
          createdAt: onRestaurantClock(movement.createdAt, payload.timeZone),
        })),
      }
    : {}),
});

export const formatReceiptDate = (date: Date): string =>
  `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}/${date.getFullYear()}`;

export function formatReceiptTime(date: Date, timeFormat?: string): string {
  const hours = date.getHours();
  const minutes = twoDigits(date.getMinutes());
  if (timeFormat !== "12h") return `${twoDigits(hours)}:${minutes}`;
  return `${hours % 12 || 12}:${minutes} ${hours < 12 ? "AM" : "PM"}`;
}

export function printDateLine(builder: ReceiptBuilder, timestamp: string | number | Date, timeFormat?: string): void {
  const date = new Date(timestamp);
  builder.alignLeft();
  builder.println(`Date: ${formatReceiptDate(date)} ${formatReceiptTime(date, timeFormat)}`);
}

export function formatReportDateTime(timestamp: string | number | Date | null | undefined): string {
  const date = timestamp ? new Date(timestamp) : undefined;
  return date && !Number.isNaN(date.getTime()) ? `${formatReceiptDate(date)} ${formatReceiptTime(date)}` : "-";
}
