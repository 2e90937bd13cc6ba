import { useId, useState } from "react";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { PanelTabs } from "@/back_office/shared/PanelTabs";
import { currencySymbol, tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { ImageUpload } from "@/ui/image";
import { cn, ds, POSButton } from "@/ui/kit";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { categoryLabel, type MenuCatalogue } from "../shared/catalogueTree";
import { NumberField } from "../shared/NumberField";
import {
  FORMULA_KIND_LABELS,
  type FormulaDraft,
  type FormulaField,
  type FormulaPartProps,
  isGroupFaulty,
  summarizeFormula,
  validateFormula,
} from "./formulaForm";
import { FormulaScheduleTab, FormulaSettingsTab } from "./FormulaOtherTabs";
import { FormulaStepsTab } from "./FormulaStepsTab";
import { KIND_ICONS } from "./kindIcons";

interface FormulaEditorProps {
  initialDraft: FormulaDraft;
  isNew: boolean;
  catalogue: MenuCatalogue;
  isSaving: boolean;
  /** Closes the editor when it has saved. */
  onSave: (draft: FormulaDraft) => Promise<boolean>;
  onClose: () => void;
}

type EditorTab = "steps" | "schedule" | "settings";

/** The name and the numbers of the deal, always in view. */
function FormulaHead({
  draft,
  set,
  catalogue,
  errorOf,
  onUploading,
}: FormulaPartProps & {
  catalogue: MenuCatalogue;
  errorOf: (field: FormulaField) => string | false;
  onUploading: (isUploading: boolean) => void;
}) {
  const id = useId();
  const number = (field: Exclude<FormulaField, "name">, label: string) => (
    <NumberField
      label={label}
      value={draft[field]}
      onChange={(value) => set({ [field]: value })}
      error={errorOf(field)}
      className="w-28 flex-1 sm:max-w-44"
    />
  );
  const nameError = errorOf("name");

  return (
    <div className="flex flex-wrap items-start gap-3">
      <ImageUpload
        compact
        value={draft.image ?? null}
        onChange={(url) => set({ image: url ?? null })}
        onUploadingChange={onUploading}
      />
      <Field
        label={tr("Nom")}
        htmlFor={`${id}name`}
        error={nameError}
        className="min-w-48 flex-[2] max-sm:min-w-[calc(100%-60px)]"
      >
        <input
          id={`${id}name`}
          maxLength={80}
          value={draft.name}
          onChange={(event) => set({ name: event.target.value })}
          placeholder={tr("Ex. Breakfast & Brew")}
          className={cn(ds.form.input, nameError && missingFrame)}
        />
      </Field>
      {draft.kind === "FIXED_PRICE" && number("price", tr("Prix de la formule ({{p0}})", { p0: currencySymbol() }))}
      {draft.kind === "PERCENT" && number("percent", tr("Remise (%)"))}
      {draft.kind === "BUY_X_GET_Y" && (
        <>
          {number("buyQuantity", tr("Achetés"))}
          {number("getQuantity", tr("Remisés"))}
          {number("getPercent", tr("Remise (%)"))}
        </>
      )}
      <Field
        label={tr("Affichée dans la catégorie")}
        htmlFor={`${id}category`}
        className="min-w-48 flex-1 max-sm:basis-full"
      >
        <select
          id={`${id}category`}
          value={draft.categoryId ?? ""}
          onChange={(event) => set({ categoryId: event.target.value || null })}
          className={cn(ds.select, "w-full")}
        >
          <option value="">{tr("Aucune (appliquée d’office seulement)")}</option>
          {catalogue.categories.map((category) => (
            <option key={category.id} value={category.id}>
              {categoryLabel(category)}
            </option>
          ))}
        </select>
      </Field>
    </div>
  );
}

/** A deal is put together here, step by step, as the till will sell it. */
export function FormulaEditor({ initialDraft, isNew, catalogue, isSaving, onSave, onClose }: FormulaEditorProps) {
  const [draft, setDraft] = useState(initialDraft);
  const [tab, setTab] = useState<EditorTab>("steps");
  const [openStep, setOpenStep] = useState(0);
  const [showsErrors, setShowsErrors] = useState(false);
  const [isUploading, setUploading] = useState(false);
  const fault = showsErrors ? validateFormula(draft) : undefined;
  const set = (changes: Partial<FormulaDraft>) => setDraft((current) => ({ ...current, ...changes }));

  const save = async (): Promise<boolean> => {
    setShowsErrors(true);
    if (isSaving || isUploading) return false;

    const found = validateFormula(draft);
    if (!found) return onSave(draft);

    setTab(found.section === "schedule" ? "schedule" : "steps");
    const faulty = draft.groups.findIndex(isGroupFaulty);
    if (found.section === "composition" && faulty >= 0) setOpenStep(faulty);
    return false;
  };

  useUnsavedGuard(JSON.stringify(draft) !== JSON.stringify(initialDraft), isSaving ? stillSaving : save);
  const close = () => guardedNavigate(onClose);

  const title = isNew ? tr("Nouvelle formule") : tr("Modifier la formule");
  const Icon = KIND_ICONS[draft.kind];
  const tabs = [
    { id: "steps", label: draft.kind === "FIXED_PRICE" ? tr("Étapes") : tr("Articles concernés") },
    { id: "schedule", label: tr("Horaires") },
    { id: "settings", label: tr("Réglages") },
  ] as const;

  return (
    <DialogFrame label={title} maxWidth="max-w-5xl" height="tall" onDismiss={close}>
      <DialogHeader onClose={close}>{title}</DialogHeader>
      <DialogBody className="p-0">
        <div className="border-b border-border px-5 pt-4 md:sticky md:top-0 md:z-10 md:bg-surface">
          <FormulaHead
            draft={draft}
            set={set}
            catalogue={catalogue}
            errorOf={(field) => fault?.field === field && fault.message}
            onUploading={setUploading}
          />
          <div className="mt-2 flex flex-wrap items-center gap-x-3">
            <span className={cn(ds.badge.base, ds.badge.neutral)}>
              <Icon aria-hidden size={14} />
              {FORMULA_KIND_LABELS[draft.kind]()}
            </span>
            <PanelTabs label={title} tabs={tabs} active={tab} onChange={setTab} />
          </div>
        </div>
        <div className="p-5">
          {tab === "steps" && (
            <FormulaStepsTab
              draft={draft}
              set={set}
              catalogue={catalogue}
              showsErrors={showsErrors}
              openStep={openStep}
              onOpenStep={setOpenStep}
            />
          )}
          {tab === "schedule" && <FormulaScheduleTab draft={draft} set={set} />}
          {tab === "settings" && <FormulaSettingsTab draft={draft} set={set} />}
        </div>
      </DialogBody>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-2 border-t border-border px-5 py-3">
        <p
          role={fault ? "alert" : undefined}
          className={cn(
            "min-w-0 flex-1 basis-48 break-words text-sm",
            fault ? "font-semibold text-error" : "text-muted",
          )}
        >
          {fault?.message ?? summarizeFormula(draft)}
        </p>
        <div className={cn(ds.dialogActions, "max-sm:grow")}>
          <POSButton variant="secondary" onClick={close}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={isSaving || isUploading} onClick={() => void save()}>
            {isSaving ? tr("Envoi...") : tr("Enregistrer")}
          </POSButton>
        </div>
      </footer>
    </DialogFrame>
  );
}
