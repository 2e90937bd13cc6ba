import { ArrowDown, ArrowUp, ChevronDown, Minus, Plus, Trash2, X } from "lucide-react";
import { useId } from "react";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { toggled } from "@/core/lib/toggled";
import { currencySymbol, tr, trPlural } from "@/i18n";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import { cn, ds, SegmentButton, SegmentedControl } from "@/ui/kit";
import { categoryLabel, type MenuCatalogue } from "../shared/catalogueTree";
import { NumberField } from "../shared/NumberField";
import { hasBadSupplement, isGroupEmpty, isGroupFaulty, twoDecimals } from "./formulaForm";
import { FormulaGroupPicker } from "./FormulaGroupPicker";
import { productsOfGroup } from "./groupArticles";

interface FormulaStepCardProps {
  group: FormulaGroup;
  index: number;
  count: number;
  catalogue: MenuCatalogue;
  roleLabel: string | undefined;
  canBeOptional: boolean;
  canRemove: boolean;
  hasQuantity: boolean;
  showsErrors: boolean;
  isOpen: boolean;
  onToggle: () => void;
  onChange: (group: FormulaGroup) => void;
  onRemove: () => void;
  onMove: (by: -1 | 1) => void;
}

const MAX_QUANTITY = 20;

function Quantity({ group, onChange }: Pick<FormulaStepCardProps, "group" | "onChange">) {
  const step = (by: number, label: string, Icon: typeof Plus, disabled: boolean) => (
    <button
      type="button"
      aria-label={label}
      disabled={disabled}
      onClick={() => onChange({ ...group, quantity: group.quantity + by })}
      className={cn(ds.iconButton, "border border-border")}
    >
      <Icon aria-hidden size={16} />
    </button>
  );

  return (
    <Field label={tr("Nombre de choix")}>
      <div role="group" aria-label={tr("Quantité")} className="flex items-center gap-2">
        {step(-1, tr("Moins"), Minus, group.quantity <= 1)}
        <span className="w-8 text-center font-semibold tabular-nums">{group.quantity}</span>
        {step(1, tr("Plus"), Plus, group.quantity >= MAX_QUANTITY)}
      </div>
    </Field>
  );
}

function Necessity({
  group,
  index,
  showsErrors,
  onChange,
}: Pick<FormulaStepCardProps, "group" | "index" | "showsErrors" | "onChange">) {
  return (
    <>
      <Field label={tr("Ce choix est")}>
        <SegmentedControl role="group" aria-label={tr("Groupe obligatoire ou facultatif")}>
          <SegmentButton
            active={!group.optional}
            onClick={() => onChange({ ...group, optional: false, addOnPrice: null })}
            className="h-9 px-3 text-sm"
          >
            {tr("Obligatoire")}
          </SegmentButton>
          <SegmentButton
            active={Boolean(group.optional)}
            onClick={() => onChange({ ...group, optional: true, addOnPrice: group.addOnPrice ?? 0 })}
            className="h-9 px-3 text-sm"
          >
            {tr("Facultatif")}
          </SegmentButton>
        </SegmentedControl>
      </Field>
      {group.optional && (
        <div role="group" aria-label={tr("Prix dans la formule du groupe {{p0}}", { p0: index + 1 })} className="w-36">
          <NumberField
            label={`${tr("Supplément")} (${currencySymbol()})`}
            value={group.addOnPrice}
            onChange={(addOnPrice) => onChange({ ...group, addOnPrice })}
            error={showsErrors && hasBadSupplement(group) && tr("Prix illisible.")}
          />
        </div>
      )}
    </>
  );
}

function ChosenChips({ group, catalogue, onChange }: Pick<FormulaStepCardProps, "group" | "catalogue" | "onChange">) {
  const chip = (key: string, label: string, remove: () => void) => (
    <button
      key={key}
      type="button"
      aria-label={tr("Retirer {{p0}}", { p0: label })}
      onClick={remove}
      className={cn(ds.badge.base, ds.badge.action, "focus-halo min-h-9 shrink-0")}
    >
      {label}
      <X aria-hidden size={14} className="shrink-0" />
    </button>
  );
  const categories = group.categoryIds.flatMap(
    (id) => catalogue.categories.find((category) => category.id === id) ?? [],
  );
  const products = group.productIds.flatMap((id) => catalogue.products.find((product) => product.id === id) ?? []);

  return (
    // One line, and its room from the beginning: the list below would move away from the finger that chooses there.
    <div className="scrollbar-none -my-1 flex min-h-11 gap-2 overflow-x-auto py-1">
      {categories.map((category) =>
        chip(category.id, categoryLabel(category), () =>
          onChange({ ...group, categoryIds: toggled(group.categoryIds, category.id) }),
        ),
      )}
      {products.map(({ id, name }) =>
        chip(id, name, () => onChange({ ...group, productIds: toggled(group.productIds, id) })),
      )}
    </div>
  );
}

