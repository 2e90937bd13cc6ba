import { parsePeriodReport, type PeriodReport } from "@/core/cash/reports";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";

/** The report of a closing for a duplicate of its ticket; the server notes that it was asked for. */
export async function reprintCashClosure(closureId: string): Promise<PeriodReport> {
  const { data } = await getClient().post<unknown>(`/api/admin/cash/closures/${closureId}/reprint`);
  return parsePeriodReport(asRecord(data).report);
}
