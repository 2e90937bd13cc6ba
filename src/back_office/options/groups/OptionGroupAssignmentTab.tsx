import { FolderTree, Package } from "lucide-react";
import { useMemo, useState } from "react";
import { setOptionGroupAssignments } from "@/back_office/shared/catalogue/optionGroups";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { textFinder } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { shortAmount, tr } from "@/i18n";
import { cn, POSButton, SearchInput, SegmentButton, SegmentedControl } from "@/ui/kit";
import { categoryOptions } from "../shared/catalogueTree";
import { type CategoryTreeRow, categoryTreeRows, toggleAll } from "./assignment";
import { offeringProductIds } from "./attachments";
import type { GroupTabProps } from "./groupTab";

interface OptionGroupAssignmentTabProps extends GroupTabProps {
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
}

interface ChoiceProps {
  rows: readonly CategoryTreeRow[];
  search: string;
  chosen: readonly string[];
  choose: (ids: string[]) => void;
}

const matches = (name: string, search: string) => textFinder(search.trim())(name);
const line = "flex min-h-11 items-center gap-3 border-b border-border py-1 text-sm";
const box = "size-5 shrink-0 accent-action";
const indent = (depth: number) => ({ paddingInlineStart: depth * 20 });
const Nothing = ({ children }: { children: string }) => <p className="py-3 text-sm text-muted">{children}</p>;

function ByCategory({ rows, search, chosen, choose }: ChoiceProps) {
  const shown = rows.filter(({ name }) => matches(name, search));

  return (
    <div>
      <p className="mb-2 text-sm text-muted">
        {tr(
          "Cochez une categorie pour selectionner ses articles et ceux de ses sous-categories. L assignation reste article par article, donc vous pouvez ensuite retirer un produit precis.",
        )}
      </p>
      {rows.length === 0 && (
        <Nothing>
          {tr("Aucune categorie. Creez-en une depuis l onglet Categorisation pour pouvoir lier ce groupe d options.")}
        </Nothing>
      )}
      {rows.length > 0 && shown.length === 0 && (
        <Nothing>{tr("Aucune categorie ne correspond a « {{p0}} ».", { p0: search })}</Nothing>
      )}
      {shown.map(({ id, name, depth, treeProductIds }) => {
        const count = treeProductIds.filter((productId) => chosen.includes(productId)).length;
        const isEmpty = treeProductIds.length === 0;

        return (
          <label key={id} className={cn(line, isEmpty && "dimmed")} style={indent(depth)}>
            <input
              type="checkbox"
              disabled={isEmpty}
              checked={!isEmpty && count === treeProductIds.length}
              onChange={() => choose(toggleAll(chosen, treeProductIds))}
              className={box}
            />
            <span className="min-w-0 flex-1 break-words font-semibold">{name}</span>
            <span className="text-muted tabular-nums">
              {count}/{treeProductIds.length}
            </span>
          </label>
        );
      })}
    </div>
  );
}

function ByProduct({ rows, search, chosen, choose, products }: ChoiceProps & { products: readonly AdminProduct[] }) {
  const byId = new Map(products.map((product) => [product.id, product]));
  const sections = rows
    .map((row) => ({
      ...row,
      shown: row.productIds.flatMap((id) => byId.get(id) ?? []).filter(({ name }) => matches(name, search)),
    }))
    .filter(({ shown }) => shown.length > 0);

  if (sections.length === 0)
    return (
      <Nothing>
        {search.trim()
          ? tr("Aucun article ne correspond a « {{p0}} ».", { p0: search })
          : tr("Aucun article disponible. Creez d abord des articles dans l onglet Articles.")}
      </Nothing>
    );

  return sections.map(({ id, name, depth, shown }) => {
    const ids = shown.map((product) => product.id);

    return (
      <section key={id} aria-label={name} style={indent(depth)} className="mb-3">
        <div className="flex items-center justify-between gap-2">
          <h3 className="min-w-0 break-words text-sm font-bold">{name}</h3>
          <button
            type="button"
            onClick={() => choose(toggleAll(chosen, ids))}
            className="focus-halo h-11 shrink-0 rounded-sm px-2 text-sm font-semibold text-action-text"
          >
            {ids.every((productId) => chosen.includes(productId)) ? tr("Tout retirer") : tr("Tout selectionner")}
          </button>
        </div>
        {shown.map((product) => (
          <label key={product.id} className={line}>
            <input
              type="checkbox"
              checked={chosen.includes(product.id)}
              onChange={() => choose(toggleAll(chosen, [product.id]))}
              className={box}
            />
            <span className="min-w-0 flex-1 break-words">{product.name}</span>
            <span className="text-muted tabular-nums">{shortAmount(product.price)}</span>
          </label>
        ))}
      </section>
    );
  });
}

