import { type ReactNode, useState } from "react";
import { useStore } from "zustand";
import { keptBalancesStore } from "@/core/orders/keptBalances";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid, mayAct } from "@/core/orders/orderCapabilities";
import { balanceOf, leftToPay, owedFor, paidAtTable } from "@/core/orders/owedFor";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { MessagesAbout } from "@/ui/toasts";
import { useTaker } from "../money/takerOf";
import { OrderTracePanel } from "../trace/OrderTracePanel";
import { CancelOrder } from "./CancelOrder";
import { DeliveryAddress } from "./customer/DeliveryAddress";
import { CustomerHistoryButton, OrderCustomer } from "./customer/OrderCustomer";
import { BalanceDue, EditOrderButton } from "./edit/EditOrderButton";
import { GivingBack } from "./GivingBack";
import { type KeepPanel, useKeptPanel } from "./keepPanel";
import { MissingDiscount } from "./MissingDiscount";
import { OrderContents } from "./OrderContents";
import { OrderHeader } from "./OrderHeader";
import { creditableAmount } from "./orderMoney";
import { paidApartText } from "./orderTexts";
import { PaidWith } from "./PaidWith";
import { PanelFrame, type PanelVariant } from "./PanelFrame";
import { type CardRetry, PaymentChoices } from "./PaymentChoices";
import { PaymentElsewhere, PaymentPlace } from "./PaymentPlace";
import { ReceivedParts } from "./ReceivedParts";
import { Reprints } from "./Reprints";
import { OwedBeside, showInHistory } from "./TableOrders";
import { UnknownDeposit } from "./UnknownDeposit";
import { useLiveOrder } from "./useLiveOrder";
import { useOwedOrder } from "./useOwedOrder";
import { type ConfirmPayment, usePayment } from "./usePayment";
import { WholeTable, type WholeTableProps } from "./WholeTable";

export interface OrderDetailInputs extends CardRetry {
  order: Order;
  onClose: () => void;
  /** Without it the order can only be looked at. */
  onConfirm?: ConfirmPayment | undefined;
  /** Ends an order whose payment failed. */
  onReject?: (() => void) | undefined;
  onCancel?: (() => void) | undefined;
  /** Gives the money back: of the lines named, or of the whole order. */
  onRefund?: ((itemIds?: string[]) => void) | undefined;
  /** Hears of a credit note. */
  onCreditNote?: (() => void) | undefined;
  variant?: PanelVariant;
  /** For a screen that closes the panel by itself when the order is over. */
  keepPanel?: KeepPanel;
  /** Stands above the payment choices, once it is known what is owed. */
  paymentExtra?: (owed: Order) => ReactNode;
  /** Goes on to another order of the same table. */
  onShow?: (order: Order) => void;
  /** Whoever opens it means all of these, which the same guests have ordered. */
  table?: readonly Order[];
}

/** What the customer hands over, where it is not the order's total. */
function DueLines({ tip, paid, due, toReturn }: { tip: number; paid: number; due: number; toReturn: number }) {
  const lines: Array<[string, number]> = [
    [tr("Pourboire"), tip],
    [tr("Déjà payé"), paid],
  ];

  return (
    <dl className="space-y-1 rounded-md bg-surface-2 p-3">
      {lines.map(
        ([label, amount]) =>
          amount > 0 && (
            <div key={label} className="flex justify-between text-sm text-muted">
              <dt>{label}</dt>
              <dd className="tabular-nums">{formatMoney(amount)}</dd>
            </div>
          ),
      )}
      <div className="flex justify-between font-bold">
        <dt>{toReturn > 0 ? tr("À rendre") : tr("Reste dû")}</dt>
        <dd className="tabular-nums">{formatMoney(toReturn || due)}</dd>
      </div>
    </dl>
  );
}

