import axios, {
  type AxiosAdapter,
  AxiosError,
  AxiosHeaders,
  type AxiosResponse,
  CanceledError,
  type InternalAxiosRequestConfig,
} from "axios";
import { asRecord } from "@/core/lib/json";
import { type NativePlugins, nativePlugin } from "@/core/platform/nativePlugins";
import { getNativePlatformName } from "@/core/platform/platform";
import { absoluteApiUrl, pageOrigin } from "@/core/session/serverUrl";
import { tr } from "@/i18n";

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

const isRawBytes = (data: unknown): boolean =>
  data instanceof FormData || data instanceof Blob || data instanceof ArrayBuffer || ArrayBuffer.isView(data);

/** The plugin carries text: files go up and come down through the web view. */
const needsWebTransport = ({ data, responseType }: InternalAxiosRequestConfig) =>
  isRawBytes(data) || responseType === "blob" || responseType === "arraybuffer";

function fullUrl(config: InternalAxiosRequestConfig): string {
  const url = axios.getUri({ ...config, baseURL: absoluteApiUrl(config.baseURL ?? "") });
  return url.startsWith("/") ? `${pageOrigin()}${url}` : url;
}

function parsedBody(data: unknown): unknown {
  if (typeof data !== "string") return data;

  try {
    return JSON.parse(data) as unknown;
  } catch {
    return data;
  }
}

/** The plugin cannot be interrupted: whoever gives the answer up stops waiting for it. */
function untilAborted<T>(answer: Promise<T>, config: InternalAxiosRequestConfig): Promise<T> {
  const { signal } = config;
  if (!signal?.addEventListener) return answer;

  return new Promise((resolve, reject) => {
    const abort = () => reject(new CanceledError(undefined, config));
    signal.addEventListener?.("abort", abort);
    void answer.then(resolve, reject).finally(() => signal.removeEventListener?.("abort", abort));
  });
}

async function sendThroughPlugin(
  plugin: NativePlugins["RazodoVuve"],
  config: InternalAxiosRequestConfig,
): Promise<AxiosResponse> {
  const headers: Record<string, string> = {};

  for (const [name, value] of Object.entries(config.headers.toJSON())) {
    if (value !== undefined && value !== null) headers[name] = String(value);
  }

  const timeout = typeof config.timeout === "number" ? config.timeout : DEFAULT_TIMEOUT_MS;
  const answer = await plugin.request({
    url: fullUrl(config),
    method: (config.method ?? "GET").toUpperCase(),
    headers,
    data: config.data as unknown,
    connectTimeout: timeout,
    readTimeout: timeout,
  });
  const response: AxiosResponse = {
    data: parsedBody(answer.data),
    status: answer.status,
    statusText: "",
    headers: AxiosHeaders.from(answer.headers ?? {}),
    config,
  };

  if (answer.status < 400) return response;
  const code = answer.status >= 500 ? AxiosError.ERR_BAD_RESPONSE : AxiosError.ERR_BAD_REQUEST;
  throw new AxiosError(`Request failed with status code ${answer.status}`, code, config, undefined, response);
}

/**
 * On Android, requests go through the app's own HTTP plugin. A write whose fate is unknown is never sent a
 * second time: it fails with a text that asks to check first.
 */
export function createNativeHttpAdapter(web: AxiosAdapter): AxiosAdapter {
  const plugin = getNativePlatformName() === "android" ? nativePlugin("RazodoVuve") : undefined;
  if (!plugin) return web;

  return async (config) => {
    if (needsWebTransport(config)) return web(config);

    try {
      return await untilAborted(sendThroughPlugin(plugin, config), config);
    } catch (error) {
      const { status, code } = asRecord(error);
      if (typeof status === "number" || axios.isAxiosError(error)) throw error;
      const isRead = (config.method ?? "get").toLowerCase() === "get";
      const neverArrived = CONNECTION_FAILURE_CODES.has(code) && code !== "SSLException";
      if (isRead || neverArrived) return web(config);
      throw new AxiosError(
        tr("Delai depasse : verifiez le resultat avant de recommencer"),
        AxiosError.ECONNABORTED,
        config,
      );
    }
  };
}
