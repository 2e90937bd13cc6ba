import { asRecord, asText } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";

/** The open session of this device, kept by the cash session store. */
export const CASH_SESSION_KEY = keptKey("caisse_cash_session");

/** The till sells without its server, also in the morning: there is cash in the drawer before anybody could open it. */
export const SOLD_UNOPENED_KEY = keptKey("caisse_sold_unopened");

/**
 * When the drawer was opened into which money goes now. Sent with what is booked later, whatever this device's clock
 * says.
 */
export const sessionOpenedAt = (): { sessionOpenedAt?: string } => {
  const openedAt = asText(asRecord(storage.getJson(CASH_SESSION_KEY)).openedAt);
  return openedAt ? { sessionOpenedAt: openedAt } : {};
};
