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
const numbers = storedRecords("caisse_first_ticket_numbers", isFirstNumber, ({ orderId }) => orderId, { most: 500 });

/**
 * A sale of an outage gets another number from the server. The cooks never see that one: they look for what is called
 * for, changed or cancelled among the tickets that they have.
 */
export const keepFirstTicketNumber = (localId: string, { id }: Order): void =>
  void numbers.put({ orderId: id, number: getDisplayOrderNumber({ orderNumber: offlineOrderNumber(localId) }) });

export const firstTicketNumber = (orderId: string): string | undefined =>
  numbers.read().find((entry) => entry.orderId === orderId)?.number;
