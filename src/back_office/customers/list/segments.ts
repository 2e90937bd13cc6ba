/*
 * Sorts customers into segments by their number of orders and holds the labels and styles that go
 * with each segment. customerSegment is the single place where the thresholds stand; countSegments
 * relies on it, so a count and a badge based on it agree. "all" is a choice for filtering, not a
 * segment a customer can fall into.
 */
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";

export type CustomerSegment = "all" | "new" | "occasional" | "regular" | "inactive";

interface SegmentChoice {
  id: CustomerSegment;
  /**
   * Labels are functions so that the translation is looked up when they are shown, not once when
   * the module loads.
   */
  label: () => string;
  badge: () => string;
  dot: string;
  badgeStyle: string;
}

/** How often customers came, from the number of their orders. */
export const CUSTOMER_SEGMENTS: readonly SegmentChoice[] = [
  { id: "all", label: () => customerTranslate("Tous"), badge: () => "", dot: "bg-main", badgeStyle: "" },
  {
    id: "new",
    label: () => customerTranslate("Nouveaux"),
    badge: () => customerTranslate("Nouveau"),
    dot: "bg-info-solid",
    badgeStyle: "bg-info-solid/10 text-info",
  },
  {
    id: "occasional",
    label: () => customerTranslate("Occasionnels"),
    badge: () => customerTranslate("Occasionnel"),
    dot: "bg-warning-solid",
    badgeStyle: "bg-warning-solid/15 text-warning",
  },
  {
    id: "regular",
    label: () => customerTranslate("Réguliers"),
    badge: () => customerTranslate("Régulier"),
    dot: "bg-success",
    badgeStyle: "bg-success/10 text-success",
  },
  {
    id: "inactive",
    label: () => customerTranslate("Inactifs"),
    badge: () => customerTranslate("Inactif"),
    dot: "bg-error-solid",
    badgeStyle: "bg-error/10 text-error",
  },
];

/**
 * 0 orders give "inactive", 1 "new", 2 "occasional", and 3 or more "regular". The date of the last
 * order plays no part.
 */
export function customerSegment({ orderCount }: Pick<Customer, "orderCount">): Exclude<CustomerSegment, "all"> {
  if (orderCount <= 0) return "inactive";
  if (orderCount === 1) return "new";
  return orderCount === 2 ? "occasional" : "regular";
}

export type SegmentCounts = Readonly<Record<CustomerSegment, number>>;

export function countSegments(customers: ReadonlyArray<Pick<Customer, "orderCount">>): SegmentCounts {
  // The four segments add up to all, because each customer falls into exactly one. Order counts of
  // 0, 1 and 5 give all 3, inactive 1, new 1 and regular 1. The keys must match the segment ids,
  // which index this object below.
  const counts = { all: customers.length, new: 0, occasional: 0, regular: 0, inactive: 0 };
  for (const customer of customers) counts[customerSegment(customer)] += 1;
  return counts;
}
