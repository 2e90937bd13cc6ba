import { upsertMenuOverride } from "@/back_office/shared/catalogue/menus";
import { updateProduct } from "@/back_office/shared/catalogue/products";
import type { CatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { type PricedMenu, usePriceDrafts } from "@/back_office/shared/prices/usePriceDrafts";

/** The prices typed in a list of articles: their own or, where a menu is chosen, those that they have there. */
export const useProductPrices = (
  { products, setProducts, setMenus }: Pick<CatalogueLists, "products" | "setProducts" | "setMenus">,
  menu: PricedMenu,
  failure: string,
) =>
  usePriceDrafts({
    records: products,
    menu,
    failure,
    write: async ({ id, menu: typedIn }, price) => {
      if (!typedIn) {
        await updateProduct(id, { price });
        setProducts((all) => all.map((product) => (product.id === id ? { ...product, price } : product)));
        return;
      }

      // The price of an article that is hidden in the menu would not hold.
      const isHidden = typedIn.productOverrides.some(
        ({ productId, isVisible }) => productId === id && isVisible === false,
      );
      const override = await upsertMenuOverride(
        typedIn.id,
        { productId: id, priceOverride: price, isVisible: true },
        { isVisible: !isHidden },
      );

      setMenus((all) =>
        all.map((each) =>
          each.id === typedIn.id
            ? {
                ...each,
                productOverrides: [...each.productOverrides.filter(({ productId }) => productId !== id), override],
              }
            : each,
        ),
      );
    },
  });
