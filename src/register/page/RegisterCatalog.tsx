import { memo } from "react";
import type { Combo, Product } from "@/core/menu/menu";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { FREE_ITEM_EVENT } from "../cart/cartPanelTexts";
import { CatalogPanel } from "../catalog/panel/CatalogPanel";
import { useRegisterCatalog } from "../catalog/useRegisterCatalog";
import { ComboTile } from "../combos/ComboTile";
import { useCustomerDisplayOrdering } from "../display/useCustomerDisplayOrdering";
import { useFormulaTiles } from "../formulas/useFormulaTiles";
import { OfferBanner } from "./OfferBanner";

interface RegisterCatalogProps {
  onAddItem: (product: Product) => void;
  onShowItemInfo: (product: Product) => void;
  onSelectCombo: (combo: Combo) => void;
  /** The options of a product are being chosen. */
  isPicking: boolean;
}

const openFreeItem = () => window.dispatchEvent(new Event(FREE_ITEM_EVENT));

const MenuLink = () => (
  <a href="#/menu?section=overview" className={cn(ds.button.base, ds.button.action, ds.focusRing, "mt-4 h-11 px-4")}>
    {tr("Creez votre menu")}
  </a>
);

/** What the register sells. It knows nothing of the cart, so that a tap does not draw it again. */
export const RegisterCatalog = memo(function RegisterCatalog({
  onAddItem,
  onShowItemInfo,
  onSelectCombo,
  isPicking,
}: RegisterCatalogProps) {
  const catalog = useRegisterCatalog();
  useCustomerDisplayOrdering(catalog.pricedVisibleCategories);
  const { can } = usePermissions();
  const formulas = useFormulaTiles({
    categories: catalog.pricedVisibleCategories,
    categoryId: catalog.activeSubCatId ?? catalog.activeCatId,
    search: catalog.search,
    onAddItem,
    optionsOpen: isPicking,
  });
  const { filteredCombos, offers, leftOutHint } = catalog;
  const hasResults = catalog.hasCatalogResults || formulas.tileCount > 0;
  const offerBanner = offers.length > 0 ? <OfferBanner offers={offers} /> : undefined;

  return (
    <>
      <CatalogPanel
        // The search may find a combo with the dish, and not the dish itself.
        topBanner={hasResults && leftOutHint ? <p className="shrink-0 text-sm/6">{leftOutHint}</p> : offerBanner}
        search={catalog.search}
        onSearchChange={catalog.setSearch}
        categories={catalog.visibleCategories}
        activeCategoryId={catalog.activeCatId}
        onSelectCategory={catalog.setActiveCatId}
        activeSubCategoryId={catalog.activeSubCatId}
        onSelectSubCategory={catalog.setActiveSubCatId}
        isLoading={catalog.isLoading}
        loadError={catalog.loadError}
        onRetry={() => void catalog.loadMenu()}
        hasResults={hasResults}
        emptyMessage={catalog.emptyCatalogMessage}
        emptyHint={leftOutHint ?? tr("Le catalogue apparaitra ici des qu'il sera disponible.")}
        emptyAction={can("manage_menu") && catalog.visibleCategories.length === 0 && <MenuLink />}
        extraTiles={
          <>
            {formulas.tiles}
            {filteredCombos.map((combo) => (
              <ComboTile key={combo.id} combo={combo} onSelect={onSelectCombo} />
            ))}
          </>
        }
        extraTileCount={formulas.tileCount + filteredCombos.length}
        displayedItems={catalog.displayedItems}
        showImages={catalog.showImages}
        sections={catalog.subCategorySections}
        onAddItem={onAddItem}
        onShowItemInfo={onShowItemInfo}
        {...(can("open_item") ? { onFreeItem: openFreeItem } : {})}
      />
      {formulas.modal}
    </>
  );
});
