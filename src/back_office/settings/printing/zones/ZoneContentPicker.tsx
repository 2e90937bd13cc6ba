/*
 * Chooses what a zone prints, either the whole menu or a selection of categories and articles. The
 * zone comes in as a prop and is never changed here: each click builds a patch, sends it through
 * onChange, and shows once the parent passes the zone back. Local state covers only the view,
 * namely the open tab and the unfolded categories. Both lists draw the same kind of row and name
 * another zone that holds the same item, so overlaps are seen while ticking.
 */
import { type ReactNode, useState } from "react";
import { toggledIn } from "@/core/lib/toggled";
import { tr, trPlural } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import {
  routeCategoryTogglePatch,
  routeCoversWholeMenu,
  routeHoldsCategoryChain,
  routeProductTogglePatch,
  routeTakesProduct,
} from "@/settings/printers/kitchenZones";
import type { FlatProduct } from "@/settings/printers/menuLists";
import { cn, ds, ErrorRetry, SegmentButton } from "@/ui/kit";
import { otherZoneNameMatching } from "../model/printerLabels";
import { usePrinting } from "../printingContext";
import { CategoryTreeRow } from "./CategoryTreeRow";

interface ZoneContentPickerProps {
  zone: KitchenPrinterRoute;
  zones: readonly KitchenPrinterRoute[];
  /**
   * Receives only the fields that change, so the parent has to merge them into the zone.
   */
  onChange: (patch: Partial<KitchenPrinterRoute>) => void;
  /**
   * Hides the tabs. The category list is then the only one within reach, since the tab starts on
   * "categories" and nothing else can change it.
   */
  categoriesOnly?: boolean;
}

const List = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="overflow-hidden rounded-lg border border-border bg-surface">
    <h4 className={cn(ds.text.eyebrow, "border-b border-border px-4 py-2.5")}>{title}</h4>
    <ul className="max-h-[28rem] divide-y divide-border overflow-y-auto overscroll-contain">{children}</ul>
  </div>
);

/**
 * The categories form a flat list with a depth, and folding is done by filtering it. If A holds B
 * and B holds C, C is listed only while both A and B are unfolded. A category without ancestors is
 * always listed, because every is true for an empty list.
 */
function CategoryList({ zone, zones, onChange }: ZoneContentPickerProps) {
  const { menu } = usePrinting();
  const { index, categories } = menu;
  // What the zone holds is in sight when the list opens.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(
    () => new Set(zone.categoryIds.flatMap(index.ancestorsOf)),
  );

  // Folding touches only this view state. A ticked category that is folded out of sight stays in
  // the zone.
  const toggleFold = (id: string) => setUnfolded(toggledIn(unfolded, id));

  return (
    <List title={tr("Catégories du menu")}>
      {categories
        .filter(({ id }) => index.ancestorsOf(id).every((ancestor) => unfolded.has(ancestor)))
        .map(({ id, name, depth }) => {
          const productIds = index.productsOf(id);

          // The tick tells whether this very category is listed in the zone. A child of a ticked
          // parent does not look ticked by inheritance, and the name of another zone follows the
          // same direct test.
          return (
            <CategoryTreeRow
              key={id}
              label={name}
              meta={trPlural(productIds.length, "{{n}} article", "{{n}} articles")}
              indent={depth * 20}
              isTicked={zone.categoryIds.includes(id)}
              otherZone={otherZoneNameMatching(zones, zone.id, ({ categoryIds }) => categoryIds.includes(id))}
              {...(index.hasChildren(id) ? { fold: { isOpen: unfolded.has(id), onToggle: () => toggleFold(id) } } : {})}
              onToggle={() => onChange(routeCategoryTogglePatch(zone, id, productIds))}
            />
          );
        })}
    </List>
  );
}

function ProductList({ zone, zones, onChange }: ZoneContentPickerProps) {
  const { products, index } = usePrinting().menu;

  // Explains why an article is or is not ticked. An article picked by itself, or one whose
  // categories the zone does not hold, shows just its category. Otherwise the zone holds it
  // through a category: for "Boissons" the text is "Boissons · via la catégorie", or "Boissons ·
  // retiré de la catégorie" once the article is excluded. The direct pick is tested first, so it
  // wins over an exclusion.
  const metaOf = (product: FlatProduct, chain: readonly string[]) => {
    const category = { p0: product.categoryName };
    if (zone.productIds.includes(product.id) || !routeHoldsCategoryChain(zone, chain)) return product.categoryName;

    return zone.excludedProductIds?.includes(product.id)
      ? tr("{{p0}} · retiré de la catégorie", category)
      : tr("{{p0}} · via la catégorie", category);
  };

  return (
    <List title={tr("Articles du menu")}>
      {products.length === 0 && <li className="px-4 py-6 text-center text-sm text-muted">{tr("Menu non charge.")}</li>}
      {products.map((product) => {
        // The remark, the tick, the other zone's name and the patch all use this one chain, so
        // they judge the article by the same categories.
        const chain = index.chainOf(product);

        return (
          <CategoryTreeRow
            key={product.id}
            label={product.name}
            meta={metaOf(product, chain)}
            isTicked={routeTakesProduct(zone, product.id, chain)}
            otherZone={otherZoneNameMatching(zones, zone.id, (other) => routeTakesProduct(other, product.id, chain))}
            onToggle={() => onChange(routeProductTogglePatch(zone, product.id, chain))}
          />
        );
      })}
    </List>
  );
}

