/*
 * Holds the shapes of an imported till report and of a kiosk review, and sums up the reviews of a
 * period. The question's dates become a span of business days, the reviews of that span are read
 * once, and the overall share, the tag counts and the figures per dish all come from that one
 * list.
 */
import type { Store } from "../kernel/store";
import { RestaurantClock, type StatsQuestion } from "./period";

/** The figures of the till that the restaurant had before. */
export interface ImportedReport {
  id: string;
  source: string;
  periodFrom: string;
  periodTo: string;
  currency: string;
  revenue: number;
  netRevenue: number;
  vat: number;
  ordersCount: number;
  discounts: number;
  revenueBeforeDiscounts: number;
  days: Array<{ date: string; revenue: number }>;
  products: Array<{
    name: string;
    quantity: number;
    unitPrice: number;
    revenue: number;
    category: string;
    subcategory: string;
  }>;
  staff: Array<{ name: string; revenue: number }>;
}

/** What a customer said at a kiosk after the order. */
export interface ReviewRecord {
  id: string;
  dish: string;
  isGood: boolean;
  tags: string[];
  createdAt: string;
}

/**
 * Ties keep the order in which the tags first appeared, since the map keeps insertion order and
 * the sort is stable.
 */
const counted = (tags: readonly string[]) => {
  const counts = new Map<string, number>();
  for (const tag of tags) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  return [...counts].map(([tag, count]) => ({ tag, count })).sort((a, b) => b.count - a.count);
};

export function satisfaction(store: Store, restaurantId: string, { from, to }: StatsQuestion) {
  // Only the dates are passed on, so hours in the question have no effect here.
  const { start, end } = new RestaurantClock(store, restaurantId).spanOf({ from, to });
  const reviews = store
    .kind<ReviewRecord>("review")
    .list(restaurantId, { from: new Date(start).toISOString(), to: new Date(end).toISOString() });

  const ratio = (list: readonly ReviewRecord[]) => {
    const up = list.filter(({ isGood }) => isGood).length;
    // Without reviews the percentage is null rather than NaN from 0 / 0; 2 good ones of 3 give 67.
    return { up, down: list.length - up, percent: list.length > 0 ? Math.round((up / list.length) * 100) : null };
  };

  const dishes = [...new Set(reviews.map(({ dish }) => dish))].map((name) => ({
    name,
    ...ratio(reviews.filter(({ dish }) => dish === name)),
  }));

  return {
    total: reviews.length,
    ...ratio(reviews),
    compliments: counted(reviews.filter(({ isGood }) => isGood).flatMap(({ tags }) => tags)),
    improvements: counted(reviews.filter(({ isGood }) => !isGood).flatMap(({ tags }) => tags)),
    dishes: dishes.sort((a, b) => b.up + b.down - a.up - a.down),
  };
}
