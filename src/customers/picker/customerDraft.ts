/**
 * Holds the new customer's form as typed, with empty text for what is missing, and its blank
 * start.
 */
export interface CustomerDraft {
  name: string;
  phone: string;
  email: string;
  addressLine1: string;
  addressLine2: string;
  postalCode: string;
  city: string;
  consentGiven: boolean;
}

export const EMPTY_CUSTOMER_DRAFT: Readonly<CustomerDraft> = {
  name: "",
  phone: "",
  email: "",
  addressLine1: "",
  addressLine2: "",
  postalCode: "",
  city: "",
  consentGiven: false,
};
