import { useEffect } from "react";
import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import type { SplitPaymentInput } from "@/payments/split/useSplitPayment";
import { sharedDeals } from "@/pricing/billParts";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import { formulasStore } from "@/pricing/formulasStore";
import { worthOf } from "@/pricing/vat";
import { catalogStore } from "@/register/catalog/catalogStore";
import { useDealsOfHour } from "./edit/orderDeals";
import { knowsDealsOf, lineOf } from "./edit/pendingAdditions";

/**
 * The order as guests share it, as in the register. Where the till does not come to the deals that the order has, each
 * dish costs what its line says.
 */
export function useSharedOrder(order: Order): Pick<SplitPaymentInput, "cartItems" | "deals" | "savingsAlone"> {
  const { items } = order;
  const dealsOn = useDealsOfHour(order);
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const hasDeals = items.some(({ formula }) => formula);

  useEffect(() => {
    // The page may have been opened on the orders: no deal is recognised before the menu is there.
    const { categories, loadMenu } = catalogStore.getState();
    if (hasDeals && categories.length === 0) void loadMenu({ silent: true });
  }, [hasDeals]);

  if (!hasDeals || !knowsDealsOf(order, dealsOn)) {
    return {
      cartItems: items.map((item) => ({
        cartId: item.id,
        name: item.name,
        quantity: item.quantity,
        price: worthOf(item) / item.quantity,
        ...(item.options ? { selectedOptions: item.options } : {}),
      })),
    };
  }

  const lines = items.map((item) => {
    const line = lineOf(item);
    // What a customer group or a reward took off it.
    return { ...line, reduction: cartLineTotal(line) - (item.formula?.amount ?? 0) - worthOf(item) };
  });
  const dealsOf = (some: readonly CartLine[]) => sharedDeals(dealsOn(some).applications, formulas);

  return {
    cartItems: lines,
    deals: dealsOf(lines),
    savingsAlone: (part) =>
      dealsOf(lines.flatMap((line) => (part[line.cartId] ? [{ ...line, quantity: part[line.cartId] ?? 0 }] : []))),
  };
}