function Panel({
  order: live,
  onClose,
  onConfirm,
  onReject,
  onCancel,
  onRefund,
  onCreditNote,
  variant = "modal",
  keepPanel,
  paymentExtra,
  onShow,
  onShowAll,
  ...card
}: Omit<OrderDetailInputs, "table"> & Pick<WholeTableProps, "onShowAll">) {
  const { can } = usePermissions();
  // Another window may collect a balance.
  useStore(keptBalancesStore);
  const { order, ...asked } = useOwedOrder(live);
  const owed = owedFor(order);
  const { deposit } = owed;
  const paid = deposit + paidAtTable(order);
  const { said } = tableOfOrder(order);
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const due = leftToPay(order) ?? 0;
  const payment = usePayment(order, due, onConfirm, card);
  const isPaidHere = payment.isPaying || card.isRetryingCard === true;
  // What is being paid elsewhere, or at its table, is ended there.
  const { payAt, isOnThisTill, isUnderWay, isFree } = useTaker(order, isPaidHere);
  const mayEnd = isFree && mayAct("cancel", order, can);
  const canPay = onConfirm !== undefined && isFree && !asked.isUnknown && mayAct("pay", order, can);
  const asksForTip = canPay && owed.tip > 0;
  const isLeft = creditableAmount(order) > 0 || order.refundedAmount === undefined;
  const mayCredit = isLeft && mayAct("credit", order, can);
  const mayRefund = isLeft && onRefund !== undefined && mayAct("refund", order, can);
  // Nobody has paid for the dish that was added: its money would be given back out of that of the others.
  const mayChoose = (mayRefund || mayCredit) && balanceOf(order) === 0;
  useKeptPanel(keepPanel, payment.isBusy);
  const isInline = variant === "inline";
  const customer = (
    <>
      <OrderCustomer order={order} />
      <DeliveryAddress order={order} />
    </>
  );

  return (
    <PanelFrame variant={variant} onClose={onClose}>
      <OrderHeader order={order} isCompact={isInline} onClose={onClose} />
      <MessagesAbout ids={[order.id]} />
      {/* The keypad starts at its top, however far the order was scrolled. */}
      <div
        key={String(payment.isCashOpen)}
        className="flex min-h-0 flex-1 flex-col gap-4 *:shrink-0 overflow-y-auto overscroll-contain p-4"
      >
        {said && <p className="rounded-md bg-warning-solid/15 p-3 text-sm text-warning">{said}</p>}
        {payment.isCashOpen && canPay ? (
          payment.keypad
        ) : (
          <>
            {isInline && customer}
            <OrderContents order={order} selected={selected} onSelect={mayChoose ? setSelected : undefined} />
            <PaidWith {...order} />
            <BalanceDue order={order} keepPanel={keepPanel} onClose={onClose} />
            {(paid > 0 || asksForTip) && <DueLines tip={owed.tip} paid={paid} due={due} toReturn={owed.toReturn} />}
            <OwedBeside ids={[order.id]} onShow={onShow} onShowAll={onConfirm && onShowAll} />
            {onConfirm && isFree && asked.hasFailed && (
              <UnknownDeposit isReloading={asked.isLoading} onRetry={asked.reload} />
            )}
            {payAt && <PaymentPlace payAt={payAt} onClose={onClose} />}
            {isUnderWay && <PaymentElsewhere isHere={isOnThisTill} />}
            {isFree && isDeferredUnpaid(order) && !asked.isUnknown && paymentExtra?.(order)}
            {canPay && payment.isShared && (
              <ReceivedParts
                money={payment.money}
                isPaying={isPaidHere}
                onOpen={() => openDrawerFirst(payment.openSplit)}
                card={payment.paidByCard}
                onCounter={() => openDrawerFirst(() => payment.choose("COUNTER"))}
              />
            )}
            {canPay && !isPaidHere && payment.money.parts.length === 0 && <MissingDiscount orders={[order]} />}
            {canPay && payment.money.parts.length === 0 && (
              <PaymentChoices
                {...card}
                isPaying={payment.isPaying}
                hasDeposit={deposit > 0}
                paidByCard={payment.paidByCard}
                paidApart={paidApartText([order])}
                onCash={() => openDrawerFirst(payment.openCash)}
                onConfirm={(method) => openDrawerFirst(() => payment.choose(method))}
                onSplit={due > 0 ? () => openDrawerFirst(payment.openSplit) : undefined}
              />
            )}
            <CancelOrder
              order={order}
              onReject={mayEnd ? onReject : undefined}
              onCancel={mayEnd ? onCancel : undefined}
              isBeingPaid={isPaidHere}
            />
            <Reprints order={order} />
            {!isUnderWay && (
              <EditOrderButton order={order} isBeingPaid={isPaidHere} keepPanel={keepPanel} onClose={onClose} />
            )}
            {!isInline && customer}
            <CustomerHistoryButton order={order} />
            {can("view_activity_log") && <OrderTracePanel order={order} />}
            <GivingBack
              order={order}
              selected={selected}
              onRefund={mayRefund ? onRefund : undefined}
              mayCredit={mayCredit}
              keepPanel={keepPanel}
              onCredited={() => {
                onCreditNote?.();
                onClose();
              }}
            />
          </>
        )}
      </div>
      {payment.voucherDialog}
      {payment.cardQuestion}
      {payment.splitDialog}
    </PanelFrame>
  );
}

function OrderOrTable({ table = [], ...inputs }: OrderDetailInputs) {
  const { order, variant = "modal", keepPanel, onConfirm, onClose, onShow = showInHistory } = inputs;
  const [whole, showAll] = useState(table);
  const live = useLiveOrder(order);
  if (whole.length < 2 || !onConfirm) return <Panel {...inputs} order={live} onShowAll={showAll} />;

  return (
    <WholeTable
      orders={whole}
      variant={variant}
      keepPanel={keepPanel}
      onConfirm={onConfirm}
      onClose={onClose}
      onShow={(one) => {
        showAll([]);
        onShow(one);
      }}
      onShowAll={showAll}
    />
  );
}

/**
 * One order with all that can be done with it, or what its table owes, to be paid at once. Another order starts the
 * panel over.
 */
export const OrderDetailModal = (inputs: OrderDetailInputs) => (
  <OrderOrTable key={[inputs.order, ...(inputs.table ?? [])].map(({ id }) => id).join()} {...inputs} />
);
