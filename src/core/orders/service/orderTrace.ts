import { getClient } from "@/core/http/client";
import { asList, asRecord, type JsonRecord, withNumbers } from "@/core/lib/json";

/** One thing that a member did. */
export interface TraceEntry {
  id: string;
  at: string;
  action: string;
  label?: string | null;
  by?: string | null;
  detail?: JsonRecord | null;
}

export const readTrace = (entries: unknown): TraceEntry[] =>
  (asList(entries) as TraceEntry[]).map(({ detail, ...entry }) => ({
    ...entry,
    ...(detail
      ? { detail: withNumbers(detail, "total", "amount", "refundAmount", "discountAmount", "discountValue", "delta") }
      : {}),
  }));

export async function fetchOrderTrace(orderId: string): Promise<TraceEntry[]> {
  const { data } = await getClient().get(`/api/admin/orders/${encodeURIComponent(orderId)}/trace`);
  return readTrace(asRecord(asRecord(data).data).entries);
}
