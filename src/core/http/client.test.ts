import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { NativePlugins } from "@/core/platform/nativePlugins";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { i18n } from "@/i18n";
import { getClient, onServerAnswer, retryAfterDelayMs } from "./client";
import { isNetworkError } from "./failures";
import { apiErrorMessage, translateServerMessages } from "./serverMessages";

let backEnd: BackEnd;
let received: string[] = [];
const reachable: boolean[] = [];

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.all("/busy", (request, reply) => {
        received.push(request.method);
        return reply.status(429).header("retry-after", "0.01").send({});
      });
      app.get("/portal/:status", (request, reply) =>
        reply
          .status(Number((request.params as { status: string }).status))
          .type("text/html; charset=utf-8")
          .send("\n<!doctype html><title>Wifi</title>"),
      );
      app.post("/plain/*", (request, reply) => reply.status(401).send(request.body));
      app.all("/answer/:status", (request, reply) => {
        received.push(`${request.method} ${JSON.stringify(request.body ?? null)}`);

        return reply
          .status(Number((request.params as { status: string }).status))
          .send({ message: "Commande introuvable", code: "ORDER_NOT_READY" });
      });
    },
  });
  onServerAnswer((answer) => reachable.push(answer));
});
afterAll(() => backEnd.dispose());

/** A client of its own for each test: which transport it takes is decided when it is made. */
beforeEach(() => {
  received = [];
  reachable.length = 0;
  notifStore.setState({ notifs: [] });
  globalThis.varnoNative = undefined;
  authStore.setState({ apiUrl: authStore.getState().apiUrl === "" ? backEnd.url : "" });
});

const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => undefined,
    (error: unknown) => error as { code?: string; message: string; response?: { status: number; data: unknown } },
  );

it("asks again for what a busy server refused, and never writes twice", async () => {
  expect((await failureOf(getClient().get("/busy")))?.response?.status).toBe(429);
  expect(received).toEqual(["GET", "GET", "GET"]);
  received = [];
  await failureOf(getClient().post("/busy"));
  expect(received).toEqual(["POST"]);
  expect(notifStore.getState().notifs).toHaveLength(1);
  const delays = ["30", "2.5", "0", "-1", "Wed, 21 Oct 2026 07:28:00 GMT"].map((value) =>
    retryAfterDelayMs({ "retry-after": value }),
  );

  expect([...delays, retryAfterDelayMs({})]).toEqual([10_000, 2500, 1500, 1500, 1500, 1500]);
});

it("leaves a refused PIN to its screen also when the refusal has no code, but not the end of the session", async () => {
  const refuse = (path: string, body = {}) => failureOf(getClient().post(`/plain/api/auth/${path}`, body));
  const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
  authStore.setState({ token: "of-a-signed-in-till" });
  for (const path of ["pin-login", "pin-reset", "pin-self"]) await refuse(path);
  expect(toasts()).toEqual([]);
  await refuse("staff");
  expect(toasts()).toEqual(["Session serveur a verifier. La caisse reste ouverte en mode hors ligne."]);
  await refuse("pin-login", { code: "SESSION_REVOKED" });
  expect(authStore.getState().token).toBeNull();
});

it("notices whether the server is there", async () => {
  for (const status of [200, 404, 503, 408]) await failureOf(getClient().get(`/answer/${status}`));
  expect(reachable).toEqual([true, false, false]);
  reachable.length = 0;
  const given = new AbortController();
  const search = failureOf(getClient().get("/answer/200", { signal: given.signal }));
  given.abort();
  expect(isNetworkError(await search)).toBe(false);
  expect(reachable).toEqual([]);
  backEnd.faults.dropAnswer = () => true;
  expect(isNetworkError(await failureOf(getClient().get("/answer/200")))).toBe(true);
  backEnd.faults.dropAnswer = () => false;
  expect(reachable).toEqual([false]);
});

it("takes no web page for the server's answer, nor for a file", async () => {
  for (const responseType of ["json", "blob", "arraybuffer"] as const) {
    const failure = await failureOf(getClient().get("/portal/200", { responseType }));
    expect([failure?.response, isNetworkError(failure)]).toEqual([undefined, true]);
  }

  // A server that does not know an address may say so with a page.
  expect((await failureOf(getClient().get("/portal/404")))?.response?.status).toBe(404);
  expect(reachable).toEqual([false, false, false]);
});

