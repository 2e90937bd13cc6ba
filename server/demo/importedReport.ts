/*
 * Makes up a sales report for the 60 days next to a given first day, as a till used earlier would
 * have left it. Daily takings are computed first, their sum becomes the revenue, and VAT,
 * discounts, products and staff are all derived from that one sum. Nothing is random, so the same
 * first day gives the same report.
 */
import { round2 } from "@/core/lib/money";
import { shiftDateKey } from "@/core/time";
import type { ImportedReport } from "../stats/imported";

const DAYS = 60;

/**
 * The shares add up to 1, so the product lines cover the whole revenue. Quantities are rounded: of
 * 10000 in revenue the burger gets 2000, and 2000 / 15.5 is written as 129.
 */
const SOLD: ReadonlyArray<readonly [name: string, category: string, unitPrice: number, share: number]> = [
  ["Burger du Comptoir", "Plats", 15.5, 0.2],
  ["Entrecôte grillée 300 g", "Plats", 24, 0.17],
  ["Salade César", "Plats", 14, 0.13],
  ["Plat du jour", "Plats", 15, 0.16],
  ["Fondant au chocolat", "Desserts", 8, 0.08],
  ["Crème brûlée à la vanille", "Desserts", 7.5, 0.06],
  ["Verre de vin", "Boissons", 5.5, 0.1],
  ["Expresso", "Boissons", 2, 0.05],
  ["Eau minérale 50 cl", "Boissons", 4, 0.05],
];
/**
 * These shares add up to 1 as well.
 */
const STAFF: ReadonlyArray<readonly [name: string, share: number]> = [
  ["Léa", 0.45],
  ["Hugo", 0.33],
  ["Karim", 0.22],
];

/** What the restaurant sold on its former till, until the day before its first sale here. */
export function importedReport(firstDayHere: string): Omit<ImportedReport, "id"> {
  // The offsets run from 60 down to 1, never 0, so the first day here is not in the report.
  const days = Array.from({ length: DAYS }, (_, index) => shiftDateKey(firstDayHere, DAYS - index)).map((date) => {
    // Noon UTC keeps the weekday that of the date itself. Friday the 13th gives (620 + 5 * 85) *
    // (0.9 + 0.11) = 1055.45.
    const weekday = new Date(`${date}T12:00:00Z`).getUTCDay();
    // Closed on Sundays, fuller towards the end of the week, and never twice the same.
    const revenue =
      weekday === 0 ? 0 : round2((620 + weekday * 85) * (0.9 + ((Number(date.slice(-2)) * 7) % 20) / 100));

    return { date, revenue };
  });
  const revenue = round2(days.reduce((sum, day) => sum + day.revenue, 0));
  const discounts = round2(revenue * 0.02);
  // VAT is later taken as the difference, so net and VAT add up to the revenue again: 1110 splits
  // into 1000 and 110.
  const netRevenue = round2(revenue / 1.11);

  return {
    source: "Ancienne caisse",
    periodFrom: days[0]?.date ?? firstDayHere,
    periodTo: days.at(-1)?.date ?? firstDayHere,
    currency: "EUR",
    revenue,
    netRevenue,
    vat: round2(revenue - netRevenue),
    ordersCount: Math.round(revenue / 41),
    discounts,
    revenueBeforeDiscounts: round2(revenue + discounts),
    days,
    products: SOLD.map(([name, category, unitPrice, share]) => ({
      name,
      quantity: Math.round((revenue * share) / unitPrice),
      unitPrice,
      revenue: round2(revenue * share),
      category,
      subcategory: "",
    })),
    staff: STAFF.map(([name, share]) => ({ name, revenue: round2(revenue * share) })),
  };
}
