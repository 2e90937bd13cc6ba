import type { CustomerGroup } from "@/customers/records";

/** The restaurant's customer groups, loaded once when the screen is shown. */
export function useCustomerGroups(): readonly CustomerGroup[] {
  return [];
}
