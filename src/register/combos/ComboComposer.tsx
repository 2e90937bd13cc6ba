/*
 * Lets the cashier put a combo together one step at a time and hands the result to the caller. The
 * picks of every step sit in one state object keyed by step id, from which the price and the final
 * choices are worked out again rather than stored. A tap on a card either changes the picks at
 * once or opens the options dialog, whose confirmation changes them instead. Next and the final
 * button stay disabled until the step shown has its minimum, so the last step is reached only
 * through complete ones.
 */
import { Check, SlidersHorizontal } from "lucide-react";
import { useMemo, useState } from "react";
import { availabilityLabel, getAvailabilityStatus } from "@/core/menu/availability";
import type { Combo, ComboStep, ComboStepProduct, Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import type { ComboChoice } from "@/core/orders/service/orderRequest";
import { formatMoney, tr } from "@/i18n";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { hasOptionGroups } from "../options/catalogProducts";
import { OptionsModal } from "../options/OptionsModal";
import { Thumbnail } from "../options/Thumbnail";
import {
  addPick,
  type ComboPick,
  type ComboPicks,
  comboPrice,
  hasRequiredOptions,
  pickSurcharge,
  selectionRangeHint,
  sortedSteps,
  toComboChoices,
} from "./comboSteps";

export interface ComboComposerProps {
  combo: Combo;
  /**
   * Receives the picks flattened in step order, and the price of one combo with its surcharges
   * already in it.
   */
  onConfirm: (selections: ComboChoice[], price: number) => void;
  onClose: () => void;
}

const money = (amount: number) => formatMoney(amount, { compact: true });

/** Walks through the steps of a combo. The caller closes it. */
export function ComboComposer({ combo, onConfirm, onClose }: ComboComposerProps) {
  // Sorting makes a new array, so it is kept until another combo is passed. The index below counts
  // in this order, not in that of combo.steps.
  const steps = useMemo(() => sortedSteps(combo), [combo]);
  const [stepIndex, setStepIndex] = useState(0);
  // Keyed by step id and not by index, and never cleared on moving, so going back shows what was
  // chosen before. A step not touched yet has no entry, hence the empty fallbacks wherever picks
  // are read.
  const [picks, setPicks] = useState<ComboPicks>({});
  /** The product whose options are open. */
  const [optionsOf, setOptionsOf] = useState<Product | null>(null);

  // A combo without steps has nothing at index 0 and draws nothing. The return must stay below the
  // hooks, which React needs in the same order at each render.
  const step = steps[stepIndex];
  if (!step) return null;

  const stepPicks = picks[step.id] ?? [];
  // Covers all steps, not just the one shown: a combo at 12 with a dish at 1.5 extra and an option
  // at 0.5 gives 14.
  const price = comboPrice(combo, picks);
  // Only the minimum is tested here, as addPick already keeps a step within its maximum. A step
  // with a minimum of 0 can be passed with nothing chosen.
  const isComplete = stepPicks.length >= step.minSelect;
  const pickOf = (productId: string) => stepPicks.find((pick) => pick.productId === productId);
  // Replaces the picks of the step shown and leaves those of the other steps as they are.
  const choose = (next: readonly ComboPick[]) => setPicks((current) => ({ ...current, [step.id]: next }));

  // A product with option groups opens its options on every tap, also when it is already chosen,
  // so a tap never takes it out. A plain product is toggled. In a full step addPick returns the
  // same picks and the tap changes nothing, unless the maximum is 1: then the new pick replaces
  // the old one.
  const tap = ({ productId, product }: ComboStepProduct) => {
    if (hasOptionGroups(product)) setOptionsOf(product);
    else if (pickOf(productId)) choose(stepPicks.filter((pick) => pick.productId !== productId));
    else choose(addPick(step, stepPicks, { productId, selectedOptions: [] }));
  };

  // The options dialog is opened with a product alone, while picks are known by the productId of
  // the step's entry. The entry is found by object identity, which holds because the product was
  // taken from this very step; its own id is the fallback.
  const productIdOf = (product: Product) =>
    step.products.find((choice) => choice.product === product)?.productId ?? product.id;

  // A product already chosen is replaced in its place, so new options neither change the order of
  // the picks nor count against the maximum. A new one goes through addPick and is dropped if the
  // step is full. The options close in both cases.
  const confirmOptions = (product: Product, selectedOptions: SelectedOption[]) => {
    const pick = { productId: productIdOf(product), selectedOptions };
    choose(
      pickOf(pick.productId)
        ? stepPicks.map((known) => (known.productId === pick.productId ? pick : known))
        : addPick(step, stepPicks, pick),
    );
    setOptionsOf(null);
  };

  return (
    <>
      <DialogFrame
        label={tr("Composition de la formule")}
        maxWidth="max-w-2xl"
        height="tall"
        onDismiss={onClose}
        data-taps="choose"
      >
        <DialogHeader onClose={onClose}>
          <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1 truncate")}>{combo.name}</h2>
          <span className="font-display text-xl font-bold tabular-nums">{money(price)}</span>
        </DialogHeader>
        <StepIndicator count={steps.length} current={stepIndex} />
        <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 pb-5">
          <h3 className="font-display text-lg font-bold">{step.name}</h3>
          <p className="mb-3 text-sm text-muted">{selectionRangeHint(step.minSelect, step.maxSelect)}</p>
          <div className="grid grid-cols-2 gap-2.5">
            {step.products.map((choice) => (
              <ChoiceCard
                key={choice.id ?? choice.productId}
                step={step}
                choice={choice}
                pick={pickOf(choice.productId)}
                onTap={() => tap(choice)}
                onEditOptions={() => setOptionsOf(choice.product)}
              />
            ))}
          </div>
        </div>
        <footer className="flex shrink-0 gap-3 border-t border-border p-3">
          <POSButton
            variant="secondary"
            size="lg"
            disabled={stepIndex === 0}
            onClick={() => setStepIndex(stepIndex - 1)}
          >
            {tr("Precedent")}
          </POSButton>
          {stepIndex < steps.length - 1 ? (
            <POSButton
              variant="action"
              size="lg"
              className="flex-1"
              disabled={!isComplete}
              onClick={() => setStepIndex(stepIndex + 1)}
            >
              {tr("Suivant")}
            </POSButton>
          ) : (
            <POSButton
              variant="action"
              size="lg"
              className="flex-1"
              disabled={!isComplete}
              onClick={() => onConfirm(toComboChoices(combo, picks), price)}
            >
              {tr("Ajouter")} {money(price)}
            </POSButton>
          )}
        </footer>
      </DialogFrame>
      {optionsOf && (
        <OptionsModal
          item={optionsOf}
          initialSelectedOptions={pickOf(productIdOf(optionsOf))?.selectedOptions}
          onConfirm={(options) => confirmOptions(optionsOf, options)}
          onClose={() => setOptionsOf(null)}
          // Nothing goes into the cart yet.
          confirmLabel={tr("Valider")}
        />
      )}
    </>
  );
}

/**
 * Shows a check for the steps passed and a number from 1 for the rest. With three steps and
 * current at 1 that reads check, 2, 3, where the bar leading to 2 is filled and the one to 3 is
 * not.
 */
const StepIndicator = ({ count, current }: { count: number; current: number }) => (
  <div aria-hidden className="flex shrink-0 items-center px-5 py-4">
    {Array.from({ length: count }, (_, index) => (
      <div key={index} className={cn("flex items-center", index > 0 && "flex-1")}>
        {index > 0 && (
          <span className={cn("mx-2 h-1 flex-1 rounded-full", index <= current ? "bg-action" : "bg-border")} />
        )}
        <span
          className={cn(
            "flex size-8 items-center justify-center rounded-full text-sm font-bold",
            index <= current ? "bg-action text-action-foreground" : "bg-surface-2 text-muted",
          )}
        >
          {index < current ? <Check size={16} /> : index + 1}
        </span>
      </div>
    ))}
  </div>
);

interface ChoiceCardProps {
  step: ComboStep;
  choice: ComboStepProduct;
  /**
   * Undefined while the product is not chosen, which also drives the pressed state and the check
   * mark.
   */
  pick: ComboPick | undefined;
  onTap: () => void;
  onEditOptions: () => void;
}

/**
 * One product of the step. One that cannot be sold stays in the grid with the reason under its
 * name, but its card does not react to taps.
 */
function ChoiceCard({ step, choice, pick, onTap, onEditOptions }: ChoiceCardProps) {
  const { product, productId } = choice;
  // Before the product is chosen, an empty pick yields the step's extra price alone, say 1.5; with
  // an option at 0.5 chosen, the card shows 2.
  const surcharge = pickSurcharge(step, pick ?? { productId, selectedOptions: [] });
  const availability = getAvailabilityStatus(product);
  const isSellable = availability === "available";
  // The edit button is laid over the card as a sibling, since HTML allows no button inside a
  // button. The card's wider end padding keeps the text clear of it.
  const canEdit = pick !== undefined && hasOptionGroups(product);
  const editLabel = hasRequiredOptions(product) ? tr("Modifier les options") : tr("Ajouter des options");

  return (
    <div className="relative">
      <button
        type="button"
        disabled={!isSellable}
        aria-pressed={pick !== undefined}
        onClick={onTap}
        className={cn(
          "focus-halo flex size-full min-h-24 items-center gap-3 rounded-md border-2 p-2.5 text-start active:bg-action/15 disabled:opacity-45",
          pick ? "border-action-text bg-action/10" : "border-border bg-surface",
          canEdit ? "pe-14" : "pe-9",
        )}
      >
        <Thumbnail image={product.image} name={product.name} className="size-14 max-sm:hidden" />
        <span className="min-w-0 flex-1">
          <span className="line-clamp-3 font-semibold break-words">{product.name}</span>
          {!isSellable && <span className="block text-sm text-muted">{availabilityLabel(availability)}</span>}
          {surcharge > 0 && (
            <span className="block text-sm font-semibold text-action-text tabular-nums">
              {formatMoney(surcharge, { sign: "always", compact: true })}
            </span>
          )}
          {pick && pick.selectedOptions.length > 0 && (
            <span className="line-clamp-2 text-sm text-muted">
              {pick.selectedOptions.map(({ name }) => name).join(", ")}
            </span>
          )}
        </span>
        {pick && (
          <span className="absolute end-2 top-2 flex size-6 items-center justify-center rounded-full bg-action text-action-foreground">
            <Check aria-hidden size={16} />
          </span>
        )}
      </button>
      {canEdit && (
        <button
          type="button"
          title={editLabel}
          aria-label={editLabel}
          onClick={onEditOptions}
          className={cn(ds.iconButton, "absolute end-1.5 bottom-1.5 border border-border bg-surface")}
        >
          <SlidersHorizontal aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}
