import { businessDateOf } from "@/core/time";
import { businessSettings } from "../settings/business";
import type { Desk } from "./desk";

/** How orders are numbered for people: anew every business day, or round and round between two numbers. */
export interface OrderNumbering {
  mode: "daily" | "cyclic";
  min: number;
  max: number;
  /** The number that the next order gets (cyclic only). */
  next: number;
}

export const ORDER_NUMBERING_SETTING = "order-numbering";
const DAILY: OrderNumbering = { mode: "daily", min: 1, max: 100, next: 1 };

/** The business day of a moment: an order at one in the morning belongs to the evening before. */
export function businessDate(desk: Desk, at: Date): string {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  return businessDateOf(at, timeZone, dayStartMinutes);
}

export function nextOrderNumber(desk: Desk, at: Date): { orderNumber: string; displayOrderNumber: string } {
  const day = businessDate(desk, at);
  const ofDay = desk.store.next(desk.restaurantId, `order:${day}`);
  const orderNumber = `${day.replaceAll("-", "")}-${String(ofDay).padStart(4, "0")}`;
  const numbering = desk.store.setting(desk.restaurantId, ORDER_NUMBERING_SETTING, DAILY);
  if (numbering.mode !== "cyclic") return { orderNumber, displayOrderNumber: String(ofDay) };
  const { min, max } = numbering;
  const shown = Math.min(max, Math.max(min, numbering.next));
  desk.store.saveSetting(desk.restaurantId, ORDER_NUMBERING_SETTING, { ...numbering, next: shown >= max ? min : shown + 1 });
  return { orderNumber, displayOrderNumber: String(shown) };
}
