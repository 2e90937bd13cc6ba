import { PAYMENT_METHOD_LABELS } from "@/core/business/paymentMethods";
import type { Order } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";

/** How a paid order was paid, with the cash that changed hands. */
export function PaidWith(order: Order) {
  const { paymentStatus, paymentMethod, totalAmount, cashReceived, cashChange } = order;
  if (paymentStatus !== "SUCCEEDED" || !paymentMethod) return null;

  return (
    <section aria-label={tr("Paiement")} className="rounded-md bg-surface-2 p-3 text-sm">
      <p className="flex justify-between gap-3 font-semibold">
        <span>{PAYMENT_METHOD_LABELS[paymentMethod] ?? paymentMethod}</span>
        <span className="tabular-nums">{formatMoney(totalAmount - owedFor(order).left)}</span>
      </p>
      {paymentMethod === "CASH" && cashReceived ? (
        <p className="mt-1 text-muted tabular-nums">
          {tr("Reçu")} {formatMoney(cashReceived)}
          {cashChange ? `${tr(" · rendu ")}${formatMoney(cashChange)}` : ""}
        </p>
      ) : null}
    </section>
  );
}
