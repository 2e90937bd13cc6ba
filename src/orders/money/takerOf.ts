import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import { isChargedElsewhere, isUnpaid, type OrderDue, stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import { getDeviceId } from "@/core/session/device";
import { currentTime } from "@/core/time/clock";
import { isBeingPaid, useIsBeingPaid } from "@/payments/collect/taking";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { useNow } from "@/ui/date/useNow";

/** Who has the money of an order in hand: nobody else takes it, changes the order or reminds its customer. */
export interface Taker {
  /** It is open at this table, and paid there. */
  payAt: OrderDue["payAt"];
  /** Another part of this screen takes it at this moment: the register, or the button of its card. */
  isOnThisTill: boolean;
  /** It is being paid at this moment, here or at another till. */
  isUnderWay: boolean;
  isFree: boolean;
}

/** The server may not have heard yet of a table that was opened here a moment ago. */
function payAtOf(order: Order): OrderDue["payAt"] {
  const { payAt } = owedFor(order);
  if (payAt || !isUnpaid(order)) return payAt;
  const tableId = sessionOfOrder(order.id)?.tableId;
  return tableId ? { tableId, tableName: tableNameOf(tableId) ?? "", deviceId: getDeviceId() } : undefined;
}

/** `isPaidHere`: whoever asks is taking it. */
export function takerOf(order: Order, isPaidHere = false, now = currentTime()): Taker {
  const payAt = payAtOf(order);
  // The balance of a paid order is taken in a dialog of its own panel.
  const isOnThisTill = !isPaidHere && stageOf(order) !== "paid" && isBeingPaid(order.id);
  const isUnderWay = isOnThisTill || isChargedElsewhere(order, getDeviceId(), now);
  return { payAt, isOnThisTill, isUnderWay, isFree: !payAt && !isUnderWay };
}

/** A till that died in the middle lets its order go by itself. */
const CHARGE_REDRAW_MS = 15_000;

export function useTaker(order: Order, isPaidHere = false): Taker {
  useIsBeingPaid(order.id);
  useStore(tableStore, (state) => sessionOfOrder(order.id, state)?.tableId);
  return takerOf(order, isPaidHere, useNow("server", CHARGE_REDRAW_MS, order.charging !== undefined));
}
