import { onSaleSent } from "@/core/connection/sentSales";
import { storedRecords } from "@/core/lib/storedRecords";

const orders = storedRecords(
  "caisse_kitchen_tickets_out",
  (id): id is string => typeof id === "string",
  (id) => id,
  { most: 200 },
);

/** The orders whose ticket this till has printed, if only for some cooks: one more is a reprint, and says so. */
export const ticketsOut = {
  note: (orderId: string): void => {
    if (!ticketsOut.has(orderId)) orders.put(orderId);
  },
  has: (orderId: string): boolean => orders.read().includes(orderId),
};

onSaleSent((localId, { id }) => {
  if (ticketsOut.has(localId)) ticketsOut.note(id);
});
