import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { MenuCategory, Product } from "@/core/menu/menu";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import type { Formula } from "@/pricing/formulaEngine";
import { formulasStore } from "@/pricing/formulasStore";
import { LazyDialog } from "@/ui/dialogs";
import { useSearched } from "../catalog/useSearched";
import { formulaComposer } from "../lazyParts";
import { formulaCatalog, isKeptOut, visibleFormulaTiles } from "./formulaPicks";
import { FormulaTile } from "./FormulaTile";

export interface FormulaTilesInput {
  /** What the screen sells, at the prices of its tiles: a product goes on as it stands here. */
  categories: readonly MenuCategory[];
  /** The open sub-category, else the open category. */
  categoryId: string | null;
  search: string;
  onAddItem: (product: Product) => void;
  /** While the options picker is open, the next product waits. */
  optionsOpen: boolean;
  /** Formulas take products on offer too: so they do on a table's bill, and not in the cart. */
  takesOffers?: boolean;
}

export interface FormulaTiles {
  tileCount: number;
  tiles: ReactNode;
  /** The composer, while a formula is open. */
  modal: ReactNode;
}

const NOTHING_EXCLUDED: ReadonlySet<string> = new Set();

/** The fixed-price formulas among the products, and what their composer adds to the cart. */
export function useFormulaTiles({
  categories,
  categoryId,
  search,
  onAddItem,
  optionsOpen,
  takesOffers = false,
}: FormulaTilesInput): FormulaTiles {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const { categoryIndex, excludedProductIds } = useStore(catalogIndexes);
  const [open, setOpen] = useState<Formula | null>(null);
  const [queue, setQueue] = useState<readonly Product[]>([]);
  const searched = useSearched(search);

  // Only a formula under composition needs the whole catalogue.
  const isOpen = open !== null;
  const excluded = takesOffers ? NOTHING_EXCLUDED : excludedProductIds;
  const catalog = useMemo(
    () => (isOpen ? formulaCatalog(categories, { categoryIndex, excludedProductIds: excluded }) : null),
    [isOpen, categories, categoryIndex, excluded],
  );
  const standsFor = categories.find(({ id }) => id === categoryId)?.standsFor;
  const shown = useMemo(
    () => visibleFormulaTiles(formulas, { categoryId, standsFor, search: searched, timeZone }),
    [formulas, categoryId, standsFor, searched, timeZone],
  );
  const tiles = useMemo(
    () =>
      shown.map((formula) => (
        <FormulaTile
          key={formula.id}
          formula={formula}
          isKeptOut={isKeptOut(formula, { categoryIndex, excludedProductIds: excluded })}
          onSelect={setOpen}
        />
      )),
    [shown, categoryIndex, excluded],
  );

  // One product at a time: each may open the options picker, and the next one waits for its end.
  useEffect(() => {
    const [next, ...rest] = queue;
    if (!next || optionsOpen) return;
    // oxlint-disable-next-line react/set-state-in-effect -- the queue moves on with the picker of the screen
    setQueue(rest);
    onAddItem(next);
  }, [queue, optionsOpen, onAddItem]);

  const modal = open && catalog && (
    <LazyDialog
      key={open.id}
      component={formulaComposer}
      title={open.name}
      onClose={() => setOpen(null)}
      props={{
        formula: open,
        catalog,
        onConfirm: (products) => {
          setOpen(null);
          setQueue((waiting) => [...waiting, ...products]);
        },
      }}
    />
  );

  return { tileCount: shown.length, tiles, modal };
}
