import { Check, Minus } from "lucide-react";
import type { OptionGroup, OptionItem } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { isIngredientGroup, isOptionAvailable } from "@/pricing/options";
import { cn } from "@/ui/kit";
import { canTap } from "./optionChoices";
import { Thumbnail } from "./Thumbnail";

interface OptionTileProps {
  group: OptionGroup;
  item: OptionItem;
  /** All that is chosen in the group. */
  chosen: readonly SelectedOption[];
  onTap: (item: OptionItem) => void;
  onRemoveOne: (item: OptionItem) => void;
}

export function OptionTile({ group, item, chosen, onTap, onRemoveOne }: OptionTileProps) {
  const units = chosen.filter(({ id }) => id === item.id).length;
  const isChosen = units > 0;
  const isAvailable = isOptionAvailable(item);
  const isTakenOut = isIngredientGroup(group) && isAvailable && !isChosen;
  const isQuantity = group.type === "QUANTITY";

  const status = () => {
    if (!isAvailable) return tr("Rupture");
    if (isTakenOut) return tr("Retiré");
    return item.price > 0 && !isIngredientGroup(group) ? formatMoney(item.price, { sign: "always" }) : tr("Inclus");
  };

  return (
    <div className="relative">
      <button
        type="button"
        disabled={!canTap(group, chosen, item)}
        aria-pressed={isChosen}
        data-meaning={isQuantity ? "one more" : undefined}
        onClick={() => onTap(item)}
        className={cn(
          "focus-halo flex min-h-20 w-full items-center gap-3 rounded-md border-2 bg-surface p-2.5 text-start active:bg-action/15 disabled:opacity-45",
          isChosen ? "border-action-text bg-action/10" : "border-border",
          isTakenOut && "border-dashed",
          // Room for the button below, from the beginning: who chooses several by heart meets each where it was.
          isQuantity && "pb-12",
        )}
      >
        <Thumbnail image={item.image} name={item.name} className="size-12" />
        <span className="min-w-0 flex-1 pe-5">
          <span className={cn("line-clamp-2 font-semibold break-words", isTakenOut && "text-muted line-through")}>
            {item.name}
          </span>
          <span className="block text-sm text-muted">{status()}</span>
        </span>
        {isChosen && (
          <span className="absolute end-2 top-2 flex h-6 min-w-6 items-center justify-center rounded-full bg-action px-1.5 text-sm font-bold tabular-nums text-action-foreground">
            {isQuantity ? units : <Check aria-hidden size={16} />}
          </span>
        )}
      </button>
      {isQuantity && isChosen && (
        <button
          type="button"
          aria-label={tr("Retirer un {{p0}}", { p0: item.name })}
          onClick={() => onRemoveOne(item)}
          className="focus-halo absolute end-2 bottom-1.5 flex h-10 w-14 items-center justify-center rounded-md border border-border bg-surface active:bg-surface-2"
        >
          <Minus aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}
