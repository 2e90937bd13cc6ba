import type { CashMovementType, GrandTotal, ReportSalesFigures, ZLevel } from "@/core/cash/reports";
import type { Store } from "../kernel/store";

/** The stretch of time for which one till's drawer is accounted for. */
export interface CashSessionRecord {
  id: string;
  deviceId: string;
  openedAt: string;
  openingFloat: number;
  openedBy: string;
  closedAt?: string;
  closureId?: string;
  closedBy?: string;
  /** The till on which somebody closed it, when it was not its own. */
  closedFrom?: string;
}

/** To which session a payment belongs. Apart from the payment, which is sealed before the next session takes it. */
export interface SessionPaymentRecord {
  /** The id of the payment. */
  id: string;
  /** The session, or what `waitingFor` gives until the till opens one. */
  sessionId: string;
  at: string;
  /** Booked, or taken offline, before the session was opened: the float that was counted then holds its cash. */
  late?: boolean;
}

export interface CashMovementRecord {
  id: string;
  type: CashMovementType;
  amount: number;
  reason: string;
  createdAt: string;
  deviceId: string;
  userId: string;
  /** Null until the till opens a session: a movement sent late waits for the next one. */
  sessionId: string | null;
  /** Made before this session was opened: the float that was counted then knows of it. */
  late?: true;
}

export interface ReportMovement {
  id: string;
  type: CashMovementType;
  amount: number;
  reason: string;
  createdAt: string;
  late?: true;
}

/** What every report says, whatever time it covers. */
export interface CashFigures {
  totalRevenue: number;
  totalOrders: number;
  totalCash: number;
  totalCard: number;
  totalTips: number;
  totalRefunds: number;
  totalMovementsIn: number;
  totalMovementsOut: number;
  expectedCash: number;
  movements: ReportMovement[];
  sales: ReportSalesFigures;
}

/** A frozen closing. Nothing in it ever changes: corrections are in a later one. */
export interface ClosureReport extends CashFigures {
  type: "Z";
  closureId: string;
  zLevel: ZLevel;
  zNumber: number;
  periodKey: string;
  generatedAt: string;
  from: string;
  to: string;
  openedAt: string;
  closedAt: string;
  openingFloat: number;
  closingFloat: number;
  cashDifference: number;
  sourceClosureIds?: string[];
  grandTotal?: Omit<GrandTotal, "lastUpdatedAt"> & { at: string };
  previousClosureHash?: string;
  fiscalHash: string;
}

export interface ClosureRecord {
  id: string;
  level: ZLevel;
  /** The time by which the closing is found again: when the session was closed, or where the period starts. */
  at: string;
  deviceId?: string;
  report: ClosureReport;
}

export function cashKinds(store: Store) {
  return {
    /** `state` is the device; `ref` the opening time, which no two sessions of a restaurant share. */
    sessions: store.kind<CashSessionRecord>("cash-session", {
      state: (session) => session.deviceId,
      ref: (session) => session.openedAt,
      at: (session) => session.openedAt,
      label: "Session de caisse",
    }),
    /** One for each till whose drawer is open. */
    openSessions: store.kind<{ id: string; sessionId: string }>("open-cash-session"),
    sessionPayments: store.kind<SessionPaymentRecord>("session-payment", {
      state: (payment) => payment.sessionId,
      at: (payment) => payment.at,
    }),
    movements: store.kind<CashMovementRecord>("cash-movement", {
      state: (movement) => movement.sessionId ?? waitingFor(movement.deviceId),
    }),
    closures: store.kind<ClosureRecord>("cash-closure", {
      state: (closure) => closure.level,
      at: (closure) => closure.at,
      label: "Clôture",
    }),
  };
}

export type CashKinds = ReturnType<typeof cashKinds>;

/** Where movements stand that no session of their till has taken yet. */
export const waitingFor = (deviceId: string): string => `${WAITING}${deviceId}`;
export const WAITING = "waiting:";

/** Payments of no till in particular wait here for whichever is opened next. */
export const ANY_TILL = "";
