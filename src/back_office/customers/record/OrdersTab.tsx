import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { formatCustomerAmount } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { CustomerOrder } from "@/customers/records";
import { cn, Panel } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import type { Loaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { customerDay } from "../dates";
import { OrderStateBadge } from "./OrderStateBadge";

/** The latest orders, one of them open at a time. */
export function OrdersTab({ orders }: { orders: Loaded<CustomerOrder[]> }) {
  const [openId, setOpenId] = useState<string | null>(null);
  if (orders.isLoading && !orders.value) return <PlaceholderRows count={4} />;

  return (
    <LoadedList
      of={orders}
      empty={<p className="text-muted">{customerTranslate("Aucune commande retrouvee pour ce client.")}</p>}
    >
      {(entries) => (
        <ul className="flex flex-col gap-3">
          {entries.map((order) => (
            <li key={order.id}>
              <OrderCard
                order={order}
                isOpen={order.id === openId}
                onToggle={() => setOpenId(order.id === openId ? null : order.id)}
              />
            </li>
          ))}
        </ul>
      )}
    </LoadedList>
  );
}

function OrderCard({ order, isOpen, onToggle }: { order: CustomerOrder; isOpen: boolean; onToggle: () => void }) {
  const { displayOrderNumber, orderNumber, createdAt, total, items = [] } = order;
  const count = items.length;

  return (
    <Panel padding="none" overflow="hidden">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex w-full items-center gap-3 p-4 text-start focus-visible:-outline-offset-2 can-hover:bg-surface-2"
      >
        <span className="min-w-0 flex-1">
          <strong className="block">{displayOrderNumber || orderNumber}</strong>
          <span className="block text-sm text-muted">
            {customerDay(createdAt)}
            {count > 0 && customerTranslate(" · {{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" })}
          </span>
        </span>
        <OrderStateBadge order={order} />
        <strong className="tabular-nums">{formatCustomerAmount(total)}</strong>
        <ChevronDown
          aria-hidden
          size={18}
          className={cn("shrink-0 text-muted transition-transform", isOpen && "rotate-180")}
        />
      </button>
      {isOpen && count > 0 && (
        <ul className="border-t border-border px-4 py-2 text-sm">
          {items.map(({ productName, quantity, unitPrice }, index) => (
            <li key={`${productName}-${index}`} className="flex justify-between gap-3 py-1.5">
              <span className="min-w-0 wrap-break-word">
                {quantity}x {productName}
              </span>
              <span className="tabular-nums">{formatCustomerAmount(quantity * unitPrice)}</span>
            </li>
          ))}
        </ul>
      )}
    </Panel>
  );
}
