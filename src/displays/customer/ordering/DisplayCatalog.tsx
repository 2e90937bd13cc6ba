import { useMemo, useState } from "react";
import type { MenuCategory, Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { flattenCatalogItems } from "@/register/catalog/catalogHelpers";
import { getDisplayedItems } from "@/register/catalog/displayedItems";
import { CatalogPanel } from "@/register/catalog/panel/CatalogPanel";
import { usePhotoTiles } from "@/register/catalog/usePhotoTiles";
import type { DisplayCatalogCategory } from "../displayState";

interface DisplayCatalogProps {
  /** Undefined until the till has sent it. */
  catalog: readonly DisplayCatalogCategory[] | undefined;
  onPick: (product: Product) => void;
  onShowInfo: (product: Product) => void;
}

/** The menu as the till sent it, for the customer to order from. */
export function DisplayCatalog({ catalog, onPick, onShowInfo }: DisplayCatalogProps) {
  const [search, setSearch] = useState("");
  const [chosenId, setChosenId] = useState<string>();
  const categories = useMemo(
    (): MenuCategory[] => (catalog ?? []).map((category) => ({ ...category, parentId: null, image: null })),
    [catalog],
  );
  const visibleMenuItems = useMemo(() => flattenCatalogItems(categories), [categories]);
  const activeCategory = categories.find(({ id }) => id === chosenId) ?? categories[0];
  const displayedItems = useMemo(
    () => getDisplayedItems({ search, activeCategory, activeSubCatId: null, visibleMenuItems }),
    [search, activeCategory, visibleMenuItems],
  );
  const showImages = usePhotoTiles(categories);
  const searched = search.trim();

  return (
    <CatalogPanel
      search={search}
      onSearchChange={setSearch}
      categories={categories}
      activeCategoryId={activeCategory?.id ?? null}
      onSelectCategory={setChosenId}
      isLoading={catalog === undefined}
      hasResults={displayedItems.length > 0}
      emptyMessage={searched ? tr("Aucun article pour « {{p0}} »", { p0: searched }) : tr("La carte arrive…")}
      {...(searched ? {} : { emptyHint: tr("Le caissier peut aussi prendre votre commande.") })}
      displayedItems={displayedItems}
      showImages={showImages}
      onAddItem={onPick}
      onShowItemInfo={onShowInfo}
      voiceSearch={false}
    />
  );
}
