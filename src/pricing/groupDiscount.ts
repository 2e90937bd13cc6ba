import { round2 } from "@/core/lib/money";
import type { MenuCategory } from "@/core/menu/menu";
import type { CustomerGroup } from "@/customers/records";
import { tr } from "@/i18n";
import { isComboLine, isFreeTextLine } from "./cartLine";
import type { CategoryIndex } from "./formulas";

export type GroupRule = Pick<CustomerGroup, "discountPercent" | "scope" | "categoryIds" | "productIds">;

export interface GroupLine {
  menuItemId: string;
  comboMenuId?: string | null;
  price: number;
  quantity: number;
}

/** Each product with the categories that list it themselves: a group on a parent category does not reach below it. */
export function buildCategoryIndex(categories: readonly MenuCategory[]): CategoryIndex {
  const index = new Map<string, string[]>();

  const walk = (category: MenuCategory) => {
    for (const { id } of category.items) index.set(id, [...(index.get(id) ?? []), category.id]);
    category.children?.forEach(walk);
  };

  categories.forEach(walk);
  return index;
}

export function customerGroupApplies(
  group: GroupRule,
  line: Pick<GroupLine, "menuItemId" | "comboMenuId">,
  index: CategoryIndex,
): boolean {
  if (group.scope === "ALL") return true;
  if (isComboLine(line) || isFreeTextLine(line)) return false;

  return (
    group.productIds.includes(line.menuItemId) ||
    (index.get(line.menuItemId) ?? []).some((id) => group.categoryIds.includes(id))
  );
}

/** What the group takes off one line of this amount. */
const groupDiscountOf = (amount: number, discountPercent: number): number =>
  round2(amount - round2(amount * (1 - discountPercent / 100)));

/** Line prices come net of the line's own discount and of its part of the formulas. */
export function customerGroupDiscount(
  lines: readonly GroupLine[],
  group: GroupRule | null,
  index: CategoryIndex,
): number {
  if (!group) return 0;

  return round2(
    lines.reduce(
      (sum, line) =>
        customerGroupApplies(group, line, index)
          ? sum + groupDiscountOf(line.price * line.quantity, group.discountPercent)
          : sum,
      0,
    ),
  );
}

export function customerGroupScopeLabel(group: Pick<CustomerGroup, "scope" | "categoryIds" | "productIds">): string {
  if (group.scope === "ALL") return tr("Toute la carte");

  const categories = group.categoryIds.length;
  const products = group.productIds.length;
  const plural = (count: number) => (count > 1 ? "s" : "");
  const parts: string[] = [];
  if (categories > 0) parts.push(`${categories} categorie${plural(categories)}`);
  if (products > 0) parts.push(tr("{{p0}} produit{{p1}}", { p0: products, p1: plural(products) }));
  return parts.join(" + ");
}
