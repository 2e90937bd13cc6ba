import { parsePrice } from "@/back_office/shared/catalogue/prices";
import { round2 } from "@/core/lib/money";
import { textFinder } from "@/core/lib/text";
import type { CustomerGroupBody } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { CustomerGroup } from "@/customers/records";
import type { ProductGroup } from "../productGroups";

export type CustomerGroupInput = CustomerGroupBody;

/** A group as it is being typed. */
export interface CustomerGroupForm extends Omit<CustomerGroupInput, "discountPercent"> {
  percent: string;
}

export const NEW_GROUP: Readonly<CustomerGroupForm> = {
  name: "",
  percent: "10",
  scope: "ALL",
  categoryIds: [],
  productIds: [],
  stackable: true,
  active: true,
};

export const toGroupForm = ({
  name,
  discountPercent,
  scope,
  categoryIds,
  productIds,
  stackable,
  active,
}: CustomerGroup): CustomerGroupForm => ({
  name,
  percent: String(discountPercent),
  scope,
  categoryIds,
  productIds,
  stackable,
  active,
});

export type CustomerGroupCheck = { isValid: true; input: CustomerGroupInput } | { isValid: false; message: string };

export function buildCustomerGroupPayload({ percent: typed, ...form }: CustomerGroupForm): CustomerGroupCheck {
  const name = form.name.trim();
  const percent = parsePrice(typed);
  const isSelection = form.scope === "SELECTION";
  const discountPercent = round2(percent);
  const refuse = (message: string): CustomerGroupCheck => ({ isValid: false, message });
  if (!name) return refuse(customerTranslate("Donnez un nom au groupe."));
  // What rounds to nothing would be no discount.
  if (!(percent > 0 && percent <= 100 && discountPercent > 0))
    return refuse(customerTranslate("La remise doit etre comprise entre 0 et 100 %."));
  if (isSelection && form.categoryIds.length + form.productIds.length === 0)
    return refuse(customerTranslate("Choisissez au moins une categorie ou un produit."));

  return {
    isValid: true,
    input: {
      ...form,
      name,
      discountPercent,
      categoryIds: isSelection ? form.categoryIds : [],
      productIds: isSelection ? form.productIds : [],
    },
  };
}

/** "Toute la carte", or "2 categorie(s) + 3 produit(s)". */
export function describeGroupScope({
  scope,
  categoryIds,
  productIds,
}: Pick<CustomerGroup, "scope" | "categoryIds" | "productIds">): string {
  if (scope === "ALL") return customerTranslate("Toute la carte");

  return [
    ...(categoryIds.length > 0 ? [customerTranslate("{{p0}} categorie(s)", { p0: categoryIds.length })] : []),
    ...(productIds.length > 0 ? [customerTranslate("{{p0}} produit(s)", { p0: productIds.length })] : []),
  ].join(" + ");
}

/** The categories that a search leaves, each with the products that it found in it. */
export function filterProductGroups(groups: readonly ProductGroup[], search: string): ProductGroup[] {
  const isFound = textFinder(search.trim());
  if (!search.trim()) return [...groups];

  return groups
    .map((group) => ({ ...group, products: group.products.filter(({ name }) => isFound(name)) }))
    .filter(({ name, products }) => products.length > 0 || isFound(name));
}
