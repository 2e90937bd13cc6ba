/**
 * "Annulation": taken off a bill although the kitchen had it. "À vérifier": made offline, and not as the back end would
 * have let it pass.
 */
export type CashControlKind = "Remboursement" | "Remise" | "Offert" | "Annulation" | "À vérifier";

/** Money given away: a refund, a discount or an item offered. */
export interface CashControlEntry {
  id: string;
  createdAt: string;
  kind: CashControlKind;
  orderNumber?: string;
  detail?: string;
  reason?: string;
  /** Who did it. */
  operator?: string;
  /** Who rang up what somebody else had granted. */
  rungUpBy?: string;
  amount: number;
}

export interface CashControls {
  entries: CashControlEntry[];
  totals: Partial<Record<CashControlKind, { count: number; amount: number }>>;
}

export interface SettledDeferredOrder {
  id: string;
  orderNumber: string;
  displayOrderNumber?: string;
  customerName?: string | null;
  customerPhone?: string | null;
  settledAt: string;
  total: number;
}

/** Orders that were to be paid later and have been, with how well that works. */
export interface DeferredOrdersSummary {
  stats: { settledThisMonth: { count: number; amount: number }; recoveryRate: number | null };
  settled: SettledDeferredOrder[];
}

export interface FiscalChainStatus {
  valid: boolean;
  /** How many orders were found to be as they were sold. */
  totalOrders: number;
  /** The first order, or closing, that no longer is. */
  brokenAt?: string;
}

/**
 * An official closing of a day (`date`) or of a month (`year` and `month`), with the hash that ties it to the ones
 * before.
 */
export interface FiscalClosing {
  id: string;
  date?: string;
  year?: number;
  month?: number;
  totalTTC: number;
  orderCount: number;
  closingHash: string;
}
