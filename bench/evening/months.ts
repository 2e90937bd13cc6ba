import { businessDayBounds, shiftDateKey } from "@/core/time";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, soldAt } from "../../server/model";
import { startServer } from "../../server/server";
import { demoClient } from "../../server/testing/demoClient";
import { TIME_ZONE, wallClock } from "./clock";
import type { Evening } from "./evening";
import { cents, money, sum } from "./money";
import { isTurnover, isWithin } from "./reports";

const WEEKS_LATER_MS = 40 * 86_400_000;

/** When its months are over, their closings are what was sold in their days, and nothing is declared twice. */
export async function monthProblems(dataDir: string, evenings: readonly Evening[]): Promise<string[]> {
  const now = wallClock(dataDir);
  const server = await startServer({ dataDir, port: 0, now: () => new Date(now().getTime() + WEEKS_LATER_MS) });
  const problems: string[] = [];

  const compare = (what: string, seen: number, expected: number) => {
    if (seen !== expected) problems.push(`${what}: ${money(seen)} in place of ${money(expected)}`);
  };

  try {
    const manager = demoClient(server);

    const ask = async (method: "GET" | "POST", path: string, body?: unknown) => {
      const answer = await manager(method, path, body);
      if (answer.status !== 200) problems.push(`${path}: ${answer.status} ${JSON.stringify(answer.body)}`);
      return answer.body;
    };

    const legs = kinds(server.context.store).payments.list(COMPTOIR.id).filter(isTurnover);

    const spanOf = (first: string, last: string) => {
      const { start, end } = businessDayBounds(first, last, TIME_ZONE, 0);
      return { from: start.toISOString(), to: new Date(end.getTime() - 1).toISOString() };
    };

    for (const month of new Set(evenings.map(({ date }) => date.slice(0, 7)))) {
      const first = `${month}-01`;
      const last = shiftDateKey(`${shiftDateKey(first, -31).slice(0, 7)}-01`, 1);
      let days = 0;

      for (let day = first; day <= last; day = shiftDateKey(day, -1)) {
        const span = spanOf(day, day);
        const { report } = await ask("GET", `/api/admin/cash/report?zLevel=DAILY&from=${span.from}&to=${span.to}`);
        days += cents(report.totalRevenue);
        if (!evenings.some(({ date }) => date === day)) continue;

        const { report: frozen } = await ask("POST", "/api/admin/cash/z-closures", { level: "DAILY", ...span });
        compare(`Frozen Z of ${day}`, cents(frozen.totalRevenue), cents(report.totalRevenue));
      }

      const { report } = await ask("POST", "/api/admin/cash/z-closures", { level: "MONTHLY", ...spanOf(first, last) });
      compare(`Monthly Z of ${month}`, cents(report.totalRevenue), days);

      const [year, number] = month.split("-").map(Number);
      const { closing } = await ask("POST", "/api/admin/fiscal/monthly-closing", { year, month: number });
      const { start, end } = businessDayBounds(first, last, TIME_ZONE, 0);
      const sold = legs.filter((leg) => isWithin({ start, end }, soldAt(leg)));
      compare(
        `Official closing of ${month}`,
        cents(closing.totalTTC),
        sum(sold, (leg) => leg.amount - leg.tip),
      );
      compare(`Net and VAT of ${month}`, cents(closing.totalHT + closing.totalTVA), cents(closing.totalTTC));
    }

    const { valid } = await ask("GET", "/api/admin/fiscal/chain-status");
    if (!valid) problems.push("The journal is not sound after the closings of the months");
    return problems;
  } finally {
    await server.close();
  }
}
