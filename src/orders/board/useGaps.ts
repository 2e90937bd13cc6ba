import { type RefObject, useEffect, useState } from "react";
import type { Order } from "@/core/orders/order";
import { keepAim } from "@/ui/keyboard";

/**
 * So long after the last one the orders stay where they are. Whoever takes the money for one after the other has the
 * finger on its way to the next: moved up in that moment, it would be another guest's.
 */
const GAP_MS = 4000;

function withGaps(drawn: readonly Order[], orders: readonly Order[]): readonly Order[] {
  const ids = new Set(orders.map(({ id }) => id));
  const filled = [...orders];
  for (const [place, order] of drawn.entries()) if (!ids.has(order.id)) filled.splice(place, 0, order);
  return filled;
}

/** The orders of a column, among them for a moment those that have gone: their place stays empty. */
export function useGaps(orders: readonly Order[], place: RefObject<HTMLElement | null>): readonly Order[] {
  const [column, setColumn] = useState({ orders, drawn: orders });
  const drawn = column.orders === orders ? column.drawn : withGaps(column.drawn, orders);
  if (column.orders !== orders) setColumn({ orders, drawn });
  const gaps = drawn.length - orders.length;

  useEffect(() => {
    if (gaps === 0) return undefined;
    const timer = setTimeout(() => {
      // With its last order a column may leave as well, and move the others.
      keepAim(place.current?.parentElement);
      setColumn((last) => ({ ...last, drawn: last.orders }));
    }, GAP_MS);

    return () => clearTimeout(timer);
  }, [gaps, place]);

  return drawn;
}
