import type { CustomerChanges } from "@/customers/customerService";
import type { Customer } from "@/customers/records";

const TEXTS = ["phone", "email", "notes", "addressLine1", "addressLine2", "postalCode", "city"] as const;
type TextField = (typeof TEXTS)[number];

/** A customer's record as it is being typed. */
export type CustomerForm = Record<TextField | "name" | "birthDate", string> & { allergens: string[] };

export function toCustomerForm(customer: Customer): CustomerForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, customer[field] ?? ""])) as Record<TextField, string>;

  return {
    ...texts,
    name: customer.name,
    birthDate: customer.birthDate?.slice(0, 10) ?? "",
    allergens: customer.allergens ?? [],
  };
}

/** The record as it is saved: trimmed, and what is left blank is none. */
export const customerPayload = (form: CustomerForm): CustomerChanges => ({
  ...Object.fromEntries(TEXTS.map((field) => [field, form[field].trim() || null])),
  name: form.name.trim(),
  birthDate: form.birthDate || null,
  allergens: form.allergens,
});
