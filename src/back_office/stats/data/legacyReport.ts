export interface LegacyProduct {
  name: string;
  quantity: number;
  /** Missing or 0 when the former till gave none. */
  unitPrice?: number;
  revenue: number;
  category?: string;
  subcategory?: string;
}

/** What the restaurant's former till had sold. */
export interface LegacyReport {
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
  products: LegacyProduct[];
  staff: Array<{ name: string; revenue: number }>;
}
