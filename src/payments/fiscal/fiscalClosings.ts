import type { FiscalChainStatus, FiscalClosing } from "@/core/cash/cashRecords";
import { getClient } from "@/core/http/client";
import { asList, asRecord, asText, toNumber } from "@/core/lib/json";

/** Years of sales are read again. */
const VERIFICATION_TIMEOUT_MS = 300_000;

export async function fetchFiscalChainStatus(): Promise<FiscalChainStatus> {
  const { data } = await getClient().get<FiscalChainStatus>("/api/admin/fiscal/chain-status", {
    timeout: VERIFICATION_TIMEOUT_MS,
  });

  return data;
}

function readClosing(value: unknown): FiscalClosing {
  const closing = asRecord(value);

  return {
    ...(closing as unknown as FiscalClosing),
    totalTTC: toNumber(closing.totalTTC),
    orderCount: toNumber(closing.orderCount ?? closing.totalOrders),
    closingHash: asText(closing.closingHash) ?? "",
  };
}

const list = async (name: "z-closings" | "monthly-closings"): Promise<FiscalClosing[]> =>
  asList(asRecord((await getClient().get<unknown>(`/api/admin/fiscal/${name}`)).data).data).map(readClosing);

export async function fetchFiscalClosings(): Promise<{ daily: FiscalClosing[]; monthly: FiscalClosing[] }> {
  const [daily, monthly] = await Promise.all([list("z-closings"), list("monthly-closings")]);
  return { daily, monthly };
}

/** Closes a month. Asked again, our back end answers with the closing that it made the first time. */
export async function closeFiscalMonth(year: number, month: number): Promise<void> {
  await getClient().post("/api/admin/fiscal/monthly-closing", { year, month });
}

export async function closeFiscalYear(year: number): Promise<void> {
  await getClient().post("/api/admin/fiscal/annual-closing", { year });
}
