import { asRecord } from "@/core/lib/json";
import { type NativePlugins, nativePlugin } from "@/core/platform/nativePlugins";
import { getNativePlatformName } from "@/core/platform/platform";
import { pageOrigin } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { type Answer, type Call, CallError, canceledError, readBody, type Transport } from "./call";

const DEFAULT_TIMEOUT_MS = 15_000;

/** Failures of the plugin after which the server cannot have seen the request. */
const CONNECTION_FAILURE_CODES: ReadonlySet<unknown> = new Set([
  "ConnectException",
  "UnknownHostException",
  "NoRouteToHostException",
  "SSLHandshakeException",
  "SSLException",
  "SSLPeerUnverifiedException",
  "CertificateException",
  "CertPathValidatorException",
  "IllegalStateException",
  "UNIMPLEMENTED",
]);

/** The plugin carries text: files go up and come down through the web view. */
const needsBrowser = ({ body, responseType }: Call) =>
  (body !== undefined && typeof body !== "string") || responseType === "blob" || responseType === "arraybuffer";

/** The plugin cannot be interrupted: whoever gives the answer up stops waiting for it. */
function untilAborted<T>(answer: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return answer;

  return new Promise((resolve, reject) => {
    const abort = () => reject(canceledError());
    signal.addEventListener("abort", abort);
    void answer.then(resolve, reject).finally(() => signal.removeEventListener("abort", abort));
  });
}

async function sendThroughPlugin(plugin: NativePlugins["RazodoVuve"], call: Call): Promise<Answer> {
  const { method, url, headers, body, timeout = DEFAULT_TIMEOUT_MS } = call;
  const answer = await plugin.request({
    url: url.startsWith("/") ? `${pageOrigin()}${url}` : url,
    method,
    headers,
    data: body,
    connectTimeout: timeout,
    readTimeout: timeout,
  });

  return { data: readBody(answer.data, call), status: answer.status, headers: new Headers(answer.headers) };
}

/**
 * On Android, requests go through the app's own HTTP plugin. A write whose fate is unknown is never sent a
 * second time: it fails with a text that asks to check first.
 */
export function nativeTransport(browser: Transport): Transport {
  const plugin = getNativePlatformName() === "android" ? nativePlugin("RazodoVuve") : undefined;
  if (!plugin) return browser;

  return async (call) => {
    if (needsBrowser(call)) return browser(call);

    try {
      return await untilAborted(sendThroughPlugin(plugin, call), call.signal);
    } catch (error) {
      const { status, code } = asRecord(error);
      if (typeof status === "number" || error instanceof CallError) throw error;

      const neverArrived = CONNECTION_FAILURE_CODES.has(code) && code !== "SSLException";
      if (call.method === "GET" || neverArrived) return browser(call);
      throw new CallError(tr("Delai depasse : verifiez le resultat avant de recommencer"), "ECONNABORTED");
    }
  };
}
