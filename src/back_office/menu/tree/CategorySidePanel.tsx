import { Copy, Trash2 } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { type AdminCategory, formatCreatedAt } from "@/back_office/shared/catalogue/records";
import { Field } from "@/back_office/shared/Field";
import { PanelTabs } from "@/back_office/shared/PanelTabs";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { type TargetLanguage, translatedLanguages, TranslationFields } from "@/back_office/shared/TranslationFields";
import { tr, trPlural } from "@/i18n";
import { ScheduleFields } from "@/ui/date";
import { ImageUpload } from "@/ui/image";
import { cn, ds, POSButton, ToggleSwitch } from "@/ui/kit";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { categoryForm, type CategoryFormState, newCategoryForm } from "./categoryForm";

export interface CategorySidePanelProps {
  /** None for a new category. */
  category: AdminCategory | undefined;
  allCategories: readonly AdminCategory[];
  productCountByCategoryId: ReadonlyMap<string, number>;
  isSaving: boolean;
  /** Tells whether it was saved. */
  onSave: (category: AdminCategory | undefined, form: CategoryFormState, loaded: CategoryFormState) => Promise<boolean>;
  onDuplicate: (category: AdminCategory) => void;
  onDelete: (category: AdminCategory) => void;
  onClose: () => void;
  /** A new one has to stand below another. */
  defaultIsSubcategory: boolean;
  defaultParentId: string;
}

const CATEGORY_TRANSLATION_LANGUAGES: readonly TargetLanguage[] = [
  { code: "en", tag: "EN", label: () => tr("English") },
  { code: "es", tag: "ES", label: () => tr("Espanol") },
  { code: "ar", tag: "AR", label: () => tr("Arabic") },
  { code: "de", tag: "DE", label: () => tr("Deutsch") },
  { code: "it", tag: "IT", label: () => tr("Italiano") },
];

type Tab = "info" | "schedule" | "translations" | "children";

/** The editor of one category. Another one begins it anew; a fresh record of the same leaves the edits alone. */
export const CategorySidePanel = (props: CategorySidePanelProps) => (
  <CategoryEditor key={props.category?.id ?? `new:${props.defaultIsSubcategory}:${props.defaultParentId}`} {...props} />
);

const Badge = ({ count }: { count: number }) =>
  count > 0 ? (
    <span className="rounded-full bg-action/12 px-1.5 text-xs text-action-text tabular-nums">{count}</span>
  ) : null;

const isTop = ({ parentId }: AdminCategory) => !parentId;

function firstForm({
  category,
  allCategories,
  defaultIsSubcategory,
  defaultParentId,
}: CategorySidePanelProps): CategoryFormState {
  if (category) return categoryForm(category);
  const [only, ...others] = allCategories.filter(isTop);
  const onlyParentId = defaultIsSubcategory && others.length === 0 ? only?.id : undefined;
  return newCategoryForm(defaultParentId || onlyParentId || "");
}

