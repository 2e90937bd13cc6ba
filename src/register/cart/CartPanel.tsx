import { Trash2 } from "lucide-react";
import { type ReactNode, useCallback, useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { SelectedOption } from "@/core/orders/order";
import { KITCHEN_NOTE_LENGTH } from "@/core/orders/texts/tableNote";
import { formatMoney, tr } from "@/i18n";
import { CustomerModal } from "@/payments/customer/CustomerModal";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { LazyDialog } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { LazyPart } from "@/ui/page/LazyPart";
import { useCheckoutAmounts } from "../checkout/checkoutAmounts";
import { usePaysAtTable } from "../checkout/paymentGuard";
import { CustomerGroupDialog } from "../customer/CustomerGroupDialog";
import { useCustomerGroups } from "../customer/useCustomerGroups";
import { useCustomerGroupSync } from "../customer/useCustomerGroupSync";
import "../loyalty/loyaltyOwner";
import { DeliveryBanner } from "../delivery/DeliveryBanner";
import { creditNoteDialog, loyaltyPanel, orderDiscountDialog, sendToTableDialog } from "../lazyParts";
import type { SellProduct } from "../page/useProductPicker";
import type { CartPanelRequest } from "./cartPanelRequestStore";
import { CartPanelShell } from "./CartPanelShell";
import {
  CART_TITLE,
  EMPTY_CART_TEXT,
  KITCHEN_NOTE_PLACEHOLDER,
  payButtonLabel,
  SERVICE_MODE_LABELS,
  TOTAL_LABEL,
} from "./cartPanelTexts";
import { CartStore, useCartTotals } from "./CartStore";
import { hasGroupConflict } from "./groupConflict";
import { CartLines } from "./lines/CartLines";
import { loadLineIcons } from "./lines/lineIcons";
import { CartQuickActions } from "./panel/CartQuickActions";
import { CartTotalRows } from "./panel/CartTotalRows";
import { FreeItemDialog } from "./panel/FreeItemDialog";
import { ParkedSales } from "./panel/ParkedSales";
import { useCartPanelDialogs } from "./panel/useCartPanelDialogs";
import { isNextServed, servedCart } from "./serving";
import { chosen } from "./soldCart";
import { useClearCart } from "./useClearCart";

export interface CartPanelProps {
  onPay: () => void;
  /** A payment is running. */
  isProcessing: boolean;
  onSell: SellProduct;
  /** Reopens the options picker on a line. */
  onEditItem: (cartId: string, menuItemId: string, selectedOptions: SelectedOption[]) => void;
  canEditItemOptions: (menuItemId: string, cartId: string) => boolean;
  onShowItemInfo: (menuItemId: string) => void;
  onOpenDeliveryModal: () => void;
  /** Stands in the cart: over the catalogue it would push the dishes from under the next customer's touch. */
  editBanner?: ReactNode;
}

/** The order being taken at the counter: its lines, what concerns it as a whole, and the way to its payment. */
export function CartPanel({
  onPay,
  isProcessing,
  onSell,
  onEditItem,
  canEditItemOptions,
  onShowItemInfo,
  onOpenDeliveryModal,
  editBanner,
}: CartPanelProps) {
  const cart = useStore(CartStore, servedCart);
  const isNext = useStore(CartStore, isNextServed);
  const totals = useCartTotals();
  const amounts = useCheckoutAmounts();
  const mode = useStore(serviceModeStore, (state) => state.mode);
  const { tables: hasTables, loyalty: hasLoyalty } = useStore(businessStore, (state) => state.features);
  const sendsOnly = usePaysAtTable();
  const isEditingOrder = useStore(editingOrderStore, (state) => state.editingOrder !== null);
  const { anyLine } = useLineDiscountRights();
  const groups = useCustomerGroups();
  useCustomerGroupSync(groups);
  const { clearCart, dialog: clearCartDialog } = useClearCart();
  useEffect(loadLineIcons, []);
  const [editingNoteId, setEditingNoteId] = useState<string | null>(null);

  const { items, customer, customerGroup, discount, kitchenNote } = cart;
  // The same dish for the next customer has the same id: nobody is writing its note.
  if (editingNoteId !== null && !items.some(({ cartId }) => cartId === editingNoteId)) setEditingNoteId(null);
  const mayDiscount = anyLine || discount !== null;
  const isEmpty = items.length === 0;
  const isDelivery = mode === "DELIVERY";
  const hasGroups = customerGroup !== null || Boolean(groups?.some((group) => group.active));
  const mayOpen = useCallback(
    (request: CartPanelRequest) => (request === "discount" ? mayDiscount && !isEmpty : hasGroups),
    [mayDiscount, isEmpty, hasGroups],
  );
  const { dialog, open, close } = useCartPanelDialogs(mayOpen);

  // The lines of an order under edit are an order already: on a table they would be made and paid twice.
  const cannotSend = isEmpty || isProcessing || isEditingOrder;
  const sendToTable = { label: tr("Envoyer à une table"), onClick: () => open("table"), disabled: cannotSend };
  // They read the cart themselves: a tap on a product must not draw them again.
  const quickActions = useMemo(() => {
    // An order under edit keeps its customer, group and note: what is changed of them here would be lost.
    const chooseCustomer = isEditingOrder ? undefined : () => open("customer");

    return (
      <CartQuickActions
        onDiscount={() => open("discount")}
        onCreditNote={() => open("credit-note")}
        onCustomer={isDelivery ? onOpenDeliveryModal : chooseCustomer}
        onGroup={hasGroups && !isEditingOrder ? () => open("group") : undefined}
      />
    );
  }, [open, isDelivery, onOpenDeliveryModal, hasGroups, isEditingOrder]);
  const clearButton = useMemo(
    () => (
      <POSButton variant="ghost" size="sm" onClick={clearCart} className="gap-1.5">
        <Trash2 aria-hidden size={18} />
        {tr("Vider")}
      </POSButton>
    ),
    [clearCart],
  );
  const due = formatMoney(amounts.restToPay, { compact: true });

  const { setCustomer, setCreditNote, setDiscount, setLineDiscount, setKitchenNote } = CartStore.getState();

  return (
    <>
      <CartPanelShell
        footerInFlow
        title={
          <span className="flex items-center gap-2">
            {tr(CART_TITLE)}
            <span className={cn(ds.badge.base, ds.badge.neutral, "font-sans")}>{tr(SERVICE_MODE_LABELS[mode])}</span>
          </span>
        }
        itemCount={items.length}
        headerAction={!isEmpty && clearButton}
        toolbar={!isNext && editBanner}
        isEmpty={isEmpty}
        emptyLabel={tr(EMPTY_CART_TEXT)}
        emptyHint={tr("Ajoute un article pour demarrer la commande.")}
        items={
          <CartLines
            items={totals.lines}
            applications={totals.formulaResult.applications}
            editingNoteId={editingNoteId}
            setEditingNoteId={setEditingNoteId}
            onEditItem={onEditItem}
            canEditItemOptions={canEditItemOptions}
            onShowItemInfo={onShowItemInfo}
          />
        }
        quickActions={quickActions}
        expandedPanels={hasLoyalty && customer?.phone && <LazyPart component={loyaltyPanel} props={{ onSell }} />}
        banner={
          <>
            {isDelivery && <DeliveryBanner onOpen={onOpenDeliveryModal} />}
            {isEmpty && !isEditingOrder && <ParkedSales />}
          </>
        }
        note={
          <div className="px-3 pt-2">
            <input
              type="text"
              maxLength={KITCHEN_NOTE_LENGTH}
              autoComplete="off"
              disabled={isEditingOrder}
              title={tr("Note pour toute la commande (envoyee a la cuisine)")}
              aria-label={tr("Note pour toute la commande (envoyee a la cuisine)")}
              placeholder={tr(KITCHEN_NOTE_PLACEHOLDER)}
              data-scans
              value={kitchenNote}
              onChange={(event) => setKitchenNote(event.target.value)}
              className={ds.form.input}
            />
          </div>
        }
        footerRows={<CartTotalRows {...amounts} />}
        totalLabel={isNext ? tr("Client suivant") : tr(TOTAL_LABEL)}
        totalValue={due}
        payLabel={sendsOnly ? sendToTable.label : payButtonLabel(isProcessing, due)}
        onPay={sendsOnly ? sendToTable.onClick : onPay}
        payDisabled={sendsOnly ? cannotSend : isEmpty || (isProcessing && !isNext) || hasGroupConflict(cart, totals)}
        secondaryAction={!sendsOnly && hasTables && !isDelivery ? sendToTable : undefined}
      />
      {clearCartDialog}
      {dialog === "free-item" && <FreeItemDialog onClose={close} />}
      {dialog === "discount" && (
        <LazyDialog
          component={orderDiscountDialog}
          title={tr("Remise sur la commande")}
          onClose={close}
          props={{
            title: tr("Remise sur la commande"),
            wholeLabel: tr("Toute la commande"),
            current: discount,
            total: totals.subtotal,
            items: items.map((line) => ({ ...line, id: line.cartId, paidQuantity: 0 })),
            onApply: (next) => {
              setDiscount(next);
              close();
            },
            onApplyItems: (selection, next) => {
              for (const { id, quantity } of selection) setLineDiscount(id, next, quantity);
              close();
            },
          }}
        />
      )}
      {dialog === "credit-note" && (
        <LazyDialog
          component={creditNoteDialog}
          title={tr("Utiliser un avoir")}
          onClose={close}
          props={{
            onApply: (available, code) => {
              setCreditNote({ code, available });
              return true;
            },
          }}
        />
      )}
      {dialog === "customer" && (
        <CustomerModal customer={customer} onChange={(next) => setCustomer(chosen(next))} onClose={close} />
      )}
      {dialog === "group" && <CustomerGroupDialog groups={groups} onClose={close} />}
      {dialog === "table" && (
        <LazyDialog component={sendToTableDialog} title={tr("Envoyer à une table")} onClose={close} />
      )}
    </>
  );
}
