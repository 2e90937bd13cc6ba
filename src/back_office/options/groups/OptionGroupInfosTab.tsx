/*
 * Edits the name, customer instructions and internal notes of an option group, and lists what uses
 * the group. The form is the loaded group with the user's edits laid over it, and both sides pass
 * through the same clean-up before they are compared or sent. A save writes, reloads the group and
 * only then drops the edits. The usage card below is read-only and sends the user to the
 * assignment view to change links.
 */
import { FolderTree, Package } from "lucide-react";
import { useId, useState } from "react";
import { updateOptionGroup } from "@/back_office/shared/catalogue/optionGroups";
import type { AdminCategory, AdminOptionGroup, AdminProduct } from "@/back_office/shared/catalogue/records";
import { Field } from "@/back_office/shared/Field";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { withStart } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { groupAttachments } from "./attachments";
import type { GroupTabProps } from "./groupTab";

interface OptionGroupUsageCardProps {
  group: AdminOptionGroup;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  onManage: () => void;
}

/**
 * The count covers names that groupAttachments could resolve, not raw links. With two categories
 * and three articles linked, one of those articles being absent from products, it shows 4. At zero
 * a warning replaces the chips.
 */
function OptionGroupUsageCard({ group, categories, products, onManage }: OptionGroupUsageCardProps) {
  const attached = groupAttachments(group, categories, products);
  const count = attached.categories.length + attached.products.length;
  // Two articles may share a name, so the index is added to keep the keys of a list distinct.
  const chip = (name: string, Icon: typeof Package, tone: string, index: number) => (
    <li key={`${name}${index}`} className={cn(ds.badge.base, tone)}>
      <Icon aria-hidden size={12} />
      {name}
    </li>
  );

  return (
    <section aria-label={tr("Utilisé par")} className={cn(ds.panel, "p-3")}>
      <div className="flex items-center justify-between">
        <h3 className={ds.text.sectionTitle}>
          {tr("Utilisé par")} {count > 0 && <span className="tabular-nums">({count})</span>}
        </h3>
        <button
          type="button"
          onClick={onManage}
          className="focus-halo h-11 rounded-sm px-2 text-sm font-semibold text-action-text underline"
        >
          {tr("Gérer")}
        </button>
      </div>
      {count === 0 ? (
        <p className="text-sm text-warning">
          {tr("Non utilisé : ce groupe n'est rattaché à aucun article ni catégorie.")}
        </p>
      ) : (
        <ul className="flex flex-wrap gap-1.5">
          {attached.categories.map((name, index) => chip(name, FolderTree, ds.badge.action, index))}
          {attached.products.map((name, index) => chip(name, Package, ds.badge.neutral, index))}
        </ul>
      )}
    </section>
  );
}

/**
 * Trims each field and turns blank optional text into null, so a null from the group and an empty
 * text box count as the same value.
 */
const fieldsOf = ({ name, description, notes }: Pick<AdminOptionGroup, "name" | "description" | "notes">) => ({
  name: name.trim(),
  description: description?.trim() || null,
  notes: notes?.trim() || null,
});

export function OptionGroupInfosTab({
  group,
  onReload,
  ...usage
}: GroupTabProps & Omit<OptionGroupUsageCardProps, "group">) {
  const id = useId();
  // Only what was edited: the rest follows the group.
  const [edits, setEdits] = useState<Partial<Record<"name" | "description" | "notes", string>>>({});
  // The edits come last so that they win over the loaded values. Null becomes an empty string
  // because the inputs need text to stay controlled.
  const form = { name: group.name, description: group.description ?? "", notes: group.notes ?? "", ...edits };
  // Compares cleaned values: with "Sauces" loaded, typing "Sauces " does not make the form dirty,
  // while "Sauce" does.
  const isDirty = !isSameJson(fieldsOf(group), fieldsOf(form));
  const { isSaving, save } = useGuardedSave({
    isDirty,
    canSave: fieldsOf(form).name !== "",
    // The edits are cleared after the reload, since clearing them earlier would flash the old
    // values from the group. When the update rejects, that step is not reached and the typed text
    // stays in the form.
    write: async () => {
      await updateOptionGroup(group.id, withStart(fieldsOf(form), fieldsOf(group)));
      await onReload();
      setEdits({});
      toast(tr("Modifie"), "success");
    },
    onFailed: () => toast(tr("Erreur"), "error"),
  });
  // Builds the change handler for one field. Merging into the current edits keeps what was typed
  // in the other two.
  const edit = (name: keyof typeof edits) => (event: { target: { value: string } }) =>
    setEdits((current) => ({ ...current, [name]: event.target.value }));

  // A group that still has the default name given at creation gets focus in its name field on
  // mount, ready to be renamed. The save button appears only for a dirty form and is disabled for
  // a blank name, the same condition that canSave checks.
  return (
    <div className="flex flex-col gap-4">
      <Field label={tr("Nom du groupe *")} htmlFor={`${id}name`}>
        <input
          id={`${id}name`}
          autoFocus={form.name === tr("Nouveau groupe")}
          value={form.name}
          onChange={edit("name")}
          data-suggested={tr("Nouveau groupe")}
          className={ds.form.input}
        />
      </Field>
      <Field label={tr("Instructions pour le client")} htmlFor={`${id}description`}>
        <textarea
          id={`${id}description`}
          rows={2}
          value={form.description}
          onChange={edit("description")}
          placeholder={tr("Instructions pour le client...")}
          className={cn(ds.textarea, "min-h-16 w-full")}
        />
      </Field>
      <Field label={tr("Remarques")} htmlFor={`${id}notes`} hint={tr("Note interne, jamais affichee au client.")}>
        <textarea
          id={`${id}notes`}
          rows={2}
          value={form.notes}
          onChange={edit("notes")}
          placeholder={tr("Saisissez vos remarques")}
          className={cn(ds.textarea, "min-h-16 w-full")}
        />
      </Field>
      {isDirty && (
        <POSButton disabled={isSaving || form.name.trim() === ""} onClick={() => void save()}>
          {isSaving ? tr("Enregistrement...") : tr("Enregistrer")}
        </POSButton>
      )}
      <OptionGroupUsageCard group={group} {...usage} />
    </div>
  );
}
