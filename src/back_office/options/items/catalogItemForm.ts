import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import type { GroupAssignment, OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { isTypedPriceOrBlank, parsePriceInput } from "@/back_office/shared/catalogue/prices";

export interface CatalogItemForm {
  name: string;
  price: string;
  image: string | null;
  /** The groups that are to offer it, in the order of the ticking. */
  groupIds: string[];
  /** Group id → its own price, as typed. */
  groupPrices: Record<string, string>;
}

export const catalogItemForm = (
  entry: OptionCatalogEntry | undefined,
  sample: FlatOptionItem | undefined,
): CatalogItemForm => ({
  name: entry?.name ?? sample?.name ?? "",
  // An option that is an article costs what that does, whatever its entry says.
  price: String((sample?.productId ? undefined : entry?.price) ?? sample?.price ?? ""),
  image: entry?.image ?? sample?.image ?? null,
  groupIds: sample?.usedInGroups.map(({ id }) => id) ?? [],
  groupPrices: {},
});

export const isCatalogItemValid = ({ name, price, groupPrices }: CatalogItemForm): boolean =>
  name.trim() !== "" && isTypedPriceOrBlank(price) && Object.values(groupPrices).every(isTypedPriceOrBlank);
export const isPriceUnreadable = (text: string): boolean => !isTypedPriceOrBlank(text);

export const referencePrice = ({ price }: Pick<CatalogItemForm, "price">): number =>
  price.trim() === "" ? 0 : parsePriceInput(price);

const typedPrice = ({ groupPrices }: CatalogItemForm, groupId: string): number | undefined => {
  const text = groupPrices[groupId]?.trim();
  return text ? parsePriceInput(text) : undefined;
};

/** For this group alone or for the whole item. */
export const isPriceFilledIn = (form: CatalogItemForm, groupId: string): boolean =>
  form.price.trim() !== "" || typedPrice(form, groupId) !== undefined;

/** What is to become of the groups: those that are new to the item, and all that are to offer it. */
export interface GroupPlan {
  additions: GroupAssignment[];
  assignments: GroupAssignment[];
}

/**
 * What a group asks for the item where that is a price of its own: it keeps it, unless another one is typed. One that
 * asks the reference price, `formerPrice`, follows it: guests would go on paying what the list no longer shows.
 */
export const ownPrice = (
  { price }: Pick<CatalogItemForm, "price">,
  asked: number | undefined,
  formerPrice: number | undefined,
): number | undefined => (asked === formerPrice && price.trim() !== "" ? undefined : asked);

export function planGroups(
  form: CatalogItemForm,
  current: FlatOptionItem["usedInGroups"],
  { removes, formerPrice }: { removes: boolean; formerPrice?: number },
): GroupPlan {
  const known = new Map(current.map(({ id, price }) => [id, price]));
  const groupIds = removes ? form.groupIds : [...new Set([...known.keys(), ...form.groupIds])];
  const assignments = groupIds.map((groupId) => ({
    groupId,
    price: typedPrice(form, groupId) ?? ownPrice(form, known.get(groupId), formerPrice) ?? referencePrice(form),
  }));

  return { additions: assignments.filter(({ groupId }) => !known.has(groupId)), assignments };
}
