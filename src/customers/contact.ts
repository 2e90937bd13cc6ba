import { isValidCustomerEmail } from "@/core/lib/emailAddress";
import { customerTranslate } from "./i18n";

export type ContactField = "name" | "phone" | "email";
export type ContactErrors = Partial<Record<ContactField, string>>;

/** Shown through the translator when the server refuses a customer with 409. */
export const DUPLICATE_CUSTOMER_MESSAGE = "Un client avec ce telephone ou cet email existe deja";

export const isValidCustomerPhone = (text: string): boolean => /^\+?[\d\s.()-]{6,20}$/.test(text.trim());

/** What is wrong with each field, in the order in which a single line of error picks its message. */
export function validateCustomerContact(name: string, phone: string, email: string): ContactErrors {
  return {
    ...(name.trim() ? {} : { name: customerTranslate("Le nom est obligatoire") }),
    ...(!phone.trim() || isValidCustomerPhone(phone)
      ? {}
      : { phone: customerTranslate("Numero de telephone invalide") }),
    ...(!email.trim() || isValidCustomerEmail(email) ? {} : { email: customerTranslate("Adresse email invalide") }),
  };
}

export const hasContactErrors = (errors: ContactErrors): boolean => Object.values(errors).some(Boolean);
