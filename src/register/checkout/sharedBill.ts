import type { SplitItem } from "@/payments/split/splitPayment";
import type { SplitPaymentInput } from "@/payments/split/useSplitPayment";
import { sharedDeals } from "@/pricing/billParts";
import type { CartLine } from "@/pricing/cartLine";
import { formulasStore } from "@/pricing/formulasStore";
import { findRewardLine, isRewardRedemption } from "@/pricing/loyalty";
import { CartStore, cartTotals } from "../cart/CartStore";

/** The cart as guests share it: what is taken off a dish is for whoever had it. */
export function sharedBill(
  lines: readonly CartLine[],
): Pick<SplitPaymentInput, "cartItems" | "deals" | "savingsAlone"> {
  const { loyalty } = CartStore.getState();
  const { formulaResult, savingsAlone, groupDiscounts } = cartTotals();
  const offered = isRewardRedemption(loyalty) ? findRewardLine(lines, loyalty.rewardProductId) : undefined;
  const rewardOf = (line: CartLine) => (line === offered && loyalty ? loyalty.redemptionEuros : 0);

  return {
    cartItems: lines.map((line): SplitItem => ({
      ...line,
      reduction: (groupDiscounts.get(line.cartId) ?? 0) + rewardOf(line),
    })),
    deals: sharedDeals(formulaResult.applications, formulasStore.getState().formulas),
    savingsAlone,
  };
}
