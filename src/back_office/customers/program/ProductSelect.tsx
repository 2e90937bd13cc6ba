import { customerTranslate } from "@/customers/i18n";
import { cn, ds } from "@/ui/kit";
import type { ProductGroup } from "../productGroups";

interface ProductSelectProps {
  label: string;
  value: string;
  groups: readonly ProductGroup[];
  /** Saved products that the menu no longer has. */
  missing: ReadonlyArray<{ id: string; name: string }>;
  /** Shown, but not to be picked. */
  taken?: ReadonlySet<string>;
  onChange: (productId: string) => void;
  className?: string;
}

/** One product of the menu. */
export const ProductSelect = ({ label, value, groups, missing, taken, onChange, className }: ProductSelectProps) => (
  <select
    aria-label={label}
    value={value}
    onChange={({ target }) => onChange(target.value)}
    className={cn(ds.select, "min-w-0 max-w-full", className)}
  >
    <option value="">{customerTranslate("Choisir un produit du menu…")}</option>
    {missing.map(({ id, name }) => (
      <option key={id} value={id}>
        {name}
      </option>
    ))}
    {groups.map((group) => (
      <optgroup key={group.id} label={group.name}>
        {group.products.map(({ id, name }) => (
          <option key={id} value={id} disabled={taken?.has(id)}>
            {name}
          </option>
        ))}
      </optgroup>
    ))}
  </select>
);
