import { ChevronRight } from "lucide-react";
import { memo } from "react";
import { useNavigate } from "react-router";
import type { Product } from "@/core/menu/menu";
import { tr, trPlural } from "@/i18n";
import { CatalogPanel } from "@/register/catalog/panel/CatalogPanel";
import { useCatalogView } from "@/register/catalog/useRegisterCatalog";
import { useFormulaTiles } from "@/register/formulas/useFormulaTiles";
import { tableLabel } from "@/tables/tableName";
import { POSButton } from "@/ui/kit";

export interface TableCatalogProps {
  tableName: string;
  covers: number;
  onAddItem: (product: Product) => void;
  onShowItemInfo: (product: Product) => void;
  /** The options of a product are being chosen. */
  isPicking: boolean;
}

/** What the table can order. It knows nothing of the bill, so that a tap does not draw it again. */
export const TableCatalog = memo(function TableCatalog({
  tableName,
  covers,
  onAddItem,
  onShowItemInfo,
  isPicking,
}: TableCatalogProps) {
  const navigate = useNavigate();
  const catalog = useCatalogView("DINE_IN");
  const formulas = useFormulaTiles({
    categories: catalog.pricedVisibleCategories,
    categoryId: catalog.activeSubCatId ?? catalog.activeCatId,
    search: catalog.search,
    onAddItem,
    optionsOpen: isPicking,
    takesOffers: true,
  });

  return (
    <>
      <CatalogPanel
        topBanner={
          <nav aria-label={tr("Plan de salle")} className="-my-1 flex min-h-11 shrink-0 items-center gap-1 text-sm">
            <POSButton variant="ghost" size="sm" onClick={() => void navigate("/tables")} className="-ms-2 px-2">
              {tr("Plan de salle")}
            </POSButton>
            <ChevronRight aria-hidden size={16} className="shrink-0 text-muted rtl:-scale-x-100" />
            <h1 className="truncate font-semibold">{tableLabel(tableName)}</h1>
            <span className="shrink-0 text-muted">— {trPlural(covers, "{{n}} couvert", "{{n}} couverts")}</span>
          </nav>
        }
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
        hasResults={
          catalog.displayedItems.length > 0 || catalog.subCategorySections.length > 0 || formulas.tileCount > 0
        }
        emptyMessage={
          catalog.search.trim() ? tr('Aucun résultat pour "{{p0}}"', { p0: catalog.search }) : tr("Aucune catégorie")
        }
        emptyHint={catalog.leftOutHint}
        extraTiles={formulas.tiles}
        extraTileCount={formulas.tileCount}
        displayedItems={catalog.displayedItems}
        showImages={catalog.showImages}
        sections={catalog.subCategorySections}
        onAddItem={onAddItem}
        onShowItemInfo={onShowItemInfo}
      />
      {formulas.modal}
    </>
  );
});
