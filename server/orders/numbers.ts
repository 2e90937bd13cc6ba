import { asRecord } from "@/core/lib/json";
import { normalizeOrderNumberSettings } from "@/core/orders/orderNumbers";
import { businessDateOf } from "@/core/time";
import { businessSettings } from "../settings/business";
import { deviceSettings, saveDeviceSettings } from "../settings/deviceSettings";
import type { Desk } from "./rights/desk";

/** The business day of a moment: an order at one in the morning belongs to the evening before. */
export function businessDate(desk: Pick<Desk, "store" | "restaurantId">, at: Date): string {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  return businessDateOf(at, timeZone, dayStartMinutes);
}

const seriesOf = (day: string): string => `order:${day}`;

/** What the next order is called where the numbers begin again each day. */
export const nextOfDay = (desk: Pick<Desk, "store" | "restaurantId">, now: Date): number =>
  desk.store.last(desk.restaurantId, seriesOf(businessDate(desk, now))) + 1;

/** People call an order by its number of the day, or by the next one of the range that its till goes round in. */
export function nextOrderNumber(
  desk: Desk,
  at: Date,
  posId: string | undefined,
): { orderNumber: string; displayOrderNumber: string } {
  const { store, restaurantId, deviceId } = desk;
  const day = businessDate(desk, at);
  const ofDay = store.next(restaurantId, seriesOf(day));
  const orderNumber = `${day.replaceAll("-", "")}-${String(ofDay).padStart(4, "0")}`;
  const { orderNumberSettings } = deviceId ? deviceSettings(store, restaurantId, deviceId, posId) : {};
  const { mode, min, max, next } = normalizeOrderNumberSettings(asRecord(orderNumberSettings));
  if (!deviceId || mode !== "cyclic") return { orderNumber, displayOrderNumber: String(ofDay) };

  saveDeviceSettings(store, restaurantId, deviceId, posId, {
    orderNumberSettings: { mode, min, max, next: next >= max ? min : next + 1 },
  });
  return { orderNumber, displayOrderNumber: String(next) };
}
