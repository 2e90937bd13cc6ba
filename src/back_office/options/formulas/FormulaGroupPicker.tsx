import { ChevronDown } from "lucide-react";
import { useMemo, useState } from "react";
import { textFinder } from "@/core/lib/text";
import { toggledIn } from "@/core/lib/toggled";
import { formatAmount, tr, trPlural } from "@/i18n";
import { cn, ds, SearchInput } from "@/ui/kit";
import type { MenuCatalogue } from "../shared/catalogueTree";
import { countArticles, visiblePickerCategories } from "./groupArticles";

interface FormulaGroupPickerProps {
  label: string;
  catalogue: MenuCatalogue;
  categoryIds: readonly string[];
  productIds: readonly string[];
  onToggleCategory: (id: string) => void;
  onToggleProduct: (id: string) => void;
}

const MAX_ARTICLES = 12;
const row = "flex min-h-11 min-w-0 flex-1 items-center gap-3 py-1 text-sm";
const box = "size-5 shrink-0 accent-action";

/** Where the articles of a group are chosen, whole categories or one by one. */
export function FormulaGroupPicker({
  label,
  catalogue,
  categoryIds,
  productIds,
  onToggleCategory,
  onToggleProduct,
}: FormulaGroupPickerProps) {
  const [search, setSearch] = useState("");
  const [unfolded, setUnfolded] = useState(
    () =>
      new Set(
        catalogue.categories
          .filter(({ id }) => categoryIds.includes(id))
          .flatMap(({ above }) => above.map(({ id }) => id)),
      ),
  );
  const counts = useMemo(() => countArticles(catalogue), [catalogue]);
  const isSearching = search.trim() !== "";
  const isFound = textFinder(search.trim());
  const categories = visiblePickerCategories(catalogue.categories, search, unfolded);
  const products = isSearching ? catalogue.products.filter(({ name }) => isFound(name)).slice(0, MAX_ARTICLES) : [];
  const fold = (id: string) => setUnfolded((current) => toggledIn(current, id));

  return (
    <div>
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={tr("Rechercher une catégorie ou un article…")}
        aria-label={tr("Rechercher dans {{p0}}", { p0: label })}
        containerClassName="mb-1"
      />
      <div className="max-h-80 overflow-y-auto overscroll-contain">
        {categories.map(({ id, name, depth, above, hasChildren }) => {
          const isCovered = above.some((parent) => categoryIds.includes(parent.id));
          const isChosen = categoryIds.includes(id);
          const isUnfolded = unfolded.has(id);

          return (
            <div
              key={id}
              className="flex items-center border-b border-border"
              style={{ paddingInlineStart: depth * 20 }}
            >
              <label className={cn(row, isCovered && !isChosen && "text-muted")}>
                <input
                  type="checkbox"
                  checked={isChosen || isCovered}
                  disabled={isCovered && !isChosen}
                  onChange={() => onToggleCategory(id)}
                  className={box}
                />
                <span className="min-w-0 flex-1 break-words font-semibold">{name}</span>
                <span className="text-xs text-muted tabular-nums">
                  {isCovered
                    ? tr("compris dans la catégorie parente")
                    : trPlural(counts.get(id) ?? 0, "{{n}} article", "{{n}} articles")}
                </span>
              </label>
              {hasChildren && !isSearching && (
                <button
                  type="button"
                  aria-expanded={isUnfolded}
                  aria-label={isUnfolded ? tr("Replier {{p0}}", { p0: name }) : tr("Déplier {{p0}}", { p0: name })}
                  onClick={() => fold(id)}
                  className={ds.iconButton}
                >
                  <ChevronDown
                    aria-hidden
                    size={18}
                    className={cn("transition-transform", isUnfolded && "rotate-180")}
                  />
                </button>
              )}
            </div>
          );
        })}
        {products.length > 0 && <h4 className={cn(ds.text.eyebrow, "pt-3 pb-1")}>{tr("Articles")}</h4>}
        {products.map(({ id, name, category, price }) => (
          <label key={id} className={cn(row, "border-b border-border")}>
            <input
              type="checkbox"
              checked={productIds.includes(id)}
              onChange={() => onToggleProduct(id)}
              className={box}
            />
            <span className="min-w-0 flex-1 break-words">
              <span className="font-semibold">{name}</span>
              {category && <span className="text-muted">{` · ${category.name}`}</span>}
            </span>
            <span className="tabular-nums">{formatAmount(price)}</span>
          </label>
        ))}
        {isSearching && categories.length + products.length === 0 && (
          <p className="py-3 text-sm text-muted">{tr("Aucun résultat pour « {{p0}} »", { p0: search.trim() })}</p>
        )}
      </div>
    </div>
  );
}
