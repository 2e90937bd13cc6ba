import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { onOrderHeard } from "@/orders/ordersStore";
import type { TableSession } from "@/tables/store/tableData";
import { currentTableTotals } from "../../shared/tableFormulas";
import { type BillFigures, billFigures } from "../rules/billFigures";
import { billKey, outdatesBill, chargedOrdersOf, readTableBill, tableBillStore } from "../service/tableBillStore";

export interface PricedBill {
  figures: BillFigures;
  /** "unread": the server is being asked. "failed": it could not be; guests can pay a part, and nobody the last. */
  state: "unread" | "read" | "failed";
  /** What the server said against it, when it said something. */
  problem?: string | undefined;
  retry: () => void;
}

/**
 * What the table owes, as the server charges it; read again whenever the table has ordered something else, or another
 * till has changed its dishes.
 */
export function useTableBill(session: TableSession): PricedBill {
  const bills = useStore(tableBillStore, (state) => state.bills);
  const { tableId } = session;
  const key = billKey(session);
  const orders = chargedOrdersOf(bills, session);
  const isPaid = session.booking !== undefined;
  const isUnread = orders === undefined && !isPaid;
  const isOpened = useRef(false);
  useEffect(() => {
    // What was read when the bill was open before may be minutes old: a colleague's discount changes no dish.
    if (isUnread || (!isOpened.current && !isPaid)) void readTableBill(tableId);
    isOpened.current = true;
  }, [tableId, key, isUnread, isPaid]);
  useEffect(
    () => (isPaid ? undefined : onOrderHeard((order) => outdatesBill(tableId, order) && void readTableBill(tableId))),
    [tableId, isPaid],
  );
  const isFailed = orders === null;
  const answer = isFailed ? "failed" : "read";
  const retryTick = useStore(ConnectionStore, (state) => state.retryTick);
  const lastTick = useRef(retryTick);
  useEffect(() => {
    // Nobody has to ask again by hand.
    if (retryTick !== lastTick.current && isFailed) void readTableBill(tableId);
    lastTick.current = retryTick;
  }, [tableId, retryTick, isFailed]);

  return {
    figures: billFigures(session, currentTableTotals(session), orders ?? null),
    state: isUnread ? "unread" : answer,
    problem: orders === null ? bills[tableId]?.problem : undefined,
    retry: () => void readTableBill(tableId),
  };
}
