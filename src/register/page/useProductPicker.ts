import { useCallback, useState } from "react";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import type { SelectedOption } from "@/core/orders/order";
import { tr } from "@/i18n";
import { CartStore } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { effectivePriceOf } from "../pricing/productPrice";
import { hasOptionGroups, optionsProductById } from "../options/catalogProducts";

interface EditedLine {
  cartId: string;
  selectedOptions: SelectedOption[];
}

export interface PickedProduct {
  /** At the price it sells for now. */
  product: Product;
  /** The cart line whose options are being changed; none for a product on its way into the cart. */
  line?: EditedLine;
}

/** The one way into the cart: tile, scanner and formula all end here, and pay the same price. */
export function useProductPicker() {
  const [picked, setPicked] = useState<PickedProduct | null>(null);

  const addCatalogProduct = useCallback((product: Product) => {
    const sold = sellableProduct(product);
    if (hasOptionGroups(sold)) setPicked({ product: sold });
    else CartStore.getState().addItem({ menuItemId: sold.id, name: sold.name, price: effectivePriceOf(sold), image: sold.image });
  }, []);

  const editLineOptions = useCallback((cartId: string, menuItemId: string, selectedOptions: SelectedOption[]) => {
    const product = optionsProductById(catalogStore.getState().menuItemById, menuItemId);
    if (product) setPicked({ product: sellableProduct(product), line: { cartId, selectedOptions } });
  }, []);

  const closePicker = useCallback(() => setPicked(null), []);

  const confirmOptions = ({ product, line }: PickedProduct, selectedOptions: SelectedOption[], price: number) => {
    const cart = CartStore.getState();
    if (line) cart.updateItemOptions(line.cartId, selectedOptions, price);
    else if (isProductAvailable(catalogStore.getState().menuItemById.get(product.id) ?? product)) {
      cart.addItem({ menuItemId: product.id, name: product.name, price, image: product.image, selectedOptions });
    } else notifStore.getState().addNotif(tr("{{p0}} en rupture de stock", { p0: product.name }), "error");
    setPicked(null);
  };

  return { picked, addCatalogProduct, editLineOptions, closePicker, confirmOptions };
}
