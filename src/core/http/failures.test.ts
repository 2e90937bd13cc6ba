import { afterEach, expect, it, vi } from "vitest";
import { CallError, canceledError, networkError } from "./call";
import { mayHaveBeenDone, readFailure } from "./failures";

const answered = (status: number, data: object = {}) =>
  new CallError("failed", "ERR_REFUSED", { status, data, headers: new Headers() });

afterEach(() => vi.unstubAllGlobals());

it.each([
  ["no answer", networkError(), "unanswered", true],
  ["a time-out", new CallError("timeout of 10000ms exceeded", "ECONNABORTED"), "unanswered", true],
  ["a call given up by its own screen", canceledError(), "refused", true],
  ["an answer that does not read", new Error("Commande invalide"), "refused", true],
  ["408", answered(408), "busy", true],
  ["429", answered(429), "busy", true],
  ["503", answered(503), "broken", true],
  ["401", answered(401), "session", false],
  ["403 of an ended session", answered(403, { code: "SESSION_REVOKED" }), "session", false],
  ["403 of a missing right", answered(403, { code: "FORBIDDEN" }), "refused", false],
  ["422", answered(422), "refused", false],
] as const)("reads %s", (_name, error, kind, isDonePossible) => {
  expect([readFailure(error).kind, mayHaveBeenDone(error)]).toEqual([kind, isDonePossible]);
});

it("takes an answer for one also on a computer without any network, whose server stands on it", () => {
  vi.stubGlobal("navigator", { onLine: false });
  expect([422, 401, 503].map((status) => readFailure(answered(status)).kind)).toEqual(["refused", "session", "broken"]);
  expect(readFailure(new Error("Commande invalide")).kind).toBe("refused");
});
