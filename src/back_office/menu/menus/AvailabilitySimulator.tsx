import { Check, X } from "lucide-react";
import { useId, useMemo, useState } from "react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { minutesToTime } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { tr, trPlural } from "@/i18n";
import { menusInForce, onlySoldText } from "@/pricing/menuSelection";
import { cn, ds, POSButton } from "@/ui/kit";
import { dayLetters, isCategoryActiveAt, isMenuActiveAt, soldCatalogue, soldCategoryIds, WEEK } from "./availability";

interface AvailabilitySimulatorProps {
  menus: readonly Menu[];
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  onClose: () => void;
}

/** This day, or the next of its name. */
function momentAt(day: number, minutes: number, now: Date): Date {
  const moment = new Date(now);
  moment.setDate(now.getDate() + ((day - now.getDay() + 7) % 7));
  moment.setHours(0, minutes, 0, 0);
  return moment;
}

function Group({
  label,
  entries,
}: {
  label: string;
  entries: ReadonlyArray<{ id: string; name: string; isOn: boolean }>;
}) {
  if (entries.length === 0) return null;
  const count = entries.filter(({ isOn }) => isOn).length;

  return (
    <div>
      <p className="mb-1 text-sm font-semibold">
        {label}{" "}
        <span className="font-normal text-muted tabular-nums">
          {trPlural(count, "{{n}}/{{total}} actif", "{{n}}/{{total}} actifs", { total: entries.length })}
        </span>
      </p>
      <div className="flex flex-wrap gap-1.5">
        {entries.map(({ id, name, isOn }) => {
          const Icon = isOn ? Check : X;

          return (
            <span
              key={id}
              className={cn(ds.badge.base, isOn ? ds.badge.success : cn(ds.badge.neutral, "line-through"))}
            >
              <Icon role="img" aria-label={isOn ? tr("Actif") : tr("Inactif")} size={12} />
              {name}
            </span>
          );
        })}
      </div>
    </div>
  );
}

/** What would be on sale on another day, at another time. */
export function AvailabilitySimulator({ menus, categories, products, onClose }: AvailabilitySimulatorProps) {
  const id = useId();
  const [opened] = useState(currentTime);
  const start = { day: opened.getDay(), minutes: opened.getHours() * 60 + opened.getMinutes() };
  const [{ day, minutes }, setMoment] = useState(start);
  const moment = momentAt(day, minutes, opened);
  const catalogue = useMemo(() => soldCatalogue(categories, products), [categories, products]);
  const inForce = menusInForce(menus, moment);
  const sold = soldCategoryIds(catalogue, inForce);
  const onlySold = onlySoldText(catalogue, inForce);
  const letters = dayLetters();

  return (
    <section aria-label={tr("Simulateur de disponibilite")} className={cn(ds.card, "flex flex-col gap-3 p-4")}>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className={ds.text.sectionTitle}>{tr("Simulateur de disponibilite")}</h3>
        <div>
          <POSButton variant="ghost" size="sm" onClick={() => setMoment(start)}>
            {tr("Maintenant")}
          </POSButton>
          <POSButton variant="ghost" size="sm" onClick={onClose}>
            {tr("Fermer")}
          </POSButton>
        </div>
      </div>
      <div className="grid gap-4 md:grid-cols-2">
        <div role="group" aria-label={tr("Jour")}>
          <p className={cn(ds.form.label, "mb-1.5")}>{tr("Jour")}</p>
          <div className="grid grid-cols-7 gap-1">
            {WEEK.map((each) => (
              <button
                key={each}
                type="button"
                aria-pressed={each === day}
                onClick={() => setMoment({ day: each, minutes })}
                className={cn(
                  "focus-halo h-11 rounded-sm border text-sm font-semibold",
                  each === day ? "border-transparent bg-action text-action-foreground" : "border-border text-muted",
                )}
              >
                {letters[each]}
              </button>
            ))}
          </div>
        </div>
        <div>
          <label htmlFor={`${id}time`} className={cn(ds.form.label, "mb-1.5 flex justify-between")}>
            {tr("Heure")} <span className="text-sm text-main tabular-nums">{minutesToTime(minutes)}</span>
          </label>
          <input
            id={`${id}time`}
            type="range"
            min={0}
            max={1425}
            step={15}
            value={minutes}
            onChange={(event) => setMoment({ day, minutes: Number(event.target.value) })}
            className="h-8 w-full accent-action"
          />
          <p aria-hidden className="flex justify-between text-xs text-muted tabular-nums">
            {["00:00", "06:00", "12:00", "18:00", "24:00"].map((mark) => (
              <span key={mark}>{mark}</span>
            ))}
          </p>
        </div>
      </div>
      <Group
        label={tr("Menus")}
        entries={menus.map((menu) => ({ id: menu.id, name: menu.name, isOn: isMenuActiveAt(menu, moment) }))}
      />
      <Group
        label={tr("Categories")}
        entries={categories.map((category) => ({
          id: category.id,
          name: category.name,
          isOn: isCategoryActiveAt(category, moment) && (!onlySold || sold.has(category.id)),
        }))}
      />
      {onlySold && <p className="text-sm">{onlySold}</p>}
      {menus.length + categories.length === 0 && (
        <p className="text-sm text-muted">
          {tr("Aucune entite a simuler. Passe des menus / categories / offres en props.")}
        </p>
      )}
    </section>
  );
}
