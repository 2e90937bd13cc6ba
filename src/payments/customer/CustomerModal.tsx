import type { CustomerRef } from "@/customers/records";

export interface CustomerModalProps {
  customer: CustomerRef | null | undefined;
  /** Called with null when the customer is removed. The dialog then closes itself. */
  onChange: (customer: CustomerRef | null) => void;
  onClose: () => void;
}

export function CustomerModal(_props: CustomerModalProps) {
  return null;
}
