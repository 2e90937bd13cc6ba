/*
 * Prepares the products a restaurant can give as rewards, suggests what they cost in points and
 * describes the program in one line. The grouped products are filtered to the active ones or
 * flattened into a list without duplicates; suggestRewards picks up to three from such a list and
 * prices them with suggestRewardCost. Nothing here changes the arrays it receives, because sorting
 * and reversing are done on copies.
 */
import type { CustomerCatalogCategory } from "@/customers/customerService";
import { customerCurrencySymbol, customerTranslate } from "@/customers/i18n";
import type { ProductGroup } from "../productGroups";
import { type LoyaltyRewardRow, newRewardRow } from "./loyaltyForm";
import { groupedNumber, REWARD_COST_RANGE, withComma } from "./typedNumbers";

export type RewardProduct = ProductGroup["products"][number];

/** The products that can be given, under their categories. */
export const buildRewardProductGroups = (groups: readonly ProductGroup[]): ProductGroup[] =>
  groups
    .map((group) => ({ ...group, products: group.products.filter(({ active }) => active !== false) }))
    .filter(({ products }) => products.length > 0);

/**
 * A product listed in several categories comes out once. A Map keeps a key's first place but its
 * latest value, so between the two reversals the product ends up with its last position and its
 * first entry: A1, B, A2 becomes B, A1.
 */
export const listRewardProducts = (groups: readonly ProductGroup[]): RewardProduct[] =>
  [
    ...new Map(
      groups
        .flatMap(({ products }) => products)
        .reverse()
        .map((product) => [product.id, product]),
    ).values(),
  ].reverse();

export function findCatalogProductName(catalogue: readonly CustomerCatalogCategory[], id: string): string | null {
  for (const { products, children = [] } of catalogue) {
    // A category's own products are searched before its children, at any depth. An empty name
    // counts as not found, and the search moves on to the next category.
    const found = products?.find((product) => product.id === id)?.name ?? findCatalogProductName(children, id);
    if (found) return found;
  }

  return null;
}

/** What ten purchases of it earn, in round numbers. */
export function suggestRewardCost(price: number, pointsPerEuro: number): number {
  const earned = price * pointsPerEuro * 10;
  // At 1 point per euro, a price of 2.50 earns 25 and is rounded in tens to 30, while a price of
  // 12 earns 120 and is rounded in fifties to 100. The result never drops below 10.
  const step = earned < 100 ? 10 : 50;
  return Math.min(REWARD_COST_RANGE.max, Math.max(10, Math.round(earned / step) * step));
}

/** The cheapest product, one from the middle and the dearest. */
export function suggestRewards(products: readonly RewardProduct[], pointsPerEuro: number): LoyaltyRewardRow[] {
  const priced = products.filter(({ price }) => price > 0).sort((a, b) => a.price - b.price);
  const last = priced.length - 1;

  // The Set removes repeated positions in short lists: five products give 0, 2 and 4, two give 0
  // and 1, one gives 0. For an empty list last is -1, no position finds a product and the result
  // is empty.
  return [...new Set([0, Math.floor(last / 2), last])].flatMap((position) => {
    const product = priced[position];

    return product
      ? [
          {
            ...newRewardRow(product.id, String(suggestRewardCost(product.price, pointsPerEuro))),
            isSuggested: true,
            isUntouched: true,
          },
        ]
      : [];
  });
}

/** "1 point par euro · Café 50 pts · Dessert 100 pts" */
export function describeRewardsCatalogue(
  pointsPerEuro: number,
  rewards: ReadonlyArray<{ name: string; cost: number }>,
): string {
  return [
    customerTranslate("{{p0}} point{{p1}} par euro", {
      p0: withComma(pointsPerEuro),
      p1: pointsPerEuro >= 2 ? "s" : "",
    }),
    ...[...rewards]
      .sort((a, b) => a.cost - b.cost)
      .map(({ name, cost }) => `${name} ${groupedNumber(cost)} ${customerTranslate("pts")}`),
  ].join(" · ");
}

/**
 * Whole amounts show no decimals and 1.5 becomes "1,50": the replacement adds a zero when only one
 * decimal is left.
 */
const moneyText = (amount: number) =>
  `${Number.isInteger(amount) ? amount : withComma(Number(amount.toFixed(2))).replace(/,(\d)$/, ",$10")} ${customerCurrencySymbol()}`;

/** The first round amount that brings a whole unit of money back: "20 € dépensés = 1 € offert". */
export function describeCashbackExample(percent: number): string {
  const rewardOf = (spent: number) => Math.round(spent * percent + 0.000000001) / 100;
  const worthwhile = [10, 20, 50, 100].filter((spent) => rewardOf(spent) >= 1);
  // At 3 percent, 50 brings back 1.50 and 100 brings back 3, so 100 is chosen as the first whole
  // reward. At 2.5 percent no reward is whole and 50 is used, with 1.25. At 0.5 percent none
  // reaches 1, which leaves 100.
  const spent = worthwhile.find((amount) => Number.isInteger(rewardOf(amount))) ?? worthwhile[0] ?? 100;
  return customerTranslate("{{p0}} dépensés = {{p1}} offert", { p0: moneyText(spent), p1: moneyText(rewardOf(spent)) });
}
