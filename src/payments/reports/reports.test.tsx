import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import type { PeriodReport } from "@/core/cash/reports";
import { notifStore } from "@/core/notify/notifStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { businessDateOf } from "@/core/time";
import { compareClocks } from "@/core/time/clock";
import { cashKinds } from "../../../server/cash/records";
import { startReadingThread } from "../../../server/testing/demoClient";
import { cashSessionStore } from "../session/cashSessionStore";
import { CashReportsPage } from "./CashReportsPage";
import { reportCsv, reportFileName, reportHtml, reportSheets } from "./reportExport";
import { useCashReports } from "./useCashReports";

const movement = (reason: string) => ({
  id: reason,
  type: "OUT" as const,
  amount: "3.5",
  reason,
  createdAt: "2026-03-02T10:00:00Z",
});
const REPORT: PeriodReport = {
  type: "Z",
  generatedAt: "2026-03-02T22:00:00Z",
  from: "2026-03-01T23:00:00Z",
  to: "2026-03-02T22:59:59.999Z",
  openedAt: "2026-03-02T09:00:00Z",
  totalRevenue: "100.5",
  totalCash: 60,
  totalCard: 40.5,
  totalTips: 0,
  totalMovementsIn: 0,
  totalMovementsOut: 7,
  expectedCash: 53,
  totalOrders: 8,
  movements: [movement('=HYPERLINK("x")\nici'), movement("<b>Pain</b>")],
};

it("writes the same figures into every file, and runs nothing that somebody typed", () => {
  const csv = reportCsv(REPORT);
  const lines = csv.split("\n");
  expect([csv.startsWith("\uFEFFsection;ligne;"), lines.length, csv.endsWith("\n")]).toEqual([true, 1 + 11 + 2, false]);
  expect(lines[1]).toContain('"CA total TTC";"100.50";"EUR";"";""');
  expect(lines[4]).toContain('"Commandes";"8";"";');
  expect(lines[9]).toContain('"Fond ouverture";"";"EUR"');
  expect(lines[12]).toContain(`"'=HYPERLINK(""x"") ici";"3.50"`);

  const [summary, movements] = reportSheets(REPORT);
  expect(summary?.rows.slice(3, 5)).toEqual([
    ["CA total TTC", 100.5, "EUR"],
    ["Especes", 60, "EUR"],
  ]);
  expect(summary?.rows[11]).toEqual(["Fond ouverture", null, "EUR"]);
  expect(movements?.rows[1]?.slice(1)).toEqual(["OUT", '=HYPERLINK("x")\nici', 3.5, "EUR"]);

  const html = reportHtml(REPORT);
  expect(html).toContain("&lt;b&gt;Pain&lt;/b&gt;");
  expect(html).toContain('<td>Fond ouverture</td><td class="value">-</td>');
  expect(reportFileName({ zLevel: "DAILY" }, "2026-03-02T00:00", "2026-03-02T23:59", "csv")).toBe(
    "rapport-DAILY-202603020000-202603022359.csv",
  );
  expect(reportFileName({}, "2026-03-02T00:00", "2026-03-02T23:59", "xlsx")).toMatch(/^rapport-Z-/);
});

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await startReadingThread(backEnd);
});
afterEach(() => {
  cleanup();
  vi.unstubAllEnvs();
});
afterAll(() => backEnd.dispose());

const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));
const lastToast = () => notifStore.getState().notifs.at(-1)?.message;

it("begins with the restaurant's day on a tablet whose clock is a day ahead", () => {
  const yesterday = new Date(Date.now() - 86_400_000);
  compareClocks(yesterday.toUTCString(), Date.now());
  const { result } = renderHook(() => useCashReports());
  compareClocks(new Date().toUTCString(), Date.now());
  expect(result.current.start).toBe(`${businessDateOf(yesterday, "Europe/Paris")}T00:00`);
});

it.each([
  ["a day", "DAILY", ["2025-02-10"], "2025-02-10"],
  ["a month, and the one after it", "MONTHLY", ["2025-02-01", "2025-03-01"], "2025-03-31"],
  ["a month, after a start within another one", "MONTHLY", ["2025-01-15", "2025-02-01"], "2025-02-28"],
  ["a month, after the start was cleared", "MONTHLY", ["", "2024-02-01"], "2024-02-29"],
  ["a quarter", "QUARTERLY", ["2025-10-01"], "2025-12-31"],
  ["a year", "YEARLY", ["2024-01-01"], "2024-12-31"],
] as const)("asks for all of %s that somebody names by its first day", (_, level, starts, end) => {
  const { result } = renderHook(() => useCashReports());
  act(() => result.current.chooseLevel(level));
  for (const day of starts) act(() => result.current.setStart(day && `${day}T00:00`));
  expect(result.current.end).toBe(`${end}T23:59`);
  // An end that they chose themselves stays.
  act(() => result.current.setEnd("2025-12-24T18:00"));
  act(() => result.current.setStart("2023-01-01T00:00"));
  expect(result.current.end).toBe("2025-12-24T18:00");
});

it.each(["Europe/Paris", "America/Los_Angeles", "Asia/Tokyo"])(
  "freezes a day once, and offers nothing to freeze where nothing was closed, on a device set to %s",
  async (zone) => {
    vi.stubEnv("TZ", zone);
    const bistro = zone.toLowerCase().replaceAll(/[^a-z]/g, "-");
    backEnd.addMember(bistro, `ana@${bistro}.test`);
    await signIn(`ana@${bistro}.test`);
    render(<CashReportsPage />, { wrapper: MemoryRouter });
    await screen.findByText("Aucun Z enregistre.");
    await press("Consulter le Z journalier");
    expect(await screen.findByRole("button", { name: "Aucun Z a figer" })).toHaveProperty("disabled", true);

    await cashSessionStore.getState().openSession(100);
    await cashSessionStore.getState().closeSession(90);
    await press("7 jours");
    await press("Figer le Z journalier");
    expect(lastToast()).toMatch(/^Un Z journalier se fige jour par jour/);
    await press("Aujourd hui");
    await press("Figer le Z journalier");
    await vi.waitFor(() => expect(lastToast()).toMatch(/^Cette journée n'est pas terminée/));
    const { sessions } = cashKinds(backEnd.context.store);
    for (const session of sessions.list(bistro))
      sessions.put(bistro, { ...session, openedAt: new Date(Date.parse(session.openedAt) - 86_400_000).toISOString() });
    await press("Hier");
    await press("Figer le Z journalier");
    await screen.findByRole("heading", { name: "Z journalier #1" });
    expect(lastToast()).toBe("Z periode fige et archive");
    screen.getByText(/ 00:00:00 - .* 23:59:59/);
    await press("Figer le Z journalier");
    await screen.findByRole("button", { name: "Figer le Z journalier" });
    expect(lastToast()).toBe("Z deja fige pour cette periode");
  },
);
