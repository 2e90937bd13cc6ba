import * as z from "zod/mini";
import { isRecord, toNumber } from "@/core/lib/json";
import { checkedRecord } from "@/core/lib/validation";

/** Amounts arrive as numbers or decimal texts; reports pass them on as they came. */
const amount = z.union([z.number(), z.string()]);
export type Amount = z.infer<typeof amount>;

export const Z_LEVELS = ["SESSION", "DAILY", "MONTHLY", "QUARTERLY", "YEARLY"] as const;
const zLevel = z.enum(Z_LEVELS);
export type ZLevel = z.infer<typeof zLevel>;

const cashMovement = z.looseObject({
  id: z.string(),
  type: z.enum(["IN", "OUT"]),
  amount,
  reason: z.string(),
  createdAt: z.string(),
});

export type CashMovementType = "IN" | "OUT";

/** Cash put into or taken out of the drawer other than by a sale. */
export interface CashMovement {
  id: string;
  type: CashMovementType;
  amount: number;
  reason: string;
  createdAt: string;
  [field: string]: unknown;
}

/** The sales figures that a report may carry. */
export interface ReportSalesFigures {
  grossSales: number;
  discounts: {
    free: number;
    line: number;
    formula: number;
    offers: number;
    group: number;
    manual: number;
    promo: number;
    loyalty: number;
    total: number;
  };
  deliveryFees: number;
  netSales: number;
  totalHT: number;
  vat: Array<{ rate: number; ht: number; tva: number }>;
  totalTVA: number;
}

/** The restaurant's totals since its first session. */
export interface GrandTotal {
  totalRevenue: number;
  totalCash: number;
  totalCard: number;
  totalOrders: number;
  totalRefunds: number;
  lastUpdatedAt?: string;
}

/** The sales figures are added up where they are shown. There is no other text among them. */
function figures(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(figures);
  if (isRecord(value)) return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, figures(inner)]));
  return typeof value === "string" ? toNumber(value) : value;
}

const sales = z.optional(
  z.pipe(
    z.unknown(),
    z.transform((value) => figures(value) as ReportSalesFigures),
  ),
);

const closureMarks = {
  closureId: z.optional(z.string()),
  periodKey: z.optional(z.string()),
  previousClosureHash: z.optional(z.string()),
  fiscalHash: z.optional(z.string()),
  zLevel: z.optional(zLevel),
  zNumber: z.optional(z.number()),
};

const zReport = z.looseObject({
  ...closureMarks,
  openedAt: z.string(),
  closedAt: z.string(),
  openingFloat: amount,
  closingFloat: amount,
  totalCash: amount,
  totalCard: amount,
  totalRevenue: amount,
  cashDifference: amount,
  totalOrders: z.number(),
  totalTips: z.optional(amount),
  totalMovementsIn: z.optional(amount),
  totalMovementsOut: z.optional(amount),
  expectedCash: z.optional(amount),
  movements: z.optional(z.array(cashMovement)),
  sales,
  grandTotal: z.optional(z.custom<Omit<GrandTotal, "lastUpdatedAt"> & { at?: string }>()),
});

/** The closing report of a session. */
export type ZReport = z.infer<typeof zReport>;

const xReport = z.looseObject({
  reportedAt: z.string(),
  openedAt: z.string(),
  totalCash: amount,
  totalCard: amount,
  totalRevenue: amount,
  totalOrders: z.number(),
  totalTips: z.optional(amount),
  totalMovementsIn: z.optional(amount),
  totalMovementsOut: z.optional(amount),
  expectedCash: z.optional(amount),
  sales,
});

/** The interim report of the open session. */
export type XReport = z.infer<typeof xReport>;

const periodReport = z.looseObject({
  ...closureMarks,
  type: z.literal("Z"),
  generatedAt: z.string(),
  from: z.string(),
  to: z.string(),
  openedAt: z.string(),
  totalCash: amount,
  totalCard: amount,
  totalRevenue: amount,
  totalTips: amount,
  totalMovementsIn: amount,
  totalMovementsOut: amount,
  expectedCash: amount,
  totalOrders: z.number(),
  movements: z.array(cashMovement),
  sourceClosureIds: z.optional(z.array(z.string())),
  closedAt: z.nullish(z.string()),
  reportedAt: z.nullish(z.string()),
  openingFloat: z.nullish(amount),
  closingFloat: z.nullish(amount),
  cashDifference: z.nullish(amount),
  sales,
  /** The period's real sales, when its closing was frozen before they ended. */
  liveTotals: z.optional(z.custom<{ totalRevenue: Amount; totalOrders: number }>()),
});

/** A closing over a period, computed or frozen. */
export type PeriodReport = z.infer<typeof periodReport>;

export const parseZReport = (value: unknown): ZReport => checkedRecord("Rapport Z", zReport, value);
export const parseXReport = (value: unknown): XReport => checkedRecord("Rapport X", xReport, value);
export const parsePeriodReport = (value: unknown): PeriodReport =>
  checkedRecord("Rapport de periode", periodReport, value);

/** A finite number as it comes, a text that reads as one converted, anything else 0. */
function movementAmount(value: unknown): number {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : 0;
}

export const normalizeMovement = (movement: Omit<CashMovement, "amount"> & { amount?: unknown }): CashMovement => ({
  ...(movement as CashMovement),
  amount: movementAmount(movement.amount),
});

export const parseCashMovements = (value: unknown): CashMovement[] =>
  checkedRecord("Liste des mouvements de caisse", z.array(cashMovement), value).map(normalizeMovement);
