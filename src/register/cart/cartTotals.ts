import { businessStore } from "@/core/business/businessStore";
import type { CartLine } from "@/pricing/cartLine";
import { computeOrderTotals, type OrderTotals } from "@/pricing/orderTotals";
import type { CartState } from "./cartDraft";
import { currentPrices, type Prices } from "./promisedPrices";

const MINUTE_MS = 60_000;

let cached: { inputs: readonly unknown[]; totals: OrderTotals<CartLine> } | undefined;

/**
 * What a cart costs at the moment of the call. The last answer is kept until anything it depends
 * on changes; formulas come and go by the clock, so a new minute counts as a change.
 */
export function totalsOf(cart: CartState, prices: Prices = currentPrices()): OrderTotals<CartLine> {
  const { items, discount, customerGroup, loyalty, lockedLoyaltyDiscount, tip, editedOrder } = cart;
  const { at, formulas, indexes } = prices;
  const { timeZone } = businessStore.getState();
  const now = editedOrder?.takenAt ? new Date(editedOrder.takenAt) : at;
  const inputs = [
    items,
    discount,
    customerGroup,
    loyalty,
    lockedLoyaltyDiscount,
    tip,
    editedOrder === null,
    editedOrder?.ofTable,
    formulas,
    indexes,
    timeZone,
    Math.floor(now.getTime() / MINUTE_MS),
  ];

  if (!cached || inputs.some((input, index) => input !== cached?.inputs[index])) {
    cached = {
      inputs,
      totals: computeOrderTotals(
        {
          lines: items,
          ofTable: editedOrder?.ofTable,
          discount,
          customerGroup,
          keepsGroup: editedOrder !== null,
          loyalty,
          lockedLoyaltyDiscount,
          tip,
        },
        { ...indexes, formulas, timeZone, now },
      ),
    };
  }

  return cached.totals;
}
