import { isPaid } from "@/core/orders/orderActs";
import { formatMoney, tr } from "@/i18n";
import { describeTableEvent } from "@/tables/rules/events";
import type { TableBill } from "@/tables/store/billData";
import { cn } from "@/ui/kit";

/** What was ordered on a bill. What is paid already is struck through. */
export function WaiterBillLines({ bill }: { bill: TableBill }) {
  const lines = bill.orders
    .filter(({ status }) => status !== "CANCELLED")
    .flatMap((order) =>
      (order.items ?? []).map((item, index) => ({
        key: item.id ?? `${order.id}-${index}`,
        item,
        isPaid: isPaid(order),
      })),
    );

  if (lines.length === 0) return null;

  return (
    <ul className="flex flex-col gap-1 text-sm">
      {lines.map(({ key, item, isPaid }) => (
        <li key={key} className={cn("flex items-start gap-3", isPaid && "text-muted line-through")}>
          <span className="min-w-0 flex-1">
            {item.quantity}× {item.name}
            {(item.options ?? []).length > 0 && (
              <span className="block text-xs text-muted">{item.options?.join(" · ")}</span>
            )}
          </span>
          <span className="tabular-nums">{formatMoney(item.unitPrice * item.quantity)}</span>
        </li>
      ))}
    </ul>
  );
}

/** Who served the table, and what was changed on it. */
export function BillHandoffList({ bill }: { bill: TableBill }) {
  const { events = [] } = bill;
  if (events.length === 0) return null;

  return (
    <div className="text-sm text-muted">
      <h4 className="font-semibold">{tr("Reprises de la table")}</h4>
      <ul>
        {events.map((event) => (
          <li key={event.id}>{describeTableEvent(event)}</li>
        ))}
      </ul>
    </div>
  );
}
