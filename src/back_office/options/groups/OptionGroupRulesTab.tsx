/*
 * Edits the selection rules of an option group: its type, whether a choice is required, and the
 * limits that fit the type. The rulesForm helper turns the group into form values, local edits are
 * laid over them, and on save groupRules and rulesEdit turn the result into the update. Changing
 * the type only changes which controls are shown until the user saves.
 */
import { useId, useState } from "react";
import { updateOptionGroup } from "@/back_office/shared/catalogue/optionGroups";
import { OPTION_TYPE_ICONS } from "@/back_office/shared/catalogue/optionTypes";
import { Field } from "@/back_office/shared/Field";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, POSButton, ToggleSwitch } from "@/ui/kit";
import { groupRules, OPTION_TYPE_CHOICES, rulesEdit, type RulesForm, rulesForm } from "./groupRules";
import type { GroupTabProps } from "./groupTab";

/** How people choose within the group. */
export function OptionGroupRulesTab({ group, onReload }: GroupTabProps) {
  const id = useId();
  const [edits, setEdits] = useState<Partial<RulesForm>>({});
  const loaded = rulesForm(group);
  // Loaded values come first, so the merged object keeps their key order. The dirty check below
  // compares JSON text and depends on that order; a value edited and then put back counts as
  // unchanged.
  const form = { ...loaded, ...edits };
  // Merges over the latest edits, so changing one rule leaves earlier changes to the others in
  // place.
  const set = (changes: Partial<RulesForm>) => setEdits((current) => ({ ...current, ...changes }));

  const { isSaving, save } = useGuardedSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(loaded),
    // No control here edits minSelect, so the group's current value is handed to groupRules beside
    // the form. The reload comes before the edits are cleared, which keeps the old rules from
    // showing in between; a failed update leaves the edits as they were.
    write: async () => {
      await updateOptionGroup(group.id, rulesEdit(group, groupRules(form, group.minSelect)));
      await onReload();
      setEdits({});
      toast(tr("Regles enregistrees"), "success");
    },
    onFailed: () => toast(tr("Erreur"), "error"),
  });

  // Draws one number field. The edit keeps the text exactly as typed, so an emptied box stays an
  // empty string, which the hint for the maximum number of choices presents as unlimited.
  const count = (
    field: "maxSelect" | "freeCount" | "maxQtyPerItem",
    label: string,
    hint: string,
    min: number,
    placeholder: string,
  ) => (
    <Field label={label} htmlFor={id + field} hint={hint}>
      <input
        id={id + field}
        type="number"
        inputMode="numeric"
        min={min}
        value={form[field]}
        onChange={(event) => set({ [field]: event.target.value })}
        placeholder={placeholder}
        className={cn(ds.form.input, "tabular-nums")}
      />
    </Field>
  );
  // Only these two types show the count fields, and the quantity per option is for QUANTITY alone.
  // Hiding a field does not clear it: type 3 as the maximum under MULTIPLE, switch to SINGLE and
  // back, and the 3 is still there. It also stays in the form that groupRules receives.
  const hasCounts = form.type === "MULTIPLE" || form.type === "QUANTITY";

  // For INGREDIENT an explanation takes the place of the required switch, as everything starts out
  // included. The save button is shown whether or not anything has changed.
  return (
    <div className="flex flex-col gap-4">
      <Field label={tr("Type de selection")}>
        <div role="group" aria-label={tr("Type de selection")} className="flex flex-col gap-2">
          {OPTION_TYPE_CHOICES.map(({ value, label, description }) => {
            // The icon is optional: a type with no entry still gets its button, with text only.
            const Icon = OPTION_TYPE_ICONS[value];
            const isChosen = form.type === value;

            return (
              <button
                key={value}
                type="button"
                aria-pressed={isChosen}
                onClick={() => set({ type: value })}
                className={cn(
                  "focus-halo flex min-h-16 items-center gap-3 rounded-md border px-4 py-2 text-start",
                  isChosen ? "border-action-text bg-action/10" : "border-border bg-surface",
                )}
              >
                {Icon && <Icon aria-hidden size={18} className="shrink-0" />}
                <span>
                  <span className="block font-semibold">{label()}</span>
                  <span className="text-sm text-muted">{description()}</span>
                </span>
              </button>
            );
          })}
        </div>
      </Field>
      {form.type === "INGREDIENT" ? (
        <div className="rounded-md bg-info-solid/10 p-3 text-sm">
          <p className="font-semibold">{tr("Tous les ingrédients sont inclus et cochés d'office.")}</p>
          <p className="text-muted">
            {tr(
              "Le client touche un ingrédient pour le retirer ; la cuisine et le ticket affichent « Sans … ». Le prix du produit ne change pas.",
            )}
          </p>
        </div>
      ) : (
        <div className="flex items-center justify-between gap-3">
          <div>
            <p className="text-sm font-semibold">{tr("Obligatoire")}</p>
            <p className="text-sm text-muted">{tr("Le client doit faire un choix")}</p>
          </div>
          <ToggleSwitch
            checked={form.isRequired}
            onChange={(isRequired) => set({ isRequired })}
            label={tr("Option obligatoire")}
          />
        </div>
      )}
      {hasCounts && count("maxSelect", tr("Nombre max de choix"), tr("Laissez vide pour illimite"), 1, tr("Illimite"))}
      {hasCounts &&
        count(
          "freeCount",
          tr("Options gratuites incluses"),
          tr("Ex: 2 sauces gratuites, les suivantes payantes"),
          0,
          "0",
        )}
      {form.type === "QUANTITY" &&
        count("maxQtyPerItem", tr("Quantite max par option"), tr("Ex: max 3 fois la meme sauce"), 1, tr("Illimite"))}
      <POSButton disabled={isSaving} onClick={() => void save()}>
        {isSaving ? tr("Enregistrement...") : tr("Enregistrer les regles")}
      </POSButton>
    </div>
  );
}
