import { reportError } from "@/core/errors/reportError";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { retry } from "@/core/lib/retry";
import { toast } from "@/core/notify/notifStore";
import { isPaid } from "@/core/orders/orderActs";
import { deferOrder, fetchOrder } from "@/core/orders/service/orderService";
import { rejectCounterPayment } from "@/core/payments/counterPayments";
import { signedInRestaurant } from "@/core/session/authStore";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { withKitchenPaper } from "@/kitchen/changes/kitchenChanges";
import { flushTableChanges } from "@/kitchen/table/flushTable";
import { settleTableSends } from "@/kitchen/table/sendTableItems";
import { changedTable } from "@/kitchen/table/tableChanges";
import { createDeposit } from "@/payments/credits/deposits";
import { cashIn, cashOnOrders, depositOn, legsInHand, sumOfLegs, unpaidOrderIds } from "@/tables/rules/money";
import { releaseShares } from "@/tables/server/loyaltyShares";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { labelOfTable, tableNameOf } from "@/tables/tableName";
import type { ChargedOrder } from "../../settlement/rules/billFigures";
import { type Deposit, spreadCashDeposits } from "../../settlement/rules/deposits";
import { PATIENTLY } from "../../settlement/service/readEach";
import { readTableBill, tableBillStore } from "../../settlement/service/tableBillStore";
import { inTurn, keepUntoldCash, withoutDeposit } from "../../settlement/service/tableDeposits";
import type { Deferral } from "../dialogs/CloseTableDialog";

export interface LegSummary {
  total: number;
  cash: number;
  /** What was taken on a terminal. */
  other: number;
}

/**
 * What was taken at a table so far. The money of its booked orders has been spent: it neither goes back to the guests
 * nor stands in for others.
 */
export function summarizePendingLegs(session: TableSession): LegSummary {
  const legs = legsInHand(session);
  const total = sumOfLegs(legs);
  const cash = cashIn(legs);
  return { total, cash, other: round2(total - cash) };
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0);

/** What of the table's cash is still to be kept on which order. Null, with a message, when that cannot be. */
async function planDeposits(tableId: string, orders: readonly ChargedOrder[]): Promise<Deposit[] | null> {
  try {
    await keepUntoldCash(tableId);
    const session = sessionOf(tableId);
    const cash = session ? round2(summarizePendingLegs(session).cash - cashOnOrders(session)) : 0;
    if (!session || cash <= 0) return [];

    const { deposits, leftover } = spreadCashDeposits(
      cash,
      orders.map(({ order: { id }, total }) => ({ id, due: round2(total - depositOn(session, id)) })),
    );

    if (leftover > 0) throw new Error(`${leftover} of the cash received is more than the orders can hold`);
    return deposits;
  } catch (error) {
    reportError("TableSessionPage:deferDeposits", error);
    toast(
      tr("Les espèces déjà reçues ne peuvent pas être gardées en acompte : encaisse le reste à la table."),
      "error",
    );
    return null;
  }
}

/** All that the table owes is known to the server by now. */
async function leaveUnpaid(tableId: string, { reason, customerName }: Deferral): Promise<boolean> {
  const orders = await readTableBill(tableId, PATIENTLY);

  if (!orders) {
    toast(
      tableBillStore.getState().bills[tableId]?.problem ??
        tr("Serveur injoignable : impayé non enregistré, la table reste ouverte."),
      "error",
    );
    return false;
  }

  // Paid at another till just now, it is free already.
  if (!sessionOf(tableId)) return true;

  const deposits = await planDeposits(tableId, orders);
  if (!deposits) return false;

  const orderIds = orders.map(({ order }) => order.id);
  const deferrals = await Promise.allSettled(orderIds.map((id) => deferOrder(id, reason, customerName)));

  if (deferrals.some(({ status }) => status === "rejected")) {
    toast(tr("Impayé refusé par le serveur : la table reste ouverte."), "error");
    return false;
  }

  const allOrderIds = sessionOf(tableId)?.orders.map(({ id }) => id) ?? orderIds;
  const keep = ({ orderId, amount }: (typeof deposits)[number]) =>
    retry(() => createDeposit(orderId, amount, allOrderIds), {
      attempts: 3,
      delayMs: (attempt) => 1000 * attempt,
      isWorthIt: mayHaveBeenDone,
    });
  const kept = await Promise.allSettled(deposits.map(keep));
  const lost = kept.find((outcome) => outcome.status === "rejected");

  if (lost) {
    reportError("TableSessionPage:createDeposit", lost.reason);
    toast(
      tr("Impayé enregistré, mais l'acompte de {{p0}} n'a pas pu être noté : ajoute-le dans Ventes › Impayés.", {
        p0: formatMoney(sumOf(deposits.map(({ amount }) => amount))),
      }),
      "error",
    );
  }

  toast(
    tr("{{p0}} mise en impayé ({{p1}}) : à encaisser dans Ventes › Impayés", {
      p0: labelOfTable(tableId),
      p1: reason,
    }),
    "success",
  );
  tableStore.getState().closeSession(tableId);
  return true;
}

