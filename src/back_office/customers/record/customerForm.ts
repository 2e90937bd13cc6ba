import type { CustomerChanges } from "@/customers/customerService";
import type { Customer } from "@/customers/records";

const TEXTS = ["phone", "email", "notes", "addressLine1", "addressLine2", "postalCode", "city"] as const;
type TextField = (typeof TEXTS)[number];

/** A customer's record as it is being typed. */
export type CustomerForm = Record<TextField | "name" | "birthDate", string> & { allergens: string[] };

export function toCustomerForm(customer: Customer): CustomerForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, customer[field] ?? ""])) as Record<TextField, string>;
  return { ...texts, name: customer.name, birthDate: customer.birthDate?.slice(0, 10) ?? "", allergens: customer.allergens ?? [] };
}

/** What was edited. Another till may have changed the rest meanwhile: the register saves addresses of its own. */
export function customerEdits(before: CustomerForm, form: CustomerForm): CustomerChanges {
  const edits: CustomerChanges = {};
  for (const field of TEXTS) if (form[field].trim() !== before[field].trim()) edits[field] = form[field].trim() || null;
  if (form.name.trim() !== before.name) edits.name = form.name.trim();
  if (form.birthDate !== before.birthDate) edits.birthDate = form.birthDate || null;
  if (form.allergens.join() !== before.allergens.join()) edits.allergens = form.allergens;
  return edits;
}
