import { ReceiptText, WalletCards } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import type { Product } from "@/core/menu/menu";
import { KITCHEN_NOTE_LENGTH } from "@/core/orders/texts/tableNote";
import { usePermissions } from "@/core/permissions/usePermissions";
import type { TableDeals } from "@/dining/shared/tableFormulas";
import { formatMoney, tr, trPlural } from "@/i18n";
import { sendsUnderWay } from "@/kitchen/table/sendTableItems";
import { openUnitsStore } from "@/kitchen/table/tableSends";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { CartPanelShell } from "@/register/cart/CartPanelShell";
import { loadLineIcons } from "@/register/cart/lines/lineIcons";
import { QuickAction } from "@/register/cart/panel/QuickAction";
import { catalogStore } from "@/register/catalog/catalogStore";
import { shortagesOf } from "@/register/catalog/shortages";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { SessionTotals } from "@/tables/rules/totals";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";
import { ds, POSButton } from "@/ui/kit";
import { TableHistoryButton } from "../history/TableHistoryButton";
import { BillRequestedBanner } from "./BillRequestedBanner";
import { tableMainButton, tableProgress } from "./mainButton";
import { notedLine } from "./notedLine";
import { OrderedElsewhereBanner } from "./OrderedElsewhereBanner";
import { OtherTillBanner } from "./OtherTillBanner";
import { TableCustomerButton } from "./TableCustomerButton";
import { TableDiscountButtons } from "./TableDiscountButtons";
import type { LineRequest, LineRights } from "./TableLineRow";
import { TableLines } from "./TableLines";
import { TableTotalRows } from "./TableTotalRows";

export interface TableCartProps {
  session: TableSession;
  /** The deals that its lines make, and what it comes to with them. */
  formulas: TableDeals;
  totals: SessionTotals;
  /** What is left to pay, as the server charges it where that is known. */
  remaining: number;
  tableName: string;
  /** Above the lines: what can be done with the whole table. */
  actionBar: ReactNode;
  isSending: boolean;
  isReopening: boolean;
  kitchenNote: string;
  onKitchenNoteChange: (note: string) => void;
  onSend: (lines: readonly TableLine[], withModifications: boolean) => void;
  onFree: () => void;
  onPay: () => void;
  onPrintBill: () => void;
  onReopen: () => void;
  onShowPayments: () => void;
  onShowInfo: (product: Product) => void;
  onLineRequest: (request: LineRequest) => void;
}

