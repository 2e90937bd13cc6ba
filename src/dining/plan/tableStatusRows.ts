import type { PlanBill } from "@/floor/canvas/TableCard";
import { formatElapsed, isTableOverdue, OVERDUE_MS, reservationChipLabel } from "@/floor/planTexts";
import { tr } from "@/i18n";
import { byTableName } from "@/tables/byTableName";
import type { Reservation } from "@/tables/reservations/reservation";
import type { FloorTable } from "@/tables/store/floorData";
import type { ClosedTableSession, TableSession } from "@/tables/store/tableData";
import { dueAt } from "../settlement/service/payTable";

export type TableStatus = "bill_requested" | "occupied" | "reserved" | "free";

/** How a table stands, as the list says it. */
export interface TableStatusRow {
  id: string;
  name: string;
  seats: number;
  status: TableStatus;
  /** Open for an hour and a half or more. */
  overdue: boolean;
  couverts?: number;
  /** Units still unpaid. */
  itemCount: number;
  /** Undefined as long as it is not known. */
  remaining: number | undefined;
  openedAt?: string;
  statusSince?: string;
  reservationLabel?: string;
  /** A waiter serves it with the app: this till has not taken it over. */
  byWaiterApp?: true;
  /** Another till serves it. */
  byOtherTill?: true;
  /** All that is known of it is an order that is not paid. */
  hasOrderAlone?: true;
}

const RANK: Readonly<Record<TableStatus, number>> = { bill_requested: 0, occupied: 1, reserved: 2, free: 3 };

function lastClosings(history: readonly ClosedTableSession[]): Map<string, string> {
  const last = new Map<string, string>();
  for (const { tableId, closedAt } of history) if (closedAt > (last.get(tableId) ?? "")) last.set(tableId, closedAt);
  return last;
}

function statusSince(session: TableSession, overdue: boolean): string {
  if (session.billRequestedAt) return session.billRequestedAt;
  return overdue ? new Date(new Date(session.openedAt).getTime() + OVERDUE_MS).toISOString() : session.openedAt;
}

function sessionPart(session: TableSession, now: Date): Omit<TableStatusRow, "id" | "name" | "seats"> {
  const overdue = isTableOverdue(session.openedAt, now);

  return {
    status: session.billRequestedAt ? "bill_requested" : "occupied",
    overdue,
    couverts: session.couverts,
    itemCount: session.items.reduce((sum, line) => sum + line.quantity - line.paidQuantity, 0),
    remaining: dueAt(session),
    openedAt: session.openedAt,
    statusSince: statusSince(session, overdue),
  };
}

export interface StatusSources {
  sessions: Readonly<Record<string, TableSession>>;
  reservationByTableId: ReadonlyMap<string, Reservation>;
  history: readonly ClosedTableSession[];
  billOf: (table: FloorTable) => (PlanBill & { billRequestedAt?: string | null }) | null;
}

function servedBy({ isOnTill, isOrderAlone }: PlanBill): Partial<TableStatusRow> {
  if (isOrderAlone) return { hasOrderAlone: true };
  return isOnTill ? { byOtherTill: true } : { byWaiterApp: true };
}

/** The tables in the order in which they want somebody: first those that wait to pay. */
export function buildTableStatusRows(
  tables: readonly FloorTable[],
  { sessions, reservationByTableId, history, billOf }: StatusSources,
  now: Date,
): TableStatusRow[] {
  const closings = lastClosings(history);

  const rowOf = (table: FloorTable): TableStatusRow => {
    const { id, name, seats } = table;
    const session = sessions[id];
    if (session) return { id, name, seats, ...sessionPart(session, now) };

    const reservation = reservationByTableId.get(id);
    const isSeated = reservation?.status === "SEATED";
    const since = isSeated ? undefined : closings.get(id);
    const free: TableStatusRow = {
      id,
      name,
      seats,
      status: reservation ? "reserved" : "free",
      ...(isSeated ? { status: "occupied", couverts: reservation.partySize } : {}),
      overdue: false,
      itemCount: 0,
      remaining: 0,
      ...(since ? { statusSince: since } : {}),
      ...(reservation
        ? {
            reservationLabel: `${reservationChipLabel(reservation.time, reservation.partySize)} · ${reservation.customerName}`,
          }
        : {}),
    };
    const bill = billOf(table);
    if (!bill) return free;

    const { statusSince: _closing, ...own } = free;

    return {
      ...own,
      status: bill.status === "BILL_REQUESTED" ? "bill_requested" : "occupied",
      ...(bill.covers ? { couverts: bill.covers } : {}),
      remaining: bill.remainingAmount,
      ...(bill.billRequestedAt ? { statusSince: bill.billRequestedAt } : {}),
      ...servedBy(bill),
    };
  };

  return tables.map(rowOf).sort((a, b) => RANK[a.status] - RANK[b.status] || byTableName.compare(a.name, b.name));
}

const LABELS: Readonly<Record<TableStatus, () => string>> = {
  bill_requested: () => tr("Addition"),
  occupied: () => tr("Occupée"),
  reserved: () => tr("Réservée"),
  free: () => tr("Libre"),
};

export function statusPillText(
  { status, overdue, byWaiterApp, byOtherTill, hasOrderAlone, statusSince: since }: TableStatusRow,
  now: Date,
): string {
  const label = status === "occupied" && overdue ? tr("Traîne") : LABELS[status]();

  return [
    label,
    ...(byWaiterApp ? [tr("Serveur")] : []),
    ...(byOtherTill ? [tr("Autre caisse")] : []),
    ...(hasOrderAlone ? [tr("À régler")] : []),
    ...(since ? [formatElapsed(since, now)] : []),
  ].join(" · ");
}

export type StatusTone = "neutral" | "info" | "warning" | "error";

export function statusTone({ status, overdue }: TableStatusRow): StatusTone {
  if (status === "free") return "neutral";
  if (status === "bill_requested") return "warning";
  return status === "occupied" && overdue ? "error" : "info";
}
