import { Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { type FlatOptionItem, searchOptionItems } from "@/back_office/shared/catalogue/flatOptionItems";
import type { AdminOptionItem, AdminProduct } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { isOptionsCategoryName } from "@/core/menu/optionItemKey";
import { shortAmount, tr } from "@/i18n";
import { cn, ds, ErrorRetry, SearchInput } from "@/ui/kit";
import { OptionThumbnail } from "../../shared/OptionThumbnail";
import type { NewOption } from "./useAddOption";

interface OptionItemSearchPanelProps {
  items: readonly AdminOptionItem[];
  flatItems: readonly FlatOptionItem[];
  products: readonly AdminProduct[];
  /** Until both lists are there, "nothing found" would say too much: people would type again what exists. */
  isReady: boolean;
  /** Reads again what could not be read. */
  onRetry: (() => void) | undefined;
  isAdding: boolean;
  onAdd: (option: NewOption, success: string) => Promise<boolean>;
}

const MAX_PRESENT = 6;
const MAX_FOUND = 8;

interface FoundRow {
  id: string;
  name: string;
  price: number;
  image: string | null;
}

const RowContent = ({ row, badge }: { row: FoundRow; badge: string }) => (
  <>
    <OptionThumbnail image={row.image} />
    <span className="min-w-0 flex-1 break-words font-semibold">{row.name}</span>
    <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}>{badge}</span>
    <span className="text-muted tabular-nums">{shortAmount(row.price)}</span>
  </>
);

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h4 className={cn(ds.text.eyebrow, "px-2 pt-2")}>{title}</h4>
    <ul>{children}</ul>
  </section>
);

const rowClass = "flex min-h-12 w-full items-center gap-3 rounded-sm px-2 text-start text-sm";

export function OptionItemSearchPanel({
  items,
  flatItems,
  products,
  isReady,
  onRetry,
  isAdding,
  onAdd,
}: OptionItemSearchPanelProps) {
  const [search, setSearch] = useState("");
  const matches = searchMatcher(search);
  const productIds = new Set(items.map(({ productId }) => productId));
  const catalogIds = new Set(items.map(({ catalogId }) => catalogId));
  const itemIds = new Set(items.map(({ id }) => id));

  const isPresent = ({ productId, catalogId, optionItemIds }: FlatOptionItem) => {
    if (!productId && !catalogId) return optionItemIds.some((id) => itemIds.has(id));
    return Boolean((productId && productIds.has(productId)) || (catalogId && catalogIds.has(catalogId)));
  };

  const present = items.filter(({ name }) => matches([name])).slice(0, MAX_PRESENT);
  const shared = searchOptionItems(
    flatItems.filter((item) => !isPresent(item)),
    search,
    MAX_FOUND,
  );
  const articles = products
    .filter(
      ({ id, name, category }) => !isOptionsCategoryName(category?.name) && matches([name]) && !productIds.has(id),
    )
    .slice(0, MAX_FOUND);

  const addRow = (row: FoundRow, badge: string, option: NewOption, success: string) => (
    <li key={row.id}>
      <button
        type="button"
        disabled={isAdding}
        onClick={() => void onAdd(option, success).then((isDone) => void (isDone && setSearch("")))}
        className={cn(rowClass, "focus-halo can-hover:bg-surface-2 disabled:opacity-45")}
      >
        <RowContent row={row} badge={badge} />
        <Plus aria-hidden size={16} className="text-action-text" />
      </button>
    </li>
  );

  return (
    <div>
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={tr("Rechercher un item (catalogue + articles)...")}
      />
      {search.trim() !== "" && (
        <div className={cn(ds.panel, "mt-1 max-h-96 overflow-y-auto overscroll-contain p-1")}>
          {present.length > 0 && (
            <Section title={tr("Deja dans ce groupe")}>
              {present.map((item) => (
                <li key={item.id} className={cn(rowClass, "dimmed")}>
                  <RowContent row={item} badge={tr("Ajoute")} />
                </li>
              ))}
            </Section>
          )}
          {shared.length > 0 && (
            <Section title={tr("Items")}>
              {shared.map((item) => {
                const { name, price, image, catalogId, productId } = item;
                const option = {
                  name,
                  price,
                  ...(image ? { image } : {}),
                  ...(catalogId ? { catalogId } : {}),
                  ...(productId ? { productId } : {}),
                };

                return addRow(
                  { ...item, id: item.sampleId },
                  tr("Item"),
                  option,
                  tr('"{{p0}}" ajoute depuis Items', { p0: name }),
                );
              })}
            </Section>
          )}
          {articles.length > 0 && (
            <Section title={tr("Articles")}>
              {articles.map((product) => {
                const { id, name, price, image } = product;

                return addRow(
                  product,
                  tr("Article"),
                  { name, price, productId: id, ...(image ? { image } : {}) },
                  tr('"{{p0}}" ajoute depuis Articles', { p0: name }),
                );
              })}
            </Section>
          )}
          {onRetry && <ErrorRetry onRetry={onRetry} />}
          {isReady && present.length + shared.length + articles.length === 0 && (
            <p className="p-2 text-sm text-muted">
              {tr('Aucun resultat — utilisez "Ou creer : nom" plus bas pour creer ad-hoc.')}
            </p>
          )}
        </div>
      )}
    </div>
  );
}
