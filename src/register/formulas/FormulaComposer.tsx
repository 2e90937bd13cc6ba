import { ArrowLeft, Check, ShoppingCart } from "lucide-react";
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import type { Product } from "@/core/menu/menu";
import { formatMoney, tr, trPlural } from "@/i18n";
import type { Formula, FormulaGroup } from "@/pricing/formulaEngine";
import { DialogFrame } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { catalogStore } from "../catalog/catalogStore";
import { usePhotoTiles } from "../catalog/usePhotoTiles";
import { OVER_CART } from "../options/overCart";
import { FormulaGroupChoices } from "./FormulaGroupChoices";
import {
  type FormulaCatalog,
  type FormulaPicks,
  formulaPickPrice,
  isFormulaGroupComplete,
  pickedProducts,
  pickProduct,
  unpickProduct,
} from "./formulaPicks";

export interface FormulaComposerProps {
  formula: Formula;
  catalog: FormulaCatalog;
  onConfirm: (products: Product[]) => void;
  onClose: () => void;
}

const groupLabel = (group: FormulaGroup, index: number): string =>
  group.name.trim() || tr("Étape {{p0}}", { p0: index + 1 });

/** Lets the cashier choose the articles of a fixed-price formula, group after group. */
export function FormulaComposer({ formula, catalog, onConfirm, onClose }: FormulaComposerProps) {
  const { groups } = formula;
  const [picks, setPicks] = useState<FormulaPicks>(() => groups.map(() => []));
  const [current, setCurrent] = useState(0);
  const showImages = usePhotoTiles(useStore(catalogStore, ({ categories }) => categories));

  const picksOf = (index: number, all = picks) => all[index] ?? [];
  const isComplete = (index: number, all = picks) =>
    isFormulaGroupComplete(groups[index] as FormulaGroup, picksOf(index, all));
  const group = groups[current];
  const isAllComplete = groups.every((_, index) => isComplete(index));
  const doneCount = groups.filter(
    (entry, index) => isComplete(index) && (picksOf(index).length > 0 || entry.optional),
  ).length;
  const price = useMemo(() => formatMoney(formulaPickPrice(formula, picks, catalog)), [formula, picks, catalog]);

  const change = (next: readonly string[]) => {
    const all = picks.map((known, index) => (index === current ? next : known));
    setPicks(all);
    return all;
  };

  const pick = (product: Product) => {
    if (!group) return;

    const next = pickProduct(group, picksOf(current), product.id);
    const all = change(next);
    if (next.length !== group.quantity) return;

    const following = groups.findIndex((_, index) => index > current && !isComplete(index, all));
    if (following !== -1) setCurrent(following);
  };

  const name = tr("Formule {{p0}}", { p0: formula.name });

  return (
    <DialogFrame label={name} onEscape={onClose} height="page" data-taps="choose">
      <div className="flex min-h-16 shrink-0 items-center gap-3 border-b border-border bg-surface px-3">
        <button
          type="button"
          aria-label={tr("Retour")}
          title={tr("Retour")}
          onClick={onClose}
          className={ds.iconButton}
        >
          <ArrowLeft aria-hidden size={22} className="rtl:-scale-x-100" />
        </button>
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-display text-xl font-bold">{formula.name}</h2>
          <p className="truncate text-sm text-muted">
            {formula.description || trPlural(groups.length, "{{n}} étape", "{{n}} étapes")}
          </p>
        </div>
        <span className="shrink-0 rounded-md bg-action px-3 py-1.5 font-display text-lg font-bold text-action-foreground tabular-nums">
          {price}
        </span>
      </div>
      <div className="flex min-h-0 flex-1 flex-col md:flex-row">
        <nav
          aria-label={tr("Étapes")}
          className="flex shrink-0 gap-2 overflow-auto border-border p-3 max-md:border-b md:w-64 md:flex-col md:border-e"
        >
          {groups.map((entry, index) => (
            <GroupButton
              key={index}
              group={entry}
              label={groupLabel(entry, index)}
              position={index + 1}
              isCurrent={index === current}
              isDone={picksOf(index).length > 0 && isComplete(index)}
              picked={pickedProducts([picksOf(index)], catalog)}
              showImages={showImages}
              onGo={() => setCurrent(index)}
            />
          ))}
        </nav>
        {group && (
          <section className="flex min-h-0 flex-1 flex-col p-4">
            <p className="text-sm text-muted">
              {tr("Étape {{p0}} sur {{p1}}", { p0: current + 1, p1: groups.length })}
            </p>
            <h3 className="font-display text-xl font-bold">{groupLabel(group, current)}</h3>
            <p className="mb-3 text-sm text-muted">
              {group.quantity > 1
                ? tr("Choisissez {{p0}} articles ({{p1}}/{{p0}})", { p0: group.quantity, p1: picksOf(current).length })
                : tr("Choisissez un article")}
              {group.optional && ` · ${tr("facultatif, +{{p0}}", { p0: formatMoney(group.addOnPrice ?? 0) })}`}
            </p>
            <FormulaGroupChoices
              key={current}
              group={group}
              picks={picksOf(current)}
              catalog={catalog}
              showImages={showImages}
              onPick={pick}
              onUnpick={(product) => change(unpickProduct(picksOf(current), product.id))}
            />
          </section>
        )}
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-end gap-3 border-t border-border bg-surface px-4 py-3 md:flex-nowrap">
        <div className={cn("me-auto min-w-40 flex-1", OVER_CART)}>
          <p className="mb-1 text-sm font-semibold">
            {isAllComplete
              ? tr("Tout est choisi")
              : tr("{{p0}} étape(s) sur {{p1}}", { p0: doneCount, p1: groups.length })}
          </p>
          <div aria-hidden className="h-2 overflow-hidden rounded-full bg-surface-2">
            <div
              className="h-full rounded-full bg-action transition-[width]"
              style={{ width: `${(doneCount / Math.max(1, groups.length)) * 100}%` }}
            />
          </div>
        </div>
        {group && current < groups.length - 1 && !isAllComplete && isComplete(current) && (
          <POSButton variant="secondary" size="lg" onClick={() => setCurrent(current + 1)}>
            {group.optional && picksOf(current).length === 0 ? tr("Passer") : tr("Suivant")}
          </POSButton>
        )}
        <POSButton
          variant="action"
          size="lg"
          className="shrink-0 max-sm:w-full"
          disabled={!isAllComplete}
          onClick={() => onConfirm(pickedProducts(picks, catalog))}
        >
          <ShoppingCart aria-hidden size={20} />
          {tr("Ajouter au panier")} · {price}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}

interface GroupButtonProps {
  group: FormulaGroup;
  label: string;
  position: number;
  isCurrent: boolean;
  isDone: boolean;
  picked: readonly Product[];
  showImages: boolean;
  onGo: () => void;
}

function GroupButton({ group, label, position, isCurrent, isDone, picked, showImages, onGo }: GroupButtonProps) {
  const image = isDone && showImages ? picked[0]?.image : null;
  const mark = isDone ? <Check aria-hidden size={18} /> : position;

  const markClass = () => {
    if (isDone) return "bg-action text-action-foreground";
    return isCurrent ? "bg-surface text-main" : "bg-surface-2 text-muted";
  };

  const status = () => {
    if (picked.length > 0) return picked.map(({ name }) => name).join(", ");
    if (group.optional) return tr("Facultatif · +{{p0}}", { p0: formatMoney(group.addOnPrice ?? 0) });
    return group.quantity > 1 ? tr("{{p0}} à choisir", { p0: group.quantity }) : tr("À choisir");
  };

  return (
    <button
      type="button"
      aria-current={isCurrent ? "step" : undefined}
      onClick={onGo}
      className={cn(
        "focus-halo flex min-h-14 min-w-44 shrink-0 items-center gap-3 rounded-md border px-3 py-2 text-start",
        isCurrent ? "border-primary bg-primary text-surface" : "border-border bg-surface text-main active:bg-surface-2",
      )}
    >
      <span
        className={cn(
          "relative flex size-9 shrink-0 items-center justify-center rounded-full text-sm font-bold",
          markClass(),
        )}
      >
        {image ? (
          <>
            <img src={image} alt="" className="size-full rounded-full object-cover" />
            <Check
              aria-hidden
              size={14}
              className="absolute -end-1 -bottom-1 rounded-full bg-action p-0.5 text-action-foreground"
            />
          </>
        ) : (
          mark
        )}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold">{label}</span>
        <span className={cn("line-clamp-2 text-xs max-md:line-clamp-1", isCurrent ? "text-surface" : "text-muted")}>
          {status()}
        </span>
      </span>
    </button>
  );
}
