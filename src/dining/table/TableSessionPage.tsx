import { useCallback, useEffect, useRef, useState } from "react";
import { useNavigate, useParams, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { wait } from "@/core/lib/wait";
import type { Product } from "@/core/menu/menu";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { signedInRestaurant } from "@/core/session/authStore";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { flushTableChanges } from "@/kitchen/table/flushTable";
import { keepSendsWhileTyping, sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendTableModifications } from "@/kitchen/table/tableChanges";
import { PanelToggle } from "@/register/cart/PanelToggle";
import { ProductInfoModal } from "@/register/catalog/ProductInfoModal";
import { OptionsModal } from "@/register/options/OptionsModal";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { findExternalBillForTable, isServedElsewhere } from "@/tables/sync/externalBills";
import { fetchActiveTableBills, reopenTableBills, requestTableBills } from "@/tables/sync/tableBills";
import { adoptExternalBill } from "@/tables/sync/tableStatusSync";
import { tableLabel } from "@/tables/tableName";
import { useConfirm } from "@/ui/dialogs";
import { untilHandRests } from "@/ui/keyboard/untilHandRests";
import { cn } from "@/ui/kit";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { useIsShown } from "@/ui/page/useIsShown";
import { finishBooking } from "../settlement/service/bookTable";
import { oneAtATime } from "../settlement/service/oneAtATime";
import { useTableOpen } from "../settlement/service/openTables";
import { figuresOf } from "../settlement/service/payTable";
import { chargedOrdersOf, tableBillStore } from "../settlement/service/tableBillStore";
import { totalsWith, useTableFormulas } from "../shared/tableFormulas";
import { printTableBill } from "./bill/printTableBill";
import { tableProgress } from "./cart/mainButton";
import { TableCart } from "./cart/TableCart";
import type { LineRequest } from "./cart/TableLineRow";
import { LineDialogs } from "./LineDialogs";
import { TableActions } from "./TableActions";
import { TableCatalog } from "./TableCatalog";
import { TablePayment } from "./TablePayment";
import { tableProduct, useTableProducts } from "./useTableProducts";
import { vatRateOf } from "./vatRateOf";

/**
 * A table that this till does not serve may be served by the waiters' app: whoever comes to it takes it over. Else
 * there is no bill to show. One that was open a moment ago was closed just now, and its bill may not know yet.
 */
function useWaiterTable(tableId: string, isOpen: boolean) {
  const navigate = useNavigate();
  const openedId = useRef<string | null>(null);
  useEffect(() => {
    if (isOpen) {
      openedId.current = tableId;
      return;
    }

    let isLeft = false;

    const look = async () => {
      const { tables } = tableStore.getState();
      const table = openedId.current === tableId ? undefined : tables.find(({ id }) => id === tableId);
      const bills = table ? await fetchActiveTableBills().catch(() => []) : [];
      if (isLeft || tableStore.getState().sessions[tableId]) return;

      const bill = table && findExternalBillForTable(bills, table, tables);
      if (bill && !isServedElsewhere(bill) && !trainingGuard()) adoptExternalBill(tableId, bill);
      else void navigate("/tables", { replace: true });
    };

    void look();

    return () => {
      isLeft = true;
    };
  }, [tableId, isOpen, navigate]);
}

/** Guests pay for what is done at their table: whoever practises does so at a free one. */
function useNoPractice(isServed: boolean) {
  const navigate = useNavigate();
  useEffect(() => {
    if (isServed && trainingGuard()) void navigate("/tables", { replace: true });
  }, [isServed, navigate]);
}

/** It is kept with the dishes that it is about: whoever is called away before sending them finds both. */
function useKitchenNote({ tableId, kitchenNote = "" }: TableSession) {
  const { setKitchenNote, endKitchenNote } = tableStore.getState();
  useEffect(() => {
    // A page that was closed at once has not ended it.
    endKitchenNote(tableId);
    return () => endKitchenNote(tableId);
  }, [tableId, endKitchenNote]);

  const type = (note: string) => {
    keepSendsWhileTyping();
    setKitchenNote(tableId, note);
  };

  return [kitchenNote, type] as const;
}

/** The screen of one open table: what it can order beside what it has ordered. */
export function TableSessionPage() {
  const { tableId = "" } = useParams();
  const session = useStore(tableStore, (state) => state.sessions[tableId]);
  const tableName =
    useStore(tableStore, (state) => state.tables.find(({ id }) => id === tableId)?.name) ?? tr("Table supprimée");

  useWaiterTable(tableId, session !== undefined);
  useNoPractice(Boolean(session?.orders.length));
  return session ? <OpenTable key={tableId} session={session} tableName={tableName} /> : null;
}

const SECOND_PRESS_MS = 500;

function OpenTable({ session, tableName }: { session: TableSession; tableName: string }) {
  const { tableId } = session;
  useTableOpen(tableId);
  const navigate = useNavigate();
  const isShown = useIsShown();
  const { can } = usePermissions();
  const { confirm, dialog: confirmDialog } = useConfirm();
  const { addProduct, picked, closePicker, confirmOptions } = useTableProducts(tableId, confirm);
  const [shownProduct, setShownProduct] = useState<Product | null>(null);
  const [lineRequest, setLineRequest] = useState<LineRequest | null>(null);
  // A guest has handed over a part of their share: nothing else is done at the table before the rest of it.
  const [payment, setPayment] = useState<"bill" | "shares" | null>(() =>
    session.guestPart && can("process_payment") && !trainingModeStore.getState().isTraining ? "bill" : null,
  );
  const [kitchenNote, setKitchenNote] = useKitchenNote(session);
  const [isSending, setSending] = useState(false);
  /** The last press in the cart, also of a button that is not ready. */
  const pressedAt = useRef(0);
  const [isReopening, setReopening] = useState(false);
  const [isCartShown, setCartShown] = useState(false);
  useFloatingPlace({ end: "var(--cart-column-width)" });
  // Worked out once for the whole screen: for sixty lines and forty deals it is most of what a tap costs.
  const formulas = useTableFormulas(session);
  // Shown beside the bill, this must not be another sum than the bill says.
  const bills = useStore(tableBillStore, (state) => state.bills);
  const { totals } = figuresOf(session, chargedOrdersOf(bills, session), totalsWith(session, formulas));
  const remaining = Math.max(0, totals.remainingToPay);
  const showInfo = useCallback((product: Product) => setShownProduct(tableProduct(product)), []);

  const kitchenSend = {
    tableId,
    tableName,
    restaurantId: signedInRestaurant() ?? "",
    customer: session.customer,
    kitchenNote,
  };

  const whileSending = async <T,>(work: () => Promise<T>): Promise<T> => {
    setSending(true);

    try {
      return await work();
    } finally {
      setSending(false);
    }
  };

  const send = (lines: readonly TableLine[], withModifications: boolean) =>
    whileSending(async () => {
      if (withModifications) await sendTableModifications(tableId);
      if (lines.length > 0) await sendTableItemsToKitchen({ ...kitchenSend, items: lines });
      const sentAt = performance.now();
      // The same button asks for the bill next: whoever presses twice to send does not mean that.
      await wait(SECOND_PRESS_MS);

      // What was ordered meanwhile can be sent already.
      const hasMore = () => {
        const now = tableStore.getState().sessions[tableId];
        return !now || tableProgress(now).readyQuantity > 0;
      };

      await untilHandRests(sentAt, () => pressedAt.current, hasMore);
    });

  /** The amount is shown once everything that changes it has reached the server. */
  const openBill = useCallback(
    async () => {
      if (trainingGuard()) return;

      const { requestBill, sessions } = tableStore.getState();
      requestBill(tableId);
      void requestTableBills(sessions[tableId]?.externalBillIds ?? []);
      const isReady = await whileSending(async () => {
        if (!sessions[tableId]?.booking) return flushTableChanges({ ...kitchenSend, paidItemIds: [] });
        // The guests paid before the page was closed: only the server still has to be told.
        const isClosed = await oneAtATime(tableId, () => finishBooking(tableId));
        if (isClosed && isShown.current) void navigate("/tables");
        return !isClosed;
      });

      if (isReady && isShown.current) setPayment("bill");
    },
    // oxlint-disable-next-line react/exhaustive-deps -- the note and the customer are those of the moment of the press
    [tableId, kitchenNote, session.customer],
  );

  usePayRequest(openBill, can("process_payment") && session.items.some((line) => unpaidQuantity(line) > 0));

  const reopen = async () => {
    setReopening(true);
    const isReopened = await reopenTableBills(session.externalBillIds ?? []);
    setReopening(false);
    if (isReopened) tableStore.getState().reopenSession(tableId);
    else toast(tr("Impossible de rouvrir l’addition de l’app serveurs"), "error");
  };

  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="flex min-h-0 flex-1">
        <div
          className={cn(
            "min-w-0 flex-1 flex-col md:flex md:pb-(--caisse-bottom-nav-clearance)",
            isCartShown ? "hidden" : "flex",
          )}
        >
          <TableCatalog
            tableName={tableName}
            covers={session.couverts}
            onAddItem={addProduct}
            onShowItemInfo={showInfo}
            isPicking={picked !== null}
          />
        </div>
        <div
          className={cn("min-h-0 w-full md:flex md:w-auto", isCartShown ? "flex" : "hidden")}
          onPointerDown={() => {
            pressedAt.current = performance.now();
          }}
        >
          <TableActions session={session} tableName={tableName} kitchenNote={kitchenNote} confirm={confirm}>
            {({ actionBar, free }) => (
              <TableCart
                session={session}
                formulas={formulas}
                totals={totals}
                remaining={remaining}
                tableName={tableName}
                actionBar={actionBar}
                isSending={isSending}
                isReopening={isReopening}
                kitchenNote={kitchenNote}
                onKitchenNoteChange={setKitchenNote}
                onSend={(lines, withModifications) => void send(lines, withModifications)}
                onFree={free}
                onPay={() => void openBill()}
                onPrintBill={() => void printTableBill(session, tableName, vatRateOf)}
                onReopen={() => void reopen()}
                onShowPayments={() => setPayment("shares")}
                onShowInfo={showInfo}
                onLineRequest={setLineRequest}
              />
            )}
          </TableActions>
        </div>
      </div>
      <PanelToggle
        isCartShown={isCartShown}
        onToggle={() => setCartShown(!isCartShown)}
        cartLabel={`${tableLabel(tableName)} · ${formatMoney(remaining, { compact: true })}`}
      />

      {picked && (
        <OptionsModal key={picked.id} item={picked.product} onConfirm={confirmOptions} onClose={closePicker} />
      )}
      {shownProduct && <ProductInfoModal item={shownProduct} onClose={() => setShownProduct(null)} />}
      {lineRequest && <LineDialogs request={lineRequest} session={session} onClose={() => setLineRequest(null)} />}
      {payment && (
        <TablePayment
          key={payment}
          session={session}
          tableName={tableName}
          kitchenNote={kitchenNote}
          view={payment}
          onClose={() => setPayment(null)}
        />
      )}
      {confirmDialog}
    </div>
  );
}

/** The floor plan's search asks for the bill at once. The address forgets it, so that a reload does not ask again. */
function usePayRequest(openBill: () => Promise<void>, canPay: boolean) {
  const [query, setQuery] = useSearchParams();
  const isAsked = query.get("pay") === "1";
  useEffect(() => {
    if (!isAsked) return;
    setQuery({}, { replace: true });
    if (canPay) void openBill();
  }, [isAsked, canPay, openBill, setQuery]);
}
