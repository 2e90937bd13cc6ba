import { useCallback, useState } from "react";
import { uuid } from "@/core/lib/ids";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { toast } from "@/core/notify/notifStore";
import type { SelectedOption } from "@/core/orders/order";
import { tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { effectivePriceOf } from "@/pricing/productPrice";
import { sellableProduct } from "@/register/catalog/cartPrices";
import { catalogStore } from "@/register/catalog/catalogStore";
import { hasOptionGroups } from "@/register/options/catalogProducts";
import { findReusableLineDiscount, type NewTableItem } from "@/tables/rules/lines";
import { lineDiscountShortLabel } from "@/tables/rules/texts";
import { grantedNow } from "@/tables/store/staff";
import { tableStore } from "@/tables/store/tableStore";
import { type Confirm } from "@/ui/dialogs";

/** Whoever sits at a table pays the prices of the table, whatever the counter is set to. */
export const tableProduct = (product: Product): Product => sellableProduct(product, "DINE_IN");

/**
 * The way of a product onto the table: its options are chosen first, and a discount that the table has on it is offered
 * again.
 */
export function useTableProducts(tableId: string, confirm: Confirm) {
  const { anyLine: mayDiscount } = useLineDiscountRights();
  // Two taps in a row on products with options: the second waits for the first.
  const [waiting, setWaiting] = useState<ReadonlyArray<{ id: string; product: Product }>>([]);

  const addTableItem = useCallback(
    async (item: NewTableItem) => {
      const lines = tableStore.getState().sessions[tableId]?.items ?? [];
      // Who may grant none would see the whole order refused by the kitchen's send.
      const lineDiscount = mayDiscount ? grantedNow(findReusableLineDiscount(lines, item.menuItemId)) : null;
      const isWanted =
        lineDiscount !== null &&
        (await confirm(
          tr("Même remise ?"),
          tr("{{p0}} a déjà une remise ({{p1}}). L’appliquer aussi à celui-ci ?", {
            p0: item.name,
            p1: lineDiscountShortLabel(lineDiscount),
          }),
          "default",
          { confirm: tr("Oui"), cancel: tr("Non") },
        ));

      tableStore.getState().addItem(tableId, isWanted ? { ...item, lineDiscount } : item);
    },
    [tableId, confirm, mayDiscount],
  );

  const addProduct = useCallback(
    (product: Product) => {
      const sold = tableProduct(product);
      if (hasOptionGroups(sold)) setWaiting((before) => [...before, { id: uuid(), product: sold }]);
      else void addTableItem({ menuItemId: sold.id, name: sold.name, price: effectivePriceOf(sold) });
    },
    [addTableItem],
  );

  const picked = waiting[0] ?? null;
  const closePicker = () => setWaiting((before) => before.slice(1));

  const confirmOptions = (selectedOptions: SelectedOption[], price: number) => {
    if (!picked) return;
    const { id, name } = picked.product;
    closePicker();
    // It may have been sold out while its options were chosen.
    if (isProductAvailable(catalogStore.getState().menuItemById.get(id) ?? picked.product))
      void addTableItem({ menuItemId: id, name, price, selectedOptions });
    else toast(tr("{{p0}} en rupture de stock", { p0: name }), "error");
  };

  return { addProduct, picked, closePicker, confirmOptions };
}
