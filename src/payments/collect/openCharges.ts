import { knowsAdditions } from "@/core/http/additions";
import { askAdditions, getClient } from "@/core/http/client";
import { asRecord, isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { onLogout } from "@/core/session/restaurantSession";
import { parseTpePayment, type TpePaymentResult } from "../terminal/tpePayment";
import type { Collection } from "./collection";

/** A card that was charged, or may have been, for something that is not booked yet. */
export interface OpenCharge {
  requestId: string;
  orderIds: string[];
  /** In cents. */
  amount: number;
  /** Taken by the payment app of the tablet: the server knows nothing of it, only that app does. */
  isInApp?: boolean;
  /** The terminal's answer, once there is one: a payment app cannot be asked a second time. */
  result?: TpePaymentResult;
  /** What the till books by itself when it learns that the card was charged. */
  collection?: Collection;
}

/** Far more than a till leaves open in a year; a list without end would fill the storage. */
const MAX_OPEN = 200;

const isOpenCharge = (value: unknown): value is OpenCharge =>
  isRecord(value) &&
  typeof value.requestId === "string" &&
  Array.isArray(value.orderIds) &&
  typeof value.amount === "number";

/**
 * Nobody waits at the till for it any more: it is booked if need be, and nothing is printed of what was booked already.
 */
const setAside = (charge: OpenCharge): OpenCharge =>
  charge.collection ? { ...charge, collection: { ...charge.collection, isSetAside: true } } : charge;

const charges = storedRecords("caisse_open_card_charges", isOpenCharge, ({ requestId }) => requestId, {
  most: MAX_OPEN,
  doubted: setAside,
});

/** Every card charge that this till has not seen the end of, whoever asked for it. */
export const openCharges = charges.read;

export const openChargeOf = (orderId: string): OpenCharge | undefined =>
  charges.read().find(({ orderIds }) => orderIds.includes(orderId));

export const openChargeById = (requestId: string): OpenCharge | undefined =>
  charges.read().find((charge) => charge.requestId === requestId);

/**
 * Written down before the terminal is asked: a reload in the middle must not forget that a card may have been charged.
 */
export const rememberCharge = (charge: OpenCharge): void => void charges.put(charge);

export const forgetCharge = (requestId: string): void => charges.drop(requestId);

/**
 * Its end is known only to who looks at the terminal: neither the tablet's payment app nor a plain server can be asked
 * afterwards.
 */
export const isKnownToPeopleOnly = ({ isInApp, result }: OpenCharge): boolean =>
  !result && (isInApp === true || !knowsAdditions());

/**
 * What became of a charge: its result, "none" when it never reached the terminal, "unknown" when nobody can say yet.
 */
export type ChargeOutcome = TpePaymentResult | "none" | "unknown";

/** Asks the server; never fails. A request that it has not received by now is void from then on. */
export async function lookUpCharge({
  requestId,
  orderIds,
  isInApp,
  result: known,
}: OpenCharge): Promise<ChargeOutcome> {
  if (known) return known;
  if (isInApp) return "unknown";

  try {
    if (!(await askAdditions())) return "unknown";
    const { data } = await getClient().post<unknown>(`/api/admin/tpe/payment/${encodeURIComponent(requestId)}/lookup`, {
      orderId: orderIds[0],
    });
    const { state, result } = asRecord(asRecord(data).data);
    if (state === "NONE") return "none";
    return state === "DONE" ? parseTpePayment(result) : "unknown";
  } catch {
    return "unknown";
  }
}

// Whoever signs in next has another cart and another customer: nobody waits for these any more.
onLogout(() => {
  const open = openCharges();
  if (open.length > 0) charges.write(open.map(setAside));
});
