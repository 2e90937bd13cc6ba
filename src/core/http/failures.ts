import axios, { AxiosHeaders } from "axios";
import { failedAnswer } from "./failedAnswer";
import { isNetworkError } from "./networkError";
import { asText } from "@/core/lib/json";

/** The parts of a failed call that decide what happens to the work it was for. */
export interface ServerFailure {
  /** Absent when the server did not answer. */
  status?: number;
  code?: string;
  message?: string;
}

export function describeFailure(error: unknown): ServerFailure {
  const { status, body } = failedAnswer(error);
  const code = asText(body.code) || undefined;
  const message = asText(body.message) || undefined;
  return { ...(status ? { status } : {}), ...(code ? { code } : {}), ...(message ? { message } : {}) };
}

/** Nobody can say whether the server did the work: only a repeat under the same id tells. */
export function hasNoAnswer(error: unknown): boolean {
  if (describeFailure(error).status !== undefined) return false;
  return (axios.isAxiosError(error) && !axios.isCancel(error)) || isNetworkError(error);
}

/** How long the server asks to be left alone, in full: a queue has time. `undefined` when it does not say. */
export function retryAfterMs(error: unknown, now = Date.now()): number | undefined {
  const { headers } = failedAnswer(error);
  const value = AxiosHeaders.from((headers ?? {}) as AxiosHeaders).get("retry-after");
  if (typeof value !== "string" && typeof value !== "number") return undefined;
  const seconds = Number(value);
  const delay = Number.isFinite(seconds) ? seconds * 1000 : Date.parse(String(value)) - now;
  return delay > 0 ? delay : undefined;
}

const SESSION_ENDED = new Set(["SESSION_REVOKED", "ACCOUNT_DISABLED", "TOKEN_INVALID"]);

/** The session cannot go on: whatever waits must wait for the next one. */
export function isSessionFatalError(error: unknown): boolean {
  const { status, code } = describeFailure(error);
  return status === 401 || (status === 403 && code !== undefined && SESSION_ENDED.has(code));
}

/** The server is too busy, or gave up waiting: nothing is wrong with what was sent. */
export const isServerBusy = (error: unknown): boolean => [408, 429].includes(describeFailure(error).status ?? 0);
