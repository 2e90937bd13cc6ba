import type { OrderRecord } from "../../server/model";

/** "A0012" */
export const markOf = (till: string, count: number): string => `${till}${String(count).padStart(4, "0")}`;

/** By what an order is found: its note, or that of its dishes. */
export function markOfOrder({ kitchenNote, items }: OrderRecord): string {
  return /\b[A-Z]{1,2}\d{4}\b/.exec([kitchenNote, ...items.map(({ note }) => note)].join(" "))?.[0] ?? "";
}
