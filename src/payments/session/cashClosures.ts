import { parsePeriodReport, type PeriodReport, type ZLevel } from "@/core/cash/reports";
import { getClient } from "@/core/http/client";
import { asList, asRecord } from "@/core/lib/json";

const ARCHIVE_SIZE = 30;

/** The last frozen closings, of one level or of all. */
export async function listCashClosures(level?: ZLevel): Promise<PeriodReport[]> {
  const { data } = await getClient().get<unknown>("/api/admin/cash/closures", { params: { ...(level ? { level } : {}), limit: ARCHIVE_SIZE } });
  return asList(asRecord(data).data).map(parsePeriodReport);
}

/** The report of a closing for a duplicate of its ticket; the server notes that it was asked for. */
export async function reprintCashClosure(closureId: string): Promise<PeriodReport> {
  const { data } = await getClient().post<unknown>(`/api/admin/cash/closures/${closureId}/reprint`);
  return parsePeriodReport(asRecord(data).report);
}
