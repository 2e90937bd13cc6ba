import type { ReportSalesFigures } from "@/core/cash/reports";
import type { Store } from "../kernel/store";

export type Level = "DAY" | "MONTH" | "YEAR";

/** What was sold in a business day, month or year, whatever the tills had closed by then. It never changes. */
export interface FiscalClosingRecord {
  id: string;
  level: Level;
  /** YYYY-MM-DD, YYYY-MM or YYYY. */
  period: string;
  /** Of a day or a month: the moments between which it lay. It keeps them, at whatever hour days begin since. */
  from?: string;
  to?: string;
  closedAt: string;
  totalTTC: number;
  totalHT: number;
  totalTVA: number;
  vat: ReportSalesFigures["vat"];
  totalRefunds: number;
  orderCount: number;
  /** The closings that it adds up. */
  sources?: string[];
  previousClosureHash?: string;
  fiscalHash: string;
}

export const closingsOf = (store: Store) =>
  store.kind<FiscalClosingRecord>("fiscal-closing", {
    ref: (closing) => closing.period,
    state: (closing) => closing.level,
    at: (closing) => closing.period,
  });
