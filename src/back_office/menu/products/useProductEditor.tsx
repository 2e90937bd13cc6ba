import { type ReactNode, useState } from "react";
import { type Menu, menuBranchIds, upsertMenuOverride } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import type { ConfirmChoice } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { isProductInCategories } from "@/pricing/menuSelection";
import { guardedNavigate } from "@/ui/unsaved";
import type { CatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import { ItemSidePanel } from "../editor/ItemSidePanel";
import { useProductSaves } from "../editor/saveProduct";

interface Target {
  product?: AdminProduct;
  defaultCategoryId?: string;
}

export interface ProductEditing {
  open: (product: AdminProduct) => void;
  openNew: (defaultCategoryId?: string) => void;
  close: () => void;
  openedId: string | undefined;
  /** The editor, to stand beside the list; nothing while it is closed. */
  panel: ReactNode;
}

/** A menu that has only some of a category's products would not sell the new one. */
async function putOnMenu(product: AdminProduct, menu: Menu, categories: readonly AdminCategory[]): Promise<void> {
  if (isProductInCategories(product, menuBranchIds(menu, categories))) return;

  try {
    await upsertMenuOverride(menu.id, { productId: product.id, priceOverride: null, isVisible: true });
  } catch {
    // The product is there: a second save would make another.
    toast(tr('"{{p0}}" n\'a pas pu être ajouté au menu « {{p1}} »', { p0: product.name, p1: menu.name }), "error");
  }
}

/**
 * The product editor beside a list, which may be that of one `menu`. Whoever opens another product asks first what
 * becomes of the edits.
 */
export function useProductEditor(
  lists: CatalogueLists,
  menu: Menu | undefined,
  confirmChoice: ConfirmChoice,
  onCreated?: (product: AdminProduct) => void,
): ProductEditing {
  const [target, setTarget] = useState<Target>();
  const close = () => setTarget(undefined);
  const { isSaving, save, duplicate } = useProductSaves(
    confirmChoice,
    async (created) => menu && putOnMenu(created, menu, lists.categories),
    (created) => {
      if (created) {
        close();
        onCreated?.(created);
      }

      void lists.reload();
    },
  );
  const product = target?.product && (lists.products.find(({ id }) => id === target.product?.id) ?? target.product);

  return {
    open: (next) => {
      setTarget({ product: next });
      lists.refreshProducts();
    },
    openNew: (defaultCategoryId) => setTarget(defaultCategoryId ? { defaultCategoryId } : {}),
    close,
    openedId: target?.product?.id,
    panel: target && (
      <ItemSidePanel
        product={product}
        products={lists.products}
        categories={lists.categories}
        optionGroups={lists.optionGroups}
        isSaving={isSaving}
        onSave={save}
        onClose={close}
        onDuplicate={(source) => guardedNavigate(() => void duplicate(source).then((isDone) => isDone && close()))}
        onStockUpdated={(productId, stock) =>
          lists.setProducts((products) => products.map((each) => (each.id === productId ? { ...each, stock } : each)))
        }
        {...(target.defaultCategoryId ? { defaultCategoryId: target.defaultCategoryId } : {})}
      />
    ),
  };
}
