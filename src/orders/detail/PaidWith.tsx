import { PAYMENT_METHOD_LABELS } from "@/core/business/paymentMethods";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";
import { paidWays } from "../money/paidWays";

/** How a paid order was paid, with the cash that changed hands. */
export function PaidWith(order: Order) {
  const { paymentMethod, totalAmount, cashReceived, cashChange } = order;
  if (!isPaid(order) || !paymentMethod) return null;
  const ways = paidWays(order);

  return (
    <section aria-label={tr("Paiement")} className="rounded-md bg-surface-2 p-3 text-sm">
      {(ways.length > 0 ? ways : [{ label: tr("Payé") }]).map(
        ({ label, amount = totalAmount - owedFor(order).left }: (typeof ways)[number]) => (
          <p key={label} className="flex justify-between gap-3 font-semibold">
            <span>{label}</span>
            <span className="tabular-nums">{formatMoney(amount)}</span>
          </p>
        ),
      )}
      {ways.length === 0 && (
        <p className="mt-1 text-muted">
          {tr("{{p0}}, peut-être avec une part en espèces", {
            p0: PAYMENT_METHOD_LABELS[paymentMethod] ?? paymentMethod,
          })}
        </p>
      )}
      {paymentMethod === "CASH" && cashReceived ? (
        <p className="mt-1 text-muted tabular-nums">
          {tr("Reçu")} {formatMoney(cashReceived)}
          {cashChange ? `${tr(" · rendu ")}${formatMoney(cashChange)}` : ""}
        </p>
      ) : null}
    </section>
  );
}
