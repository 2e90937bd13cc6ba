import { isRecord, toNumber } from "@/core/lib/json";

export type AcquisitionSource = "ONLINE" | "MANUAL" | "ORDER" | "IMPORT";

/** A customer's record. */
export interface Customer {
  id: string;
  name: string;
  phone: string | null;
  email: string | null;
  addressLine1: string | null;
  addressLine2: string | null;
  postalCode: string | null;
  city: string | null;
  notes: string | null;
  birthDate: string | null;
  /** Ids of the allergens to keep away from. */
  allergens: string[];
  customerGroupId: string | null;
  /** The group as the server joins it, for display. */
  customerGroup: { name: string } | null;
  orderCount: number;
  totalSpent: number;
  loyaltyPoints?: number | null;
  /** To marketing and to the loyalty program. */
  consentGiven: boolean;
  consentDate: string | null;
  anonymizedAt: string | null;
  acquisitionSource: AcquisitionSource;
  createdAt: string;
}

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

export interface CustomerOrder {
  id: string;
  orderNumber: string;
  displayOrderNumber?: string;
  createdAt: string;
  total: number;
  status?: string;
  paymentStatus?: string;
  /** What was given back of the total. */
  refundedAmount?: number;
  items: Array<{ productName: string; quantity: number; unitPrice: number }>;
}

export interface CustomerReservation {
  id: string;
  date: string;
  partySize: number;
  notes?: string | null;
  status: string;
}

/** A customer as the server sends it, with an amount spent that can be counted with. */
export function normalizeCustomer(value: unknown): Customer {
  if (!isRecord(value)) throw new Error("The answer holds no customer");
  return { ...(value as unknown as Customer), totalSpent: toNumber(value.totalSpent) };
}

const CONTACT_FIELDS = ["phone", "email", "addressLine1", "addressLine2", "postalCode", "city"] as const;

export function toCustomerRef(customer: Pick<Customer, "id" | "name"> & Partial<Customer>): CustomerRef {
  const ref: CustomerRef = { id: customer.id, name: customer.name, customerGroupId: customer.customerGroupId ?? null };

  for (const field of CONTACT_FIELDS) {
    const value = customer[field];
    if (value !== null && value !== undefined) ref[field] = value;
  }

  return ref;
}

/** "3 rue Haute, 69001 Lyon", or null without any address. */
export function formatCustomerAddressLine({
  addressLine1,
  postalCode,
  city,
}: Partial<Pick<Customer, "addressLine1" | "postalCode" | "city">>): string | null {
  const town = [postalCode, city].filter(Boolean).join(" ");
  return [addressLine1, town].filter(Boolean).join(", ") || null;
}
