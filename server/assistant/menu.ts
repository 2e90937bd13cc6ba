import type { Store } from "../kernel/store";
import { kinds } from "../model";
import type { ProposedAction } from "./figures";

/** Enough for a large menu, and never a novel with each question. */
const MOST_LINES = 600;

const promoCodes = (store: Store, restaurantId: string) => store.kind<{ id: string; code: string }>("promo-code").list(restaurantId);

/** What a language model may propose to change, with the ids that an action needs. */
export function menuInWords(store: Store, restaurantId: string): string {
  const { products, categories, optionGroups } = kinds(store);
  return [
    ...categories.list(restaurantId).map(({ id, name }) => `categoryId ${id}: ${name}`),
    ...optionGroups.list(restaurantId).map(({ id, name }) => `optionGroupId ${id}: ${name}`),
    ...promoCodes(store, restaurantId).map(({ id, code }) => `promoCodeId ${id}: ${code}`),
    ...products.list(restaurantId).filter(({ isSystem }) => !isSystem).map(({ id, name, price, active }) => `productId ${id}: ${name}, ${price}${active ? "" : ", retiré de la vente"}`),
  ]
    .slice(0, MOST_LINES)
    .join("\n");
}

/**
 * Says what each action is about, by the restaurant's own records: whoever proposes an action also writes its label, and
 * may have one dish in the label and another in the id. Null for something that does not exist.
 */
export function withTargets(store: Store, restaurantId: string, actions: readonly ProposedAction[]): ProposedAction[] {
  const { products, categories, optionGroups } = kinds(store);
  const namesOf: Readonly<Record<string, (id: string) => string | undefined>> = {
    productId: (id) => products.find(restaurantId, id)?.name,
    categoryId: (id) => categories.find(restaurantId, id)?.name,
    optionGroupId: (id) => optionGroups.find(restaurantId, id)?.name,
    promoCodeId: (id) => promoCodes(store, restaurantId).find((code) => code.id === id)?.code,
  };
  return actions.map((action) => {
    const [field, nameOf] = Object.entries(namesOf).find(([name]) => action.payload[name] !== undefined) ?? [];
    return field && nameOf ? { ...action, target: nameOf(String(action.payload[field])) ?? null } : action;
  });
}
