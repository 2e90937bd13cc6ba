import { uuid } from "@/core/lib/ids";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { withMoneyBeingTold, withMoneyOfBill, withNamedMoney, withToldMoney } from "@/tables/rules/billMoney";
import { discountFromBill, reconcileExternalLines, withAdoptedBill } from "@/tables/rules/externalLines";
import type { TableBill } from "./billData";
import type { CancelledItem } from "./tableData";
import { tableAccess } from "./tableStore";

/**
 * What a table takes from the waiters' app. It does not make whoever is at the till the one who serves the table. Apart
 * from the store, because a register that sells needs none of it.
 */
export interface ExternalActions {
  /** Takes over what the bill has and the table lacks; how many orders that were. */
  adoptExternalOrders: (tableId: string, bill: TableBill) => number;
  /** Follows what was changed on orders that the table has; how many lines are gone. */
  syncExternalBill: (tableId: string, bill: TableBill) => number;
  /** Takes over what other tills have taken on the bill; true when there was something new. */
  joinMoneyOfBill: (tableId: string, bill: TableBill) => boolean;
  /** How the guests had given that. */
  nameMoneyOfBill: (tableId: string, method: "CASH" | "COUNTER") => void;
  /** The bill is about to be told how much was taken at the table. */
  noteMoneyBeingTold: (tableId: string, billId: string, taken: number) => void;
  /** The bill was told how much was taken at the table. */
  noteToldMoney: (tableId: string, billId: string, taken: number) => void;
}

const { latest, changeSession } = tableAccess;

export const externalActions: ExternalActions = {
  adoptExternalOrders: (tableId, bill) => {
    const session = latest().sessions[tableId];
    const adopted = session && withAdoptedBill(session, bill, { newId: uuid, now: currentTime().toISOString() });
    if (!adopted) return 0;

    changeSession(tableId, () => adopted.session);
    return adopted.newOrders;
  },

  syncExternalBill: (tableId, bill) => {
    const session = latest().sessions[tableId];
    if (!session) return 0;

    const { items, removed, isChanged } = reconcileExternalLines(session.items, bill, uuid);
    const discount = discountFromBill(session, bill);
    if (!isChanged && discount === undefined) return 0;

    const at = currentTime().toISOString();
    const cancelled = removed.map(({ name, quantity, price }): CancelledItem => ({
      id: uuid(),
      name,
      quantity,
      price,
      reason: tr("Retiré depuis l’app serveurs"),
      by: null,
      at,
    }));
    const terms = session.externalBillTerms;
    changeSession(tableId, () => ({
      ...session,
      items,
      ...(cancelled.length > 0 ? { cancelledItems: [...(session.cancelledItems ?? []), ...cancelled] } : {}),
      ...(discount === undefined
        ? {}
        : {
            discount,
            externalBillTerms: { ...terms, [bill.id]: { ...terms?.[bill.id], discount: bill.discount ?? null } },
          }),
    }));
    return removed.length;
  },

  joinMoneyOfBill: (tableId, bill) => {
    const session = latest().sessions[tableId];
    const joined = session && withMoneyOfBill(session, bill, currentTime());
    if (joined) changeSession(tableId, () => joined);
    return Boolean(joined && joined.payments !== session?.payments);
  },

  nameMoneyOfBill: (tableId, method) => changeSession(tableId, (session) => withNamedMoney(session, method)),

  noteMoneyBeingTold: (tableId, billId, taken) => {
    // Every change of a table has its bill told anew.
    if (latest().sessions[tableId]?.externalBillTerms?.[billId]?.telling === taken) return;
    changeSession(tableId, (session) => withMoneyBeingTold(session, billId, taken));
  },

  noteToldMoney: (tableId, billId, taken) =>
    changeSession(tableId, (session) =>
      session.externalBillIds?.includes(billId) ? withToldMoney(session, billId, taken) : session,
    ),
};
