import { Trash2 } from "lucide-react";
import { customerTranslate } from "@/customers/i18n";
import { cn, ds } from "@/ui/kit";
import type { ProductGroup } from "../productGroups";
import type { LoyaltyRewardRow } from "./loyaltyForm";
import { ProductSelect } from "./ProductSelect";

interface RewardRowEditorProps {
  row: LoyaltyRewardRow;
  /** From 1. */
  position: number;
  groups: readonly ProductGroup[];
  missing: ReadonlyArray<{ id: string; name: string }>;
  taken: ReadonlySet<string>;
  onPickProduct: (productId: string) => void;
  onTypeCost: (cost: string) => void;
  onRemove: () => void;
}

export function RewardRowEditor({
  row: { productId, pointsCost },
  position,
  groups,
  missing,
  taken,
  onPickProduct,
  onTypeCost,
  onRemove,
}: RewardRowEditorProps) {
  const label = customerTranslate("Récompense {{p0}}", { p0: position });
  const removeLabel = customerTranslate("Supprimer la {{p0}}", { p0: label.toLowerCase() });

  return (
    <li className="flex flex-wrap items-center gap-2 sm:flex-nowrap">
      <ProductSelect
        label={customerTranslate("{{p0}} : produit", { p0: label })}
        value={productId}
        groups={groups}
        missing={missing}
        taken={taken}
        onChange={onPickProduct}
        className="w-full sm:flex-1"
      />
      <input
        aria-label={customerTranslate("{{p0}} : coût en points", { p0: label })}
        inputMode="decimal"
        autoComplete="off"
        placeholder="100"
        value={pointsCost}
        onChange={({ target }) => onTypeCost(target.value)}
        className={cn(ds.input, "w-24 tabular-nums")}
      />
      <span className="text-sm text-muted">{customerTranslate("pts")}</span>
      <button
        type="button"
        aria-label={removeLabel}
        title={removeLabel}
        onClick={onRemove}
        className={cn(ds.iconButton, "can-hover:text-error")}
      >
        <Trash2 aria-hidden size={18} />
      </button>
    </li>
  );
}
