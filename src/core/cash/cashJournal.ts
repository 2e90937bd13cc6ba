export type CashControlKind = "Remboursement" | "Remise" | "Offert";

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
  amount: number;
}

export interface CashControlsJournal {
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