type GroupLinks = Record<"categoryIds" | "productIds", string[]>;
const linksOf = ({ categories = [], products = [] }: GroupTabProps["group"]): GroupLinks => ({
  categoryIds: categories.map(({ categoryId }) => categoryId),
  productIds: products.map(({ productId }) => productId),
});

/** Which articles offer the group. It is linked to them one by one, whatever was ticked. */
export function OptionGroupAssignmentTab({ group, categories, products, onReload }: OptionGroupAssignmentTabProps) {
  const [mode, setMode] = useState<"category" | "product">("category");
  const [search, setSearch] = useState("");
  const [edited, setEdited] = useState<{ before: string[]; chosen: string[]; links: GroupLinks }>();
  const rows = useMemo(() => categoryTreeRows(categoryOptions(categories), products), [categories, products]);
  // Those that have it through their category are ticked too: saving would take it from them.
  const offering = useMemo(() => offeringProductIds(group, products), [group, products]);
  const chosen = edited?.chosen ?? offering;
  const choose = (ids: string[]) =>
    setEdited((current) => ({ before: offering, links: linksOf(group), ...current, chosen: ids }));

  const { isSaving, save } = useGuardedSave({
    isDirty:
      edited !== undefined &&
      (edited.chosen.length !== edited.before.length || edited.chosen.some((id) => !edited.before.includes(id))),
    write: async () => {
      await setOptionGroupAssignments(group.id, {
        categoryIds: [],
        productIds: chosen,
        ours: { startedFrom: edited?.links ?? linksOf(group) },
      });
      await onReload();
      setEdited(undefined);
      toast(tr("Assignation mise a jour"), "success");
    },
    onFailed: () => toast(tr("Erreur"), "error"),
  });

  const searchLabel = mode === "category" ? tr("Rechercher une categorie") : tr("Rechercher un article");
  const choice = { rows, search, chosen, choose };

  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <SegmentedControl>
          <SegmentButton active={mode === "category"} onClick={() => setMode("category")} className="h-9 px-3 text-sm">
            <FolderTree aria-hidden size={16} />
            {tr("Par categorie")}
          </SegmentButton>
          <SegmentButton active={mode === "product"} onClick={() => setMode("product")} className="h-9 px-3 text-sm">
            <Package aria-hidden size={16} />
            {tr("Par article")}
          </SegmentButton>
        </SegmentedControl>
        <span className="text-sm text-muted tabular-nums">
          {chosen.length} {tr("article(s)")}
        </span>
        <button
          type="button"
          onClick={() => choose([])}
          className={cn(
            "focus-halo ms-auto h-11 rounded-sm px-2 text-sm font-semibold text-action-text",
            // It keeps its room: the list below would move away from the finger that chooses there.
            chosen.length === 0 && "invisible",
          )}
        >
          {tr("Tout retirer")}
        </button>
      </div>
      <SearchInput value={search} onChange={setSearch} onClear={() => setSearch("")} placeholder={searchLabel} />
      <div>{mode === "category" ? <ByCategory {...choice} /> : <ByProduct {...choice} products={products} />}</div>
      <div className="sticky bottom-[calc(-1*var(--foot-room,1rem))] -mx-4 mb-[calc(-1*var(--foot-room,1rem))] border-t border-border bg-background px-4 pt-4 pb-[var(--foot-room,1rem)]">
        <POSButton className="w-full" disabled={isSaving} onClick={() => void save()}>
          {isSaving ? tr("Enregistrement...") : tr("Enregistrer les assignations")}
        </POSButton>
      </div>
    </div>
  );
}
