import { asRecord, type JsonRecord } from "@/core/lib/json";

export interface FailedAnswer {
  /** Absent when the server did not answer. */
  status: number | undefined;
  body: JsonRecord;
  headers: unknown;
}

/** What the server said when a call failed. */
export function failedAnswer(error: unknown): FailedAnswer {
  const { status, data, headers } = asRecord(asRecord(error).response);
  return { status: Number(status) || undefined, body: asRecord(data), headers };
}

/** No answer, "too early", "slow down" and a broken server leave open whether the work was done: the same request again tells. */
export function mayHaveBeenDone(error: unknown): boolean {
  const { status } = failedAnswer(error);
  return status === undefined || status === 408 || status === 429 || status >= 500;
}
