import { useMemo, useState } from "react";
import { textFinder } from "@/core/lib/text";
import type { Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import { EmptyState } from "@/ui/kit";
import { ClearableSearchInput } from "../catalog/panel/ClearableSearchInput";
import { FormulaChoiceTile } from "./FormulaChoiceTile";
import { type FormulaCatalog, formulaGroupCandidates } from "./formulaPicks";

interface FormulaGroupChoicesProps {
  group: FormulaGroup;
  picks: readonly string[];
  catalog: FormulaCatalog;
  showImages: boolean;
  onPick: (product: Product) => void;
  onUnpick: (product: Product) => void;
}

/** A short list is seen at a glance. */
const SEARCHABLE_FROM = 7;

/** The articles that a group admits, by category. */
export function FormulaGroupChoices({ group, picks, catalog, showImages, onPick, onUnpick }: FormulaGroupChoicesProps) {
  const [search, setSearch] = useState("");
  const candidates = useMemo(
    () => formulaGroupCandidates(group, catalog.products, catalog.categoryIndex),
    [group, catalog],
  );
  const sections = useMemo(() => {
    const isFound = textFinder(search.trim());
    const found = new Map<string, Product[]>();

    for (const product of candidates) {
      if (!isFound(product.name)) continue;
      const name = catalog.categoryNames.get(product.categoryId) ?? "";
      found.set(name, [...(found.get(name) ?? []), product]);
    }

    return found;
  }, [candidates, search, catalog]);

  if (candidates.length === 0)
    return <EmptyState title={tr("Aucun article dans cette étape : vérifiez la formule dans Menu › Formules.")} />;

  return (
    <>
      {candidates.length >= SEARCHABLE_FROM && (
        <ClearableSearchInput
          containerClassName="mb-3 max-w-md shrink-0"
          value={search}
          onChange={setSearch}
          onClear={() => setSearch("")}
          placeholder={tr("Rechercher un article...")}
        />
      )}
      <div className="-m-1 min-h-0 flex-1 overflow-y-auto overscroll-contain p-1">
        {sections.size === 0 && <EmptyState title={tr("Aucun article ne correspond a « {{p0}} ».", { p0: search })} />}
        {[...sections].map(([name, products]) => (
          <section key={name} aria-label={name || undefined} className="mb-4">
            {sections.size > 1 && name !== "" && (
              <h4 className="mb-2 text-xs font-bold tracking-wider text-muted uppercase">{name}</h4>
            )}
            <div className="grid gap-2.5" style={{ gridTemplateColumns: "repeat(auto-fill, minmax(160px, 1fr))" }}>
              {products.map((product) => (
                <FormulaChoiceTile
                  key={product.id}
                  product={product}
                  count={picks.filter((id) => id === product.id).length}
                  takesSeveral={group.quantity > 1}
                  isKeptOut={catalog.excludedProductIds.has(product.id)}
                  showImages={showImages}
                  onPick={onPick}
                  onUnpick={onUnpick}
                />
              ))}
            </div>
          </section>
        ))}
      </div>
    </>
  );
}
