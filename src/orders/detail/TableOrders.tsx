import { ChevronRight } from "lucide-react";
import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, formatTime, tr } from "@/i18n";
import { type OwedElsewhere, useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";

const goTo = (address: string) => void (window.location.hash = `#${address}`);
const showInHistory = ({ id }: Order) => goTo(aboutOrder(id).link);

interface DebtProps {
  name: string;
  about?: string;
  amount: number;
  onPress: () => void;
}

const Debt = ({ name, about, amount, onPress }: DebtProps) => (
  <li>
    <button
      type="button"
      onClick={onPress}
      className="focus-halo flex min-h-11 w-full items-center gap-2 rounded-sm text-start tabular-nums"
    >
      <span className="min-w-0 flex-1 truncate">
        <strong>{name}</strong> {about}
      </span>
      <strong>{formatMoney(amount)}</strong>
      <ChevronRight aria-hidden size={18} className="rtl:-scale-x-100" />
    </button>
  </li>
);

interface UnpaidOrdersProps {
  table: OwedElsewhere;
  /** The one that is looked at already. */
  shownId?: string;
  onShow?: ((order: Order) => void) | undefined;
}

/** What is owed at a table where another device has ordered: by whom, and the way to each order. */
export function UnpaidOrders({ table, shownId, onShow = showInHistory }: UnpaidOrdersProps) {
  const { tableId, tableName, orders, left } = table;
  // Its guests may have ordered here too.
  const here = useStore(tableStore, ({ sessions }) => sessions[tableId ?? ""]);
  const dueHere = here ? tableDue(here) : 0;
  const others = orders.filter(({ id }) => id !== shownId);
  if (others.length === 0 && dueHere === 0) return null;

  return (
    <section className="rounded-md bg-warning-solid/15 px-3 pt-3 pb-1 text-start text-sm text-warning">
      <p className="font-semibold">
        {tr("{{p0}} : {{p1}} à régler en tout", { p0: tableLabel(tableName), p1: formatMoney(left + dueHere) })}
      </p>
      <ul>
        {others.map((order) => (
          <Debt
            key={order.id}
            name={`#${getDisplayOrderNumber(order)}`}
            about={[formatTime(order.createdAt), ...(order.userName ? [order.userName] : [])].join(" · ")}
            amount={amountToPay(order)}
            onPress={() => onShow(order)}
          />
        ))}
        {dueHere > 0 && (
          <Debt name={tr("Table ouverte ici")} amount={dueHere} onPress={() => goTo(`/tables/${tableId}`)} />
        )}
      </ul>
    </section>
  );
}

/** Guests who ordered twice would pay one order, and leave the other open on somebody's tablet. */
export function TableOrders({ order, onShow }: { order: Order } & Pick<UnpaidOrdersProps, "onShow">) {
  const table = useOwedElsewhere().find(({ orders }) => orders.some(({ id }) => id === order.id));
  return table ? <UnpaidOrders table={table} shownId={order.id} onShow={onShow} /> : null;
}