function CategoryEditor(props: CategorySidePanelProps) {
  const {
    category,
    allCategories,
    productCountByCategoryId: counts,
    isSaving,
    onSave,
    onDuplicate,
    onDelete,
    onClose,
    defaultIsSubcategory,
  } = props;
  const id = useId();
  const [loaded] = useState(() => firstForm(props));
  const [form, setForm] = useState(loaded);
  const [tab, setTab] = useState<Tab>("info");
  const [isUploading, setUploading] = useState(false);
  const set = (changes: Partial<CategoryFormState>) => setForm((current) => ({ ...current, ...changes }));

  const isNewSubcategory = !category && defaultIsSubcategory;
  const needsParent = category ? Boolean(category.parentId) : defaultIsSubcategory;
  const children = allCategories.filter(({ parentId }) => category && parentId === category.id);
  const parents = allCategories.filter((candidate) => isTop(candidate) && candidate.id !== category?.id);
  const isReady = form.name.trim() !== "" && (!needsParent || form.parentId !== "");
  const canSave = isReady && !isSaving && !isUploading;
  const save = async () => canSave && onSave(category, form, loaded);
  useUnsavedGuard(JSON.stringify(form) !== JSON.stringify(loaded), isSaving ? stillSaving : save);

  const title = () => {
    if (category) return category.parentId ? tr("Modifier la sous-categorie") : tr("Modifier la categorie");
    return isNewSubcategory ? tr("Nouvelle sous-categorie") : tr("Nouvelle categorie");
  };

  const footerLabel = () => {
    if (isUploading) return tr("Upload image en cours...");
    if (isSaving) return tr("Enregistrement...");
    if (category) return tr("Enregistrer les modifications");
    return isNewSubcategory ? tr("Creer la sous-categorie") : tr("Creer la categorie");
  };

  const tabs: Array<{ id: Tab; label: string; badge?: ReactNode }> = [
    { id: "info", label: tr("Infos") },
    { id: "schedule", label: tr("Horaires"), badge: <Badge count={Number(form.hasSchedule)} /> },
    {
      id: "translations",
      label: tr("Traductions"),
      badge: <Badge count={translatedLanguages(form.translations).length} />,
    },
    ...(category?.parentId || isNewSubcategory
      ? []
      : [{ id: "children" as const, label: tr("Sous-cat."), badge: <Badge count={children.length} /> }]),
  ];
  const createdAt = formatCreatedAt(category?.createdAt);
  const ownCount = counts.get(category?.id ?? "") ?? 0;

  const shortLabel = () => {
    if (isUploading) return tr("Upload...");
    return isSaving ? "..." : tr("Enregistrer");
  };

  return (
    <SidePanel
      title={title()}
      onClose={onClose}
      shown={tab}
      tabs={<PanelTabs label={tr("Categorie")} tabs={tabs} active={tab} onChange={setTab} />}
      actions={
        <>
          {category && (
            <button
              type="button"
              title={tr("Dupliquer")}
              aria-label={tr("Dupliquer")}
              disabled={isSaving}
              onClick={() => onDuplicate(category)}
              className={ds.iconButton}
            >
              <Copy aria-hidden size={18} />
            </button>
          )}
          {/* On a phone its row has no room for it. */}
          {category && (
            <button
              type="button"
              title={tr("Supprimer la categorie")}
              aria-label={tr("Supprimer la categorie")}
              disabled={isSaving}
              onClick={() => onDelete(category)}
              className={cn(ds.iconButton, "sm:hidden")}
            >
              <Trash2 aria-hidden size={18} />
            </button>
          )}
          <POSButton variant="action" size="sm" disabled={!canSave} onClick={() => void save()} className="px-4">
            {shortLabel()}
          </POSButton>
        </>
      }
      footer={
        <POSButton disabled={!canSave} onClick={() => void save()} className="w-full">
          {footerLabel()}
        </POSButton>
      }
    >
      {tab === "info" && (
        <div className="flex flex-col gap-4">
          <Field label={tr("Nom *")} htmlFor={`${id}name`}>
            <input
              id={`${id}name`}
              autoFocus={!category && form.name === ""}
              value={form.name}
              onChange={(event) => set({ name: event.target.value })}
              placeholder={tr("Ex: Burgers, Boissons...")}
              className={ds.form.input}
            />
          </Field>
          <Field label={tr("Description")} htmlFor={`${id}description`}>
            <textarea
              id={`${id}description`}
              rows={2}
              value={form.description}
              onChange={(event) => set({ description: event.target.value })}
              placeholder={tr("Optionnelle")}
              className={cn(ds.textarea, "min-h-16 w-full")}
            />
          </Field>
          <ImageUpload
            value={form.image}
            onChange={(url) => set({ image: url ?? "" })}
            onUploadingChange={setUploading}
          />
          <Field
            label={needsParent ? tr("Categorie parente *") : tr("Categorie parente")}
            htmlFor={`${id}parent`}
            error={
              needsParent && !form.parentId && tr("Une sous-categorie doit etre rattachee a une categorie principale.")
            }
            {...(children.length > 0
              ? { hint: tr("Elle a des sous-categories : elle reste une categorie principale.") }
              : {})}
          >
            <select
              id={`${id}parent`}
              value={form.parentId}
              disabled={children.length > 0}
              onChange={(event) => set({ parentId: event.target.value })}
              className={cn(ds.form.input, "disabled:opacity-60")}
            >
              <option value="" disabled={needsParent}>
                {needsParent ? tr("Choisir une categorie parente") : tr("Aucune (principale)")}
              </option>
              {parents.map((parent) => (
                <option key={parent.id} value={parent.id}>
                  {parent.name}
                </option>
              ))}
            </select>
          </Field>
          {category && (
            <p className="text-sm text-muted">
              {trPlural(ownCount, "{{n}} article dans cette catégorie", "{{n}} articles dans cette catégorie")}
            </p>
          )}
          {createdAt && (
            <p className="text-sm text-muted">
              {tr("Creee le")} {createdAt}
            </p>
          )}
        </div>
      )}
      {tab === "schedule" && (
        <div className="flex flex-col gap-4">
          <div className="flex min-h-12 items-center justify-between gap-3 text-sm font-semibold">
            <span>{tr("Activer les horaires de disponibilite")}</span>
            <ToggleSwitch
              label={tr("Activer les horaires de disponibilite")}
              checked={form.hasSchedule}
              onChange={(hasSchedule) => set({ hasSchedule })}
            />
          </div>
          {form.hasSchedule ? (
            <ScheduleFields
              availableFrom={form.availableFrom}
              availableTo={form.availableTo}
              availableDays={form.availableDays}
              onFromChange={(availableFrom) => set({ availableFrom })}
              onToChange={(availableTo) => set({ availableTo })}
              onDaysChange={(availableDays) => set({ availableDays })}
            />
          ) : (
            <p className="text-sm text-muted">
              {tr("Quand active, la categorie n'apparait qu'aux jours et heures definis.")}
            </p>
          )}
        </div>
      )}
      {tab === "translations" && (
        <TranslationFields
          languages={CATEGORY_TRANSLATION_LANGUAGES}
          value={form.translations}
          onChange={(translations) => set({ translations })}
          name={form.name}
          description={form.description}
          note={tr("Le francais reste sur les champs principaux. Ajoute les traductions par langue ci-dessous.")}
          placeholders={{ name: tr("Nom traduit..."), description: tr("Description traduite...") }}
        />
      )}
      {tab === "children" &&
        (children.length === 0 ? (
          <p className="text-sm text-muted">
            {tr("Aucune sous-categorie. Cree une nouvelle categorie et choisis celle-ci comme parente.")}
          </p>
        ) : (
          <ul className="divide-y divide-border rounded-md border border-border">
            {children.map((child) => (
              <li key={child.id} className="flex min-h-12 items-center justify-between gap-3 px-3 text-sm">
                <span className="min-w-0 break-words font-semibold">{child.name}</span>
                <span className="shrink-0 text-muted">
                  {trPlural(counts.get(child.id) ?? 0, "{{n}} article", "{{n}} articles")}
                </span>
              </li>
            ))}
          </ul>
        ))}
    </SidePanel>
  );
}
