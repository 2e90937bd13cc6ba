import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { leftOfAll, leftToPay, owedFor } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, formatTime, orUnknown, tr } from "@/i18n";
import { cardInNoBook } from "@/payments/collect/inHand/besideCard";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { type OwedElsewhere, useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";
import { SegmentButton, SegmentedControl } from "@/ui/kit";

const goTo = (address: string) => void (window.location.hash = `#${address}`);
const showInHistory = ({ id }: Order) => goTo(aboutOrder(id).link);

interface DebtProps {
  name: string;
  about?: string;
  amount: number | undefined;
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
      <strong>{orUnknown(amount, formatMoney)}</strong>
      <ChevronRight aria-hidden size={18} className="rtl:-scale-x-100" />
    </button>
  </li>
);

interface UnpaidOrdersProps {
  /** All that is owed in the name of one table. */
  owed: readonly OwedElsewhere[];
  /** The one that is looked at already. */
  shownId?: string;
  onShow?: ((order: Order) => void) | undefined;
}

/**
 * What is owed at a table where another device has ordered: by whom, and the way to each order. Only what the same
 * guests have ordered makes a sum: the rest may be somebody else's, who sat there before.
 */
export function UnpaidOrders({ owed, shownId, onShow = showInHistory }: UnpaidOrdersProps) {
  const guests = owed.find(({ orders }) => orders.some(({ id }) => id === shownId)) ?? owed.at(-1);
  const here = useStore(tableStore, ({ sessions }) => sessions[guests?.tableId ?? ""]);
  const dueHere = here ? tableDue(here) : 0;
  if (!guests) return null;

  const theirs = guests.orders.filter(({ id }) => id !== shownId);
  const apart = owed.flatMap((table) => (table === guests ? [] : table.orders));
  if (theirs.length + apart.length === 0 && dueHere === 0) return null;

  const p0 = tableLabel(guests.tableName);

  const debt = (order: Order) => (
    <Debt
      key={order.id}
      name={`#${getDisplayOrderNumber(order)}`}
      about={[formatTime(order.createdAt), ...(order.userName ? [order.userName] : [])].join(" · ")}
      amount={leftToPay(order)}
      onPress={() => onShow(order)}
    />
  );

  return (
    <section className="rounded-md bg-warning-solid/15 px-3 pt-3 pb-1 text-start text-sm text-warning">
      {theirs.length > 0 && (
        <>
          <p className="font-semibold">
            {tr("{{p0}} : {{p1}} à régler en tout", { p0, p1: orUnknown(guests.left, formatMoney) })}
          </p>
          <ul>{theirs.map(debt)}</ul>
        </>
      )}
      {(apart.length > 0 || dueHere > 0) && (
        <>
          <p className="font-semibold">{tr("Aussi au nom de {{p0}}, peut-être d’autres clients :", { p0 })}</p>
          <ul>
            {apart.map(debt)}
            {dueHere > 0 && (
              <Debt name={tr("Table ouverte ici")} amount={dueHere} onPress={() => goTo(`/tables/${guests.tableId}`)} />
            )}
          </ul>
        </>
      )}
    </section>
  );
}

/** Where a part of its money is in hand, or goes back, its own panel says so. */
const isPaidPlainly = (order: Order) =>
  !cardInNoBook(order) && moneyInHandOf(order.id).parts.length === 0 && owedFor(order).toReturn === 0;

/**
 * Guests who ordered twice would pay one order, and leave the other open on somebody's tablet. They pay it alone, or
 * all at once.
 */
export function useTableOrders(order: Order, onShow?: (order: Order) => void) {
  const owed = useOwedElsewhere();
  const guests = owed.find(({ orders }) => orders.some(({ id }) => id === order.id));
  // What is ordered while they pay is not in the sum that they were told.
  const [toldIds, choose] = useState<readonly string[]>([]);
  const ordered = guests?.orders ?? [];
  const told = ordered.filter(({ id }) => toldIds.includes(id));
  const all = told.length > 1 ? told : ordered;
  const own = leftToPay(order) ?? 0;
  const whole = leftOfAll(all) ?? 0;
  const isOffered = whole > own && all.every(isPaidPlainly);
  const isWhole = isOffered && all === told;

  const choices = [
    { name: `#${getDisplayOrderNumber(order)}`, amount: own, orders: [] },
    { name: tr("Toute la table"), amount: whole, orders: ordered },
  ];

  return {
    list: (
      <UnpaidOrders
        owed={owed.filter(({ tableName }) => tableName === guests?.tableName)}
        shownId={order.id}
        onShow={onShow}
      />
    ),
    due: isWhole ? whole : own,
    /** Paid together with this one. */
    others: isWhole ? told.filter(({ id }) => id !== order.id) : [],
    choice: isOffered && (
      <SegmentedControl role="group" aria-label={tr("À encaisser")}>
        {choices.map(({ name, amount, orders }) => (
          <SegmentButton
            key={name}
            active={isWhole === orders.length > 0}
            onClick={() => choose(orders.map(({ id }) => id))}
            className="h-11 flex-1 px-2 text-sm tabular-nums"
          >
            {name} {formatMoney(amount)}
          </SegmentButton>
        ))}
      </SegmentedControl>
    ),
  };
}
