import { usePermissions } from "@/core/permissions/usePermissions";
import { CustomerGroupsSection } from "./groups/CustomerGroupsSection";
import { LoyaltySettingsSection } from "./program/LoyaltySettingsSection";

/** The customers' section of the settings. Groups need a right of their own. */
export function LoyaltyAndGroupsSection() {
  const { can } = usePermissions();

  return (
    <div className="flex flex-col gap-8">
      <LoyaltySettingsSection />
      {can("manage_customer_groups") && <CustomerGroupsSection />}
    </div>
  );
}