/**
 * A count of 3 gives "Catégories · 3"; zero leaves the bare label.
 */
const withCount = (label: string, count: number) => (count > 0 ? `${label} · ${count}` : label);

/** What comes out in a zone: the whole menu, categories, or single products. */
export function ZoneContentPicker({ zone, zones, onChange, categoriesOnly = false }: ZoneContentPickerProps) {
  const { menu } = usePrinting();
  const [tab, setTab] = useState<"categories" | "products">("categories");
  const isWhole = routeCoversWholeMenu(zone);
  // A zone may have no exclusion list at all, which counts as zero.
  const excluded = zone.excludedProductIds?.length ?? 0;
  // Exclusions are ignored here. A zone with nothing but exclusions is still empty, and the foot
  // of the list then shows both sentences.
  const isEmpty = zone.categoryIds.length + zone.productIds.length === 0;
  const choice = "h-11 flex-1 px-3 text-sm";
  // Uses the same test as the ticks in the article list, so the tab's number matches what is
  // ticked there. It can exceed productIds.length, since articles that come through a category
  // count too.
  const taken = menu.products.filter((product) =>
    routeTakesProduct(zone, product.id, menu.index.chainOf(product)),
  ).length;

  // The whole-menu case comes before the failed load because its text needs no menu data. The
  // error and its retry therefore show only where a list would have been.
  const content = () => {
    if (isWhole)
      return (
        <p className="text-sm text-muted">
          {tr("Tous les articles de la carte sortent dans cette zone, y compris ceux qui sortent déjà ailleurs.")}
        </p>
      );
    if (menu.hasFailed) return <ErrorRetry message={tr("La carte n'a pas pu être chargée.")} onRetry={menu.reload} />;

    // A new key makes React mount the category list afresh, which runs its initial unfolding
    // again. Going from 0 to 12 categories does this once the menu arrives; a reload with the same
    // number keeps the user's folds.
    return (
      <>
        {!categoriesOnly && (
          <div role="tablist" aria-label={tr("Ce qui part dans cette zone")} className="flex gap-1">
            {(["categories", "products"] as const).map((each) => (
              <SegmentButton
                key={each}
                role="tab"
                aria-selected={each === tab}
                active={each === tab}
                onClick={() => setTab(each)}
                className="h-11 px-4 text-sm"
              >
                {each === "categories"
                  ? withCount(tr("Catégories"), zone.categoryIds.length)
                  : withCount(tr("Articles spécifiques"), taken)}
              </SegmentButton>
            ))}
          </div>
        )}
        {tab === "categories" ? (
          // The list unfolds what the zone holds, which it can only know with the menu.
          <CategoryList key={menu.categories.length} zone={zone} zones={zones} onChange={onChange} />
        ) : (
          <ProductList zone={zone} zones={zones} onChange={onChange} />
        )}
        <p className="px-1 text-[13px] leading-relaxed text-muted">
          {isEmpty
            ? tr("Rien ne part ici pour l’instant : coche des catégories, ou choisis « Toute la carte ».")
            : tr(
                "Cocher une catégorie coche tous ses articles ; décoche un article pour le retirer de la zone. Un article coché ici part dans cette zone, même si sa catégorie est ailleurs.",
              )}
          {excluded > 0 &&
            ` ${tr("{{p0}} article(s) retiré(s) : ils partent dans une autre zone qui les a, sinon dans la zone principale.", { p0: excluded })}`}
        </p>
      </>
    );
  };

  // Both buttons send allMenu alone. The ticked categories and articles are not part of the patch,
  // so switching to the whole menu does not ask for them to be cleared.
  return (
    <div className="flex flex-col gap-3">
      <div
        role="group"
        aria-label={tr("Ce qui part dans cette zone")}
        className="flex gap-1 rounded-md border border-border bg-surface p-1"
      >
        <SegmentButton active={!isWhole} onClick={() => onChange({ allMenu: false })} className={choice}>
          {tr("Des catégories précises")}
        </SegmentButton>
        <SegmentButton active={isWhole} onClick={() => onChange({ allMenu: true })} className={choice}>
          {tr("Toute la carte")}
        </SegmentButton>
      </div>
      {content()}
    </div>
  );
}
