import { FolderInput, SquareCheckBig } from "lucide-react";
import { memo } from "react";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { PriceField } from "../../shared/prices/PriceField";
import { ProductBadges } from "../products/ProductBadges";
import { OptionGroupChips } from "./OptionGroupChips";
import { TreeDraggable } from "./TreeDraggable";
import type { TreeActions } from "./treeParts";

interface TreeProductRowProps {
  product: AdminProduct;
  listedIn: string;
  isOrganizing: boolean;
  isSelected: boolean;
  priceText: string | undefined;
  actions: TreeActions;
}

export const TreeProductRow = memo(function TreeProductRow({
  product,
  listedIn,
  isOrganizing,
  isSelected,
  priceText,
  actions,
}: TreeProductRowProps) {
  const { id, name, image, active } = product;

  return (
    <TreeDraggable
      item={{ kind: "product", id, listedIn }}
      name={name}
      isActive={isOrganizing}
      className={cn(
        "border-t border-border [contain-intrinsic-height:56px] [content-visibility:auto]",
        isSelected && "bg-action/8",
      )}
    >
      {(grip) => (
        <div className="flex min-h-14 items-center gap-1 pe-1">
          {grip}
          <button
            type="button"
            onClick={() => actions.openProduct(product)}
            className="focus-halo flex min-h-14 min-w-0 flex-1 items-center gap-3 rounded-sm ps-3 text-start"
          >
            {image && (
              <img src={image} alt="" loading="lazy" className="size-10 shrink-0 rounded-sm bg-white object-cover" />
            )}
            <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1">
              <span className={cn("min-w-0 break-words text-sm font-semibold", !active && "text-muted line-through")}>
                {name}
              </span>
              <ProductBadges product={product} />
            </span>
            <OptionGroupChips groups={product.optionGroups} />
          </button>
          <PriceField product={product} text={priceText} drafts={actions} />
          <button
            type="button"
            title={tr("Deplacer vers une autre categorie")}
            aria-label={`${tr("Deplacer vers une autre categorie")} : ${name}`}
            onClick={() => actions.askMove(product)}
            className={cn(ds.iconButton, "max-sm:hidden")}
          >
            <FolderInput aria-hidden size={18} />
          </button>
          <button
            type="button"
            title={tr("Selectionner les articles")}
            aria-label={`${tr("Selectionner les articles")} : ${name}`}
            aria-pressed={isSelected}
            onClick={() => actions.select(id)}
            className={cn(ds.iconButton, isSelected && "text-action-text")}
          >
            <SquareCheckBig aria-hidden size={18} />
          </button>
        </div>
      )}
    </TreeDraggable>
  );
});
