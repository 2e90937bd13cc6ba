import { type ReactNode, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { toast } from "@/core/notify/notifStore";
import { keptBalancesStore } from "@/core/orders/keptBalances";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { isDeferredUnpaid, mayAct } from "@/core/orders/orderCapabilities";
import { balanceOf, leftToPay, owedFor, paidAtTable } from "@/core/orders/owedFor";
import type { CheckoutMethod, PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { cardInNoBook, leavesCardOut } from "@/payments/collect/inHand/besideCard";
import { tellCountedInVain } from "@/payments/collect/inHand/endMoneyInHand";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { MealVoucherModal } from "@/payments/collect/MealVoucherModal";
import { mealVoucherDetails, normalizeCheckoutPayment } from "@/payments/collect/paymentDetails";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { mayHavePaidApart, tableOfOrder } from "@/tables/tableOfOrder";
import { MessagesAbout } from "@/ui/toasts";
import { AmountChanged } from "../ordersStore";
import { useTaker } from "../takerOf";
import { OrderTracePanel } from "../trace/OrderTracePanel";
import { CancelOrder } from "./CancelOrder";
import { CashChangeKeypad } from "./CashChangeKeypad";
import { DeliveryAddress } from "./customer/DeliveryAddress";
import { CustomerHistoryButton, OrderCustomer } from "./customer/OrderCustomer";
import { BalanceDue, EditOrderButton } from "./edit/EditOrderButton";
import { GivingBack } from "./GivingBack";
import { type KeepPanel, useKeptPanel } from "./keepPanel";
import { OrderContents } from "./OrderContents";
import { OrderHeader } from "./OrderHeader";
import { creditableAmount } from "./orderMoney";
import { PaidWith } from "./PaidWith";
import { PanelFrame, type PanelVariant } from "./PanelFrame";
import { type CardRetry, PaymentChoices } from "./PaymentChoices";
import { PaymentElsewhere, PaymentPlace } from "./PaymentPlace";
import { ReceivedParts, SplitRest } from "./ReceivedParts";
import { Reprints } from "./Reprints";
import { useTableOrders } from "./TableOrders";
import { UnknownDeposit } from "./UnknownDeposit";
import { useCardQuestion } from "./useCardQuestion";
import { useLiveOrder } from "./useLiveOrder";
import { useOwedOrder } from "./useOwedOrder";

/**
 * Takes the payment of an order, and of the `others` of its table that are paid with it. It closes the panel when that
 * has succeeded, and says why when it has not.
 */
export type ConfirmPayment = (
  order: Order,
  method: CheckoutMethod,
  details?: PaymentDetails,
  others?: readonly Order[],
) => Promise<void>;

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

/** The ways to pay, with what each of them asks before. */
function usePayment(
  order: Order,
  { due, others }: Pick<ReturnType<typeof useTableOrders>, "due" | "others">,
  onConfirm: ConfirmPayment | undefined,
  card: CardRetry,
) {
  const cap = useStore(salesRulesStore, (state) => state.rules.mealVoucherDailyCap);
  const isOver = stageOf(order) === "paid" || stageOf(order) === "cancelled";
  const [isCashChosen, setCashOpen] = useState(false);
  const isCashOpen = isCashChosen && !isOver;
  const [isPaying, setPaying] = useState(false);
  const [isVoucherOpen, setVoucherOpen] = useState(false);
  const [isSplitOpen, setSplitOpen] = useState(false);
  const money = moneyInHandOf(order.id);
  const known = card.isRetryingCard ? undefined : cardInNoBook(order);
  const { mayGoOn, dialog: cardQuestion } = useCardQuestion(order);
  const takeOtherwise = async (take: () => void) => void ((await mayGoOn(tr("Encaisser autrement"))) && take());

  useEffect(() => {
    // What becomes of a payment of this panel is told by whoever takes it.
    if (isOver && isCashChosen && !isPaying) tellCountedInVain(order);
    // oxlint-disable-next-line react/exhaustive-deps -- only the moment at which somebody else ended the order counts
  }, [isOver]);

  // Guests may pay a part at their table while the rest is counted here: the change on the keypad is another one then.
  const countedFor = useRef(due);
  useEffect(() => {
    if (isCashOpen && !isPaying && countedFor.current !== due)
      toast(new AmountChanged().message, "warning", { topic: `due:${order.id}` });
    countedFor.current = due;
    // oxlint-disable-next-line react/exhaustive-deps -- only the moment at which the sum changes counts
  }, [due]);

  const pay = async (method: CheckoutMethod, details?: PaymentDetails) => {
    if (isPaying) return;
    setPaying(true);
    await onConfirm?.(order, method, details, others);
    setPaying(false);
  };

  const payByVoucher = (complement?: "CASH" | "CARD") => {
    setVoucherOpen(false);
    const { method, details } = normalizeCheckoutPayment({
      method: "MEAL_VOUCHER",
      details: mealVoucherDetails(due, cap, complement),
      restToPay: due,
    });

    void pay(method, details);
  };

  const payRest = (payments: PaymentLine[]) => {
    setSplitOpen(false);
    const take = () => void pay("MIXED", { payments });
    if (leavesCardOut(order, payments)) void takeOtherwise(take);
    else take();
  };

  return {
    isPaying,
    isCashOpen,
    isBusy: isPaying || isCashOpen || isVoucherOpen || isSplitOpen,
    money,
    // What a card has paid is also asked for by itself, beside the other ways.
    isShared: money.parts.length > 0 || (money.cards.length > 0 && known?.isEnough === false),
    openSplit: () => setSplitOpen(true),
    splitDialog: isSplitOpen && (
      <SplitRest
        {...card}
        order={order}
        due={due}
        deposit={owedFor(order).deposit}
        onConfirm={payRest}
        onClose={() => setSplitOpen(false)}
      />
    ),
    // With nothing left to hand over there is nothing to count.
    openCash: () => void takeOtherwise(() => (due > 0 ? setCashOpen(true) : void pay("CASH"))),
    paidByCard: known,
    cardQuestion,
    keypad: (
      <CashChangeKeypad
        total={due}
        isPaying={isPaying}
        onConfirm={(cashAmount) => void pay("CASH", { cashAmount })}
        onBack={() => setCashOpen(false)}
      />
    ),
    choose: (method: CheckoutMethod) => {
      if (method === "COUNTER" && known?.isEnough !== false) void pay(method);
      else if (method !== "MEAL_VOUCHER") void takeOtherwise(() => void pay(method));
      else void takeOtherwise(() => (due > cap ? setVoucherOpen(true) : payByVoucher()));
    },
    voucherDialog: isVoucherOpen && (
      <MealVoucherModal
        total={due}
        integratedCardReady={card.integratedCardReady === true}
        integratedCardLabel={card.onRetryCard && (card.integratedCardLabel ?? tr("TPE indisponible"))}
        onConfirm={payByVoucher}
        onCancel={() => setVoucherOpen(false)}
      />
    ),
  };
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
  ...card
}: OrderDetailInputs) {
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
  const table = useTableOrders(order, onShow);
  const payment = usePayment(order, table, onConfirm, card);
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
            {table.list}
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
            {canPay && table.choice}
            {canPay && payment.money.parts.length === 0 && (
              <PaymentChoices
                {...card}
                isWholeTable={table.others.length > 0}
                isPaying={payment.isPaying}
                hasDeposit={deposit > 0}
                paidByCard={payment.paidByCard}
                mayHavePaidApart={mayHavePaidApart(order)}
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

/** One order with all that can be done with it. Another order starts the panel over. */
export const OrderDetailModal = ({ order, ...inputs }: OrderDetailInputs) => (
  <Panel key={order.id} order={useLiveOrder(order)} {...inputs} />
);
