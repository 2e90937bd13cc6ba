import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { PAYMENT_METHOD_LABELS } from "@/core/business/paymentMethods";
import type { Order } from "@/core/orders/order";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { formatMoney, formatTime, tr } from "@/i18n";
import { MealVoucherModal } from "@/payments/collect/MealVoucherModal";
import { mealVoucherDetails, normalizeCheckoutPayment } from "@/payments/collect/paymentDetails";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { useFocusTrap } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { CashChangeKeypad } from "./CashChangeKeypad";
import { EditOrderButton } from "./EditOrderButton";
import { GivingBack } from "./GivingBack";
import { awaitsPayment, isDeferredUnpaid, isRefundable } from "./orderCapabilities";
import { OrderContents } from "./OrderContents";
import { remainingDue } from "./orderMoney";
import { OrderStatusBadge } from "./OrderStatusBadge";
import { PaidWith } from "./PaidWith";
import { type CardRetry, PaymentChoices } from "./PaymentChoices";
import { Reprints } from "./Reprints";

export interface OrderDetailInputs extends CardRetry {
  order: Order;
  onClose: () => void;
  /** Takes the payment. Without it the order can only be looked at. */
  onConfirm?: ((method: CheckoutMethod, details?: PaymentDetails) => void) | undefined;
  onCancel?: (() => void) | undefined;
  /** Gives the money back: of the lines named, or of the whole order. */
  onRefund?: ((itemIds?: string[]) => void) | undefined;
  /** Beside the caller's own content, which stays usable. */
  variant: "inline";
  /** Cash taken in advance on this order. */
  depositPaid?: number;
  /** Stands above the payment choices. */
  paymentExtra?: ReactNode;
}

function Header({ order, onClose }: Pick<OrderDetailInputs, "order" | "onClose">) {
  const isOwed = isDeferredUnpaid(order);
  const method = order.paymentMethod && (PAYMENT_METHOD_LABELS[order.paymentMethod] ?? order.paymentMethod);
  return (
    <header className="flex shrink-0 items-center gap-2 border-b border-border py-2 ps-4 pe-2">
      <div className="min-w-0 flex-1">
        <h2 className={cn(ds.text.dialogTitle, "truncate")}>
          {isOwed ? tr("Régler la commande") : tr("Commande")} #{getDisplayOrderNumber(order)}
        </h2>
        <p className="truncate text-sm text-muted">{[formatTime(order.createdAt), order.kioskName || tr("Manuel"), method].filter(Boolean).join(" · ")}</p>
      </div>
      {isOwed ? <span className={cn(ds.badge.base, ds.badge.warning)}>{tr("À régler")}</span> : <OrderStatusBadge {...order} />}
      <button type="button" aria-label={tr("Fermer")} title={tr("Fermer")} onClick={onClose} className={ds.iconButton}>
        <X aria-hidden size={20} />
      </button>
    </header>
  );
}

function DepositLines({ deposit, due }: { deposit: number; due: number }) {
  return (
    <dl className="space-y-1 rounded-md bg-surface-2 p-3">
      <div className="flex justify-between text-sm text-muted">
        <dt>{tr("Déjà payé")}</dt>
        <dd className="tabular-nums">{formatMoney(deposit)}</dd>
      </div>
      <div className="flex justify-between font-bold">
        <dt>{tr("Reste dû")}</dt>
        <dd className="tabular-nums">{formatMoney(due)}</dd>
      </div>
    </dl>
  );
}

function Panel({ order, onClose, onConfirm, onCancel, onRefund, depositPaid = 0, paymentExtra, ...card }: OrderDetailInputs) {
  const trap = useFocusTrap<HTMLElement>();
  const [isCashOpen, setCashOpen] = useState(false);
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const due = remainingDue(order, depositPaid);
  const canPay = onConfirm !== undefined && awaitsPayment(order);
  const mayRefund = onRefund !== undefined && isRefundable(order);
  const cap = useStore(salesRulesStore, (state) => state.rules.mealVoucherDailyCap);
  const [isVoucherOpen, setVoucherOpen] = useState(false);
  const payByVoucher = (complement?: "CASH" | "CARD") => {
    setVoucherOpen(false);
    const { method, details } = normalizeCheckoutPayment({ method: "MEAL_VOUCHER", details: mealVoucherDetails(due, cap, complement), restToPay: due });
    onConfirm?.(method, details);
  };
  const choose = (method: CheckoutMethod) => {
    if (method !== "MEAL_VOUCHER") onConfirm?.(method);
    else if (due > cap) setVoucherOpen(true);
    else payByVoucher();
  };
  const payCash = () => {
    onConfirm?.("CASH");
    onClose();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape") onClose();
  };
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape closes the panel from anywhere inside it
    <aside ref={trap} aria-label={tr("Details de la commande")} onKeyDown={onKeyDown} className="flex h-full w-full flex-col border-s border-border bg-surface text-main lg:w-[440px] lg:shrink-0">
      <Header order={order} onClose={onClose} />
      {/* The keypad starts at its top, however far the order was scrolled. */}
      <div key={String(isCashOpen)} className="flex min-h-0 flex-1 flex-col gap-4 *:shrink-0 overflow-y-auto overscroll-contain p-4">
        {order.kitchenNote && <p className="rounded-md bg-warning-solid/15 p-3 text-sm text-warning">{order.kitchenNote}</p>}
        {isCashOpen && canPay ? (
          <CashChangeKeypad total={due} onConfirm={payCash} onBack={() => setCashOpen(false)} />
        ) : (
          <>
            <OrderContents order={order} selected={selected} onSelect={mayRefund ? setSelected : undefined} />
            <PaidWith {...order} />
            {depositPaid > 0 && <DepositLines deposit={depositPaid} due={due} />}
            {paymentExtra}
            {canPay && <PaymentChoices {...card} hasDeposit={depositPaid > 0} onCash={() => setCashOpen(true)} onConfirm={choose} />}
            <Reprints order={order} />
            {depositPaid === 0 && <EditOrderButton order={order} onClose={onClose} />}
            <GivingBack order={order} selected={selected} onCancel={onCancel} onRefund={mayRefund ? onRefund : undefined} />
          </>
        )}
      </div>
      {isVoucherOpen && (
        <MealVoucherModal
          total={due}
          integratedCardReady={card.onRetryCard !== undefined && card.integratedCardReady === true}
          integratedCardLabel={card.integratedCardLabel ?? tr("TPE indisponible")}
          onConfirm={payByVoucher}
          onCancel={() => setVoucherOpen(false)}
        />
      )}
    </aside>
  );
}

/** One order with all that can be done with it. Another order starts the panel over. */
export const OrderDetailModal = (inputs: OrderDetailInputs) => <Panel key={inputs.order.id} {...inputs} />;
