import { tr } from "@/i18n";
import type { SessionCustomer } from "@/tables/store/tableData";

/** The customer as orders of the table carry them. */
export function customerOrderFields(customer: SessionCustomer | null | undefined): {
  customerId?: string;
  customerName?: string;
  customerPhone?: string;
} {
  return {
    ...(customer?.id ? { customerId: customer.id } : {}),
    ...(customer?.name ? { customerName: customer.name } : {}),
    ...(customer?.phone ? { customerPhone: customer.phone } : {}),
  };
}

/** Null for a customer of whom nothing is known. Somebody without a name is called by their number. */
export function normalizeSessionCustomer(
  customer: Partial<SessionCustomer> | null | undefined,
): SessionCustomer | null {
  const [id, name, phone] = [customer?.id, customer?.name, customer?.phone].map((text) => text?.trim() ?? "");
  if (!id && !name && !phone) return null;
  return { ...(id ? { id } : {}), name: name || phone || "", ...(phone ? { phone } : {}) };
}

export const loyaltyPhoneWarning = (customer: SessionCustomer | null | undefined): string | null =>
  customer && !customer.phone ? tr("Sans téléphone : pas de fidélité") : null;
