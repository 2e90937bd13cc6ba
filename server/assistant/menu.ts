import type { Store } from "../kernel/store";
import { kinds } from "../model";
import type { ProposedAction } from "./figures";

/** Enough for a large menu, and never a novel with each question. */
const MOST_LINES = 600;

const promoCodes = (store: Store, restaurantId: string) =>
  store.kind<{ id: string; code: string }>("promo-code").list(restaurantId);

/** What a language model may propose to change, with the ids that an action needs. */
export function menuInWords(store: Store, restaurantId: string): string {
  const { products, categories, optionGroups } = kinds(store);

  return [
    ...categories.list(restaurantId).map(({ id, name }) => `categoryId ${id}: ${name}`),
    ...optionGroups.list(restaurantId).map(({ id, name }) => `optionGroupId ${id}: ${name}`),
    ...promoCodes(store, restaurantId).map(({ id, code }) => `promoCodeId ${id}: ${code}`),
    ...products
      .list(restaurantId)
      .filter(({ isSystem }) => !isSystem)
      .map(
        ({ id, name, price, active }) => `productId ${id}: ${name}, ${price}${active ? "" : ", retiré de la vente"}`,
      ),
  ]
    .slice(0, MOST_LINES)
    .join("\n");
}

/**
 * Says what each action is about, by the restaurant's own records: whoever proposes an action also writes its label,
 * and may have one dish in the label and another in the id. Null for something that does not exist.
 */
export function withTargets(store: Store, restaurantId: string, actions: readonly ProposedAction[]): ProposedAction[] {
  const { products, categories, optionGroups } = kinds(store);
  const product = (id: string) => products.find(restaurantId, id)?.name;
  const category = (id: string) => categories.find(restaurantId, id)?.name;
  const namesOf: Readonly<Record<string, (id: string) => string | undefined>> = {
    productId: product,
    productIds: product,
    triggerProductId: product,
    suggestedProductIds: product,
    categoryId: category,
    categoryIds: category,
    optionGroupId: (id) => optionGroups.find(restaurantId, id)?.name,
    promoCodeId: (id) => promoCodes(store, restaurantId).find((code) => code.id === id)?.code,
  };

  return actions.map((action) => {
    const names = Object.entries(namesOf).flatMap(([field, nameOf]) =>
      [action.payload[field] ?? []].flat().map((id) => nameOf(String(id))),
    );

    if (names.length === 0) return action;
    return { ...action, target: names.includes(undefined) ? null : names.join(", ") };
  });
}