it("speaks the interface's language, and leaves codes alone", async () => {
  await i18n.changeLanguage("en");
  const failure = await failureOf(getClient().get("/answer/404"));
  expect(failure?.response?.data).toEqual({ message: "Order not found", code: "ORDER_NOT_READY" });
  const body = { error: "ORDER_NOT_READY", errors: ["Commande introuvable", 3, "X"] };
  translateServerMessages(body);
  expect(body).toEqual({ error: "ORDER_NOT_READY", errors: ["Order not found", 3, "X"] });
  await i18n.changeLanguage("fr");
  const explain = (data: unknown) => apiErrorMessage({ response: { data } }, "Repli");
  expect(explain({ message: " Non ", errors: ["a", " ", 4, "b", "c", "d"] })).toBe(" Non  (a, b, c)");
  expect([explain({ message: "  " }), explain("<html>"), apiErrorMessage(new Error("x"), "Repli")]).toEqual([
    "Repli",
    "Repli",
    "Repli",
  ]);
});

describe("on an Android device", () => {
  type Send = NativePlugins["RazodoVuve"]["request"];

  const usePlugin = (request: Send) => {
    const send = vi.fn(request);
    globalThis.varnoNative = {
      isNative: () => true,
      getPlatform: () => "android",
      plugins: { RazodoVuve: { request: send } },
    };
    return send;
  };

  const failing = (code: string) => usePlugin(() => Promise.reject(Object.assign(new Error(code), { code })));

  it("sends through the app, in full", async () => {
    authStore.setState({ apiUrl: "", token: "t" });
    const send = usePlugin(async () => ({
      data: '{"id":4}',
      status: 200,
      headers: { "Content-Type": "application/json" },
    }));

    // Another address first: the client on hand was made before the plugin.
    authStore.setState({ apiUrl: `${backEnd.url}/` });
    await getClient().get("/x");
    authStore.setState({ apiUrl: "" });
    expect((await getClient().post("/api/orders", { a: 1 }, { params: { q: "é" } })).data).toEqual({ id: 4 });
    expect(send).toHaveBeenLastCalledWith({
      url: `${backEnd.url}/api/orders?q=%C3%A9`,
      method: "POST",
      headers: expect.objectContaining({ Authorization: "Bearer t", "Content-Type": "application/json" }),
      data: '{"a":1}',
      connectTimeout: 10_000,
      readTimeout: 10_000,
    });
    send.mockResolvedValue({ data: { message: "Non" }, status: 409 });
    expect(await failureOf(getClient().get("/x"))).toMatchObject({
      message: "Request failed with status code 409",
      response: { status: 409, data: { message: "Non" } },
    });
    authStore.setState({ token: null });
  });

  it("gives a write without a body no type, which a server would refuse", async () => {
    const send = usePlugin(async ({ url, method, headers, data }) => {
      const answer = await fetch(url, { method, headers, body: data as string | undefined });
      return { data: await answer.text(), status: answer.status };
    });

    for (const body of [undefined, null, { a: 1 }])
      expect((await getClient().post("/answer/200", body)).data).toMatchObject({ code: "ORDER_NOT_READY" });
    expect(send).toHaveBeenCalledTimes(3);
    expect(received).toEqual(["POST null", "POST null", 'POST {"a":1}']);
  });

  it.each([
    ["post", "ConnectException", true],
    ["post", "SSLException", false],
    ["post", "SocketTimeoutException", false],
    ["get", "SSLException", true],
    ["get", "SocketTimeoutException", true],
  ] as const)("%s after %s: sent again by the web view: %s", async (method, code, isSentAgain) => {
    failing(code);
    const failure = await failureOf(getClient()[method]("/answer/200"));
    expect(received).toHaveLength(isSentAgain ? 1 : 0);
    expect(failure?.code).toBe(isSentAgain ? undefined : "ECONNABORTED");
  });

  it("stops waiting for an answer that was given up", async () => {
    const send = usePlugin(() => new Promise(() => undefined));
    const given = new AbortController();
    const check = failureOf(getClient().get("/answer/200", { signal: given.signal }));
    await vi.waitFor(() => expect(send).toHaveBeenCalled());
    given.abort();
    expect(await check).toMatchObject({ code: "ERR_CANCELED" });
    expect(reachable).toEqual([]);
  });

  it("leaves files to the web view", async () => {
    const send = failing("SocketTimeoutException");
    await getClient().get("/answer/200", { responseType: "blob" });
    const photo = new FormData();
    photo.append("file", new Blob(["x"]), "x.png");
    await failureOf(getClient().post("/answer/200", photo));
    expect(send).not.toHaveBeenCalled();
  });
});
