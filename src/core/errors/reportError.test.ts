import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type ClientErrorReport, errorLog, reportError, setCrashCapture } from "./reportError";

const fetched = vi.fn((_url: string, _request: RequestInit) => Promise.reject(new Error("no network")));
const reports = () => fetched.mock.calls.map(([, request]) => JSON.parse(String(request.body)) as ClientErrorReport);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", fetched);
  fetched.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  setCrashCapture(undefined);
});

it("reports a repeated failure once in thirty seconds", () => {
  for (let time = 0; time < 3; time += 1) {
    reportError("A:one", new Error("same"));
    vi.advanceTimersByTime(5000);
  }

  reportError("A:two", new Error("same"));
  errorLog("A:one", new Error("same"));
  expect(reports().map((report) => report.context)).toEqual(["A:one", "A:two", "A:one"]);
  vi.advanceTimersByTime(16_000);
  reportError("A:one", new Error("same"));
  expect(reports()).toHaveLength(4);
});

it("forgets the pair reported longest ago, not the one first met", () => {
  reportError("B", "first");
  vi.advanceTimersByTime(31_000);
  for (let n = 0; n < 150; n += 1) reportError("B", n);
  reportError("B", "first");
  for (let n = 150; n < 200; n += 1) reportError("B", n);
  fetched.mockClear();
  reportError("B", "first");
  reportError("B", 0);
  expect(reports().map((report) => report.message)).toEqual(["0"]);
});

it("cuts long texts, takes any thrown value, and prefers the crash-report service", () => {
  const error = new Error("m".repeat(5000));
  error.stack = "s".repeat(10_000);
  reportError("C", error);
  reportError("C", Object.create(null));
  reportError("C", 42);
  const [long, number] = reports();
  expect([long?.message.length, long?.stack?.length]).toEqual([2000, 8000]);
  expect(number).toEqual({ context: "C", message: "42", url: location.href, ua: navigator.userAgent, ts: Date.now() });

  const capture = vi.fn();
  setCrashCapture(capture);
  reportError("C", "captured");
  expect(capture).toHaveBeenCalledWith("captured", "C");
  capture.mockImplementation(() => {
    throw new Error("service down");
  });
  reportError("C", "posted after all");
  expect(
    reports()
      .map((report) => report.message)
      .slice(2),
  ).toEqual(["posted after all"]);
});
