import { randomUUID } from "node:crypto";
import { z } from "zod";
import { round2 } from "@/core/lib/money";
import { isPaid, isUnpaid } from "@/core/orders/orderActs";
import type { TableEvent } from "@/tables/store/tableData";
import { definedOnly } from "../../kernel/definedOnly";
import { ApiError } from "../../kernel/errors";
import type { Kind, Store } from "../../kernel/store";
import { type OrderLine, type OrderRecord, optionNames } from "../../model";
import type { Desk } from "../rights/desk";
import { openTableOf } from "./openTables";
import { chargedTogether } from "./tableDiscount";

const name = z.string().trim().max(200);
const id = z.string().min(1).max(200);
const amount = z.number().min(0).max(1_000_000);

export const draftLine = z.object({
  name: z.string().max(120),
  quantity: z.number().int().positive().max(999),
  unitPrice: amount,
  note: z.string().max(200).nullable(),
  options: z.array(z.string().max(120)).max(30),
});

export const billEvent = z.object({
  eventId: id,
  type: z.string().min(1).max(50),
  fromName: name.nullish(),
  toName: name,
  byName: name.nullish(),
  staffId: id.nullish(),
  reason: name.nullish(),
  quantity: z.number().nullish(),
});

/** A table of the waiters' app: what was ordered there, and what tills tell of it. */
export interface TableBillRecord {
  id: string;
  tableId: string | null;
  tableName: string;
  status: "OPEN" | "BILL_REQUESTED" | "SETTLED";
  covers: number;
  orderIds: string[];
  /** What a till has keyed in and not sent yet. */
  draft: Array<z.infer<typeof draftLine>>;
  /** What a till has taken before the table is settled. */
  registeredAmount: number;
  discount: { type: "percent" | "amount"; value: number } | null;
  discountGrantedBy?: string | undefined;
  billRequestedAt: string | null;
  events: TableEvent[];
  createdAt: string;
}

export const tableBills = (store: Store): Kind<TableBillRecord> =>
  store.kind<TableBillRecord>("table-bill", { state: (bill) => bill.status, label: "Addition" });

export const openBill = z.object({
  tableId: id.nullish(),
  tableName: name.nullish(),
  covers: z.number().int().min(1).max(999).default(1),
});

const lineAnswer = (line: OrderLine) => {
  const chosen = (line.selectedOptions ?? []).filter((option) => "name" in option);

  return {
    id: line.id,
    name: line.productName,
    quantity: line.quantity,
    unitPrice: line.unitPrice,
    ...definedOnly({ productId: line.productId ?? undefined, note: line.note }),
    options: optionNames(line),
    ...(chosen.length > 0
      ? { selectedOptions: chosen.map((option) => ({ ...option, id: option.id ?? option.name })) }
      : {}),
    ...(line.lineDiscount
      ? {
          lineDiscount: {
            ...line.lineDiscount,
            amount: round2((line.grossUnitPrice - line.unitPrice) * line.quantity),
          },
        }
      : {}),
  };
};

const isPutOff = (unpaid: readonly OrderRecord[]): boolean =>
  unpaid.length > 0 && unpaid.every((order) => order.paymentDeferred);

/** The bills of tables, changed by a member through an endpoint. */
export class TableBills {
  private readonly kind: Kind<TableBillRecord>;

  constructor(private readonly desk: Desk) {
    this.kind = tableBills(desk.store);
  }

  /**
   * None once all of them are cancelled: tills would take the table for served, and close it under whoever serves it
   * next.
   */
  private ordersOf(bill: TableBillRecord): OrderRecord[] {
    const orders = bill.orderIds.flatMap(
      (orderId) => this.desk.kinds.orders.find(this.desk.restaurantId, orderId) ?? [],
    );

    return orders.some(({ status }) => status !== "CANCELLED") ? orders : [];
  }

  answer(bill: TableBillRecord) {
    const orders = this.ordersOf(bill);
    const unpaid = orders.filter(isUnpaid);
    const paid = orders.filter(isPaid).reduce((sum, order) => sum + order.total + order.tip, bill.registeredAmount);
    // Tills read all bills again and again: the deals are worked out for those that are about to be paid. A till that
    // serves the table has priced its orders itself.
    const isAsked = bill.status === "BILL_REQUESTED" && !unpaid.some((order) => openTableOf(this.desk, order.id));
    const charged = isAsked ? chargedTogether(this.desk, unpaid, orders.filter(isPaid), bill.discount) : unpaid;
    const due = charged.reduce((sum, order) => sum + order.total + order.tip, -bill.registeredAmount);
    const tip = round2(unpaid.reduce((sum, order) => sum + order.tip, 0));
    const { orderIds: _ids, registeredAmount: _registered, discountGrantedBy: _by, createdAt: _at, ...shown } = bill;

    return {
      ...shown,
      orders: orders.map((order) => ({
        id: order.id,
        status: order.status,
        paymentStatus: order.paymentStatus,
        total: order.total,
        orderedAt: order.pricedAt ?? order.createdAt,
        items: order.items.map(lineAnswer),
        // Two tills that take the same dishes onto a table would both ask for them.
        ...definedOnly({ openAt: openTableOf(this.desk, order.id) }),
      })),
      tip,
      paidAmount: round2(paid),
      remainingAmount: round2(Math.max(0, due)),
      deferred: isPutOff(unpaid),
    };
  }

  list(status: TableBillRecord["status"] | undefined, includeEmpty: boolean) {
    const bills = this.kind.list(this.desk.restaurantId, { state: status ?? ["OPEN", "BILL_REQUESTED"] });
    return bills.map((bill) => this.answer(bill)).filter(({ orders }) => includeEmpty || orders.length > 0);
  }

