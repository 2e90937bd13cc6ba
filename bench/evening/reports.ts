import { businessDayBounds } from "@/core/time";
import { type OrderRecord, type PaymentRecord, soldAt } from "../../server/model";
import type { DemoClient } from "../../server/testing/demoClient";
import { TIME_ZONE } from "./clock";
import type { Evening } from "./evening";
import { cents, centsOf, money, sum } from "./money";

const FIGURES = [
  "totalRevenue",
  "totalCash",
  "totalCard",
  "totalOrders",
  "totalTips",
  "totalRefunds",
  "expectedCash",
] as const;
/** Nobody is there when a day ends and the next one begins. */
const NIGHT = 6 * 60;

type Compare = (what: string, seen: number, expected: number) => void;

/** Money that is no advance for an order still to be paid. */
export const isTurnover = ({ kind }: PaymentRecord): boolean => kind !== "DEPOSIT" && kind !== "TABLE_PARTIAL";
export const isWithin = ({ start, end }: { start: Date; end: Date }, at: string): boolean =>
  at >= start.toISOString() && at < end.toISOString();

/** Each closing against the money that its till took since the one before. */
function checkClosings({ date, closings }: Evening, legs: readonly PaymentRecord[], compare: Compare): void {
  for (const { till, deviceId, x, z } of closings) {
    const name = `${till}, ${date}`;
    const own = legs.filter((leg) => leg.deviceId === deviceId && leg.at >= z.openedAt && leg.at < z.closedAt);
    const turnover = own.filter(isTurnover);
    compare(
      `Revenue of ${name}`,
      cents(z.totalRevenue),
      sum(turnover, (leg) => leg.amount - leg.tip),
    );
    compare(
      `Cash of ${name}`,
      cents(z.totalCash),
      sum(turnover, (leg) => (leg.method === "CASH" ? leg.amount : 0)),
    );
    compare(
      `Drawer of ${name}`,
      cents(z.expectedCash),
      cents(150) + sum(own, (leg) => (leg.method === "CASH" ? leg.amount : 0)),
    );
    compare(`Drawer of ${name} after its closing`, cents(z.cashDifference), cents(200 - z.expectedCash));
    for (const figure of FIGURES) compare(`${figure} of ${name}: Z after X`, cents(z[figure]), cents(x[figure]));
    compare(`Sales and delivery of ${name}`, cents(z.sales.netSales + z.sales.deliveryFees), cents(z.totalRevenue));
    compare(`Net and VAT of ${name}`, cents(z.sales.totalHT + z.sales.totalTVA), cents(z.totalRevenue));
    compare(
      `Gross sales less discounts of ${name}`,
      cents(z.sales.grossSales - z.sales.discounts.total),
      cents(z.sales.netSales),
    );
  }
}

export async function checkReports(
  manager: DemoClient,
  evenings: readonly Evening[],
  orders: readonly OrderRecord[],
  legs: readonly PaymentRecord[],
  problems: string[],
): Promise<void> {
  const compare: Compare = (what, seen, expected) => {
    if (seen !== expected) problems.push(`${what}: ${money(seen)} in place of ${money(expected)}`);
  };

  const get = async (path: string) => (await manager("GET", path)).body;
  const official: Array<{ date: string; totalTTC: number }> = (await get("/api/admin/fiscal/z-closings")).data;
  let revenue = 0;

  for (const [index, evening] of evenings.entries()) {
    const { date } = evening;
    const night = businessDayBounds(date, date, TIME_ZONE, NIGHT);
    const ofDay = legs.filter((leg) => isWithin(night, leg.at));
    checkClosings(evening, legs, compare);
    const period = businessDayBounds(date, date, TIME_ZONE, 0);
    const { report } = await get(
      `/api/admin/cash/report?zLevel=DAILY&from=${period.start.toISOString()}&to=${new Date(period.end.getTime() - 1).toISOString()}`,
    );
    // An evening belongs to the day on which its drawer was opened.
    const opened = evenings.flatMap((each) => each.closings).filter(({ z }) => isWithin(night, z.openedAt));
    for (const figure of ["totalRevenue", "totalCash", "totalOrders"] as const)
      compare(
        `${figure} of ${date}`,
        cents(report[figure]),
        sum(opened, ({ z }) => z[figure]),
      );
    // What was paid on the web is in no drawer.
    const online = ofDay.filter(({ deviceId }) => deviceId === null);
    revenue += cents(report.totalRevenue) + sum(online, (leg) => leg.amount - leg.tip);
    // What is sold after midnight is the next day's there, whoever sold it. The last day is closed on the next one.
    const sold = legs.filter((leg) => isTurnover(leg) && isWithin(period, soldAt(leg)));
    if (index < evenings.length - 1)
      compare(
        `Official closing of ${date}`,
        sum(
          official.filter((closing) => closing.date === date),
          ({ totalTTC }) => totalTTC,
        ),
        sum(sold, (leg) => leg.amount - leg.tip),
      );
  }

  const sold = orders.filter((order) => order.isFinalized);
  compare(
    "Revenue by the orders",
    revenue,
    sum(sold, (order) => order.total - (order.refundedAmount ?? 0)),
  );
  const rows = String(await get("/api/admin/fiscal/export?format=csv"))
    .trim()
    .split("\n")
    .slice(1)
    .map((row) => row.split(";"));

  compare("Sales in the fiscal export", rows.filter((row) => row[3] === "Vente").length, sold.length);
  compare(
    "Total of the fiscal export",
    sum(rows, (row) => centsOf(row[9]) / 100),
    revenue,
  );
  const entries = String(await get("/api/admin/fiscal/fec"))
    .trim()
    .split("\r\n")
    .slice(1)
    .map((row) => row.split("\t"));
  const column = (index: number, account = "") =>
    sum(
      entries.filter((row) => row[4]?.startsWith(account)),
      (row) => centsOf(row[index]) / 100,
    );

  compare("Debits and credits", column(11), column(12));
  compare(
    "Turnover in the accounts",
    column(12, "707") + column(12, "445") - column(11, "707") - column(11, "445"),
    revenue,
  );
  const chain = await get("/api/admin/fiscal/chain-status");
  compare("Sound journal", chain.valid ? 1 : 0, 1);
}
