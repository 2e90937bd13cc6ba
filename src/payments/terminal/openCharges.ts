import { getClient } from "@/core/http/client";
import { asRecord, isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { parseTpePayment, type TpePaymentResult } from "./tpePayment";

/** A card payment that was asked for, and of which this till has not heard the end. */
export interface OpenCharge {
  requestId: string;
  orderId: string;
  /** In cents. */
  amount: number;
  /** Taken by the payment app of the tablet: the server knows nothing of it, only that app does. */
  isInApp?: boolean;
}

/** Far more than a till leaves open in a year; a list without end would fill the storage. */
const MAX_OPEN = 200;

const isOpenCharge = (value: unknown): value is OpenCharge => isRecord(value) && typeof value.requestId === "string" && typeof value.orderId === "string" && typeof value.amount === "number";

const charges = storedRecords("caisse_open_card_charges", isOpenCharge, ({ requestId }) => requestId, MAX_OPEN);

export const openChargeOf = (orderId: string): OpenCharge | undefined => charges.read().find((charge) => charge.orderId === orderId);

/** Written down before the terminal is asked: a reload in the middle must not forget that a card may have been charged. */
export const rememberCharge = (charge: OpenCharge): void => charges.put(charge);

export const forgetCharge = (requestId: string): void => charges.drop(requestId);

/** What became of a charge: its result, "none" when it never reached the terminal, "unknown" when nobody can say yet. */
export type ChargeOutcome = TpePaymentResult | "none" | "unknown";

/** Asks the server; never fails. A request that it has not received by now is void from then on. */
export async function lookUpCharge({ requestId, orderId, isInApp }: OpenCharge): Promise<ChargeOutcome> {
  if (isInApp) return "unknown";
  try {
    const { data } = await getClient().post<unknown>(`/api/admin/tpe/payment/${encodeURIComponent(requestId)}/lookup`, { orderId });
    const { state, result } = asRecord(asRecord(data).data);
    if (state === "NONE") return "none";
    return state === "DONE" ? parseTpePayment(result) : "unknown";
  } catch {
    return "unknown";
  }
}
