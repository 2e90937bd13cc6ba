import type { CustomerGroup } from "@/customers/records";

export interface CustomerGroupDialogProps {
  groups: readonly CustomerGroup[];
  onClose: () => void;
}

export function CustomerGroupDialog(_props: CustomerGroupDialogProps) {
  return null;
}
