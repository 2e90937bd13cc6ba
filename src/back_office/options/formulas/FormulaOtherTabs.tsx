import { useId } from "react";
import { Field } from "@/back_office/shared/Field";
import { tr } from "@/i18n";
import { ScheduleFields } from "@/ui/date";
import { cn, ds } from "@/ui/kit";
import type { FormulaPartProps } from "./formulaForm";

export const FormulaScheduleTab = ({ draft, set }: FormulaPartProps) => (
  <div className="flex max-w-lg flex-col gap-4">
    <p className="text-sm text-muted">
      {tr("Vide = toute la journée, tous les jours. Hors horaires, la formule est masquée et ne s’applique plus.")}
    </p>
    <ScheduleFields
      availableFrom={draft.availableFrom ?? ""}
      availableTo={draft.availableTo ?? ""}
      availableDays={draft.availableDays}
      onFromChange={(time) => set({ availableFrom: time || null })}
      onToChange={(time) => set({ availableTo: time || null })}
      onDaysChange={(availableDays) => set({ availableDays })}
    />
  </div>
);

export function FormulaSettingsTab({ draft, set }: FormulaPartProps) {
  const id = useId();
  const boxes = [
    [
      "autoApply",
      tr("Appliquer d’office"),
      tr(
        "Le prix de la formule s’applique dès que les articles de la commande correspondent, même tapés un par un. Nécessaire pour la tuile de vente.",
      ),
    ],
    ["stackable", tr("Cumulable"), tr("Se cumule avec une remise manuelle, une remise de groupe ou un code promo.")],
    ["active", tr("Active"), tr("Une formule désactivée ne s’applique jamais.")],
  ] as const;

  return (
    <div className="flex max-w-2xl flex-col gap-4">
      <Field label={tr("Description")} htmlFor={id}>
        <textarea
          id={id}
          rows={3}
          maxLength={500}
          value={draft.description ?? ""}
          onChange={(event) => set({ description: event.target.value })}
          placeholder={tr("Ex. Un petit-déjeuner, un café ou un thé et un jus.")}
          className={cn(ds.textarea, "w-full")}
        />
      </Field>
      {boxes.map(([field, label, hint]) => (
        <div key={field}>
          <label className="flex min-h-11 items-center gap-3 text-sm font-semibold">
            <input
              type="checkbox"
              checked={draft[field]}
              onChange={(event) => set({ [field]: event.target.checked })}
              className="size-5 shrink-0 accent-action"
            />
            {label}
          </label>
          <p className="ps-8 text-sm text-muted">{hint}</p>
        </div>
      ))}
    </div>
  );
}
