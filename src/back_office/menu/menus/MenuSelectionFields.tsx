import { ChevronRight } from "lucide-react";
import { useDeferredValue, useState } from "react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { toggledIn } from "@/core/lib/toggled";
import { shortAmount, tr } from "@/i18n";
import { cn, ds, SearchInput } from "@/ui/kit";
import {
  type MenuSelection,
  menuSelectionRows,
  type SelectionRow,
  toggleProduct,
  toggleRow,
} from "./menuSelectionForm";

interface MenuSelectionFieldsProps {
  selection: MenuSelection;
  onChange: (selection: MenuSelection) => void;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
}

interface RowProps {
  row: SelectionRow;
  chosen: ReadonlySet<string>;
  isChosen: boolean;
  isExpanded: boolean;
  onExpand: () => void;
  onToggle: () => void;
  onProduct: (id: string) => void;
}

function Row({ row: { category, products }, chosen, isChosen, isExpanded, onExpand, onToggle, onProduct }: RowProps) {
  const count = products.filter(({ id }) => chosen.has(id)).length;
  const expandLabel = isExpanded ? tr("Plier la categorie") : tr("Deplier la categorie");

  return (
    <div className="border-b border-border last:border-0">
      <div className={cn("flex items-center gap-1", count > 0 && "bg-action/8")}>
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-label={`${expandLabel} ${category.name}`}
          onClick={onExpand}
          className={ds.iconButton}
        >
          <ChevronRight aria-hidden size={16} className={cn("transition-transform", isExpanded && "rotate-90")} />
        </button>
        <label className="flex min-h-12 min-w-0 flex-1 items-center gap-3 pe-3 text-sm font-semibold">
          <input
            type="checkbox"
            checked={products.length > 0 ? count > 0 : isChosen}
            onChange={onToggle}
            className="size-5 shrink-0 accent-action"
          />
          <span className="min-w-0 flex-1 break-words">{category.name}</span>
          <span className="text-muted tabular-nums">
            {count}/{products.length}
          </span>
        </label>
      </div>
      {isExpanded && products.length === 0 && (
        <p className="px-4 pb-3 text-sm text-muted">{tr("Aucun article dans cette categorie.")}</p>
      )}
      {isExpanded &&
        products.map(({ id, name, image, price }) => (
          <label key={id} className="flex min-h-11 items-center gap-3 ps-11 pe-3 text-sm">
            <input
              type="checkbox"
              checked={chosen.has(id)}
              onChange={() => onProduct(id)}
              className="size-5 shrink-0 accent-action"
            />
            {image && <img src={image} alt="" loading="lazy" className="size-8 shrink-0 rounded-sm object-cover" />}
            <span className="min-w-0 flex-1 break-words">{name}</span>
            <span className="text-muted tabular-nums">{shortAmount(price)}</span>
          </label>
        ))}
    </div>
  );
}

/** What is in a menu, category by category. */
export function MenuSelectionFields({ selection, onChange, categories, products }: MenuSelectionFieldsProps) {
  const [search, setSearch] = useState("");
  const catalogue = { categories, products };
  const rows = menuSelectionRows(catalogue, useDeferredValue(search));
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(
    () => new Set(selection.categoryIds.length > 0 ? selection.categoryIds : categories.map(({ id }) => id)),
  );
  const allExpanded = rows.every(({ category }) => expanded.has(category.id));
  const chosen = new Set(selection.productIds);
  const known = products.filter(({ id }) => chosen.has(id)).length;

  const expand = (id: string) => setExpanded(toggledIn(expanded, id));

  const emptyText =
    categories.length === 0
      ? tr("Aucune categorie disponible.")
      : tr("Aucune categorie ou article ne correspond a la recherche.");

  return (
    <section aria-label={tr("Selectionner des categories - articles")}>
      <h3 className={ds.text.sectionTitle}>{tr("Selectionner des categories - articles")}</h3>
      <div className="flex items-center justify-between gap-2 text-sm text-muted">
        <p className="tabular-nums">
          {known} / {products.length} {tr("articles selectionnes")}
        </p>
        {rows.length > 0 && (
          <button
            type="button"
            data-taps="choose"
            data-meaning={allExpanded}
            onClick={() => setExpanded(new Set(allExpanded ? [] : rows.map(({ category }) => category.id)))}
            className="focus-halo h-11 rounded-sm px-2 font-semibold text-action-text"
          >
            {allExpanded ? tr("Tout replier") : tr("Tout deplier")}
          </button>
        )}
      </div>
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={tr("Rechercher une categorie ou un article...")}
        containerClassName="mb-2"
      />
      <div className="max-h-96 overflow-y-auto overscroll-contain rounded-md border border-border">
        {rows.length === 0 && <p className="p-4 text-sm text-muted">{emptyText}</p>}
        {rows.map((row) => (
          <Row
            key={row.category.id}
            row={row}
            chosen={chosen}
            isChosen={selection.categoryIds.includes(row.category.id)}
            isExpanded={expanded.has(row.category.id)}
            onExpand={() => expand(row.category.id)}
            onToggle={() => onChange(toggleRow(selection, row, catalogue))}
            onProduct={(id) => onChange(toggleProduct(selection, id, catalogue))}
          />
        ))}
      </div>
      <p className="mt-1 text-sm text-muted">
        {tr(
          "Cliquer sur une categorie selectionne tous ses articles. Vous pouvez ensuite retirer des articles un par un.",
        )}
      </p>
    </section>
  );
}
