import { ArrowLeft, Check, ShoppingCart } from "lucide-react";
import { useEffect, useMemo, useRef, useState } from "react";
import { round2 } from "@/core/lib/money";
import type { OptionGroup, OptionItem, Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import {
  groupMaximum,
  isIngredientGroup,
  type OptionSelectionMap,
  optionsSurcharge,
  priceOptionSelections,
  withRemovedOptions,
} from "@/pricing/options";
import { effectivePriceOf } from "@/pricing/productPrice";
import { DialogFrame } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { linkedProduct } from "./catalogProducts";
import {
  type Composition,
  composeOption,
  initialSelection,
  isChosen,
  isGroupSatisfied,
  removeOneUnit,
  tapOption,
  unaskedDish,
  withComposedOption,
} from "./optionChoices";
import { OptionGroupsNav } from "./OptionGroupsNav";
import { OptionTile } from "./OptionTile";
import { OVER_CART } from "./overCart";
import { ProductSummary } from "./ProductSummary";

export interface OptionsSelectionReport {
  selected: OptionSelectionMap;
  activeGroupId: string | null;
  totalPrice: number;
}

export interface OptionsModalProps {
  /** At the price it is sold for now. */
  item: Product;
  /** The options of the line under edit. */
  initialSelectedOptions?: readonly SelectedOption[];
  onConfirm: (options: SelectedOption[], unitPrice: number) => void;
  onClose: () => void;
  /** Hears of every change, and of the end with nothing. */
  onSelectionChange?: (report?: OptionsSelectionReport) => void;
  confirmLabel?: string;
  /** How many dishes of the line under edit get these options. */
  quantity?: number | undefined;
  /** What to know of the price before anything is confirmed. */
  notice?: string | undefined;
}

/** Asked of both burgers of a menu in turn, a person must read which one it is about. */
const compositionTitle = ({ group, item, isOnTheWay }: Composition): string =>
  isOnTheWay ? `${group.name} : ${item.name}` : item.name;

/** Composes a product, one group of options at a time. The caller closes it. */
export function OptionsModal({
  item,
  initialSelectedOptions,
  onConfirm,
  onClose,
  onSelectionChange,
  confirmLabel,
  quantity = 1,
  notice,
}: OptionsModalProps) {
  const groups = item.optionGroups;
  const [selected, setSelected] = useState(() => initialSelection(groups, initialSelectedOptions));
  const [activeIndex, setActiveIndex] = useState(0);
  const [composition, setComposition] = useState<Composition | null>(null);
  const active = groups[activeIndex];
  const priceOf = (chosen: OptionSelectionMap) => round2(effectivePriceOf(item) + optionsSurcharge(groups, chosen));
  const totalPrice = priceOf(selected);
  const priceText = quantity > 1 ? `${quantity} × ${formatMoney(totalPrice)}` : formatMoney(totalPrice);
  useSelectionReport(onSelectionChange, selected, active?.id ?? null, totalPrice);

  const choose = (group: OptionGroup, chosen: readonly SelectedOption[]) =>
    setSelected((current) => ({ ...current, [group.id]: chosen }));

  const tap = (group: OptionGroup, option: OptionItem) => {
    const chosen = selected[group.id] ?? [];
    const next = tapOption(group, chosen, option);
    // The one that stays chosen is opened again: it would lose what was chosen of it.
    const product =
      group.type === "QUANTITY" || next === chosen || !isChosen(next, option) ? undefined : linkedProduct(option);

    if (product) {
      setComposition({ group, item: option, product });
      return;
    }

    choose(group, next);
    const isFull = group.type === "MULTIPLE" && next.length > chosen.length && next.length === groupMaximum(group);
    if (isFull && activeIndex < groups.length - 1) setActiveIndex(activeIndex + 1);
  };

  const confirm = (chosen: OptionSelectionMap) => {
    const unasked = unaskedDish(groups, chosen);

    if (unasked) {
      setComposition(unasked);
      return;
    }

    const priced = priceOptionSelections(groups, chosen);
    onConfirm(
      groups.flatMap((group) => withRemovedOptions(group, priced[group.id] ?? [])),
      priceOf(chosen),
    );
  };

  const isActiveSatisfied = !active || isGroupSatisfied(active, selected[active.id] ?? []);
  const isComplete = groups.every((group) => isGroupSatisfied(group, selected[group.id] ?? []));
  const hasSeveral = groups.length > 1;

  return (
    <>
      <DialogFrame label={tr("Options du produit")} height="page" onEscape={onClose} data-taps="choose">
        {/* Hidden and not gone: the next tap by heart is meant for what lies over it. */}
        <div hidden={composition !== null} className="contents">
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
            <h2 className="min-w-0 flex-1 truncate font-display text-xl font-bold">{item.name}</h2>
            <span className="font-display text-xl font-bold tabular-nums">{priceText}</span>
          </div>
          {notice && (
            <p role="status" className="bg-warning-solid/15 px-4 py-2 text-sm font-semibold text-warning">
              {notice}
            </p>
          )}
          <div className="flex min-h-0 flex-1 flex-col md:flex-row">
            <ProductSummary item={item} selected={selected}>
              {hasSeveral && (
                <OptionGroupsNav groups={groups} selected={selected} activeIndex={activeIndex} onGo={setActiveIndex} />
              )}
            </ProductSummary>
            {active && (
              <section key={active.id} className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-4">
                <GroupHeading
                  group={active}
                  count={(selected[active.id] ?? []).length}
                  isSatisfied={isActiveSatisfied}
                />
                <div
                  className="grid gap-2.5"
                  style={{ gridTemplateColumns: "repeat(auto-fill, minmax(min(100%, 200px), 1fr))" }}
                >
                  {active.items.map((option) => (
                    <OptionTile
                      key={option.id}
                      group={active}
                      item={option}
                      chosen={selected[active.id] ?? []}
                      onTap={(tapped) => tap(active, tapped)}
                      onRemoveOne={(tapped) => choose(active, removeOneUnit(selected[active.id] ?? [], tapped))}
                    />
                  ))}
                </div>
              </section>
            )}
          </div>
          <footer className="flex shrink-0 flex-wrap items-center justify-end gap-3 border-t border-border bg-surface px-4 py-3 md:flex-nowrap">
            {hasSeveral && (
              // The same ways as the group buttons, nearer to the finger.
              <div aria-hidden className="me-auto flex min-w-0 max-sm:hidden">
                {groups.map((group, index) => (
                  <button
                    key={group.id}
                    type="button"
                    tabIndex={-1}
                    aria-label={group.name}
                    onClick={() => setActiveIndex(index)}
                    className="flex h-11 w-11 min-w-0 items-center justify-center rounded-md"
                  >
                    <span
                      className={cn("size-3 rounded-full", index === activeIndex ? "bg-action-text" : "bg-border")}
                    />
                  </button>
                ))}
              </div>
            )}
            <span className={cn("font-display text-2xl font-bold tabular-nums", OVER_CART)}>{priceText}</span>
            {active && activeIndex < groups.length - 1 && (
              <POSButton
                variant="secondary"
                size="lg"
                className="shrink-0"
                disabled={!isActiveSatisfied}
                onClick={() => setActiveIndex(activeIndex + 1)}
              >
                {active.minSelect > 0 ? tr("Suivant") : tr("Passer")}
              </POSButton>
            )}
            <POSButton
              variant="action"
              size="lg"
              className="shrink-0 max-sm:w-full"
              disabled={!isComplete}
              onClick={() => confirm(selected)}
            >
              {confirmLabel ? <Check aria-hidden size={20} /> : <ShoppingCart aria-hidden size={20} />}
              {confirmLabel ?? tr("Ajouter au panier")}
            </POSButton>
          </footer>
        </div>
      </DialogFrame>
      {composition && (
        <OptionsModal
          key={composition.item.id}
          item={{ ...composition.product, name: compositionTitle(composition), price: 0, effectivePrice: 0 }}
          initialSelectedOptions={
            selected[composition.group.id]?.find(({ id }) => id === composition.item.id)?.subOptions
          }
          confirmLabel={tr("Valider")}
          onClose={() => setComposition(null)}
          onConfirm={(subOptions) => {
            const { group, item: option, isOnTheWay } = composition;
            const composed = composeOption(group, option, subOptions);
            const next = { ...selected, [group.id]: withComposedOption(group, selected[group.id] ?? [], composed) };
            setSelected(next);
            setComposition(null);
            if (isOnTheWay) confirm(next);
          }}
        />
      )}
    </>
  );
}

function GroupHeading({ group, count, isSatisfied }: { group: OptionGroup; count: number; isSatisfied: boolean }) {
  const hint = () => {
    if (isIngredientGroup(group)) return tr("Touchez pour retirer");
    if (group.type === "SINGLE") return tr("1 choix");
    return group.maxSelect === null ? tr("{{p0}} choix", { p0: count }) : `${count}/${group.maxSelect}`;
  };

  return (
    <div className="mb-3 flex items-center gap-3">
      <h3 className="font-display text-lg font-bold">{group.name}</h3>
      {group.minSelect > 0 && (
        <span className={cn(ds.badge.base, isSatisfied ? ds.badge.success : ds.badge.error)}>{tr("Requis")}</span>
      )}
      <span className="ms-auto text-sm text-muted tabular-nums">{hint()}</span>
    </div>
  );
}

/** Tells the screen that opened the picker what is chosen, from its opening to its end. */
function useSelectionReport(
  report: OptionsModalProps["onSelectionChange"],
  selected: OptionSelectionMap,
  activeGroupId: string | null,
  totalPrice: number,
) {
  const latest = useRef(report);
  useEffect(() => {
    latest.current = report;
  });
  const current = useMemo(() => ({ selected, activeGroupId, totalPrice }), [selected, activeGroupId, totalPrice]);
  useEffect(() => latest.current?.(current), [current]);
  useEffect(() => () => latest.current?.(), []);
}
