import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { orderVatBreakdown } from "./orderMoney";
import { articleCountText, orderDateText } from "./orderTexts";

const row = "flex items-baseline justify-between gap-3";

/** What was ordered, and what it comes to. */
export function OrderContents({ order }: { order: Order }) {
  const vat = orderVatBreakdown(order);
  return (
    <>
      <ul className="divide-y divide-border text-sm">
        {order.items.map(({ id, quantity, name, options, totalPrice }) => (
          <li key={id} className={`${row} py-2`}>
            <span className="min-w-0">
              <span className="text-muted">{quantity}×</span> <span className="font-medium">{name}</span>
              {options && options.length > 0 && <span className="block text-xs text-muted">{options.map((option) => option.name).join(" · ")}</span>}
            </span>
            <span className="tabular-nums">{formatMoney(totalPrice)}</span>
          </li>
        ))}
      </ul>
      <div className="flex items-end justify-between gap-3 border-t border-border pt-3">
        <p>
          <span className="block text-sm text-muted">{tr("Total TTC")}</span>
          <span className="font-display text-2xl font-bold tabular-nums">{formatMoney(order.totalAmount)}</span>
        </p>
        <p className="text-end text-sm text-muted">
          <span className="block">{articleCountText(order.items.length)}</span>
          <span className="tabular-nums">{orderDateText(order.createdAt)}</span>
        </p>
      </div>
      {vat && (
        <dl aria-label={tr("Détail TVA")} className="space-y-1 rounded-md bg-surface-2 p-3 text-sm text-muted">
          <div className={row}>
            <dt>{tr("Total HT")}</dt>
            <dd className="tabular-nums">{formatMoney(vat.totalHt)}</dd>
          </div>
          {vat.lines.map((line) => (
            <div key={line.rate} className={row}>
              <dt>
                {tr("TVA")} {line.rate} %
              </dt>
              <dd className="tabular-nums">{formatMoney(line.vat)}</dd>
            </div>
          ))}
        </dl>
      )}
    </>
  );
}
