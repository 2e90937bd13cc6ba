import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { Order } from "@/core/orders/order";
import type { CartLine } from "@/pricing/cartLine";
import { computeCartFormulas, eligibleFormulas } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { withOffersOfSale } from "@/register/catalog/cartPrices";
import { catalogIndexes } from "@/register/formulas/catalogIndexes";
import { tableOfOrder } from "@/tables/tableOfOrder";

/** What formula deals take off each of these lines. */
export type Deals = (lines: readonly CartLine[]) => ReadonlyMap<string, number>;

/**
 * The deals of the hour at which the order was taken, as far as the till knows them. Nothing for one that was not taken
 * at the register: the server works its deals out over a whole table, or gives none.
 */
export function useOrderDeals(order: Order): Deals | undefined {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const { categoryIndex, excludedProductIds } = useStore(catalogIndexes);
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const { source = "POS" } = order;
  if (source !== "POS" || tableOfOrder(order).tableName) return undefined;

  const eligible = eligibleFormulas(formulas, {
    now: new Date(order.pricedAt ?? order.createdAt),
    timeZone,
    orderLevelDiscount: Boolean(order.discountType || order.customerGroupName),
  });

  return (lines) =>
    computeCartFormulas(withOffersOfSale(lines), eligible, categoryIndex, excludedProductIds).lineDiscounts;
}
