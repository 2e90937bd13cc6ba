/*
 * Edits one option item in a side panel, on a draft that leaves the panel only through onSave. Two
 * copies of the form are kept: `loaded` is the baseline and `form` the draft, and their difference
 * tells whether there is unsaved work. Stock goes another way: its tab writes by itself and hands
 * back the saved entry, which is kept here as `ownEntry`. Both ways share one `progress` object.
 * The draft is built at mount only, so the parent has to give the panel a new key to show another
 * item.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { type AdminOptionGroup, formatCreatedAt } from "@/back_office/shared/catalogue/records";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { useClosingSave } from "@/back_office/shared/useClosingSave";
import { tr } from "@/i18n";
import { ImageUpload } from "@/ui/image";
import { cn, ds, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import type { Loaded } from "@/ui/page/useLoaded";
import { type CatalogItemForm, catalogItemForm, isCatalogItemValid, isPriceUnreadable } from "./catalogItemForm";
import { CatalogItemGroups } from "./CatalogItemGroups";
import { CatalogItemStockTab } from "./CatalogItemStockTab";
import type { SaveProgress } from "./saveCatalogItem";

interface CatalogItemEditorProps {
  /** Neither of the two for a new item. */
  entry: OptionCatalogEntry | undefined;
  /**
   * Its presence decides between editing and creating: the button texts, the focus on the name and
   * whether stock can be edited. It may be there while `entry` is not.
   */
  sample: FlatOptionItem | undefined;
  optionGroups: Loaded<AdminOptionGroup[]>;
  isSaving: boolean;
  /**
   * The answer decides what happens to the draft: false means nothing counts as saved. `loaded`
   * goes along so that the save can compare the draft with the values it started from.
   */
  onSave: (save: { form: CatalogItemForm; loaded: CatalogItemForm; progress: SaveProgress }) => Promise<boolean>;
  /**
   * Used by the stock tab alone, which shows its editor only where there is a sample.
   */
  ensureEntryId: (sample: FlatOptionItem, progress: SaveProgress) => Promise<string>;
  onStockSaved: () => void;
  onClose: () => void;
}

/**
 * A collapsible block whose children are rendered in both states. Their own state therefore
 * outlives a closing, and aria-controls points at an element that exists even while the block is
 * shut.
 */
function Section({
  title,
  badge,
  isOpenAtFirst = false,
  children,
}: {
  title: string;
  /**
   * Neither undefined nor 0 shows a badge. The Boolean() around it matters, as React would print a
   * bare 0.
   */
  badge?: number;
  /**
   * Read at the first render only; after that the user's clicks decide.
   */
  isOpenAtFirst?: boolean;
  children: ReactNode;
}) {
  const [isOpen, setOpen] = useState(isOpenAtFirst);
  const id = useId();

  return (
    <section className="border-b border-border last:border-0">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={id}
          onClick={() => setOpen(!isOpen)}
          className="focus-halo flex min-h-12 w-full items-center gap-2 rounded-sm text-start font-semibold"
        >
          {title}
          {Boolean(badge) && <span className={cn(ds.badge.base, ds.badge.action, "py-0.5 tabular-nums")}>{badge}</span>}
          <ChevronDown
            aria-hidden
            size={18}
            className={cn("ms-auto text-muted transition-transform", isOpen && "rotate-180")}
          />
        </button>
      </h3>
      {/* Hidden and not taken away: what was typed in it is still to be saved. */}
      <div id={id} hidden={!isOpen} className="pb-4">
        {children}
      </div>
    </section>
  );
}

