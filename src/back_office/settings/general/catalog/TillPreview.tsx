import { Minus, Plus } from "lucide-react";
import { useStore } from "zustand";
import { normalizeProduct } from "@/core/menu/normalizeProduct";
import { tr } from "@/i18n";
import { CartItemCard } from "@/register/cart/CartItemCard";
import { catalogStore } from "@/register/catalog/catalogStore";
import { ProductTile } from "@/register/catalog/panel/ProductTile";
import { usePhotoTiles } from "@/register/catalog/usePhotoTiles";
import { ds, Panel } from "@/ui/kit";

const previewProduct = () =>
  normalizeProduct({
    id: "preview-item",
    name: "Burger Zinc",
    price: 12.9,
    categoryId: "preview",
    active: true,
    allergens: ["gluten", "lait"],
    optionGroups: [{ id: "g", name: tr("Cuisson"), minSelect: 0, maxSelect: 1, items: [] }],
  });

const nothing = () => undefined;

/** One product and one line of the cart, drawn by the register itself. */
export function TillPreview() {
  const showImages = usePhotoTiles(useStore(catalogStore, ({ categories }) => categories));

  return (
    <Panel role="group" aria-label={tr("Aperçu de la caisse")} className="flex flex-col gap-3">
      <p className={ds.text.eyebrow}>{tr("Aperçu")}</p>
      <div className="flex flex-wrap items-center gap-4">
        <div className="h-33 w-50">
          <ProductTile item={previewProduct()} compact={!showImages} onAdd={nothing} onShowInfo={nothing} />
        </div>
        <div className="min-w-64 flex-1 overflow-hidden rounded-md border border-border">
          <CartItemCard
            name="Burger Zinc"
            fallbackInitial="B"
            optionsLabel={tr("Cuisson : À point · Sans oignon")}
            lineTotal={25.8}
            quantityControls={
              <span aria-hidden className="flex items-center gap-2 text-sm font-semibold">
                <Minus size={16} />2<Plus size={16} />
              </span>
            }
            className="border-b-0"
          />
        </div>
      </div>
    </Panel>
  );
}
