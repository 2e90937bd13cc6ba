import { useEffect, useId, useState } from "react";
import { type Menu, type MenuProductOverride, readMenuEntries } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { Field } from "@/back_office/shared/Field";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ScheduleFields } from "@/ui/date";
import { ImageUpload } from "@/ui/image";
import { cn, ds, ErrorRetry, POSButton } from "@/ui/kit";
import { RefusedEntry } from "@/ui/settings";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { MenuSelectionFields } from "./MenuSelectionFields";
import { type MenuSelection, menuSelection } from "./menuSelectionForm";
import { menuForm, type MenuFormState, saveMenu } from "./saveMenu";
import { SoldThen } from "./SoldThen";

interface MenuEditorPanelProps {
  /** None for a new menu. */
  menu: Menu | undefined;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  onClose: () => void;
  onSaved: () => void;
}

interface Content {
  before: MenuSelection;
  now: MenuSelection;
  entries: readonly MenuProductOverride[];
}

/** What the menu holds. Until that is known, nothing of it can be changed: prices would be lost. */
function useMenuContent(
  menu: Menu | undefined,
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
) {
  const contentOf = (entries: readonly MenuProductOverride[]): Content => {
    const before = menuSelection(menu, entries, { categories, products });
    return { before, now: before, entries };
  };

  const [content, setContent] = useState(() => (menu ? undefined : contentOf([])));
  const [hasFailed, setFailed] = useState(false);
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    if (!menu) return;
    let isOld = false;
    readMenuEntries(menu).then(
      (entries) => void (isOld || setContent((current) => current ?? contentOf(entries))),
      () => void (isOld || setFailed(true)),
    );

    return () => {
      isOld = true;
    };
    // The editor is made anew for another menu; a reload of the lists leaves what is being chosen alone.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [attempt]);

  return {
    content,
    hasFailed,
    choose: (now: MenuSelection) => setContent((current) => current && { ...current, now }),
    retry: () => {
      setFailed(false);
      setAttempt(attempt + 1);
    },
  };
}

export function MenuEditorPanel({ menu, categories, products, onClose, onSaved }: MenuEditorPanelProps) {
  const id = useId();
  const [loadedForm, setLoadedForm] = useState(() => menuForm(menu));
  const [form, setForm] = useState(loadedForm);
  const [created, setCreated] = useState<Menu>();
  const [isUploading, setUploading] = useState(false);
  const { content, hasFailed, choose, retry } = useMenuContent(menu, categories, products);
  const set = (changes: Partial<MenuFormState>) => setForm((current) => ({ ...current, ...changes }));
  const isDirty =
    JSON.stringify(form) !== JSON.stringify(loadedForm) || (content !== undefined && content.now !== content.before);

  const { isSaving, save } = useGuardedSave({
    isDirty,
    canSave: !isUploading,
    write: async () => {
      if (form.name.trim() === "") throw new RefusedEntry(tr("Nom requis"));
      // With one of them missing every till, and every server, takes the menu for one of the whole day.
      if (form.scheduleEnabled && Boolean(form.scheduleFrom) !== Boolean(form.scheduleTo))
        throw new RefusedEntry(
          tr("Choisis les deux heures, ou aucune : avec une seule, le menu vaut toute la journée."),
        );
      if (form.scheduleEnabled && !form.scheduleFrom && form.scheduleDays.length === 0)
        throw new RefusedEntry(
          tr("Choisis les heures ou les jours du créneau : sans eux, la caisse ne vendrait plus que ce menu."),
        );

      await saveMenu({
        menu: created ?? menu,
        form,
        loadedForm,
        selection: content,
        onCreated: (made) => {
          setCreated(made);
          setLoadedForm(form);
        },
      });
      toast(tr("Menu enregistre"), "success");
      onSaved();
    },
    onFailed: (error) => toast(apiErrorMessage(error, tr("Erreur")), "error"),
  });

  const saveLabel = () => {
    if (isUploading) return tr("Upload...");
    if (isSaving) return "...";
    return menu ? tr("Enregistrer") : tr("Creer");
  };

  const box = (label: string, checked: boolean, onChange: (checked: boolean) => void) => (
    <label className="flex min-h-11 items-center gap-3 text-sm font-semibold">
      <input
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        className="size-5 accent-action"
      />
      {label}
    </label>
  );

  return (
    <SidePanel
      title={menu ? tr("Modifier le menu") : tr("Nouveau menu")}
      onClose={onClose}
      actions={
        <POSButton
          variant="action"
          size="sm"
          disabled={form.name.trim() === "" || isSaving || isUploading}
          onClick={() => void save()}
          className="px-4"
        >
          {saveLabel()}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label={tr("Nom *")} htmlFor={`${id}name`}>
          <input
            id={`${id}name`}
            autoFocus
            value={form.name}
            onChange={(event) => set({ name: event.target.value })}
            placeholder={tr("Menu Midi, Menu Soir, Brunch...")}
            className={ds.form.input}
          />
        </Field>
        <Field label={tr("Description")} htmlFor={`${id}description`}>
          <textarea
            id={`${id}description`}
            rows={2}
            value={form.description}
            onChange={(event) => set({ description: event.target.value })}
            className={cn(ds.textarea, "min-h-16 w-full")}
          />
        </Field>
        <ImageUpload
          value={form.image}
          onChange={(url) => set({ image: url ?? "" })}
          onUploadingChange={setUploading}
        />
        <div>
          {box(tr("Menu actif"), form.active, (active) => set({ active }))}
          {box(tr("Activation par creneau horaire"), form.scheduleEnabled, (scheduleEnabled) =>
            set({ scheduleEnabled }),
          )}
        </div>
        {form.scheduleEnabled && (
          <ScheduleFields
            availableFrom={form.scheduleFrom}
            availableTo={form.scheduleTo}
            availableDays={form.scheduleDays}
            onFromChange={(scheduleFrom) => set({ scheduleFrom })}
            onToChange={(scheduleTo) => set({ scheduleTo })}
            onDaysChange={(scheduleDays) => set({ scheduleDays })}
          />
        )}
        {form.scheduleEnabled && content && (
          <SoldThen selection={content.now} categories={categories} products={products} />
        )}
        {content && (
          <MenuSelectionFields selection={content.now} onChange={choose} categories={categories} products={products} />
        )}
        {!content && hasFailed && (
          <ErrorRetry
            message={tr("Le contenu de ce menu n'a pas pu etre lu. Ses articles et leurs prix restent comme ils sont.")}
            onRetry={retry}
          />
        )}
        {!content && !hasFailed && <PlaceholderRows count={4} />}
      </div>
    </SidePanel>
  );
}
