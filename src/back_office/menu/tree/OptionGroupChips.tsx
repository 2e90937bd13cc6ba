import type { CategoryRef } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

/** The first option groups by name, and how many others there are. */
export function OptionGroupChips({ groups, max = 2 }: { groups: readonly CategoryRef[]; max?: number }) {
  if (groups.length === 0) return null;
  const names = groups.map(({ name }) => name);
  const chip = cn(ds.badge.base, ds.badge.neutral, "max-w-32 px-1.5 py-0.5");

  return (
    <span
      role="img"
      title={names.join(", ")}
      aria-label={tr("Personnalisations : {{p0}}", { p0: names.join(", ") })}
      className="flex shrink-0 items-center gap-1 @max-2xl:hidden"
    >
      {names.slice(0, max).map((name, index) => (
        <span key={index} className={chip}>
          <span className="truncate">{name}</span>
        </span>
      ))}
      {names.length > max && <span className={chip}>+{names.length - max}</span>}
    </span>
  );
}
