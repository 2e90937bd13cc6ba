import { IDBFactory } from "fake-indexeddb";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import {
  addCashMovement,
  fetchCashMovements,
  fetchPeriodReport,
  fetchXReport,
  listCashClosures,
} from "@/core/cash/cashService";
import { CASH_SESSION_KEY } from "@/core/cash/openedAt";
import { parseZReport } from "@/core/cash/reports";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { compareClocks } from "@/core/time/clock";
import { reprintCashClosure } from "./cashClosures";
import { cashSessionStore } from "./cashSessionStore";
import { formatMovementReason, ticketPrintFailureText } from "./cashTexts";
import { compactPeriodStamp, periodEndIso, periodStartIso, quickPeriodRange, zLevelPeriodRange } from "./reportPeriods";

let backEnd: BackEnd;
/** Called before the open session is told. */
let hold: (() => Promise<void>) | undefined;
const till = () => cashSessionStore.getState();

beforeAll(async () => {
  globalThis.indexedDB = new IDBFactory();
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async ({ url }) => {
        if (url.includes("/current-session")) await hold?.();
      });
    },
  });
  backEnd.addMember("bistro", "ana@bistro.test");
});
beforeEach(() => signIn());
afterEach(() => vi.useRealTimers());
afterAll(() => backEnd.dispose());

it("opens one session a till and finds it again after its storage was emptied", async () => {
  await Promise.all([till().openSession(150), till().openSession(5)]);
  const { session } = till();
  expect(session).toMatchObject({ isOpen: true, openingFloat: 150 });
  expect(JSON.parse(localStorage.getItem(CASH_SESSION_KEY) ?? "")).toEqual(session);
  await till().openSession(10);
  till().clearSession();
  await till().openSession(20);
  expect(till().session).toEqual(session);

  vi.setSystemTime(Date.parse(session?.openedAt ?? "") + 86_400_000);
  expect(till().isOverdue()).toBe(false);
  vi.setSystemTime(Date.now() + 1);
  expect(till().isOverdue()).toBe(true);
  vi.useRealTimers();
  await till().closeSession(150);
});

it("hears of a closing and an opening in another window of the till", async () => {
  await till().openSession(100);
  const { session } = till();

  const heard = (value: string | null) => {
    if (value === null) localStorage.removeItem(CASH_SESSION_KEY);
    else localStorage.setItem(CASH_SESSION_KEY, value);
    globalThis.dispatchEvent(new StorageEvent("storage", { key: CASH_SESSION_KEY }));
    return till().session;
  };

  expect(heard(null)).toBeNull();
  expect(heard(JSON.stringify(session))).toEqual(session);
  // Somebody signs out over there: the drawer is still open, and money taken here goes into it.
  localStorage.removeItem("caisse_user");
  expect(heard(null)).toEqual(session);
  expect(JSON.parse(localStorage.getItem(CASH_SESSION_KEY) ?? "")).toEqual(session);
  await till().closeSession(100);
});

it("closes once although the answer was lost, and keeps the session until the report is there", async () => {
  backEnd.knowAdditions();
  await till().openSession(100);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cash/close");
  await expect(till().closeSession(90)).rejects.toThrow();
  backEnd.faults.dropAnswer = () => false;
  expect([till().session?.isOpen, till().isClosing]).toEqual([true, false]);
  const zReport = await till().closeSession(90);
  expect(zReport).toMatchObject({ closingFloat: 90, cashDifference: -10 });
  expect([till().session, localStorage.getItem(CASH_SESSION_KEY)]).toEqual([null, null]);
  await expect(till().closeSession(90)).rejects.toThrow(/Aucune session ouverte|No open session/);

  const [last] = await listCashClosures("SESSION");
  expect(last?.closureId).toBe(zReport.closureId);
  expect(await reprintCashClosure(last?.closureId ?? "")).toEqual(last);
});

it("stays closed when a slow answer still tells of the open session", async () => {
  await till().openSession(100);
  let answer: () => void = () => undefined;
  const isAsked = new Promise<void>((asked) => {
    hold = () => {
      hold = undefined;
      asked();
      return new Promise((resolve) => (answer = resolve));
    };
  });
  const sync = till().syncCurrentSession();
  await isAsked;
  await till().closeSession(100);
  answer();
  expect([await sync, till().session, localStorage.getItem(CASH_SESSION_KEY)]).toEqual([null, null, null]);
});

