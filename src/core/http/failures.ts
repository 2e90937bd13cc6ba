import { asRecord, asText, type JsonRecord } from "@/core/lib/json";
import { CallError, headerOf, isCanceled } from "./call";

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

const NO_ANSWER = /network|timeout|offline|failed to fetch|err_network|econnaborted/i;

/** Whether a failed call means that the server was out of reach, so that the work may wait for it. */
export function isNetworkError(error: unknown): boolean {
  const failure = asRecord(error);
  const status = failedAnswer(error).status ?? (Number(failure.status) || 0);
  if (status > 0) return status >= 500;
  return NO_ANSWER.test(`${String(failure.code ?? "")} ${String(failure.message ?? "")}`);
}

/**
 * What a failed call means for the work it was for:
 * - `unanswered`: nobody can say whether the server did it. Only a repeat under the same key tells.
 * - `busy`: the server wants to be left alone for a while. Nothing is wrong with what was sent.
 * - `broken`: the server failed on it. It may succeed later, or never.
 * - `session`: whoever is signed in cannot go on. The work waits for the next session.
 * - `refused`: the server said no, or the answer was not one. The same again brings the same.
 */
export type FailureKind = "unanswered" | "busy" | "broken" | "session" | "refused";

export interface FailedCall {
  kind: FailureKind;
  status?: number;
  code?: string;
  message?: string;
}

const SESSION_ENDED: ReadonlySet<unknown> = new Set(["SESSION_REVOKED", "ACCOUNT_DISABLED", "TOKEN_INVALID"]);

function kindOf(error: unknown, { status, body }: FailedAnswer): FailureKind {
  if (status === 401 || (status === 403 && SESSION_ENDED.has(body.code))) return "session";
  if (status === 408 || status === 429) return "busy";
  if (status !== undefined && status >= 500) return "broken";

  const gotNoAnswer = status === undefined && error instanceof CallError && !isCanceled(error);
  return gotNoAnswer || isNetworkError(error) ? "unanswered" : "refused";
}

export function readFailure(error: unknown): FailedCall {
  const answer = failedAnswer(error);
  const { status } = answer;
  const code = asText(answer.body.code);
  const message = asText(answer.body.message);

  return {
    kind: kindOf(error, answer),
    ...(status ? { status } : {}),
    ...(code ? { code } : {}),
    ...(message ? { message } : {}),
  };
}

/** Whether the same again, later and by the same person, can bring anything else. */
export const isWorthRepeating = (error: unknown): boolean => !["refused", "session"].includes(readFailure(error).kind);

/**
 * Whether the server may have done what it was asked, although the call failed: before anything is done anew, the same
 * request again tells. `isNetworkError` asks something else: whether to go on without the server.
 */
export function mayHaveBeenDone(error: unknown): boolean {
  const { kind, status } = readFailure(error);
  // An answer that could not be read was given after the work.
  return kind === "refused" ? status === undefined : kind !== "session";
}

/**
 * Whether a refusal may be that of a repeat: a browser sends a call again by itself when a connection that it had kept
 * open is cut, and the first may have been carried out. Who lacks the right lacked it then too. Servers say "already
 * done" with the same status as "wrong form", so any other refusal may be one.
 */
export function mayRefuseRepeat(error: unknown): boolean {
  const { kind, status } = readFailure(error);
  return kind === "refused" && status !== undefined && status !== 403;
}

/**
 * Whether the server itself has said nothing yet: no answer, a request to wait, or the error of a gateway before it.
 * Its own failure (500) and an answer that cannot be read come again with the same request: what holds others up until
 * it is answered goes by this, not by `mayHaveBeenDone`.
 */
export function isAnswerAwaited(error: unknown): boolean {
  const { kind, status = 0 } = readFailure(error);
  return kind === "unanswered" || kind === "busy" || (status > 500 && status <= 504);
}

/** Whether what somebody has pressed for is done by itself: once the server answers, or somebody has signed in. */
export const isDoneLater = (error: unknown): boolean => isAnswerAwaited(error) || readFailure(error).kind === "session";

/**
 * Whether something cannot be read, by this member or at this server: who would only have compared with it goes on
 * without.
 */
export function isUnreadable(error: unknown): boolean {
  const { kind, status } = readFailure(error);
  return kind === "refused" || status === 500;
}

/** How long the server asks to be left alone, in full: a queue has time. `undefined` when it does not say. */
export function retryAfterMs(error: unknown): number | undefined {
  const { headers } = failedAnswer(error);
  const value = headerOf(headers, "retry-after");
  if (value === null) return undefined;

  const seconds = Number(value);
  const delay = Number.isFinite(seconds) ? seconds * 1000 : Date.parse(value) - Date.now();
  return delay > 0 ? delay : undefined;
}
