import type { CustomerRef } from "../records";

export interface CustomerSelectProps {
  customer: CustomerRef | null | undefined;
  /** Called with null when the customer is removed. */
  onChange: (customer: CustomerRef | null) => void;
  size?: "default" | "compact";
  /** Open the search at once. */
  autoOpen?: boolean;
}

export function CustomerSelect(_props: CustomerSelectProps) {
  return null;
}
