import { asRecord } from "@/core/lib/json";

const NO_ANSWER = /network|timeout|offline|failed to fetch|err_network|econnaborted/i;

/** Whether a failed call means that the server was out of reach, so that the work may wait for it. */
export function isNetworkError(error: unknown): boolean {
  if (globalThis.navigator?.onLine === false) return true;
  const failure = asRecord(error);
  const status = Number(asRecord(failure.response).status ?? failure.status) || 0;
  if (status > 0) return status >= 500;
  return NO_ANSWER.test(`${String(failure.code ?? "")} ${String(failure.message ?? "")}`);
}
