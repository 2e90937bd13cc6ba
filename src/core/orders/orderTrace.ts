import { getClient } from "@/core/http/client";
import { asList, asRecord, type JsonRecord } from "@/core/lib/json";

/** One thing that a member did. */
export interface TraceEntry {
  id: string;
  at: string;
  action: string;
  label?: string | null;
  by?: string | null;
  detail?: JsonRecord | null;
}

export async function fetchOrderTrace(orderId: string): Promise<TraceEntry[]> {
  const { data } = await getClient().get(`/api/admin/orders/${encodeURIComponent(orderId)}/trace`);
  return asList(asRecord(asRecord(data).data).entries) as TraceEntry[];
}
