/** The compact customer that the till attaches to a cart or an order. */
export interface CustomerRef {
  id: string;
  name: string;
  phone?: string;
  email?: string;
  addressLine1?: string;
  addressLine2?: string;
  postalCode?: string;
  city?: string;
  customerGroupId?: string | null;
}

/** Members of a group get a percentage off, on the whole menu or on chosen categories and products. */
export interface CustomerGroup {
  id: string;
  name: string;
  discountPercent: number;
  scope: "ALL" | "SELECTION";
  categoryIds: string[];
  productIds: string[];
  /** False: no manual discount, promo code or loyalty use on top. */
  stackable: boolean;
  active: boolean;
  customerCount?: number;
}
