import { useMemo } from "react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { hasSomethingToSell, narrowingMenus } from "@/pricing/menuSelection";
import { soldCatalogue, soldCategoryIds } from "./availability";
import type { MenuSelection } from "./menuSelectionForm";

interface SoldThenProps {
  selection: MenuSelection;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
}

/** What the register sells while a menu with hours is in force: nothing beside it. */
export function SoldThen({ selection, categories, products }: SoldThenProps) {
  const catalogue = useMemo(() => soldCatalogue(categories, products), [categories, products]);
  const menu = {
    id: "",
    name: "",
    categoryLinks: selection.categoryIds.map((categoryId) => ({ categoryId })),
    productOverrides: selection.productIds.map((productId) => ({ productId })),
  };

  const text = () => {
    if (narrowingMenus(catalogue, [menu]).length === 0)
      return tr("Sans article à vendre, ce menu ne change rien à ce que vend la caisse.");

    const sold = soldCategoryIds(catalogue, [menu]);
    const missing = catalogue
      .filter((category) => hasSomethingToSell(category) && !sold.has(category.id))
      .map(({ name }) => name);

    const rule = tr("À ces heures, la caisse ne vend que les articles choisis ici et ceux des menus du même créneau.");
    return missing.length > 0 ? `${rule} ${tr("Rien de : {{p0}}.", { p0: missing.join(", ") })}` : rule;
  };

  return <p className="rounded-md bg-warning/10 p-3 text-sm">{text()}</p>;
}