/** The bill of a table: what it ordered, what the kitchen knows of it, and what is left to pay. */
export function TableCart(props: TableCartProps) {
  const { session, formulas, totals, tableName, isSending, kitchenNote, onSend, onPay, onShowInfo, onLineRequest } =
    props;
  const { tableId, items, couverts } = session;
  const { can } = usePermissions();
  const { anyLine } = useLineDiscountRights();
  const products = useStore(catalogStore, (state) => state.menuItemById);
  const progress = useMemo(() => tableProgress(session), [session]);
  const [noteLineId, setNoteLineId] = useState<string | null>(null);
  const noted = notedLine(items, noteLineId);
  // The kitchen has the note as it was sent: what is typed after it would reach nobody.
  if (noteLineId && (!noted || noted.sent)) setNoteLineId(null);

  useEffect(loadLineIcons, []);

  const { ready, readyQuantity, held, heldQuantity } = progress;
  // What is typed after the press to send is not in the order any more, and half of it would be cut off by the answer.
  const onTheirWay = useStore(sendsUnderWay, (state) => state.lineIds);
  const shortages = shortagesOf(
    items.filter(({ id, sent }) => !sent && !onTheirWay.includes(id)),
    [],
    products,
  );
  const takesNote = ready.some(({ id }) => !onTheirWay.includes(id));
  const canPay = can("process_payment");
  const openQuantity = useStore(openUnitsStore, (units) =>
    ready.reduce((sum, { id, quantity }) => sum + Math.min(quantity, units[id] ?? 0), 0),
  );
  const button = tableMainButton(progress, { isSending, canPay, openQuantity });
  const canPayEarly = progress.hasUnpaid && readyQuantity > 0 && canPay;
  const payTone = button?.isModification ? "modification" : "default";
  const press = { free: props.onFree, send: () => onSend(ready, true), pay: onPay };
  const nextCourse = heldQuantity > 0 && {
    label: trPlural(heldQuantity, "Envoyer l’article en attente", "Envoyer les {{n}} en attente"),
    onClick: () => onSend(held, false),
    disabled: isSending,
  };

  // What is ready goes out first. Beside its button, the next course would be sent by a finger that means the former.
  const isNextCourse = nextCourse && button?.action !== "send";

  // Its guests have paid for what it is: nothing of it may change before the server has heard of that.
  const isOpen = !session.booking;
  const mayDo: LineRights = {
    canVoid: isOpen && can("void_item"),
    canMove: isOpen && can("manage_tables"),
    canDiscount: isOpen && anyLine,
  };

  return (
    <CartPanelShell
      title={
        <span className="flex min-w-0 items-center gap-2">
          <span className="truncate">{tableLabel(tableName)}</span>
          <span className="shrink-0 rounded-full bg-surface-2 px-2 py-0.5 font-sans text-xs font-semibold text-muted">
            {trPlural(couverts, "{{n}} couvert", "{{n}} couverts")}
          </span>
        </span>
      }
      itemCount={items.reduce((sum, line) => sum + unpaidQuantity(line), 0)}
      toolbar={
        <div className="flex flex-col gap-2">
          {props.actionBar}
          <OtherTillBanner tableId={tableId} />
          <OrderedElsewhereBanner tableId={tableId} />
          {session.billRequestedAt && <BillRequestedBanner onReopen={props.onReopen} busy={props.isReopening} />}
        </div>
      }
      isEmpty={items.length === 0}
      emptyLabel={tr("Panier vide")}
      emptyHint={tr("Ajoute un article pour demarrer la commande.")}
      items={
        <TableLines
          lines={items}
          tableId={tableId}
          products={products}
          shortages={shortages}
          notedId={noted?.id}
          noteLineId={noteLineId}
          {...mayDo}
          onNote={setNoteLineId}
          onShowInfo={onShowInfo}
          onRequest={onLineRequest}
        />
      }
      banner={
        <>
          <TableHistoryButton handoffs={session.handoffs} cancelled={session.cancelledItems} />
          {nextCourse && !isNextCourse && (
            <div className="px-3 pt-2">
              <POSButton
                variant="secondary"
                disabled={nextCourse.disabled}
                onClick={nextCourse.onClick}
                className="w-full"
              >
                {nextCourse.label}
              </POSButton>
            </div>
          )}
        </>
      }
      quickActions={
        <>
          <TableDiscountButtons tableId={tableId} session={session} total={totals.full} />
          <TableCustomerButton tableId={tableId} session={session} />
          {canPayEarly && (
            <QuickAction
              title={tr("Appeler l'addition")}
              icon={WalletCards}
              label={tr("Encaisser")}
              disabled={isSending}
              onClick={onPay}
            />
          )}
          {items.length > 0 && (
            <QuickAction
              title={tr("Imprimer addition")}
              icon={ReceiptText}
              label={tr("Addition")}
              onClick={props.onPrintBill}
            />
          )}
        </>
      }
      quickActionsGrid={canPayEarly ? "five" : true}
      note={
        takesNote && (
          <div className="px-3 pt-2">
            <input
              type="text"
              autoComplete="off"
              maxLength={KITCHEN_NOTE_LENGTH}
              title={tr("Note pour toute la commande (envoyee a la cuisine)")}
              aria-label={tr("Note pour toute la commande (envoyee a la cuisine)")}
              placeholder={tr("Note cuisine (allergies, cuisson...)")}
              data-scans
              value={kitchenNote}
              onChange={(event) => props.onKitchenNoteChange(event.target.value)}
              className={ds.form.input}
            />
          </div>
        )
      }
      footerRows={
        <TableTotalRows session={session} totals={totals} formulas={formulas} onShowPayments={props.onShowPayments} />
      }
      totalLabel={tr("Total restant")}
      totalValue={formatMoney(session.booking ? 0 : props.remaining)}
      // It cannot be pressed while somebody may still mean the former: what it shows afterwards is done at once. But a
      // table whose only dish was cancelled is free to close before the kitchen has answered.
      payMeaning={button?.action === "free" ? "free" : "next"}
      {...(button
        ? { payLabel: button.label, onPay: press[button.action], payTone, payDisabled: button.disabled }
        : {})}
      secondaryAction={isNextCourse ? nextCourse : undefined}
      footerInFlow
    />
  );
}
