import { useState } from "react";
import { availabilityLabel, getAvailabilityStatus, isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import type { Order, SelectedOption } from "@/core/orders/order";
import { formatAmount, tr } from "@/i18n";
import { effectivePriceOf } from "@/pricing/productPrice";
import { flattenCatalogItems } from "@/register/catalog/catalogHelpers";
import { useCatalogView } from "@/register/catalog/useRegisterCatalog";
import { hasOptionGroups } from "@/register/options/catalogProducts";
import { OptionsModal } from "@/register/options/OptionsModal";
import { cn, ds, EmptyState, ErrorRetry, SearchInput } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";

interface ProductChoiceProps {
  serviceMode: Order["serviceMode"];
  onAdd: (product: Product, price: number, options?: SelectedOption[]) => void;
}

/** What can be added to an order, at the price that it is sold for now. */
export function ProductChoice({ serviceMode, onAdd }: ProductChoiceProps) {
  const {
    isLoading,
    loadError,
    loadMenu,
    search,
    setSearch,
    pricedVisibleCategories,
    activeCategory,
    activeCatId,
    setActiveCatId,
    displayedItems,
    leftOutHint,
  } = useCatalogView(serviceMode ?? "DINE_IN");
  const [composed, setComposed] = useState<Product>();
  const isSearching = search.trim() !== "";
  const openCategories = activeCategory ? [activeCategory] : [];
  const products = isSearching ? displayedItems : flattenCatalogItems(openCategories).filter(({ active }) => active);
  const placeholder = tr("Rechercher un article...");
  const nothing = loadError ? (
    <ErrorRetry message={tr("Erreur chargement menu")} isRetrying={isLoading} onRetry={() => void loadMenu()} />
  ) : (
    <EmptyState compact title={isLoading ? tr("Chargement...") : tr("Aucun article")} description={leftOutHint} />
  );

  return (
    <div className="flex min-h-0 flex-col gap-3">
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={placeholder}
        containerClassName="shrink-0"
      />
      {!isSearching && (
        <div className="scrollbar-none flex shrink-0 gap-2 overflow-x-auto">
          {pricedVisibleCategories.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === activeCatId}
              onClick={() => setActiveCatId(id)}
              className={cn(chip, id === activeCatId ? chosenChip : otherChip)}
            >
              {name}
            </button>
          ))}
        </div>
      )}
      {products.length === 0 ? (
        nothing
      ) : (
        <ul className="grid min-h-0 grid-cols-2 gap-2 overflow-y-auto overscroll-contain pb-1 sm:grid-cols-3">
          {products.map((product) => (
            <li key={product.id}>
              <button
                type="button"
                onClick={() =>
                  hasOptionGroups(product) ? setComposed(product) : onAdd(product, effectivePriceOf(product))
                }
                className={cn(
                  ds.button.base,
                  ds.button.secondary,
                  ds.focusRing,
                  "h-full min-h-16 w-full flex-col items-start! justify-between! gap-1 p-2.5 text-start text-sm",
                )}
              >
                <span className="line-clamp-2 wrap-break-word">{product.name}</span>
                {!isProductAvailable(product) && (
                  <span className={cn(ds.badge.base, ds.badge.warning)}>
                    {availabilityLabel(getAvailabilityStatus(product))}
                  </span>
                )}
                <span className="flex w-full flex-wrap justify-between gap-x-2 text-xs font-normal text-muted tabular-nums">
                  {formatAmount(effectivePriceOf(product))}
                  {hasOptionGroups(product) && <span>{tr("+ options")}</span>}
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
      {composed && (
        <OptionsModal
          item={composed}
          onConfirm={(options, unitPrice) => {
            onAdd(composed, unitPrice, options);
            setComposed(undefined);
          }}
          onClose={() => setComposed(undefined)}
        />
      )}
    </div>
  );
}
