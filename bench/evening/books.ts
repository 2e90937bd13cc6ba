import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { businessDateOf } from "@/core/time";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, type OrderRecord, type PaymentRecord } from "../../server/model";
import { startServer } from "../../server/server";
import { type DemoClient, demoClient } from "../../server/testing/demoClient";
import { centsOf, type Sale } from "./cashier";

const cents = (amount: number): number => Math.round(amount * 100);
const sum = <T>(list: readonly T[], amount: (entry: T) => number): number => list.reduce((total, entry) => total + cents(amount(entry)), 0);
const money = (amount: number) => (amount / 100).toFixed(2);

/** Reads the tickets as they come: the virtual printers keep only the last ones. */
export class Tickets {
  private readonly read = new Map<string, string>();
  private readonly timer: ReturnType<typeof setInterval>;

  constructor(private readonly dataDir: string) {
    this.timer = setInterval(() => this.collect(), 500);
  }

  private collect(): void {
    for (const printer of ["comptoir", "cuisine"]) {
      const folder = join(this.dataDir, "printers", printer);
      if (!existsSync(folder)) continue;
      for (const name of readdirSync(folder)) {
        const key = `${printer}/${name}`;
        if (!name.endsWith(".txt") || this.read.has(key)) continue;
        const text = readFileSync(join(folder, name), "utf8");
        if (text.endsWith("\n")) this.read.set(key, text);
      }
    }
  }

  of(printer: "comptoir" | "cuisine"): string[] {
    this.collect();
    return [...this.read].filter(([key]) => key.startsWith(printer)).map(([, text]) => text);
  }

  stop(): void {
    clearInterval(this.timer);
  }
}

export interface Evening {
  sales: readonly Sale[];
  /** The marks of the orders that guests placed at their tables themselves. */
  outside: readonly string[];
  /** The till of each device. */
  devices: ReadonlyMap<string, string>;
  tickets: Tickets;
  /** Everything that the tills said. */
  heard: readonly string[];
}

/** An order whose card was refused awaits another payment. */
const isSold = ({ payment, said }: Sale) => payment !== "later" && !said.some((text) => /conservee en attente/.test(text));

