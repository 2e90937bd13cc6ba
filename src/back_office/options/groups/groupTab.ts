import type { AdminOptionGroup } from "../../shared/catalogue/records";

export interface GroupTabProps {
  group: AdminOptionGroup;
  onReload: () => Promise<void>;
}
