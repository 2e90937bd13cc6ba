import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { businessDateOf } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { startReadingThread } from "../../../server/testing/demoClient";
import { placeZones } from "./customers/catchmentGeometry";
import { useStatsData } from "./data/useStatsData";
import { compareByName, mergeDaySeries, weekdayAverages } from "./history/comparison";
import { formatRoi } from "./offers/OfferBalanceTable";
import { PaymentsStats } from "./PaymentsStats";
import { groupCategorySales } from "./products/categorySales";
import { StatsPage } from "./StatsPage";

let backEnd: BackEnd;
/** By how much this page's clock is ahead of the restaurant's. */
let tabletAhead = 0;
/** What the server answers in place of its figures, by the end of the path. */
let otherAnswers: Readonly<Record<string, unknown>> = {};
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) =>
      void app.addHook("onSend", async ({ url }, reply, payload) => {
        reply.header("date", new Date(Date.now() - tabletAhead).toUTCString());
        const answer = otherAnswers[url.replace(/\?.*/, "").replace(/.*\//, "")];
        return answer === undefined ? payload : JSON.stringify(answer);
      }),
  });
  await startReadingThread(backEnd);
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  otherAnswers = {};
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

describe("the figures of a period", () => {
  it("say which of them could not be read, once, and keep the others", async () => {
    backEnd.faults.dropAnswer = ({ url }) => url.includes("payment-methods");
    const { result } = renderHook(() => useStatsData("2026-03-01", "2026-03-02"));
    await vi.waitFor(() => expect(result.current.isLoading).toBe(false));
    expect(result.current).toMatchObject({
      unread: ["paymentMethods"],
      paymentMethods: {},
      heatmap: { matrix: expect.any(Array) },
    });
    expect(notifStore.getState().notifs).toHaveLength(1);
  });

  it("may lack what is 0 or unknown, but an answer of another shape is none", async () => {
    otherAnswers = {
      "top-products": { data: [{ name: "Burger", quantity: 2, revenue: "21.50", categoryId: null }] },
      "payment-methods": { data: { CASH: { total: 21.5, count: 1 } } },
      "period-comparison": { data: { previous: { revenue: 12 } } },
      "revenue-by-hour": { data: "maintenance" },
      "hourly-heatmap": {},
    };
    const { result } = renderHook(() => useStatsData("2026-03-01", "2026-03-02"));
    await vi.waitFor(() => expect(result.current.isLoading).toBe(false));
    expect(result.current).toMatchObject({
      topProducts: [{ name: "Burger", revenue: 21.5, hasMargin: false, margin: null }],
      periodComparison: { previous: { revenue: 12, orders: 0 } },
      unread: ["hourlyData", "heatmap"],
    });
    expect(result.current.paymentMethods).toEqual({ CASH: { total: 21.5, count: 1 } });
  });

  it("are those of the period chosen last, whatever answer comes last", async () => {
    const { result, rerender } = renderHook(({ day }) => useStatsData(day, day), {
      initialProps: { day: "2026-03-01" },
    });

    rerender({ day: "2026-03-02" });
    await vi.waitFor(() => expect(result.current.isLoading).toBe(false));
    expect(result.current.comparison?.date).toBe("2026-03-02");
  });
});

it("opens on the tab of its address, and offers no history without an imported report", async () => {
  render(
    <MemoryRouter initialEntries={["/stats?tab=customers"]}>
      <StatsPage />
    </MemoryRouter>,
  );
  expect(screen.getByRole("tab", { name: "Clients" }).getAttribute("aria-selected")).toBe("true");
  expect(await screen.findByText("Aucun client identifié sur cette période")).toBeTruthy();
  expect(screen.queryByRole("tab", { name: "Historique" })).toBeNull();
});

it("stays on the restaurant's day on a tablet whose clock is a day ahead", async () => {
  const reads = vi.spyOn(getClient(), "get");
  const asked = () =>
    reads.mock.calls.flatMap(([url, config]) =>
      url.includes("daily-comparison") ? String(asRecord(config?.params).date) : [],
    );
  const hearTheTime = () => getClient().get("/api/admin/stats/legacy-reports");
  tabletAhead = 86_400_000;
  await hearTheTime();
  const today = businessDateOf(currentTime(), "Europe/Paris");
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  render(
    <MemoryRouter initialEntries={["/stats"]}>
      <StatsPage />
    </MemoryRouter>,
  );
  await vi.waitFor(() => expect(asked()).toEqual([today]));
  act(() => void vi.advanceTimersByTime(60_000));
  vi.useRealTimers();
  await vi.waitFor(() => expect(asked()).toEqual([today, today]));
  reads.mockRestore();
  tabletAhead = 0;
  await hearTheTime();
});

it("shows no turnover of 0 € when the turnover could not be read", async () => {
  backEnd.faults.dropAnswer = ({ url }) => url.includes("payment-methods");
  render(
    <MemoryRouter initialEntries={["/stats"]}>
      <StatsPage />
    </MemoryRouter>,
  );
  expect(await screen.findByText("Certaines statistiques n'ont pas pu etre chargees", { selector: "p" })).toBeTruthy();
  expect(screen.queryByText("CA période")).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  fireEvent.click(screen.getByRole("button", { name: "Reessayer" }));
  expect(await screen.findByText("CA période")).toBeTruthy();
});