/** What an order costs that was not paid after all: without the credit note, and by the server's prices where the till had old ones. */
function unpaidTotal({ said, due }: Sale): number {
  const total = /Total recalcule par le serveur : ([\d ]+\.\d\d) /.exec(said.join())?.[1];
  return total === undefined ? due + centsOf(/Avoir \S+ applique \(-([\d,]+)/.exec(said.join())?.[1] ?? "0") : centsOf(total);
}

/** Everything in which the cashiers, the back end, the reports and the printers do not agree. */
export async function disagreements(dataDir: string, evening: Evening): Promise<string[]> {
  const server = await startServer({ dataDir, port: 0 });
  const problems: string[] = [];
  const compare = (what: string, seen: number, expected: number) => {
    if (seen !== expected) problems.push(`${what}: ${money(seen)} in place of ${money(expected)}`);
  };
  try {
    const shared = kinds(server.context.store);
    const orders = shared.orders.list(COMPTOIR.id);
    const legs = shared.payments.list(COMPTOIR.id);
    const manager = demoClient(server);
    checkOrders(evening, orders, legs, problems);
    checkTickets(evening, orders, problems);
    await checkReports(manager, evening, orders, legs, compare);
    const balances = shared.loyaltyAccounts.list(COMPTOIR.id);
    const moves = shared.loyaltyTransactions.list(COMPTOIR.id);
    for (const { id, customerName, points } of balances) {
      const history = moves.filter(({ accountId }) => accountId === id).reduce((total, move) => total + move.points, 0);
      if (points !== history || points < 0) problems.push(`${customerName} has ${points} points, ${history} by their history`);
    }
    return problems;
  } finally {
    await server.close();
  }
}

/** What each guest was asked for is what the back end has, once. */
function checkOrders({ sales, outside }: Evening, orders: readonly OrderRecord[], legs: readonly PaymentRecord[], problems: string[]): void {
  const marks = new Set([...sales.map(({ mark }) => mark), ...outside]);
  for (const order of orders) if (!marks.has(order.kitchenNote ?? "")) problems.push(`Nobody sold #${order.displayOrderNumber} (${order.kitchenNote})`);
  for (const sale of sales) {
    const [order, ...others] = orders.filter(({ kitchenNote }) => kitchenNote === sale.mark);
    const name = `${sale.mark} (${sale.payment} on ${sale.till}: ${sale.said.join(" / ")})`;
    if (!order || others.length > 0) {
      problems.push(`${name} has ${others.length + (order ? 1 : 0)} orders`);
      continue;
    }
    const paid = legs.filter(({ orderId, kind }) => orderId === order.id && kind !== "REFUND");
    const asked = isSold(sale) ? sum(paid, (leg) => (leg.method === "CREDIT_NOTE" ? 0 : leg.amount)) : cents(order.total + order.tip);
    const due = isSold(sale) ? sale.due : unpaidTotal(sale);
    if (asked !== due) problems.push(`${name}: the guest owed ${money(due)}, the back end has ${money(asked)}`);
    if (isSold(sale) !== order.isFinalized) problems.push(`${name} is ${order.status}, ${order.paymentStatus}`);
    if (isSold(sale) && sum(paid, (leg) => leg.amount) !== cents(order.total + order.tip)) problems.push(`${name}: its payments are not its total`);
  }
}

/** One kitchen ticket an order, one receipt a payment. What is missing was said, with the number of the order. */
function checkTickets({ sales, outside, tickets, heard }: Evening, orders: readonly OrderRecord[], problems: string[]): void {
  const failures = heard.filter((text) => /impression|imprime|Imprimante/i.test(text));
  const numberOf = (mark: string) => {
    const offline = /Vente OFF-(\w+)/.exec(sales.find((sale) => sale.mark === mark)?.said.join() ?? "");
    return offline?.[1] ?? orders.find(({ kitchenNote }) => kitchenNote === mark)?.displayOrderNumber;
  };
  /** A ticket of a table is missed by the table's name: such a warning stands for one ticket only. */
  const wasSaidOfTable = (table: string) => {
    const index = failures.findIndex((text) => text.includes(`cuisine non imprime pour ${table} :`));
    if (index >= 0) failures.splice(index, 1);
    return index >= 0;
  };
  const wasSaid = (mark: string) => {
    const table = sales.find((sale) => sale.mark === mark)?.table;
    return failures.some((text) => new RegExp(`(#(OFF-)?|commande )${numberOf(mark)}\\b`).test(text)) || (table !== undefined && wasSaidOfTable(table));
  };
  const kitchen = tickets.of("cuisine");
  const cooked = sales.filter((sale) => isSold(sale) || sale.payment === "later");
  for (const mark of [...cooked.map((sale) => sale.mark), ...outside]) {
    const count = kitchen.filter((ticket) => new RegExp(`(?<!Q)${mark}`).test(ticket)).length;
    if (count !== 1 && !(count === 0 && wasSaid(mark))) problems.push(`${mark} (${numberOf(mark)}) has ${count} kitchen tickets`);
  }
  const receipts = tickets.of("comptoir");
  for (const sale of sales.filter((sold) => isSold(sold) && sold.payment !== "table")) {
    const order = orders.find(({ kitchenNote }) => kitchenNote === sale.mark);
    const isOffline = /Vente OFF-/.test(sale.said.join());
    const title = new RegExp(isOffline ? `N° ${numberOf(sale.mark)}\\s` : `Ticket fiscal N° ${order?.fiscalNumber}\\s`);
    const own = receipts.filter((receipt) => title.test(receipt));
    const [total] = own.map((receipt) => centsOf(/TOTAL TTC: +([\d ]+\.\d\d)/.exec(receipt)?.[1]));
    if (own.length !== 1) {
      if (own.length > 1 || !wasSaid(sale.mark)) problems.push(`${sale.mark} (${numberOf(sale.mark)}) has ${own.length} receipts`);
    } else if (order && total !== cents(order.total)) problems.push(`The receipt of ${sale.mark} says ${money(total ?? 0)}, the back end ${money(cents(order.total))}`);
  }
  for (const text of heard) if (text.startsWith("PAGE ERROR")) problems.push(text);
}

interface Report {
  totalRevenue: number;
  totalCash: number;
  totalCard: number;
  totalOrders: number;
  totalTips: number;
  totalRefunds: number;
  expectedCash: number;
  sales: { netSales: number; deliveryFees: number; totalHT: number; totalTVA: number; grossSales: number; discounts: { total: number } };
}

async function checkReports(manager: DemoClient, { devices }: Evening, orders: readonly OrderRecord[], legs: readonly PaymentRecord[], compare: (what: string, seen: number, expected: number) => void): Promise<void> {
  const get = async (path: string) => (await manager("GET", path)).body;
  const reports: Report[] = [];
  for (const [deviceId, till] of devices) {
    const { session } = await get(`/api/admin/cash/current-session?deviceId=${deviceId}`);
    const { xReport } = await get(`/api/admin/cash/x-report?sessionId=${session.sessionId}`);
    const { body } = await manager("POST", "/api/admin/cash/close", { sessionId: session.sessionId, closingFloat: xReport.expectedCash });
    const z: Report = body.zReport;
    const own = legs.filter((leg) => leg.deviceId === deviceId && leg.kind !== "DEPOSIT");
    compare(`Revenue of ${till}`, cents(z.totalRevenue), sum(own, (leg) => leg.amount - leg.tip));
    compare(`Cash of ${till}`, cents(z.totalCash), sum(own, (leg) => (leg.method === "CASH" ? leg.amount : 0)));
    for (const figure of ["totalRevenue", "totalCash", "totalCard", "totalOrders", "totalTips", "totalRefunds", "expectedCash"] as const) compare(`${figure} of ${till}: Z after X`, cents(z[figure]), cents(xReport[figure]));
    compare(`Sales and delivery of ${till}`, cents(z.sales.netSales + z.sales.deliveryFees), cents(z.totalRevenue));
    compare(`Net and VAT of ${till}`, cents(z.sales.totalHT + z.sales.totalTVA), cents(z.totalRevenue));
    compare(`Gross sales less discounts of ${till}`, cents(z.sales.grossSales - z.sales.discounts.total), cents(z.sales.netSales));
    reports.push(z);
  }
  const total = (figure: "totalRevenue" | "totalCash" | "totalOrders") => sum(reports, (report) => report[figure]);

  const day = businessDateOf(new Date(), "Europe/Paris", 5 * 60);
  const start = new Date(`${day}T00:00:00+01:00`);
  const period = `zLevel=DAILY&from=${start.toISOString()}&to=${new Date(start.getTime() + 86_399_999).toISOString()}`;
  const { report } = await get(`/api/admin/cash/report?${period}`);
  for (const figure of ["totalRevenue", "totalCash", "totalOrders"] as const) compare(`${figure} of the day`, cents(report[figure]), total(figure));

  const sold = orders.filter((order) => order.isFinalized);
  compare("Revenue by the orders", total("totalRevenue"), sum(sold, (order) => order.total - (order.refundedAmount ?? 0)));
  const rows = String(await get("/api/admin/fiscal/export?format=csv")).trim().split("\n").slice(1).map((row) => row.split(";"));
  compare("Sales in the fiscal export", rows.length, sold.length);
  compare("Total of the fiscal export", sum(rows, (row) => centsOf(row[8]) / 100), sum(sold, (order) => order.total));
  const entries = String(await get("/api/admin/fiscal/fec")).trim().split("\r\n").slice(1).map((row) => row.split("\t"));
  const column = (index: number, account = "") => sum(entries.filter((row) => row[4]?.startsWith(account)), (row) => centsOf(row[index]) / 100);
  compare("Debits and credits", column(11), column(12));
  compare("Turnover in the accounts", column(12, "707") + column(12, "445") - column(11, "707") - column(11, "445"), total("totalRevenue"));
  const chain = await get("/api/admin/fiscal/chain-status");
  compare("Sound journal", chain.valid ? 1 : 0, 1);
}
