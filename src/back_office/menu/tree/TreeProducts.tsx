import { Plus } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { NearScreen } from "@/ui/page/NearScreen";
import type { TreeNode } from "./categoryTree";
import type { TreeItem } from "./treeDrag";
import { TreeSortables } from "./TreeDraggable";
import type { TreeView } from "./treeParts";
import { TreeProductRow } from "./TreeProductRow";

const ROW_HEIGHT = 57;

export const addLine = cn(
  ds.button.base,
  ds.button.ghost,
  ds.focusRing,
  "h-11 w-full justify-start gap-2 rounded-none border-t border-border px-3 text-sm",
);

/** The products of a category, and the way to add one to it. */
export function TreeProducts({ node, view }: { node: TreeNode; view: TreeView }) {
  const categoryId = node.category.id;
  const items = node.products.map(({ id }): TreeItem => ({ kind: "product", id, listedIn: categoryId }));

  return (
    <>
      <NearScreen height={items.length * ROW_HEIGHT}>
        <TreeSortables items={items} isActive={view.isOrganizing}>
          {node.products.map((product) => (
            <TreeProductRow
              key={product.id}
              product={product}
              listedIn={categoryId}
              isOrganizing={view.isOrganizing}
              isSelected={view.selectedIds.has(product.id)}
              priceText={view.priceText(product.id)}
              actions={view.actions}
            />
          ))}
        </TreeSortables>
      </NearScreen>
      <button type="button" onClick={() => view.actions.addProduct(categoryId)} className={addLine}>
        <Plus aria-hidden size={16} />
        {tr("Ajouter un article")}
      </button>
    </>
  );
}
