import type { CustomerRef } from "@/customers/records";

export interface CustomerPickerProps {
  customer: CustomerRef | null;
  /** Called with nothing when the customer is removed. */
  onChange: (customer: CustomerRef | null) => void;
  size?: "default" | "compact";
  autoOpen?: boolean;
}

export function CustomerPicker(_props: CustomerPickerProps) {
  return null;
}
