import { isRecord } from "@/core/lib/json";

/** Headers that only our back end knows: a browser makes no call at all with one that a plain server does not allow. */
export type OurHeaders = Readonly<Record<string, string>>;

/** What a request may say beside its address and its body. */
export interface CallOptions {
  /** Query fields; one without a value is not sent. */
  params?: object;
  headers?: { Authorization?: string; ours?: OurHeaders };
  /** In milliseconds; 0 waits as long as it takes. */
  timeout?: number;
  signal?: AbortSignal;
  /** How the answer comes: data by itself. `text` leaves it unread. */
  responseType?: "json" | "text" | "blob" | "arraybuffer";
}

/** A request on its way, as each transport gets it. */
export interface Call extends Omit<CallOptions, "params" | "headers"> {
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  /** As it was asked for, without the server's own address and the query. */
  path: string;
  /** The whole of it. */
  url: string;
  headers: Record<string, string>;
  body?: XMLHttpRequestBodyInit;
}

export interface Answer {
  data: unknown;
  status: number;
  headers: Headers;
}

export type Transport = (call: Call) => Promise<Answer>;

/** A call that failed: with the server's refusal as `response`, or without any answer. */
export class CallError extends Error {
  constructor(
    message: string,
    readonly code: "ERR_NETWORK" | "ECONNABORTED" | "ERR_CANCELED" | "ERR_REFUSED",
    readonly response?: Answer,
  ) {
    super(message);
  }
}

export const networkError = () => new CallError("Network Error", "ERR_NETWORK");

/** Given up by whoever asked. It says nothing about the server. */
export const canceledError = () => new CallError("canceled", "ERR_CANCELED");

export const isCanceled = (error: unknown): boolean => error instanceof CallError && error.code === "ERR_CANCELED";

/** The answer to a call, unless the server has refused it. */
export function acceptedAnswer(answer: Answer): Answer {
  if (answer.status >= 200 && answer.status < 300) return answer;
  throw new CallError(`Request failed with status code ${answer.status}`, "ERR_REFUSED", answer);
}

export const headerOf = (headers: unknown, name: string): string | null =>
  new Headers((headers ?? {}) as HeadersInit).get(name);

/** What a server says in text is data wherever it reads as such. */
export function readBody(text: unknown, { responseType }: Pick<Call, "responseType">): unknown {
  if (typeof text !== "string" || responseType === "text") return text;

  try {
    return JSON.parse(text) as unknown;
  } catch {
    return text;
  }
}

const headersIn = (lines: string): Headers =>
  new Headers(
    lines
      .split("\r\n")
      .filter((line) => line.includes(":"))
      .map((line): [string, string] => [line.slice(0, line.indexOf(":")), line.slice(line.indexOf(":") + 1).trim()]),
  );

/** The way of every browser. */
export const browserTransport: Transport = (call) =>
  new Promise((resolve, reject) => {
    const { method, url, headers, body, timeout = 0, signal, responseType } = call;
    const request = new XMLHttpRequest();
    const giveUp = () => request.abort();
    request.open(method, url);
    request.timeout = timeout;
    if (responseType === "blob" || responseType === "arraybuffer") request.responseType = responseType;
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.onload = () =>
      resolve({
        data: readBody(request.response, call),
        status: request.status,
        headers: headersIn(request.getAllResponseHeaders()),
      });
    request.onerror = () => reject(networkError());
    request.ontimeout = () => reject(new CallError(`timeout of ${timeout}ms exceeded`, "ECONNABORTED"));
    request.onabort = () =>
      reject(signal?.aborted ? canceledError() : new CallError("Request aborted", "ECONNABORTED"));
    request.onloadend = () => signal?.removeEventListener("abort", giveUp);
    signal?.addEventListener("abort", giveUp);
    request.send(body ?? null);
  });

function addressOf(baseUrl: string, path: string, params: CallOptions["params"] = {}): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(params))
    if (value !== undefined && value !== null) query.append(name, String(value));
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(path) ? path : baseUrl.replace(/\/+$/, "") + path;
  const asked = query.toString();
  return asked ? `${url}${url.includes("?") ? "&" : "?"}${asked}` : url;
}

/**
 * A record as the server knows it. What only our back end knows stands apart in `ours`: a plain server may refuse a
 * whole sale for one field of it.
 */
function saidTo(knowsOurs: boolean, { ours, ...known }: { ours?: object }): object {
  return knowsOurs ? { ...known, ...ours } : known;
}

const isRaw = (data: unknown): data is XMLHttpRequestBodyInit =>
  data instanceof FormData || data instanceof Blob || data instanceof ArrayBuffer || ArrayBuffer.isView(data);

/** A body says its type; a call without one has none, or servers refuse it. */
function carried(data: unknown, knowsOurs: boolean): { body?: XMLHttpRequestBodyInit; type?: Record<string, string> } {
  const isAllOurs = isRecord(data) && Object.keys(data).join() === "ours";
  if (data === undefined || data === null || (isAllOurs && !knowsOurs)) return {};
  if (isRaw(data)) return { body: data };

  const said = (_name: string, value: unknown) =>
    isRecord(value) && "ours" in value ? saidTo(knowsOurs, value) : value;

  return { body: JSON.stringify(data, said), type: { "Content-Type": "application/json" } };
}

interface Data<T> {
  data: T;
}

/** A server, by the calls that it is asked. A refusal fails with `response.status` and `response.data`. */
export class Client {
  constructor(
    private readonly baseUrl: string,
    /** How its calls go out. */
    public send: Transport,
    private readonly defaults: Pick<CallOptions, "timeout" | "headers"> = {},
    /** Whether it knows what is said in `ours`. */
    private readonly knowsOurs: (path: string) => Promise<boolean> = async () => false,
  ) {}

  async request<T>(method: Call["method"], path: string, data?: unknown, options: CallOptions = {}): Promise<Data<T>> {
    const { params = {}, headers = {}, ...rest } = options;
    const { headers: always = {}, ...defaults } = this.defaults;
    const knowsOurs = await this.knowsOurs(path);
    const { body, type } = carried(data, knowsOurs);
    const said = { ...saidTo(knowsOurs, always), ...saidTo(knowsOurs, headers) };

    return this.send({
      ...defaults,
      ...rest,
      method,
      path,
      url: addressOf(this.baseUrl, path, saidTo(knowsOurs, params)),
      headers: { Accept: "application/json, text/plain, */*", ...type, ...said },
      ...(body === undefined ? {} : { body }),
    }) as Promise<Data<T>>;
  }

  get<T = unknown>(path: string, options?: CallOptions): Promise<Data<T>> {
    return this.request("GET", path, undefined, options);
  }

  delete<T = unknown>(path: string, { data, ...options }: CallOptions & { data?: unknown } = {}): Promise<Data<T>> {
    return this.request("DELETE", path, data, options);
  }

  post<T = unknown>(path: string, data?: unknown, options?: CallOptions): Promise<Data<T>> {
    return this.request("POST", path, data, options);
  }

  put<T = unknown>(path: string, data?: unknown, options?: CallOptions): Promise<Data<T>> {
    return this.request("PUT", path, data, options);
  }

  patch<T = unknown>(path: string, data?: unknown, options?: CallOptions): Promise<Data<T>> {
    return this.request("PATCH", path, data, options);
  }
}
