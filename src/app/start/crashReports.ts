import { setCrashCapture } from "@/core/errors/reportError";
import { APP_VERSION } from "@/core/product/product";

const IGNORED = [/Network Error/i, /ResizeObserver loop limit/i, /Non-Error promise rejection captured/i];

/** Hands failures to the crash-report service. A build without one never loads its code. */
export async function initCrashReports(): Promise<void> {
  const endpoint: unknown = import.meta.env.VITE_CRASH_REPORT_ENDPOINT;
  if (typeof endpoint !== "string" || endpoint === "") return;

  const { browserTracingIntegration, captureException, init } = await import("@sentry/browser");
  init({
    dsn: endpoint,
    environment: "production",
    release: APP_VERSION,
    integrations: [browserTracingIntegration()],
    tracesSampleRate: 0.1,
    ignoreErrors: IGNORED,
  });
  setCrashCapture((error, context) => void captureException(error, { tags: { context } }));
}
