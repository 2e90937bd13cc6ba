import { OutcomeUnknown } from "@/core/http/doOnce";
import { readFailure } from "@/core/http/failures";
import { toNumber } from "@/core/lib/json";
import { authStore } from "@/core/session/authStore";
import { fetchOrderTrace, type TraceEntry } from "./orderTrace";

/** The orders of a plain server do not say what was given back of them: only their history does. */
const refundsOf = async (orderId: string): Promise<TraceEntry[]> =>
  (await fetchOrderTrace(orderId)).filter(({ action }) => action === "ORDER_REFUNDED" || action === "ORDER_REFUND");

const amountOf = ({ detail }: TraceEntry): number => toNumber(detail?.refundAmount ?? detail?.amount);

/** The money that was given back. None for a member who may not read the history. */
export async function refundedByTrace(orderId: string): Promise<number> {
  const refunds = await refundsOf(orderId).catch((error: unknown) =>
    readFailure(error).kind === "refused" ? [] : Promise.reject(error),
  );

  return refunds.reduce((sum, refund) => sum + amountOf(refund), 0);
}

/** What is written down before a refund is asked for. */
export interface RefundsBefore {
  ids: string[];
  /** The name of who asks. */
  by: string | undefined;
}

export const refundsBefore = async (orderId: string): Promise<RefundsBefore> => ({
  ids: (await refundsOf(orderId)).map(({ id }) => id),
  by: authStore.getState().user?.name ?? undefined,
});

/**
 * The refund that was asked for then, if it was made. One of a colleague must not pass for it: that money is handed
 * over already.
 */
export async function refundSince(
  orderId: string,
  { ids, by }: RefundsBefore,
): Promise<{ refundAmount: number } | undefined> {
  const [refund, another] = (await refundsOf(orderId)).filter(({ id }) => !ids.includes(id));
  if (!refund) return undefined;
  if (another || (refund.by && refund.by !== by)) throw new OutcomeUnknown();
  return { refundAmount: amountOf(refund) };
}
