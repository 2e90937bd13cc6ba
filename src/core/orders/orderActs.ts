import type { PermissionKey } from "@/core/permissions/catalogue";

/** How far an order is, as far as it matters for what may be done with it. */
export type OrderStage =
  /** Neither paid nor in the kitchen. */
  | "unpaid"
  /** Being prepared or ready, and not paid. */
  | "kitchen"
  /** Handed over, and not paid. */
  | "served"
  | "paid"
  /** Cancelled, or given back whole. */
  | "cancelled";

/** The server has all its money. What a change has made dearer since may still be open: see `balanceOf`. */
export const isPaid = ({ paymentStatus }: { paymentStatus?: string | undefined }): boolean =>
  paymentStatus === "SUCCEEDED";

/** Somebody still has to pay it. */
export const isUnpaid = (order: { status: string; paymentStatus?: string | undefined }): boolean =>
  !isPaid(order) && order.status !== "CANCELLED";

/** A sale made while the server is away has its money in the drawer: nobody may be asked for it again. */
export const isMoneyTaken = (paymentStatus: string | undefined): boolean =>
  isPaid({ paymentStatus }) || paymentStatus === "OFFLINE_PENDING_SYNC";

export const stageOf = ({
  status,
  paymentStatus,
}: {
  status: string;
  paymentStatus?: string | undefined;
}): OrderStage => {
  if (status === "CANCELLED") return "cancelled";
  if (isMoneyTaken(paymentStatus)) return "paid";
  if (status === "COMPLETED") return "served";
  return status === "PREPARING" || status === "READY" ? "kitchen" : "unpaid";
};

export type OrderAct =
  | "pay"
  | "book"
  | "payBalance"
  | "takeDeposit"
  | "returnDeposit"
  | "defer"
  | "edit"
  | "adjust"
  | "voidItem"
  | "moveItem"
  | "discount"
  | "reprice"
  | "tip"
  | "cancel"
  | "refund"
  | "credit"
  | "nameCustomer"
  | "fire"
  | "advanceStatus";

/** One of them is enough; none is needed where the list is empty. */
type Rights = readonly PermissionKey[];

const SELLS: Rights = ["process_payment", "manage_tables", "defer_payment"];
const COLLECTS: Rights = ["process_payment"];

const whileUnpaid = (rights: Rights) => ({ unpaid: rights, kitchen: rights, served: rights });

/**
 * What may be done with an order, at which stage, and who may. The till offers by this table, and the back end accepts
 * by it.
 */
export const ORDER_ACTS: Readonly<Record<OrderAct, Partial<Record<OrderStage, Rights>>>> = {
  pay: whileUnpaid(COLLECTS),
  /** A sale made while the back end was away: its money is in the drawer, whoever took it. */
  book: whileUnpaid([]),
  /** What the change of a paid order costs more. */
  payBalance: { paid: COLLECTS },
  takeDeposit: whileUnpaid(["process_payment", "defer_payment"]),
  returnDeposit: { ...whileUnpaid(["refund"]), cancelled: ["refund"] },
  defer: whileUnpaid(["defer_payment"]),
  edit: whileUnpaid(SELLS),
  /** Lines of an order that is paid already; the difference is settled. */
  adjust: { ...whileUnpaid(SELLS), paid: ["edit_order"] },
  voidItem: whileUnpaid(["void_item"]),
  moveItem: whileUnpaid(["manage_tables"]),
  discount: whileUnpaid(SELLS),
  /** The deals of a table and the loyalty shares of its guests: worked out again, granted by nobody. */
  reprice: whileUnpaid([]),
  tip: whileUnpaid(SELLS),
  cancel: whileUnpaid(["cancel_order"]),
  refund: { paid: ["refund"] },
  credit: { paid: ["issue_credit_note"] },
  nameCustomer: { ...whileUnpaid(SELLS), paid: SELLS },
  fire: { ...whileUnpaid(SELLS), paid: SELLS },
  advanceStatus: { ...whileUnpaid(SELLS), paid: SELLS },
};

/** What does not change what a customer is being charged right now. */
const BESIDE_A_CHARGE: readonly OrderAct[] = ["nameCustomer", "fire", "advanceStatus"];

/** A till that died while its terminal was asked must not keep the order for ever. */
const CHARGE_LASTS_MS = 10 * 60_000;

/** The till that is charging a card for an order at this moment. */
export interface OrderCharge {
  deviceId: string;
  since: string;
}

/** Whether another till than this one is charging a card for the order. */
export const isChargedElsewhere = (
  { charging }: { charging?: OrderCharge | undefined },
  deviceId: string | undefined,
  now: Date,
): boolean =>
  charging !== undefined &&
  charging.deviceId !== deviceId &&
  now.getTime() - Date.parse(charging.since) < CHARGE_LASTS_MS;

export const waitsForCharge = (act: OrderAct): boolean => !BESIDE_A_CHARGE.includes(act);

/** The rights of which one is needed, or nothing when it cannot be done with such an order at all. */
export const rightsToAct = (act: OrderAct, order: Parameters<typeof stageOf>[0]): Rights | undefined =>
  ORDER_ACTS[act][stageOf(order)];

/** The table at which an order is open, and the till that serves it. */
export interface PayAt {
  tableId: string;
  tableName: string;
  deviceId: string | null;
}

/** What is owed for an order, and where. No screen adds up for itself. */
export interface OrderDue {
  /** Without the tip. */
  total: number;
  tip: number;
  /** Taken in advance. */
  deposit: number;
  /** What guests have paid already at the table that has the order open, by whatever means. */
  takenAtTable: number;
  /** What its payment comes to, tip included; at a table, guests may have handed over a part of it already. */
  left: number;
  /** What was taken in advance beyond what the order costs by now. */
  toReturn: number;
  /** Open at a table: its money is taken there. */
  payAt?: PayAt;
}
