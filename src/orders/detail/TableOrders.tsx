import { ChevronRight } from "lucide-react";
import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { leftToPay } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, formatTime, orUnknown, tr } from "@/i18n";
import { type OwedElsewhere, useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";

const goTo = (address: string) => void (window.location.hash = `#${address}`);
export const showInHistory = ({ id }: Order) => goTo(aboutOrder(id).link);

interface DebtProps {
  name: string;
  about?: string;
  /** What was ordered. */
  dishes?: string | undefined;
  amount?: string;
  onPress: () => void;
}

const Debt = ({ name, about, dishes, amount, onPress }: DebtProps) => (
  <li>
    <button
      type="button"
      onClick={onPress}
      className="focus-halo flex min-h-11 w-full items-center gap-2 rounded-sm text-start tabular-nums"
    >
      <span className="min-w-0 flex-1 truncate">
        <strong>{name}</strong> {about}
        {dishes && <span className="block truncate text-muted">{dishes}</span>}
      </span>
      <strong>{amount}</strong>
      <ChevronRight aria-hidden size={18} className="rtl:-scale-x-100" />
    </button>
  </li>
);

interface OrderDebtProps {
  order: Order;
  hasDishes?: boolean;
  onShow: (order: Order) => void;
}

export const OrderDebt = ({ order, hasDishes, onShow }: OrderDebtProps) => (
  <Debt
    name={`#${getDisplayOrderNumber(order)}`}
    about={[formatTime(order.createdAt), ...(order.userName ? [order.userName] : [])].join(" · ")}
    dishes={hasDishes ? order.items.map(({ quantity, name }) => `${quantity}× ${name}`).join(", ") : undefined}
    amount={orUnknown(leftToPay(order), formatMoney)}
    onPress={() => onShow(order)}
  />
);

interface UnpaidOrdersProps {
  /** All that is owed in the name of one table. */
  owed: readonly OwedElsewhere[];
  /** Those that are looked at already. */
  shownIds?: readonly string[];
  onShow?: ((order: Order) => void) | undefined;
  /** Goes on to all that these guests owe. */
  onShowAll?: ((orders: readonly Order[]) => void) | undefined;
}

/**
 * What is owed at a table where another device has ordered: by whom, and the way to each order. Only what the same
 * guests have ordered makes a sum: the rest may be somebody else's, who sat there before.
 */
export function UnpaidOrders({ owed, shownIds = [], onShow = showInHistory, onShowAll }: UnpaidOrdersProps) {
  const isShown = ({ id }: Order) => shownIds.includes(id);
  const guests = owed.find(({ orders }) => orders.some(isShown)) ?? owed.at(-1);
  const here = useStore(tableStore, ({ sessions }) => sessions[guests?.tableId ?? ""]);
  const dueHere = here ? tableDue(here) : 0;
  if (!guests) return null;

  const theirs = guests.orders.filter((order) => !isShown(order));
  const apart = owed.flatMap((table) => (table === guests ? [] : table.orders));
  if (theirs.length + apart.length === 0 && dueHere === 0) return null;

  const p0 = tableLabel(guests.tableName);
  const sum = tr("{{p0}} : {{p1}} à régler en tout", { p0, p1: orUnknown(guests.left, formatMoney) });
  const debt = (order: Order) => <OrderDebt key={order.id} order={order} onShow={onShow} />;

  return (
    <section className="rounded-md bg-warning-solid/15 px-3 pt-3 pb-1 text-start text-sm text-warning">
      {theirs.length > 0 && (
        <>
          {!onShowAll && <p className="font-semibold">{sum}</p>}
          <ul>
            {onShowAll && <Debt name={sum} onPress={() => onShowAll(guests.orders)} />}
            {theirs.map(debt)}
          </ul>
        </>
      )}
      {(apart.length > 0 || dueHere > 0) && (
        <>
          <p className="font-semibold">{tr("Aussi au nom de {{p0}}, peut-être d’autres clients :", { p0 })}</p>
          <ul>
            {apart.map(debt)}
            {dueHere > 0 && (
              <Debt
                name={tr("Table ouverte ici")}
                amount={formatMoney(dueHere)}
                onPress={() => goTo(`/tables/${guests.tableId}`)}
              />
            )}
          </ul>
        </>
      )}
    </section>
  );
}

interface OwedBesideProps extends Pick<UnpaidOrdersProps, "onShow" | "onShowAll"> {
  /** The orders that are looked at. */
  ids: readonly string[];
}

/** What their table owes besides: its guests would pay these alone, and leave the others open on somebody's tablet. */
export function OwedBeside({ ids, ...ways }: OwedBesideProps) {
  const owed = useOwedElsewhere();
  const guests = owed.find(({ orders }) => orders.some(({ id }) => ids.includes(id)));
  const atTable = owed.filter(({ tableName }) => tableName === guests?.tableName);
  return <UnpaidOrders owed={atTable} shownIds={ids} {...ways} />;
}
