import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { offlineOrderNumber } from "@/core/orders/offlineOrder";
import type { Order } from "@/core/orders/order";

interface FirstNumber {
  orderId: string;
  number: string;
}

const isFirstNumber = (value: unknown): value is FirstNumber =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.number === "string";
const numbers = storedRecords("caisse_first_ticket_numbers", isFirstNumber, ({ orderId }) => orderId, { most: 100 });

/**
 * A sale of an outage gets another number from the server. The cook, who still has a dish of it to make, never sees
 * that one.
 */
export function keepFirstTicketNumber(localId: string, { id, items }: Order): void {
  if (items.some(({ isHeld }) => isHeld))
    numbers.put({ orderId: id, number: getDisplayOrderNumber({ orderNumber: offlineOrderNumber(localId) }) });
}

export const firstTicketNumber = (orderId: string): string | undefined =>
  numbers.read().find((entry) => entry.orderId === orderId)?.number;