it("records cash movements without the server, once, and goes on showing the session's figures", async () => {
  backEnd.knowAdditions();
  await till().openSession(100);
  const { openedAt = "", serverSessionId } = till().session ?? {};
  const day = {
    type: "Z",
    zLevel: "DAILY",
    from: periodStartIso("2026-03-02T00:00"),
    to: periodEndIso("2026-03-02T23:59"),
  } as const;

  await addCashMovement({ type: "IN", amount: 50, reason: "Apport de monnaie" });
  const { xReport } = await fetchXReport(openedAt, serverSessionId);
  const { report } = await fetchPeriodReport(day);
  await backEnd.stop();

  const { movement } = await addCashMovement({ type: "OUT", amount: 12.5, reason: "Fournitures" });
  expect(movement).toMatchObject({ amount: 12.5, id: expect.stringMatching(/^offline-temp:cash-movement:/) });
  expect((await fetchCashMovements(openedAt)).movements.map(({ amount }) => amount)).toEqual([12.5, 50]);
  expect((await fetchXReport(openedAt, "local")).xReport).toEqual(xReport);
  await expect(fetchXReport("2020-01-01T00:00:00.000Z")).rejects.toThrow();
  expect((await fetchPeriodReport(day)).report).toEqual(report);

  await backEnd.restart();
  const { replayAdminMutations } = await import("@/core/adminQueue/adminMutations");
  await replayAdminMutations();
  await replayAdminMutations();
  const { movements } = await fetchCashMovements(openedAt);
  expect(movements.map(({ amount, createdAt }) => [amount, createdAt])).toEqual([
    [12.5, movement.createdAt],
    [50, expect.any(String)],
  ]);
  authStore.getState().logout();
  expect(till().session).toBeNull();
});

it("dates a cash movement by the server's clock, not by a tablet that is hours ahead", async () => {
  await till().openSession(100);
  await backEnd.stop();
  const here = Date.now();
  compareClocks(new Date(here - 5 * 3_600_000).toUTCString(), here);
  const { movement } = await addCashMovement({ type: "IN", amount: 5, reason: "Apport de monnaie" });
  compareClocks(new Date().toUTCString(), Date.now());
  expect(Date.parse(movement.createdAt ?? "")).toBeLessThan(here - 4 * 3_600_000);
  await backEnd.restart();
  const { replayAdminMutations } = await import("@/core/adminQueue/adminMutations");
  await replayAdminMutations();
});

it("keeps only the latest reports on the device, whatever number of them is read", async () => {
  const cache = "caisse_cash_period_report_cache";
  const read = (day: number) =>
    fetchPeriodReport({
      type: "Z",
      zLevel: "DAILY",
      from: new Date(2026, 0, day).toISOString(),
      to: new Date(2026, 0, day, 23, 59).toISOString(),
    });

  for (const day of [...Array.from({ length: 25 }, (_, index) => index + 1), 6]) await read(day);
  const kept = Object.values(JSON.parse(localStorage.getItem(cache) ?? "{}") as Record<string, { from: string }>);
  expect([kept.length, kept.at(-1)?.from]).toEqual([20, new Date(2026, 0, 6).toISOString()]);
});

it("names the field that a report lacks", () => {
  const report = {
    openedAt: "",
    closedAt: "",
    openingFloat: 1,
    closingFloat: "1",
    totalCash: 1,
    totalCard: 1,
    totalRevenue: 1,
    totalOrders: 1,
  };

  expect(() => parseZReport(report)).toThrow(/^Rapport Z invalide: cashDifference: /);
  expect(parseZReport({ ...report, cashDifference: "0.00", more: 1 })).toMatchObject({
    more: 1,
    cashDifference: "0.00",
  });
});

it("offers the periods that the calendar has", () => {
  const now = new Date(2024, 4, 10, 15, 42);
  expect(quickPeriodRange("week", now)).toEqual(["2024-05-04T00:00", "2024-05-10T15:42"]);
  expect(quickPeriodRange("yesterday", new Date(2024, 0, 1))).toEqual(["2023-12-31T00:00", "2023-12-31T23:59"]);
  expect(quickPeriodRange("month", now)).toEqual(["2024-04-11T00:00", "2024-05-10T15:42"]);
  // One in the morning, on an evening that began the day before.
  expect(quickPeriodRange("week", new Date(2024, 4, 11, 1), { dayStartMinutes: 240 })).toEqual([
    "2024-05-04T00:00",
    "2024-05-11T01:00",
  ]);
  expect(zLevelPeriodRange("MONTHLY", new Date(2024, 1, 29))).toEqual(["2024-02-01T00:00", "2024-02-29T23:59"]);
  expect(zLevelPeriodRange("QUARTERLY", now)).toEqual(["2024-04-01T00:00", "2024-06-30T23:59"]);
  expect(zLevelPeriodRange("YEARLY", now)).toEqual(["2024-01-01T00:00", "2024-12-31T23:59"]);
  expect(new Date(periodEndIso("2024-05-10T23:59")).getTime()).toBe(new Date(2024, 4, 10, 23, 59, 59, 999).getTime());
  expect(compactPeriodStamp("2024-05-10T23:59")).toBe("202405102359");
});

it("words movement reasons and printer failures", () => {
  localStorage.clear();
  expect(
    ["Retrait coffre — a — b", "Acompte imputé commande 12", "Pourboire", undefined].map(formatMovementReason),
  ).toEqual(["Retrait coffre — a — b", "Acompte imputé commande 12", "Pourboire", ""]);
  expect(
    [new Error("Error: plus de papier"), { error: "capot" }, { message: "froid" }, "Error:", null].map((failure) =>
      ticketPrintFailureText("X", failure),
    ),
  ).toEqual([
    "Ticket X non imprime — plus de papier",
    "Ticket X non imprime — capot",
    "Ticket X non imprime — froid",
    "Ticket X non imprime — verifiez l imprimante configuree",
    "Ticket X non imprime — verifiez l imprimante configuree",
  ]);
});
