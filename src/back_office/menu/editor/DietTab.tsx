import { Flame, Leaf, type LucideIcon, Sprout, WheatOff } from "lucide-react";
import { ALLERGENS } from "@/core/menu/allergens";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import type { ProductTabProps } from "./productForm";

const DIET_FLAGS = [
  { field: "isVegetarian", label: () => tr("Vegetarien"), icon: Leaf },
  { field: "isVegan", label: () => tr("Vegan"), icon: Sprout },
  { field: "isGlutenFree", label: () => tr("Sans gluten"), icon: WheatOff },
  { field: "isSpicy", label: () => tr("Epice"), icon: Flame },
] as const;

function Toggle({
  label,
  icon: Icon,
  isOn,
  onClick,
}: {
  label: string;
  icon?: LucideIcon;
  isOn: boolean;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      aria-pressed={isOn}
      onClick={onClick}
      className={cn(
        "focus-halo flex min-h-11 items-center gap-2 rounded-md border px-3 text-start text-sm font-semibold",
        isOn ? "border-action-text bg-action/12 text-action-text" : "border-border text-muted can-hover:text-main",
      )}
    >
      {Icon && <Icon aria-hidden size={16} className="shrink-0" />}
      {label}
    </button>
  );
}

export function DietTab({ form, set }: ProductTabProps) {
  const toggleAllergen = (id: string) =>
    set(
      "allergens",
      form.allergens.includes(id) ? form.allergens.filter((other) => other !== id) : [...form.allergens, id],
    );

  return (
    <div className="flex flex-col gap-6">
      <section aria-label={tr("Regime alimentaire")}>
        <h3 className={cn(ds.text.sectionTitle, "mb-2")}>{tr("Regime alimentaire")}</h3>
        <div className="grid grid-cols-2 gap-2">
          {DIET_FLAGS.map(({ field, label, icon }) => (
            <Toggle
              key={field}
              label={label()}
              icon={icon}
              isOn={form[field]}
              onClick={() => set(field, !form[field])}
            />
          ))}
        </div>
      </section>
      <section aria-label={tr("Allergenes")}>
        <h3 className={ds.text.sectionTitle}>{tr("Allergenes")}</h3>
        <p className="mb-2 text-sm text-muted">{tr("Allergènes (UE 1169/2011)")}</p>
        <div className="grid grid-cols-2 gap-2">
          {ALLERGENS.map(([id, label]) => (
            <Toggle key={id} label={label()} isOn={form.allergens.includes(id)} onClick={() => toggleAllergen(id)} />
          ))}
        </div>
      </section>
    </div>
  );
}
