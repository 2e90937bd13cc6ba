/*
 * Shows one toggle button for each known allergen and reports the whole new selection through
 * onChange. It keeps no state of its own: the parent must pass the new value back before a button
 * changes.
 */
import { ALLERGENS } from "@/core/menu/allergens";
import { customerTranslate } from "@/customers/i18n";
import { cn, ds } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";

export function AllergenField({ value, onChange }: { value: readonly string[]; onChange: (value: string[]) => void }) {
  const title = customerTranslate("Allergènes (UE 1169/2011)");

  return (
    <div role="group" aria-label={title}>
      <p className={cn(ds.form.label, "mb-1.5")}>{title}</p>
      <div className="flex flex-wrap gap-2">
        {ALLERGENS.map(([id, label]) => {
          // Toggling adds or removes this id alone, so ids in value that have no button here are
          // kept.
          const isChosen = value.includes(id);

          return (
            <button
              key={id}
              type="button"
              aria-pressed={isChosen}
              onClick={() => onChange(isChosen ? value.filter((other) => other !== id) : [...value, id])}
              className={cn(chip, isChosen ? chosenChip : otherChip)}
            >
              {label()}
            </button>
          );
        })}
      </div>
    </div>
  );
}
