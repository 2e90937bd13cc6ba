import { type ReactNode, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { currentHolderName } from "@/tables/rules/events";
import { unpaidQuantity } from "@/tables/rules/lines";
import { cashOnOrders, unpaidOrderIds } from "@/tables/rules/money";
import { transferTableLines } from "@/tables/server/moveLine";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { reconcileTableBills } from "@/tables/sync/tableStatusSync";
import { tableLabel, tableNameOf, tableTitle } from "@/tables/tableName";
import type { Confirm } from "@/ui/dialogs";
import { finishBooking, tellReceived } from "../settlement/service/bookTable";
import { oneAtATime } from "../settlement/service/oneAtATime";
import { dueAt } from "../settlement/service/payTable";
import { cancelTable, deferTableAsUnpaid, summarizePendingLegs } from "./actions/closeTable";
import { canMergeTables, mergeTables, transferTable, withSettledLines } from "./actions/moveTable";
import { TableActionBar } from "./cart/TableActionBar";
import { CloseTableDialog } from "./dialogs/CloseTableDialog";
import { TableMoveDialog } from "./dialogs/TableMoveDialog";
import { TransferItemsDialog } from "./dialogs/TransferItemsDialog";

export interface TableActionsProps {
  session: TableSession;
  tableName: string;
  kitchenNote: string;
  confirm: Confirm;
  children: (actions: { actionBar: ReactNode; free: () => void }) => ReactNode;
}

type Dialog = "close" | "transfer" | "merge" | "items";

/** Moves, merges, takes over and closes a whole table. */
export function TableActions({ session, tableName, kitchenNote, confirm, children }: TableActionsProps) {
  const { tableId, customer, externalBillIds = [] } = session;
  const navigate = useNavigate();
  const { can } = usePermissions();
  const tables = useStore(tableStore, (state) => state.tables);
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const [isBusy, setBusy] = useState(false);
  const close = () => setDialog(null);
  const legs = summarizePendingLegs(session);

  const whileBusy = async (work: () => Promise<boolean>): Promise<boolean> => {
    setBusy(true);

    try {
      return await work();
    } finally {
      setBusy(false);
    }
  };

  const cancel = async () => {
    close();
    const cash = cashOnOrders(session);

    // The server would refuse to cancel these orders, and the guests would have their money back already.
    if (cash > 0 && !can("refund"))
      return toast(
        tr(
          "{{p0}} ont été payés en espèces : seul quelqu'un qui peut rembourser peut annuler la table. Ne rends rien avant.",
          { p0: formatMoney(cash) },
        ),
        "error",
      );

    const question = tr(
      "{{p0}} ont déjà été payés sur cette table. Rends cet argent au client avant d'annuler. L'as-tu rendu ?",
      { p0: formatMoney(legs.total) },
    );

    if (legs.total > 0 && !(await confirm(tr("Paiements déjà reçus"), question, "warning"))) return;

    await whileBusy(() => cancelTable(tableId));
  };

  /** Paid, and the server has not heard of it: there is nothing to owe, and nothing to cancel. */
  const finish = async () => {
    await whileBusy(async () => Boolean(await oneAtATime(tableId, () => finishBooking(tableId))));
    if (tableStore.getState().sessions[tableId]?.booking) tellReceived(tableId, "error");
  };

  const closeTable = () => {
    if (session.booking) return void finish();
    if (session.items.length === 0 && session.orders.length === 0) void cancel();
    else setDialog("close");
  };

  const merge = async (targetId: string) => {
    if (!canMergeTables(tableId, targetId)) {
      close();
      return;
    }

    const names = {
      p0: tableLabel(tableName),
      p1: tableLabel(tableNameOf(targetId) ?? tr("la table cible")),
      p2: tableLabel(tableName),
    };
    const isServedHere = tableStore.getState().sessions[targetId] !== undefined;
    const question = isServedHere
      ? tr("Fusionner {{p0}} avec {{p1}} ? Les deux commandes seront combinees et {{p2}} redeviendra libre.", names)
      : tr(
          "{{p1}} est servie sur un autre appareil. {{p0}} la rejoint avec sa propre addition : les deux restent à régler séparément.",
          names,
        );

    if (!(await confirm(tr("Fusionner les tables"), question, "warning"))) return;

    await moveBy(isServedHere ? mergeTables : transferTable, targetId);
  };

  const moveBy = async (move: typeof transferTable, targetId: string) => {
    const isMoved = await whileBusy(() => move(tableId, targetId));
    close();
    if (isMoved) void navigate(`/tables/${targetId}`, { replace: true });
  };

  const takeOver = () => {
    tableStore.getState().recordHandoff(tableId, { type: "TABLE_TAKEN_OVER", fromName: currentHolderName(session) });
    toast(tr("Table reprise"), "success");
    void reconcileTableBills();
  };

  const actionBar = (
    <TableActionBar
      onMoveItems={() => setDialog("items")}
      onMoveTable={() => setDialog("transfer")}
      onMerge={() => setDialog("merge")}
      onClose={closeTable}
      onTakeOver={externalBillIds.length > 0 ? takeOver : undefined}
      hasItems={!session.booking && session.items.some((line) => unpaidQuantity(line) > 0)}
      canManageTables={can("manage_tables")}
    />
  );

  return (
    <>
      {children({ actionBar, free: () => void cancel() })}
      {dialog === "close" && (
        <CloseTableDialog
          tableName={tableName}
          amountDue={dueAt(session)}
          canDefer={unpaidOrderIds(session).length > 0}
          hasPartialPayments={legs.other > 0}
          cashDeposit={legs.cash}
          defaultName={customer?.name ?? tableTitle(tableName)}
          busy={isBusy}
          allowDefer={can("defer_payment")}
          allowCancel={can("cancel_order")}
          onClose={close}
          onCancelTable={() => void cancel()}
          onDefer={(deferral) => void whileBusy(() => deferTableAsUnpaid(tableId, deferral, kitchenNote))}
        />
      )}
      {(dialog === "transfer" || dialog === "merge") && (
        <TableMoveDialog
          mode={dialog}
          sourceTableId={tableId}
          busy={isBusy}
          onDone={(targetId) => void (dialog === "merge" ? merge(targetId) : moveBy(transferTable, targetId))}
          onClose={close}
        />
      )}
      {dialog === "items" && (
        <TransferItemsDialog
          lines={session.items}
          tables={tables.filter(({ id }) => id !== tableId)}
          busy={isBusy}
          onConfirm={(selection, table) =>
            void whileBusy(() =>
              withSettledLines(tableId, selection, (lines) => transferTableLines(tableId, lines, table.id, table.name)),
            ).then((isMoved) => {
              if (isMoved) close();
            })
          }
          onClose={close}
        />
      )}
    </>
  );
}
