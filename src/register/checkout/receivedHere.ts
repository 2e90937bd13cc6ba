import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";

/** Guests have paid a part of an order here, and a colleague has ended it: that money is in no book. */
interface ReceivedHere {
  orderId: string;
  message: string;
}

const isReceivedHere = (value: unknown): value is ReceivedHere =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.message === "string";

const received = storedRecords("caisse_received_here", isReceivedHere, ({ orderId }) => orderId, { most: 20 });

const tell = ({ orderId, message }: ReceivedHere): void =>
  toast(message, "error", { about: `received:${orderId}`, onClosed: () => received.drop(orderId) });

/**
 * Says so until somebody has closed the message, after a reload too: nothing else recalls that money. `more` holds for
 * this moment only.
 */
export function tellReceivedHere({ orderId, message }: ReceivedHere, more: readonly string[]): void {
  received.put({ orderId, message });
  tell({ orderId, message: [message, ...more].join(". ") });
}

received.read().forEach(tell);