/** One group of the deal: closed it says what it is, open it is edited. */
export function FormulaStepCard(props: FormulaStepCardProps) {
  const {
    group,
    index,
    count,
    catalogue,
    roleLabel,
    canBeOptional,
    canRemove,
    hasQuantity,
    showsErrors,
    isOpen,
    onToggle,
    onChange,
    onRemove,
    onMove,
  } = props;
  const id = useId();
  const name = group.name.trim();
  const label = name || tr("Étape {{p0}}", { p0: index + 1 });
  const isFaulty = showsErrors && isGroupFaulty(group);
  const covered = productsOfGroup(group, catalogue).length;
  const choices = group.quantity > 1 ? tr("{{p0}} choix", { p0: group.quantity }) : tr("1 choix");
  const necessity = group.optional
    ? tr("Facultatif +{{p0}} {{p1}}", { p0: twoDecimals(group.addOnPrice), p1: currencySymbol() })
    : tr("Obligatoire");
  const facts = [
    hasQuantity && choices,
    trPlural(covered, "{{n}} article", "{{n}} articles"),
    canBeOptional && necessity,
  ]
    .filter(Boolean)
    .join(" · ");

  const whatIsMissing = () => {
    if (isGroupEmpty(group)) return tr("Choisissez au moins une catégorie ou un article.");
    return name ? undefined : tr("Donnez un nom au groupe.");
  };

  const missing = isFaulty && whatIsMissing();

  return (
    <section aria-label={label} className={cn(ds.panel, isFaulty && "border-error")}>
      <div className="flex items-center gap-1 p-2">
        <button
          type="button"
          aria-expanded={isOpen}
          aria-label={isOpen ? tr("Replier {{p0}}", { p0: label }) : tr("Déplier {{p0}}", { p0: label })}
          onClick={onToggle}
          className="focus-halo flex min-h-12 min-w-0 flex-1 items-center gap-3 rounded-sm px-1 text-start"
        >
          <span
            aria-hidden
            className="flex size-7 shrink-0 items-center justify-center rounded-full bg-surface-2 text-sm font-bold tabular-nums"
          >
            {index + 1}
          </span>
          <span className="min-w-0 flex-1">
            <span className="flex flex-wrap items-center gap-2">
              {roleLabel && <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}>{roleLabel}</span>}
              <span className={cn("break-words font-semibold", !name && "text-muted")}>{label}</span>
            </span>
            <span className={cn("block text-xs", isFaulty || covered === 0 ? "text-error" : "text-muted")}>
              {isGroupEmpty(group) ? tr("Aucun article : ouvrez l’étape pour en choisir") : facts}
            </span>
          </span>
          <ChevronDown
            aria-hidden
            size={18}
            className={cn("shrink-0 text-muted transition-transform", isOpen && "rotate-180")}
          />
        </button>
        {count > 1 && (
          <>
            <button
              type="button"
              data-meaning={label}
              aria-label={tr("Monter {{p0}}", { p0: label })}
              disabled={index === 0}
              onClick={() => onMove(-1)}
              className={ds.iconButton}
            >
              <ArrowUp aria-hidden size={16} />
            </button>
            <button
              type="button"
              data-meaning={label}
              aria-label={tr("Descendre {{p0}}", { p0: label })}
              disabled={index === count - 1}
              onClick={() => onMove(1)}
              className={ds.iconButton}
            >
              <ArrowDown aria-hidden size={16} />
            </button>
          </>
        )}
        {canRemove && (
          <button
            type="button"
            data-meaning={count}
            aria-label={tr("Retirer {{p0}}", { p0: label })}
            onClick={onRemove}
            className={ds.iconButton}
          >
            <Trash2 aria-hidden size={16} />
          </button>
        )}
      </div>
      {isOpen && (
        <div className="flex flex-col gap-4 border-t border-border p-4">
          <div className="flex flex-wrap items-start gap-4">
            <Field label={tr("Ce que voit le serveur")} className="min-w-48 flex-1">
              <input
                id={id}
                aria-label={tr("Nom du groupe {{p0}}", { p0: index + 1 })}
                maxLength={60}
                value={group.name}
                onChange={(event) => onChange({ ...group, name: event.target.value })}
                placeholder={tr("Ex. Choisissez votre boisson")}
                className={cn(ds.form.input, showsErrors && !name && missingFrame)}
              />
            </Field>
            {hasQuantity && <Quantity group={group} onChange={onChange} />}
            {canBeOptional && <Necessity group={group} index={index} showsErrors={showsErrors} onChange={onChange} />}
          </div>
          <ChosenChips group={group} catalogue={catalogue} onChange={onChange} />
          {missing && (
            <p role="alert" className="text-sm text-error">
              {missing}
            </p>
          )}
          <FormulaGroupPicker
            label={label}
            catalogue={catalogue}
            categoryIds={group.categoryIds}
            productIds={group.productIds}
            onToggleCategory={(categoryId) =>
              onChange({ ...group, categoryIds: toggled(group.categoryIds, categoryId) })
            }
            onToggleProduct={(productId) => onChange({ ...group, productIds: toggled(group.productIds, productId) })}
          />
        </div>
      )}
    </section>
  );
}
