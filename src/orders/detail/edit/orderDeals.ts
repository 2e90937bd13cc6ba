import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { Order } from "@/core/orders/order";
import type { CartLine } from "@/pricing/cartLine";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import type { FormulaResult } from "@/pricing/formulaEngine";
import { computeCartFormulas, eligibleFormulas } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { withOffersOfSale } from "@/register/catalog/cartPrices";
import { tableOfOrder } from "@/tables/tableOfOrder";

/** The formula deals that these lines make. */
export type Deals = (lines: readonly CartLine[]) => FormulaResult;

/** Those of the hour at which the order was taken, as far as the till knows them. */
export function useDealsOfHour(order: Order): Deals {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const { categoryIndex, excludedProductIds } = useStore(catalogIndexes);
  const timeZone = useStore(businessStore, (state) => state.timeZone);

  const eligible = eligibleFormulas(formulas, {
    now: new Date(order.pricedAt ?? order.createdAt),
    timeZone,
    orderLevelDiscount: Boolean(order.discountType || order.customerGroupName),
  });

  return (lines) => computeCartFormulas(withOffersOfSale(lines), eligible, categoryIndex, excludedProductIds);
}

/**
 * What a changed order will have of them. Nothing for one that was not taken at the register: the server works its
 * deals out over a whole table, or gives none.
 */
export function useOrderDeals(order: Order): Deals | undefined {
  const deals = useDealsOfHour(order);
  const { source = "POS" } = order;
  return source !== "POS" || tableOfOrder(order).tableName ? undefined : deals;
}
