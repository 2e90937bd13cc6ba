import * as z from "zod/mini";
import { figure, figureOrZero, ifKnown, listOf, text, textOrEmpty } from "./fields";

const legacyProduct = z.object({
  name: textOrEmpty,
  quantity: figureOrZero,
  /** Missing or 0 when the former till gave none. */
  unitPrice: ifKnown(figure),
  revenue: figureOrZero,
  category: ifKnown(text),
  subcategory: ifKnown(text),
});

export type LegacyProduct = z.infer<typeof legacyProduct>;

export const legacyReport = z.object({
  id: textOrEmpty,
  source: textOrEmpty,
  periodFrom: z.string(),
  periodTo: z.string(),
  currency: ifKnown(text),
  revenue: figureOrZero,
  netRevenue: figureOrZero,
  vat: figureOrZero,
  ordersCount: figureOrZero,
  discounts: figureOrZero,
  revenueBeforeDiscounts: figureOrZero,
  days: listOf(z.object({ date: z.string(), revenue: figureOrZero })),
  products: listOf(legacyProduct),
  staff: listOf(z.object({ name: textOrEmpty, revenue: figureOrZero })),
});
/** What the restaurant's former till had sold. */
export type LegacyReport = z.infer<typeof legacyReport>;