it("names on paper the hours that the figures are of, and no period over the customers of thirty days", async () => {
  render(
    <MemoryRouter initialEntries={["/stats"]}>
      <StatsPage />
    </MemoryRouter>,
  );
  const heading = () => screen.getByText(/^Statistiques · /).textContent;
  // The accountant's files go by whole days.
  const ofFiles = () => screen.queryByText(/^Excel, CSV et FEC contiennent les journées entières/);
  expect(ofFiles()).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Heure de début" }));
  fireEvent.click(screen.getByRole("button", { name: "18" }));
  fireEvent.click(screen.getByRole("button", { name: ":30" }));
  expect(heading()).toMatch(/^Statistiques · Vue d'ensemble · .* 18:30 au .* 00:00$/);
  expect(ofFiles()).toBeTruthy();
  fireEvent.click(screen.getByRole("tab", { name: "Clients" }));
  expect(heading()).toBe("Statistiques · Clients");
});

it("offers the accountant's files to those who may have them", async () => {
  const open = () =>
    render(
      <MemoryRouter initialEntries={["/stats"]}>
        <StatsPage />
      </MemoryRouter>,
    );

  open();
  expect(await screen.findByRole("button", { name: "FEC" })).toBeTruthy();
  cleanup();
  const { user } = authStore.getState();
  authStore.setState({ user: user && { ...user, role: "MANAGER" } });
  permissionsStore.setState({ mine: ["access_stats"] });
  open();
  expect(await screen.findByRole("button", { name: "Actualiser" })).toBeTruthy();
  for (const name of ["Excel", "CSV", "FEC"]) expect(screen.queryByRole("button", { name })).toBeNull();
  authStore.setState({ user });
  permissionsStore.setState({ mine: null });
});

it("lists by which ways more was given back than taken: the payments add up to the turnover", () => {
  const paymentMethods = { CREDIT_NOTE: { total: -6, count: 0 }, CASH: { total: 26, count: 2 } };
  const { container } = render(<PaymentsStats paymentMethods={paymentMethods} totalRevenue={20} totalOrders={2} />);
  expect([...container.querySelectorAll("li strong")].map(({ textContent }) => textContent)).toEqual([
    "26.00 €",
    "-6.00 €",
  ]);
  expect(container.querySelectorAll("circle[stroke-dasharray]")).toHaveLength(1);
});

it("puts subcategories into the category above, without a tail of digits", () => {
  const row = (categoryId: string | null, name: string, revenue: number, parentId: string | null = null) => ({
    categoryId,
    name,
    parentId,
    parentName: parentId && "Boissons",
    quantity: 1,
    revenue,
    products: 1,
  });
  const rows = [row("b", "Boissons", 10.1), row("bc", "Boissons chaudes", 20.2, "b"), row(null, "Hors catégorie", 1)];
  expect(
    groupCategorySales(rows, "category").map(({ label, categoryIds, revenue }) => [label, categoryIds, revenue]),
  ).toEqual([
    ["Boissons", ["b", "bc"], 30.3],
    ["Hors catégorie", [], 1],
  ]);
  expect(groupCategorySales(rows, "subcategory").map(({ label }) => label)).toEqual([
    "Boissons › Boissons chaudes",
    "Boissons",
    "Hors catégorie",
  ]);
});

it("compares the former till with this one by the open day", () => {
  expect(
    mergeDaySeries([{ date: "2025-03-30", revenue: 5 }], [{ date: "2025-04-02", revenue: 7 }]).map(
      ({ legacy, varno }) => [legacy, varno],
    ),
  ).toEqual([
    [5, null],
    [null, null],
    [null, null],
    [null, 7],
  ]);
  expect(
    compareByName(
      [{ name: " Burger ", revenue: 300 }],
      10,
      [
        { name: "burger", revenue: 45 },
        { name: "Wrap", revenue: 6 },
      ],
      3,
    ),
  ).toEqual([
    { name: "Burger", legacyPerDay: 30, varnoPerDay: 15, evolution: -50 },
    { name: "Wrap", legacyPerDay: null, varnoPerDay: 2, evolution: null },
  ]);
  const [monday, tuesday] = weekdayAverages([
    { date: "2025-03-31", revenue: 10 },
    { date: "2025-04-07", revenue: 0 },
  ]);

  expect([monday, tuesday]).toEqual([
    { weekday: 0, days: 1, average: 10 },
    { weekday: 1, days: 0, average: 0 },
  ]);
});

it("draws the catchment area to scale", () => {
  const zone = (code: string, lat: number | null, distanceKm: number | null) => ({
    code,
    city: null,
    customers: 4,
    lat,
    lng: lat && 4.83,
    distanceKm,
  });
  const { rings, discs } = placeZones({ lat: 45.77, lng: 4.83 }, [
    zone("69001", 45.77, 0),
    zone("69009", 45.77 + 7.4 / 111.32, 7.4),
    zone("75001", null, null),
  ]);

  expect(rings).toEqual([3, 6, 9]);
  expect(discs.map(({ code, x, y }) => [code, Math.round(x), Math.round(y)])).toEqual([
    ["69001", 320, 220],
    ["69009", 320, 72],
  ]);
  expect([3.25, 2, null].map(formatRoi)).toEqual(["3,3x", "2,0x", "—"]);
});
