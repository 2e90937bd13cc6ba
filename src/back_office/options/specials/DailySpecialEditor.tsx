import { ImageOff, X } from "lucide-react";
import { useId, useState } from "react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { saveFailureText, useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { currencySymbol, formatAmount, tr } from "@/i18n";
import { menuPriceOverrides } from "@/pricing/menuSelection";
import { specialPriceOf } from "@/pricing/productPrice";
import { DateField } from "@/ui/date";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton, SearchInput, SegmentButton, SegmentedControl, ToggleSwitch } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import {
  amountFaults,
  buildDailySpecialPayload,
  type DailySpecialForm,
  isDailySpecialFormValid,
  missingChoice,
  SPECIAL_BADGES,
  WEEKDAY_OPTIONS,
} from "./dailySpecialForm";

interface DailySpecialEditorProps {
  initialForm: DailySpecialForm;
  isNew: boolean;
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  menus: readonly Menu[];
  /** Closes the editor, or fails. */
  onSave: (form: DailySpecialForm) => Promise<void>;
  onDelete: () => void;
  onClose: () => void;
}

interface PartProps {
  form: DailySpecialForm;
  set: (changes: Partial<DailySpecialForm>) => void;
}

const SHOWN_ARTICLES = 12;

function ArticleChoice({
  form,
  set,
  products,
  categories,
}: PartProps & Pick<DailySpecialEditorProps, "products" | "categories">) {
  const [search, setSearch] = useState("");
  const chosen = products.find(({ id }) => id === form.productId);

  if (chosen) {
    const image = resolveApiImageUrl(chosen.image);
    const category = categories.find(({ id }) => id === chosen.categoryId)?.name;

    return (
      <div className={cn(ds.panel, "flex items-center gap-3 p-2")}>
        {image ? (
          <img src={image} alt="" className="size-12 shrink-0 rounded-sm bg-white object-cover" />
        ) : (
          <span className="flex size-12 shrink-0 items-center justify-center rounded-sm bg-surface-2 text-light">
            <ImageOff aria-hidden size={20} />
          </span>
        )}
        <span className="min-w-0 flex-1">
          <span className="block break-words font-semibold">{chosen.name}</span>
          <span className="text-sm text-muted tabular-nums">
            {category} · {formatAmount(chosen.price)}
          </span>
        </span>
        <button
          type="button"
          aria-label={tr("Changer d'article")}
          onClick={() => set({ productId: "" })}
          className={ds.iconButton}
        >
          <X aria-hidden size={18} />
        </button>
      </div>
    );
  }

  const matches = searchMatcher(search);
  const found = products
    .filter(({ name, description, category }) => matches([name, description, category?.name]))
    .slice(0, SHOWN_ARTICLES);

  return (
    <div>
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={tr("Rechercher un article...")}
      />
      <ul className="mt-1 max-h-56 overflow-y-auto overscroll-contain">
        {found.length === 0 && <li className="py-2 text-sm text-muted">{tr("Aucun resultat")}</li>}
        {found.map(({ id, name, price }) => (
          <li key={id}>
            <button
              type="button"
              onClick={() => set({ productId: id })}
              className="focus-halo flex min-h-11 w-full items-center justify-between gap-3 rounded-sm px-2 text-start text-sm can-hover:bg-surface-2"
            >
              <span className="min-w-0 break-words font-semibold">{name}</span>
              <span className="shrink-0 text-muted tabular-nums">{formatAmount(price)}</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}

function Amounts({
  form,
  set,
  product,
  menus,
}: PartProps & Pick<DailySpecialEditorProps, "menus"> & { product: AdminProduct | undefined }) {
  const id = useId();
  const menuPrices = menus.flatMap((menu) => {
    const price = menu.active && menu.scheduleEnabled ? menuPriceOverrides([menu]).get(form.productId) : undefined;
    return price === undefined ? [] : [{ menu, price }];
  });
  const faults = amountFaults(form);
  const field = (
    name: "specialPrice" | "discountPercent",
    other: "specialPrice" | "discountPercent",
    label: string,
    unit: string,
  ) => (
    <Field label={label} htmlFor={id + name} error={faults[name]}>
      <div className="flex items-center gap-2">
        <input
          id={id + name}
          inputMode="decimal"
          placeholder="--"
          value={form[name]}
          aria-invalid={Boolean(faults[name])}
          // Only one of the two can hold.
          onChange={(event) => set({ [name]: event.target.value, ...(event.target.value ? { [other]: "" } : {}) })}
          className={cn(ds.form.input, "tabular-nums", faults[name] && missingFrame)}
        />
        <span className="text-muted">{unit}</span>
      </div>
    </Field>
  );
  const isReadable = !faults.specialPrice && !faults.discountPercent;

  return (
    <div>
      <div className="grid grid-cols-2 gap-3">
        {field("specialPrice", "discountPercent", tr("Prix special"), currencySymbol())}
        {field("discountPercent", "specialPrice", tr("Ou reduction"), "%")}
      </div>
      {product && isReadable && (
        <p className="mt-2 text-sm text-muted tabular-nums">
          {tr("Prix demandé à la caisse : {{p0}}", {
            p0: formatAmount(specialPriceOf(product.price, buildDailySpecialPayload(form))),
          })}
        </p>
      )}
      {product &&
        menuPrices.map(({ menu, price }) => (
          <p key={menu.id} className="mt-1 text-sm text-muted tabular-nums">
            {tr("Pendant le menu « {{p0}} », son propre prix est demandé : {{p1}}", {
              p0: menu.name,
              p1: formatAmount(price),
            })}
          </p>
        ))}
    </div>
  );
}

export function DailySpecialEditor({
  initialForm,
  isNew,
  products,
  categories,
  menus,
  onSave,
  onDelete,
  onClose,
}: DailySpecialEditorProps) {
  const id = useId();
  const [form, setForm] = useState(initialForm);
  const [failure, setFailure] = useState("");
  const set = (changes: Partial<DailySpecialForm>) => setForm((current) => ({ ...current, ...changes }));
  const isValid = isDailySpecialFormValid(form);
  const missing = missingChoice(form);

  const { isSaving, save } = useGuardedSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(initialForm),
    canSave: isValid,
    write: async () => {
      setFailure("");
      await onSave(form);
    },
    onFailed: (error) => setFailure(saveFailureText(error)),
  });
  const close = () => guardedNavigate(onClose);

  return (
    <ModalShell
      title={isNew ? tr("Nouveau plat du jour") : tr("Modifier")}
      onClose={close}
      footer={
        <>
          {failure && (
            <p role="alert" className="mb-2 text-sm font-semibold text-error">
              {failure}
            </p>
          )}
          {missing && <p className="mb-2 text-end text-sm text-muted">{missing}</p>}
          <div className={ds.dialogActions}>
            {!isNew && (
              <POSButton variant="ghost" className="me-auto text-error" onClick={onDelete}>
                {tr("Supprimer")}
              </POSButton>
            )}
            <POSButton variant="secondary" onClick={close}>
              {tr("Annuler")}
            </POSButton>
            <POSButton disabled={!isValid || isSaving} onClick={() => void save()}>
              {isSaving ? "..." : tr("Enregistrer")}
            </POSButton>
          </div>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <SegmentedControl>
          <SegmentButton
            active={form.specialType === "date"}
            onClick={() => set({ specialType: "date" })}
            className="h-10 flex-1 px-3 text-sm"
          >
            {tr("Date precise")}
          </SegmentButton>
          <SegmentButton
            active={form.specialType === "recurring"}
            onClick={() => set({ specialType: "recurring" })}
            className="h-10 flex-1 px-3 text-sm"
          >
            {tr("Recurrent")}
          </SegmentButton>
        </SegmentedControl>
        {form.specialType === "date" ? (
          <Field label={tr("Date")}>
            <DateField label={tr("Date")} value={form.date} onChange={(date) => set({ date })} clearable />
          </Field>
        ) : (
          <Field label={tr("Jour de la semaine")}>
            <div role="group" aria-label={tr("Jour de la semaine")} className="grid grid-cols-2 gap-2 sm:grid-cols-4">
              {WEEKDAY_OPTIONS.map(({ value, label }) => (
                <POSButton
                  key={value}
                  variant={form.dayOfWeek === value ? "action" : "secondary"}
                  size="sm"
                  aria-pressed={form.dayOfWeek === value}
                  onClick={() => set({ dayOfWeek: value })}
                  className="px-2"
                >
                  {label()}
                </POSButton>
              ))}
            </div>
          </Field>
        )}
        <Field label={tr("Article")}>
          <ArticleChoice form={form} set={set} products={products} categories={categories} />
        </Field>
        <Amounts
          form={form}
          set={set}
          menus={menus}
          product={products.find((product) => product.id === form.productId)}
        />
        <Field label={tr("Badge")} htmlFor={`${id}badge`}>
          <select
            id={`${id}badge`}
            value={form.badge}
            onChange={(event) => set({ badge: event.target.value })}
            className={cn(ds.select, "w-full")}
          >
            {SPECIAL_BADGES.map(({ value, label }) => (
              <option key={value} value={value}>
                {label()}
              </option>
            ))}
            {form.badge && !SPECIAL_BADGES.some(({ value }) => value === form.badge) && (
              <option value={form.badge}>{form.badge}</option>
            )}
          </select>
        </Field>
        <div className="flex min-h-11 items-center justify-between gap-3 text-sm font-semibold">
          {tr("Actif")}
          <ToggleSwitch
            checked={form.isActive}
            onChange={(isActive) => set({ isActive })}
            label={tr("Plat du jour actif")}
          />
        </div>
      </div>
    </ModalShell>
  );
}