/** One option item: its looks, its price, the groups that offer it, and its stock. */
export function CatalogItemEditor({
  entry,
  sample,
  optionGroups,
  isSaving,
  onSave,
  ensureEntryId,
  onStockSaved,
  onClose,
}: CatalogItemEditorProps) {
  const id = useId();
  // Later changes of `entry` or `sample`, such as those a reload brings, do not touch the draft,
  // so typing is not overwritten. An entry priced 2.5 gives "2.5"; if the sample has a productId
  // and costs 3, it gives "3".
  const [loaded, setLoaded] = useState(() => catalogItemForm(entry, sample));
  // Starts as the same object as the baseline, so a panel just opened has nothing to save.
  const [form, setForm] = useState(loaded);
  // Runs ahead of the `entry` prop: a stock save returns the new entry at once, and an item that
  // had none gets its first one here.
  const [ownEntry, setOwnEntry] = useState(entry);
  // Holds back the save while an image is on its way, since form.image may still be the earlier
  // one.
  const [isUploading, setUploading] = useState(false);
  // One object for the whole life of the panel, without a setter, because it is meant to be
  // written into. A second try after a failed save, and the stock tab, get the same record of what
  // was reached.
  const [progress] = useState<SaveProgress>(() => ({ reached: new Set() }));
  // Merges into the latest draft, so two changes in one event both survive. The merge is shallow:
  // whoever changes groupPrices has to pass the whole record.
  const set = (changes: Partial<CatalogItemForm>) => setForm((current) => ({ ...current, ...changes }));
  const canSave = isCatalogItemValid(form) && !isSaving && !isUploading;
  // Checks canSave itself, as useClosingSave holds it too and the disabled buttons do not cover
  // that way in. A refusal gives false without calling onSave.
  const write = async (): Promise<boolean> => canSave && (await onSave({ form, loaded, progress }));
  // The comparison is by text, so order counts: unticking and ticking "a" again turns ["a","b"]
  // into ["b","a"], which is a change.
  const save = useClosingSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(loaded),
    write,
    // What was just written becomes the new baseline, and the panel is no longer dirty.
    onSaved: () => setLoaded(form),
    onClose,
  });

  // Serves both buttons, each with its own wording. An upload is named before a save when both are
  // going on.
  const saveLabel = (uploading: string, saving: string, edit: string, create: string) => {
    if (isUploading) return uploading;
    if (isSaving) return saving;
    return sample ? edit : create;
  };

  // Taken from `ownEntry`, so the date appears as soon as a stock save has made the entry. Without
  // a date the subtitle leaves that part out.
  const created = formatCreatedAt(ownEntry?.createdAt);

  return (
    <SidePanel
      title={form.name.trim() || tr("Nouvel item")}
      subtitle={`${tr("Composant")}${created ? ` · ${tr("Créé le {{p0}}", { p0: created })}` : ""}`}
      onClose={onClose}
      actions={
        <POSButton variant="action" size="sm" disabled={!canSave} onClick={() => void save()} className="px-4">
          {saveLabel(tr("Envoi…"), tr("Enregistrement…"), tr("Enregistrer"), tr("Créer"))}
        </POSButton>
      }
      footer={
        <POSButton className="w-full" disabled={!canSave} onClick={() => void save()}>
          {saveLabel(
            tr("Upload image en cours..."),
            tr("Enregistrement..."),
            tr("Enregistrer les modifications"),
            tr("Creer l'item"),
          )}
        </POSButton>
      }
    >
      <Section title={tr("Informations")} isOpenAtFirst>
        <div className="flex flex-col gap-4">
          <ImageUpload value={form.image} onChange={(image) => set({ image })} onUploadingChange={setUploading} />
          <Field label={tr("Nom de l'item *")} htmlFor={`${id}name`}>
            <input
              id={`${id}name`}
              autoFocus={!sample}
              value={form.name}
              onChange={(event) => set({ name: event.target.value })}
              placeholder={tr("Ex : Mangue")}
              className={ds.form.input}
            />
          </Field>
        </div>
      </Section>
      <Section title={tr("Prix")}>
        <Field
          label={tr("Prix de reference")}
          htmlFor={`${id}price`}
          error={isPriceUnreadable(form.price) && tr("Prix illisible.")}
          hint={
            sample?.productId
              ? tr("Option liée à un article : son prix est celui de l'article, sauf si elle est incluse")
              : tr(
                  "Utilise a la creation de l'item. Chaque groupe d'options peut ensuite definir son propre prix pour ce meme item.",
                )
          }
        >
          <input
            id={`${id}price`}
            inputMode="decimal"
            disabled={Boolean(sample?.productId)}
            value={form.price}
            onChange={(event) => set({ price: event.target.value })}
            placeholder="0.00"
            className={cn(ds.form.input, "tabular-nums", isPriceUnreadable(form.price) && missingFrame)}
          />
        </Field>
      </Section>
      <Section title={tr("Groupes")} badge={form.groupIds.length}>
        <LoadedList
          of={optionGroups}
          empty={<p className="text-sm text-muted">{tr("Aucun groupe d'options pour l'instant.")}</p>}
        >
          {(groups) => <CatalogItemGroups form={form} loaded={loaded} set={set} sample={sample} groups={groups} />}
        </LoadedList>
      </Section>
      <Section title={tr("Stock")}>
        <CatalogItemStockTab
          entry={ownEntry}
          sample={sample}
          ensureEntryId={() => ensureEntryId(sample as FlatOptionItem, progress)}
          onSaved={(saved) => {
            // Comes back to the tab as its `entry`, so the stock shown does not wait for the
            // parent's reload.
            setOwnEntry(saved);
            onStockSaved();
          }}
        />
      </Section>
    </SidePanel>
  );
}
