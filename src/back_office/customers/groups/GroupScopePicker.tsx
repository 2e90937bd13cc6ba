import { useState } from "react";
import { toggled } from "@/core/lib/toggled";
import type { CustomerCatalogCategory } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import { SearchInput } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import type { Loaded } from "@/ui/page/useLoaded";
import { listProductGroups } from "../productGroups";
import { type CustomerGroupForm, filterProductGroups } from "./groupForm";

type Selection = Pick<CustomerGroupForm, "categoryIds" | "productIds">;

interface GroupScopePickerProps {
  selection: Selection;
  catalogue: Loaded<CustomerCatalogCategory[]>;
  onChange: (changes: Partial<Selection>) => void;
}

/**
 * Subcategories follow: the discount is for the products that stand in a ticked category itself, and all main dishes
 * may stand below theirs.
 */
const toggledBranch = (ids: readonly string[], id: string, catalogue: readonly CustomerCatalogCategory[]): string[] => {
  const branch = [id, ...(catalogue.find((category) => category.id === id)?.children ?? []).map((child) => child.id)];
  const others = ids.filter((other) => !branch.includes(other));
  return ids.includes(id) ? others : [...others, ...branch];
};

const row = "flex min-h-11 cursor-pointer items-center gap-3 px-3 can-hover:bg-surface-2";
const box = "size-5 shrink-0";

/** Which categories and products a group's discount is for. */
export function GroupScopePicker({
  selection: { categoryIds, productIds },
  catalogue,
  onChange,
}: GroupScopePickerProps) {
  const [search, setSearch] = useState("");

  return (
    <div className="flex flex-col gap-2">
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        placeholder={customerTranslate("Rechercher une categorie ou un produit")}
      />
      <p role="status" className="text-sm text-muted">
        {customerTranslate("{{p0}} categorie(s) et {{p1}} produit(s) selectionne(s)", {
          p0: categoryIds.length,
          p1: productIds.length,
        })}
      </p>
      <LoadedList
        of={catalogue}
        empty={<p className="text-sm text-muted">{customerTranslate("La carte est vide.")}</p>}
      >
        {(categories) => (
          <ul className="max-h-72 divide-y divide-border overflow-y-auto overscroll-contain rounded-md border border-border">
            {filterProductGroups(listProductGroups(categories), search).map(({ id, name, products }) => {
              const isWhole = categoryIds.includes(id);

              return (
                <li key={id}>
                  <label className={row}>
                    <input
                      type="checkbox"
                      checked={isWhole}
                      onChange={() => onChange({ categoryIds: toggledBranch(categoryIds, id, categories) })}
                      className={box}
                    />
                    <span className="min-w-0 font-semibold wrap-break-word">
                      {name} <span className="font-normal text-muted">{customerTranslate("(toute la categorie)")}</span>
                    </span>
                  </label>
                  {!isWhole &&
                    products.map((product) => (
                      <label key={product.id} className={`${row} ps-11`}>
                        <input
                          type="checkbox"
                          checked={productIds.includes(product.id)}
                          onChange={() => onChange({ productIds: toggled(productIds, product.id) })}
                          className={box}
                        />
                        <span className="min-w-0 text-sm wrap-break-word">{product.name}</span>
                      </label>
                    ))}
                </li>
              );
            })}
          </ul>
        )}
      </LoadedList>
    </div>
  );
}
