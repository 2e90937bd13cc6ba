import { readFileSync } from "node:fs";

/** A measurement in the unit of its budget, or a condition that holds or does not. */
export type Figure = { amount: number; unit: "ms" | "s" | "kB" } | { text: string; isMet: boolean };

/** Measurements by what a person feels: the first column of the table of budgets. */
export type Figures = Record<string, Figure>;

interface Budget {
  name: string;
  budget: string;
}

/** The budgets stand once, where people read them. */
export function readBudgets(heading = "Budgets"): Budget[] {
  const page = readFileSync(new URL("../docs/speed.md", import.meta.url), "utf8");
  const [section = ""] = page.slice(page.indexOf(`\n## ${heading}\n`) + 1).split("\n## ");
  const rows = [...section.matchAll(/^\| (.+?) \| (.+?) \|$/gm)].map(([, name = "", budget = ""]) => ({
    name,
    budget,
  }));

  return rows.slice(1).filter(({ name }) => !name.startsWith("---"));
}

const writtenAmount = (amount: number): string => (amount < 10 ? amount.toFixed(2) : Math.round(amount).toString());

export function judge(budget: string, figure: Figure | undefined): { text: string; isMet: boolean } {
  if (!figure) return { text: "not measured", isMet: false };
  if ("text" in figure) return figure;

  const [limit, unit] = budget.split(" ");
  const isMet = unit === figure.unit && figure.amount <= Number(limit);
  return { text: `${writtenAmount(figure.amount)} ${figure.unit}`, isMet };
}

const sorted = (values: readonly number[]) => [...values].sort((a, b) => a - b);

export function percentile(values: readonly number[], share: number): number {
  if (values.length === 0) throw new Error("Nothing was measured");
  return sorted(values)[Math.min(values.length - 1, Math.ceil(values.length * share) - 1)] as number;
}

/** A time, and how long a fixed piece of work took just before and after it. */
export interface PacedTime {
  time: number;
  pace: number;
}

/**
 * What the fixed piece of work takes on the tablet that the budgets are for. A developer's machine of today takes
 * 23 ms, slowed four times and with nobody else on it.
 */
const TABLET_PACE_MS = 20;

export const onTablet = ({ time, pace }: PacedTime): number => (time * TABLET_PACE_MS) / pace;

/**
 * Each step as it would have been on that tablet, the middle of all rounds. Others on the same machine slow it down by
 * half and more, for seconds or for a whole run, and the fixed piece of work with it.
 */
export const middleOnTablet = (rounds: readonly (readonly PacedTime[])[]): number[] =>
  (rounds[0] ?? []).map((_, step) => percentile(rounds.flatMap((times) => times[step] ?? []).map(onTablet), 0.5));