/**
 * The guests will pay later: their orders go to the unpaid ones, with the cash they gave, and the table is free. True
 * when it is.
 */
export async function deferTableAsUnpaid(tableId: string, deferral: Deferral, kitchenNote: string): Promise<boolean> {
  const before = sessionOf(tableId);
  if (!before || trainingGuard()) return false;

  const tableName = tableNameOf(tableId) ?? "";
  const { other } = summarizePendingLegs(before);

  if (other > 0) {
    toast(
      tr("{{p0}} déjà payés au TPE sur cette table : encaisse le reste à la table, l'impayé n'est pas possible.", {
        p0: formatMoney(other),
      }),
      "error",
    );
    return false;
  }

  // What the server does not know, nobody would owe.
  const restaurantId = signedInRestaurant() ?? "";
  if (
    !(await flushTableChanges({
      tableId,
      tableName,
      restaurantId,
      customer: before.customer,
      kitchenNote,
      paidItemIds: "all",
    }))
  )
    return false;

  return inTurn(tableId, () => leaveUnpaid(tableId, deferral));
}

type Cancellation = "cancelled" | "gone" | "refused";

/** Cancels an order of a table, in the kitchen too. */
async function cancelOrder(orderId: string, table: string): Promise<Cancellation> {
  try {
    await withoutDeposit(orderId, () => rejectCounterPayment(orderId, { reason: "Table annulée", table }));
    return "cancelled";
  } catch {
    try {
      const order = await fetchOrder(orderId);
      return isPaid(order) || order.status === "CANCELLED" ? "gone" : "refused";
    } catch (error) {
      // The server may have lost it, as after an older copy of its data was put back: no other way frees the table.
      return readFailure(error).status === 404 ? "gone" : "refused";
    }
  }
}

/**
 * Nothing was served: what the kitchen has is cancelled there too, and the table is free. One that cannot be cancelled
 * whole stays open.
 */
export async function cancelTable(tableId: string): Promise<boolean> {
  const session = sessionOf(tableId);
  if (!session) return true;

  const tableName = tableNameOf(tableId) ?? "";
  // A dish whose order may be on its way would come back after the table is gone.
  if (!(await settleTableSends(tableId))) return false;

  const settled = sessionOf(tableId) ?? session;
  // What was only typed in for practice can go.
  if (settled.orders.length > 0 && trainingGuard()) return false;

  const orderIds = unpaidOrderIds(settled);
  const change = {
    orderIds,
    table: changedTable(tableId),
    reason: tr("Table annulée"),
    isAnswered: (all: Cancellation[]) => !all.includes("refused"),
  };
  const outcomes = await withKitchenPaper(change, () =>
    Promise.all(orderIds.map((id) => cancelOrder(id, tableName))),
  ).catch((error: unknown) => {
    reportError("TableSessionPage:cancelTable", error);
    return orderIds.map((): Cancellation => "refused");
  });
  const left = outcomes.filter((outcome) => outcome === "refused").length;

  if (left === 0) {
    await releaseShares(tableId);
    tableStore.getState().closeSession(tableId);
    return true;
  }

  outcomes.forEach((outcome, index) => {
    const orderId = orderIds[index];
    if (outcome === "cancelled" && orderId) tableStore.getState().releaseOrder(orderId);
  });
  toast(
    tr("{{p0}} commande(s) envoyee(s) en cuisine n'ont pas pu etre annulees automatiquement — verifie l'historique.", {
      p0: left,
    }),
    "error",
  );
  return false;
}
