import type { ReactNode } from "react";
import { allergenLabel } from "@/core/menu/allergens";
import type { Product } from "@/core/menu/menu";
import { formatMoney, tr } from "@/i18n";
import { type OptionSelectionMap, withRemovedOptions } from "@/pricing/options";
import { effectivePriceOf } from "@/pricing/productPrice";
import { cn } from "@/ui/kit";
import { Thumbnail } from "./Thumbnail";

const SHOWN_LINES = 6;

/** What is being composed, and what is chosen so far. A phone has room for the groups alone. */
export function ProductSummary({
  item,
  selected,
  children,
}: {
  item: Product;
  selected: OptionSelectionMap;
  children: ReactNode;
}) {
  const lines = item.optionGroups.flatMap((group) =>
    withRemovedOptions(group, selected[group.id] ?? []).map((option, index) => ({
      key: `${group.id}:${option.id}:${index}`,
      name: option.name,
    })),
  );

  return (
    <aside
      className={cn(
        "flex shrink-0 flex-col gap-4 overflow-y-auto border-border p-4 max-md:border-b max-md:px-3 max-md:py-2 md:w-72 md:border-e",
        !children && "max-md:hidden",
      )}
    >
      <div className="flex flex-col gap-2 max-md:hidden">
        <Thumbnail image={item.image} name={item.name} className="h-36 w-full text-5xl" />
        <p className="font-display text-lg font-bold">{item.name}</p>
        {item.description && <p className="line-clamp-2 text-sm text-muted">{item.description}</p>}
        <p className="text-sm">
          <span className="text-muted">{tr("Base :")}</span>{" "}
          <span className="font-semibold tabular-nums">{formatMoney(effectivePriceOf(item))}</span>
        </p>
        {item.allergens.length > 0 && (
          <p className="text-sm text-warning">
            {tr("Allergenes :")} {item.allergens.map(allergenLabel).join(", ")}
          </p>
        )}
      </div>
      {children}
      {lines.length > 0 && (
        <div className="text-sm max-md:hidden">
          <p className="font-semibold">{`${tr("Selections (")}${lines.length})`}</p>
          <ul className="text-muted">
            {lines.slice(0, SHOWN_LINES).map(({ key, name }) => (
              <li key={key}>{name}</li>
            ))}
            {lines.length > SHOWN_LINES && <li>+{lines.length - SHOWN_LINES}</li>}
          </ul>
        </div>
      )}
    </aside>
  );
}
