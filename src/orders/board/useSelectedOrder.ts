import { useState } from "react";
import { isClosedStatus, type Order } from "@/core/orders/order";

interface Selection {
  /** As the board last had it. */
  order: Order;
  /** It left the board while somebody was in the middle of something: its panel waits to be closed. */
  isKept: boolean;
}

/**
 * The order that is looked at. Its panel goes when the order leaves the board, but never from under anybody's hands.
 */
export function useSelectedOrder(orders: readonly Order[]) {
  const [selection, setSelection] = useState<Selection>();
  const [keepers, setKeepers] = useState(0);
  const [keepPanel] = useState(() => () => {
    setKeepers((count) => count + 1);
    return () => setKeepers((count) => count - 1);
  });
  const live = selection && orders.find(({ id, status }) => id === selection.order.id && !isClosedStatus(status));
  if (live && live !== selection.order) setSelection({ order: live, isKept: false });
  if (selection && !live && !selection.isKept) setSelection(keepers > 0 ? { ...selection, isKept: true } : undefined);

  return {
    selected: live ?? (selection?.isKept ? selection.order : undefined),
    keepPanel,
    // What was handed over is on no board: somebody goes on to it from another order of its table.
    select: (order: Order) => setSelection({ order, isKept: isClosedStatus(order.status) }),
    // What is done with one order may end when somebody looks at the next.
    close: (id: string | undefined) => setSelection((now) => (now?.order.id === id ? undefined : now)),
  };
}
