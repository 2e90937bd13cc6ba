import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { mayAct } from "@/core/orders/orderCapabilities";
import { leftOfAll, owedFor } from "@/core/orders/owedFor";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, orUnknown, tr } from "@/i18n";
import { cardInNoBook } from "@/payments/collect/inHand/besideCard";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { isTakenHere } from "@/payments/collect/taking";
import { orderedText } from "@/payments/credits/owedText";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { MessagesAbout } from "@/ui/toasts";
import { takerOf } from "../money/takerOf";
import { CashChangeKeypad } from "./CashChangeKeypad";
import { type KeepPanel, useKeptPanel } from "./keepPanel";
import { MissingDiscount } from "./MissingDiscount";
import { OwedBadge, PanelHeader } from "./OrderHeader";
import { paidApartText } from "./orderTexts";
import { PanelFrame, type PanelVariant } from "./PanelFrame";
import { PaymentChoices } from "./PaymentChoices";
import { OrderDebt, OwedBeside } from "./TableOrders";
import { type ConfirmPayment, useTaking } from "./usePayment";

/** Where a part of its money is in hand, or goes back, its own panel says so. */
const isPaidPlainly = (order: Order) =>
  takerOf(order).isFree &&
  !cardInNoBook(order) &&
  moneyInHandOf(order.id).parts.length === 0 &&
  owedFor(order).toReturn === 0;

interface Asked {
  orders: readonly Order[];
  /** In cash. */
  given?: number | undefined;
}

/** What is left of the cash to pay with, where the server has booked a part of the orders only. */
function restOf({ given, orders }: Asked, open: readonly Order[]): number | undefined {
  if (given === undefined) return undefined;
  const booked = orders.filter((order) => isTakenHere(order.id) && !open.some(({ id }) => id === order.id));
  return round2(given - (leftOfAll(booked) ?? 0));
}

export interface WholeTableProps {
  /** What its guests were told a sum for. What is ordered while they pay is not in it. */
  orders: readonly Order[];
  variant: PanelVariant;
  keepPanel?: KeepPanel | undefined;
  onConfirm: ConfirmPayment;
  onClose: () => void;
  /** Goes on to one order alone. */
  onShow: (order: Order) => void;
  onShowAll: (orders: readonly Order[]) => void;
}

/** Guests who have ordered several times at another device pay all of it at once, with one change. */
export function WholeTable({
  orders: told,
  variant,
  keepPanel,
  onConfirm,
  onClose,
  onShow,
  onShowAll,
}: WholeTableProps) {
  const { can } = usePermissions();
  const owed = useOwedElsewhere();
  const [asked, ask] = useState<Asked>();
  const ids = told.map(({ id }) => id);
  const open = owed.flatMap((table) => table.orders.filter(({ id }) => ids.includes(id)));
  const { isPaying, isCashOpen, setCashOpen, pay } = useTaking(told[0], open.length === 0, (method, details) => {
    const [first, ...others] = open;
    if (!first) return undefined;
    ask({ orders: open, given: details?.cashAmount });
    return onConfirm(first, method, details, others);
  });
  // They are booked one after the other: meanwhile the sum stays, and its change.
  const orders = isPaying && asked ? asked.orders : open;
  const due = leftOfAll(orders);
  const isOwed = orders.length > 0;
  const mayPay = isOwed && due !== undefined && orders.every((order) => mayAct("pay", order, can));
  const guests = owed.find((table) => table.orders.some(({ id }) => ids.includes(id)));
  const isAll = !guests?.orders.some(({ id }) => !ids.includes(id));
  const tableName = guests?.tableName ?? told.map((order) => tableOfOrder(order).tableName).at(-1) ?? "";
  useKeptPanel(keepPanel, isCashOpen || isPaying);

  return (
    <PanelFrame variant={variant} onClose={onClose}>
      <PanelHeader
        title={tableLabel(tableName)}
        about={orderedText({ orders })}
        className="border-border"
        badge={isOwed && <OwedBadge />}
        onClose={onClose}
      />
      <MessagesAbout ids={ids} />
      <div
        key={String(isCashOpen)}
        className="flex min-h-0 flex-1 flex-col gap-4 *:shrink-0 overflow-y-auto overscroll-contain p-4"
      >
        {isCashOpen && due !== undefined && due > 0 ? (
          <CashChangeKeypad
            // After a failure it begins with the same cash.
            key={String(isPaying)}
            given={asked && restOf(asked, orders)}
            total={due}
            isPaying={isPaying}
            onConfirm={(given) => void pay("CASH", { cashAmount: given })}
            onBack={() => {
              setCashOpen(false);
              ask(undefined);
            }}
          />
        ) : (
          <>
            <p>
              <span className="block text-sm text-muted">
                {isAll ? tr("Toute la table") : orders.map((order) => `#${getDisplayOrderNumber(order)}`).join(", ")}
              </span>
              <strong className="font-display text-3xl tabular-nums">{orUnknown(due, formatMoney)}</strong>
            </p>
            {mayPay && !isPaying && <MissingDiscount orders={orders} />}
            {mayPay && (isPaying || orders.every(isPaidPlainly)) && (
              <PaymentChoices
                isWholeTable
                hasDeposit={false}
                isPaying={isPaying}
                paidApart={paidApartText(orders)}
                onCash={() => openDrawerFirst(() => (due > 0 ? setCashOpen(true) : void pay("CASH")))}
                onConfirm={(method) => openDrawerFirst(() => void pay(method))}
              />
            )}
            <OwedBeside ids={ids} onShow={onShow} onShowAll={onShowAll} />
            {isOwed && !isPaying && (
              <section className="text-sm">
                <h3 className="font-semibold">{tr("Autrement, une commande à la fois :")}</h3>
                <ul className="divide-y divide-border">
                  {orders.map((order) => (
                    <OrderDebt key={order.id} order={order} hasDishes onShow={onShow} />
                  ))}
                </ul>
              </section>
            )}
          </>
        )}
      </div>
    </PanelFrame>
  );
}
