import { MAKER_API_URL } from "@/core/session/serverUrl";

const REPORT_DEDUPE_WINDOW_MS = 30_000;
const MAX_REMEMBERED = 200;
const MAX_MESSAGE = 2000;
const MAX_STACK = 8000;

export interface ClientErrorReport {
  context: string;
  message: string;
  stack?: string;
  url?: string;
  ua?: string;
  ts: number;
}

type CaptureError = (error: unknown, context: string) => void;

let capture: CaptureError | undefined;

/** The start-up hands over the crash-report service here; until then reports are posted to the maker's server. */
export const setCrashCapture = (next: CaptureError | undefined): void => {
  capture = next;
};

function post(context: string, message: string, error: unknown, now: number) {
  const stack = error instanceof Error ? error.stack : undefined;
  const url = globalThis.location?.href;
  const ua = globalThis.navigator?.userAgent;
  const report: ClientErrorReport = {
    context,
    message: message.slice(0, MAX_MESSAGE),
    ...(stack ? { stack: stack.slice(0, MAX_STACK) } : {}),
    ...(url ? { url } : {}),
    ...(ua ? { ua } : {}),
    ts: now,
  };

  // Sent without the shared client: a report about the session or the link must not change either of them.
  globalThis
    .fetch(`${MAKER_API_URL}/api/client-errors`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(report),
      keepalive: true,
      // A browser opens six connections to a server, and keeps that of a request that may outlive its page until
      // somebody answers, also when it is given up. On a dead line reports would take them all, and the till would not
      // hear that its server is there again. Those without credentials have connections of their own.
      credentials: "omit",
    })
    .catch(() => undefined);
}

function createReporter() {
  const reportedAt = new Map<string, number>();

  return (context: string, error: unknown): void => {
    try {
      const message = error instanceof Error ? error.message : String(error);
      const key = `${context}|${message}`;
      const now = Date.now();
      const last = reportedAt.get(key);
      if (last !== undefined && now - last < REPORT_DEDUPE_WINDOW_MS) return;

      // Taken out first, so that the map stays in the order of the reports and its first entry is the oldest.
      reportedAt.delete(key);
      reportedAt.set(key, now);
      if (reportedAt.size > MAX_REMEMBERED) reportedAt.delete(reportedAt.keys().next().value ?? "");

      if (capture) {
        try {
          capture(error, context);
          return;
        } catch {
          // The service failed: the report takes the other way.
        }
      }

      post(context, message, error, now);
    } catch {
      // Whoever reports a failure is already handling one.
    }
  };
}

/**
 * Tells the maker of a failure that the till handled. The context reads "Module:action". Never fails, never shows
 * anything.
 */
export const reportError = createReporter();

/** The same with a memory of its own for repeats. Only tests call it: the menu's screens too use `reportError`. */
export const errorLog = createReporter();
