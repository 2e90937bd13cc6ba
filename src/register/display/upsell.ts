import { asList, asRecord, asText, asTexts, isRecord } from "@/core/lib/json";
import type { Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import type { CategoryIndex } from "@/pricing/formulas";
import { isProductAvailableNow } from "../catalog/catalogHelpers";

/** What to suggest when a product is added. Rules hold in the order in which the server sends them. */
export interface UpsellRule {
  id: string;
  triggerProductId?: string;
  triggerCategoryIds: string[];
  suggestedProductIds: string[];
  message?: string;
}

/** A suggestion on the customer's screen. */
export interface UpsellOffer {
  ruleId: string;
  message: string;
  products: Product[];
}

export const UPSELL_MAX_SUGGESTIONS = 3;

export function parseUpsellRules(body: unknown): UpsellRule[] {
  return asList(asRecord(body).rules).flatMap((rule) => {
    if (!isRecord(rule) || typeof rule.id !== "string") return [];
    const triggerProductId = asText(rule.triggerProductId);
    const message = asText(rule.message)?.trim();

    return [
      {
        id: rule.id,
        triggerCategoryIds: asTexts(rule.triggerCategoryIds),
        suggestedProductIds: asTexts(rule.suggestedProductIds),
        ...(triggerProductId === undefined ? {} : { triggerProductId }),
        ...(message ? { message } : {}),
      },
    ];
  });
}

function ruleMatches(
  { triggerProductId, triggerCategoryIds }: UpsellRule,
  { id, categoryId }: Product,
  categoryIndex: CategoryIndex,
): boolean {
  if (!triggerProductId && triggerCategoryIds.length === 0) return true;

  return (
    triggerProductId === id ||
    [categoryId, ...(categoryIndex.get(id) ?? [])].some((category) => triggerCategoryIds.includes(category))
  );
}

interface UpsellMoment {
  rules: readonly UpsellRule[];
  addedItem: Product;
  /** A rule on "Boissons" holds for a product of "Sodas". */
  categoryIndex: CategoryIndex;
  itemsById: ReadonlyMap<string, Product>;
  cartMenuItemIds: ReadonlySet<string>;
  /** Since the cart was last empty: nobody is asked the same twice. */
  alreadyOfferedRuleIds: ReadonlySet<string>;
  now: Date;
}

/** What to offer beside the added product. Only the first rule that matches is looked at. */
export function pickUpsellOffer({
  rules,
  addedItem,
  categoryIndex,
  itemsById,
  cartMenuItemIds,
  alreadyOfferedRuleIds,
  now,
}: UpsellMoment): UpsellOffer | undefined {
  const rule = rules.find((candidate) => ruleMatches(candidate, addedItem, categoryIndex));
  if (!rule || alreadyOfferedRuleIds.has(rule.id)) return undefined;
  const products = [...new Set(rule.suggestedProductIds)]
    .map((id) => itemsById.get(id))
    .filter(
      (product): product is Product =>
        product !== undefined &&
        product.id !== addedItem.id &&
        !cartMenuItemIds.has(product.id) &&
        isProductAvailableNow(product, now),
    )
    .slice(0, UPSELL_MAX_SUGGESTIONS);

  return products.length > 0 ? { ruleId: rule.id, message: rule.message ?? tr("Avec ceci ?"), products } : undefined;
}

const isOffer = (value: unknown): value is UpsellOffer =>
  isRecord(value) &&
  typeof value.ruleId === "string" &&
  typeof value.message === "string" &&
  Array.isArray(value.products) &&
  value.products.length > 0;

/** The display's side: a message about another matter gives nothing; one without an offer withdraws it. */
export function parseUpsellMessage(message: unknown): { offer: UpsellOffer | undefined } | undefined {
  if (!isRecord(message) || message.kind !== "upsell") return undefined;
  return { offer: isOffer(message.offer) ? message.offer : undefined };
}
