import type { ReceiptBuilder } from "../model/receiptBuilder";

/* Dates are written day first in every receipt language. */

const two = (number: number) => String(number).padStart(2, "0");

export const formatReceiptDate = (date: Date): string =>
  `${two(date.getDate())}/${two(date.getMonth() + 1)}/${date.getFullYear()}`;

export function formatReceiptTime(date: Date, timeFormat?: string): string {
  const hours = date.getHours();
  const minutes = two(date.getMinutes());
  if (timeFormat !== "12h") return `${two(hours)}:${minutes}`;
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