  private active(): TableBillRecord[] {
    return this.kind.list(this.desk.restaurantId, { state: ["OPEN", "BILL_REQUESTED"] });
  }

  /** The bill that an order is on: the waiters' app put it there, or a till that served the table. */
  activeOf({ id: orderId }: OrderRecord): TableBillRecord | undefined {
    return this.active().find(({ orderIds }) => orderIds.includes(orderId));
  }

  get(billId: string | undefined): TableBillRecord {
    const bill = this.kind.get(this.desk.restaurantId, billId ?? "");
    if (bill.status === "SETTLED") throw new ApiError(404, "BILL_SETTLED", "Cette addition est déjà encaissée.");
    return bill;
  }

  open({ tableId, tableName, covers }: z.infer<typeof openBill>): TableBillRecord {
    const { kinds, restaurantId, now } = this.desk;
    const table = tableId ? kinds.tables.get(restaurantId, tableId) : undefined;
    if (!table && !tableName) throw new ApiError(400, "TABLE_MISSING", "Indiquez la table.");

    const known = this.active().find((bill) => (table ? bill.tableId === table.id : bill.tableName === tableName));
    if (known) return known;

    return this.save({
      id: randomUUID(),
      tableId: table?.id ?? null,
      tableName: table?.name ?? tableName ?? "",
      status: "OPEN",
      covers,
      orderIds: [],
      draft: [],
      registeredAmount: 0,
      discount: null,
      billRequestedAt: null,
      events: [],
      createdAt: now.toISOString(),
    });
  }

  save(bill: TableBillRecord): TableBillRecord {
    const saved = this.kind.put(this.desk.restaurantId, bill);
    this.desk.emit("table-bill:updated", { billId: bill.id, tableId: bill.tableId });
    return saved;
  }

  attach(bill: TableBillRecord, orderIds: readonly string[]): TableBillRecord {
    const { kinds, restaurantId } = this.desk;
    const known = orderIds.filter((orderId) => kinds.orders.find(restaurantId, orderId));

    // An order is on one bill: moved dishes take it along.
    for (const other of this.active()) {
      if (other.id !== bill.id && other.orderIds.some((orderId) => known.includes(orderId)))
        this.save({ ...other, orderIds: other.orderIds.filter((orderId) => !known.includes(orderId)) });
    }

    return this.save({ ...bill, orderIds: [...new Set([...bill.orderIds, ...known])] });
  }

  /** Adds what happened to the table. An event that is told twice is there once. */
  record(bill: TableBillRecord, event: z.infer<typeof billEvent>): TableBillRecord {
    if (bill.events.some((known) => known.id === event.eventId)) return bill;
    const { eventId, type, fromName, toName, staffId, byName, reason, quantity } = event;
    const entry: TableEvent = {
      id: eventId,
      type,
      fromName: fromName ?? null,
      toName,
      at: this.desk.now.toISOString(),
      ...definedOnly({
        toId: staffId ?? undefined,
        byName: byName ?? this.desk.actor?.name,
        reason: reason || undefined,
        quantity: quantity ?? undefined,
      }),
    };

    return this.save({ ...bill, events: [...bill.events, entry] });
  }

  /**
   * A dish that a waiter sent while the guests were paying keeps it open: no till would ever ask for it. What was put
   * off as unpaid is asked for elsewhere.
   */
  settle(bill: TableBillRecord): void {
    const isOwed = (order: OrderRecord) => isUnpaid(order) && !order.paymentDeferred;
    if (!this.ordersOf(bill).some(isOwed)) this.save({ ...bill, status: "SETTLED", draft: [] });
  }

  relocate(bill: TableBillRecord, toTableId: string): TableBillRecord {
    const table = this.desk.kinds.tables.get(this.desk.restaurantId, toTableId);
    if (table.id === bill.tableId) return bill;

    return this.record(
      { ...bill, tableId: table.id, tableName: table.name },
      { eventId: randomUUID(), type: "TABLE_MOVED", fromName: bill.tableName, toName: table.name },
    );
  }
}

const billOf = (desk: Desk, { externalTableBillId: billId }: OrderRecord) =>
  billId ? tableBills(desk.store).find(desk.restaurantId, billId) : undefined;

/** Who gave the discount that the order's bill carries. */
export const billGrantor = (desk: Desk, order: OrderRecord): string | undefined =>
  billOf(desk, order)?.discountGrantedBy;

/**
 * A discount that the order's own bill carries was granted when the waiter gave it: whoever collects only spreads it.
 */
export function isOnBill(desk: Desk, order: OrderRecord, { type, value }: { type: string; value: number }): boolean {
  const discount = billOf(desk, order)?.discount;
  return discount?.type === type && value <= discount.value;
}

/**
 * With its last order paid, at whatever till, or put off as unpaid, a bill is over: the next guests get one of their
 * own.
 */
export function closeSettledBill(desk: Desk, order: OrderRecord): void {
  const bills = new TableBills(desk);
  const bill = bills.activeOf(order);
  if (bill) bills.settle(bill);
}

/** An order says whose bill it is on: the bill has it from then on. */
export function attachToBill(desk: Desk, order: OrderRecord): void {
  const bill = order.externalTableBillId
    ? tableBills(desk.store).find(desk.restaurantId, order.externalTableBillId)
    : undefined;

  if (bill && bill.status !== "SETTLED") new TableBills(desk).attach(bill, [order.id]);
}
