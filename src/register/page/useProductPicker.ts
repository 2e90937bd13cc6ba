import { useCallback, useState } from "react";
import { uuid } from "@/core/lib/ids";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import type { SelectedOption } from "@/core/orders/order";
import { tr } from "@/i18n";
import { effectivePriceOf } from "@/pricing/productPrice";
import { CartStore } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { hasOptionGroups, optionsProductById } from "../options/catalogProducts";
import { orderedDish } from "../options/soldPrice";
import { serviceModeStore } from "../serviceModeStore";

interface EditedLine {
  cartId: string;
  selectedOptions: SelectedOption[];
  quantity?: number | undefined;
  notice?: string | undefined;
}

/** Sells a product, once its options are chosen. `onAdded`: it is in the cart. */
export type SellProduct = (product: Product, onAdded?: () => void) => void;

export interface PickedProduct {
  id: string;
  /** At the price it sells for now. */
  product: Product;
  onAdded?: (() => void) | undefined;
  /** The cart line whose options are being changed; none for a product on its way into the cart. */
  line?: EditedLine;
}

/** The one way into the cart: tile, scanner, formula and reward all end here, and pay the same price. */
export function useProductPicker() {
  // Two products scanned in a row are both looked up before the first one's picker opens: the second waits.
  const [waiting, setWaiting] = useState<readonly PickedProduct[]>([]);
  const picked = waiting[0] ?? null;
  const pick = useCallback(
    (next: Omit<PickedProduct, "id">) => setWaiting((before) => [...before, { id: uuid(), ...next }]),
    [],
  );

  const addCatalogProduct: SellProduct = useCallback(
    (product, onAdded) => {
      const sold = sellableProduct(product);

      if (hasOptionGroups(sold)) pick({ product: sold, onAdded });
      else {
        CartStore.getState().addItem({
          menuItemId: sold.id,
          name: sold.name,
          price: effectivePriceOf(sold),
          image: sold.image,
        });
        onAdded?.();
      }
    },
    [pick],
  );

  const editLineOptions = useCallback(
    (cartId: string, menuItemId: string, selectedOptions: SelectedOption[]) => {
      const product = optionsProductById(catalogStore.getState().menuItemById, menuItemId);
      if (!product) return;

      const sold = sellableProduct(product);
      const line = CartStore.getState().items.find((item) => item.cartId === cartId);
      const { item, notice } = line ? orderedDish(sold, line, serviceModeStore.getState().mode) : { item: sold };
      pick({ product: item, line: { cartId, selectedOptions, quantity: line?.quantity, notice } });
    },
    [pick],
  );

  const closePicker = useCallback(() => setWaiting((before) => before.slice(1)), []);

  const confirmOptions = (
    { product, line, onAdded }: PickedProduct,
    selectedOptions: SelectedOption[],
    price: number,
  ) => {
    const cart = CartStore.getState();
    if (line) cart.updateItemOptions(line.cartId, selectedOptions, price);
    else if (isProductAvailable(catalogStore.getState().menuItemById.get(product.id) ?? product)) {
      cart.addItem({ menuItemId: product.id, name: product.name, price, image: product.image, selectedOptions });
      onAdded?.();
    } else notifStore.getState().addNotif(tr("{{p0}} en rupture de stock", { p0: product.name }), "error");
    closePicker();
  };

  return { picked, addCatalogProduct, editLineOptions, closePicker, confirmOptions };
}
