import { type ReactNode, useState } from "react";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import type { ConfirmChoice } from "@/back_office/shared/useAdminConfirm";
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

/** The product editor beside a list. Whoever opens another product asks first what becomes of the edits. */
export function useProductEditor(
  lists: CatalogueLists,
  confirmChoice: ConfirmChoice,
  onCreated?: (product: AdminProduct) => void,
): ProductEditing {
  const [target, setTarget] = useState<Target>();
  const close = () => setTarget(undefined);
  const { isSaving, save, duplicate } = useProductSaves(confirmChoice, (created) => {
    if (created) {
      close();
      onCreated?.(created);
    }

    void lists.reload();
  });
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
