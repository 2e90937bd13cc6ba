import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import type { CheckoutMethod, PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { cardInNoBook, leavesCardOut } from "@/payments/collect/inHand/besideCard";
import { tellCountedInVain } from "@/payments/collect/inHand/endMoneyInHand";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { MealVoucherModal } from "@/payments/collect/MealVoucherModal";
import { mealVoucherDetails, normalizeCheckoutPayment } from "@/payments/collect/paymentDetails";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { CashChangeKeypad } from "./CashChangeKeypad";
import type { CardRetry } from "./PaymentChoices";
import { SplitRest } from "./ReceivedParts";
import { useCardQuestion } from "./useCardQuestion";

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

/** One payment at a time of what a panel shows, and the keypad for its cash. `isOver`: nobody owes any of it. */
export function useTaking(
  order: Order | undefined,
  isOver: boolean,
  take: (method: CheckoutMethod, details?: PaymentDetails) => Promise<void> | undefined,
) {
  const [isCashChosen, setCashOpen] = useState(false);
  const [isPaying, setPaying] = useState(false);

  useEffect(() => {
    // What becomes of a payment of this panel is told by whoever takes it.
    if (order && isOver && isCashChosen && !isPaying) tellCountedInVain(order);
    // oxlint-disable-next-line react/exhaustive-deps -- only the moment at which somebody else ended it counts
  }, [isOver]);

  const pay = async (method: CheckoutMethod, details?: PaymentDetails) => {
    if (isPaying) return;
    setPaying(true);
    await take(method, details);
    setPaying(false);
  };

  return { isPaying, isCashOpen: isCashChosen && (isPaying || !isOver), setCashOpen, pay };
}

/** The ways to pay, with what each of them asks before. */
export function usePayment(order: Order, due: number, onConfirm: ConfirmPayment | undefined, card: CardRetry) {
  const cap = useStore(salesRulesStore, (state) => state.rules.mealVoucherDailyCap);
  const isOver = stageOf(order) === "paid" || stageOf(order) === "cancelled";
  const { isPaying, isCashOpen, setCashOpen, pay } = useTaking(order, isOver, (method, details) =>
    onConfirm?.(order, method, details),
  );
  const [isVoucherOpen, setVoucherOpen] = useState(false);
  const [isSplitOpen, setSplitOpen] = useState(false);
  const money = moneyInHandOf(order.id);
  const known = card.isRetryingCard ? undefined : cardInNoBook(order);
  const { mayGoOn, dialog: cardQuestion } = useCardQuestion(order);
  const takeOtherwise = async (take: () => void) => void ((await mayGoOn(tr("Encaisser autrement"))) && take());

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
