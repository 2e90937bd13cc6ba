/*
 * Gathers the restaurant id, the features in use and the user's permissions, and hands them to
 * CustomerRecord as plain props inside CustomersScope.
 */
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { CustomersScope } from "../CustomersScope";
import { CustomerRecord } from "./CustomerRecord";

/** The record for whoever is signed in: their rights, and what this restaurant uses. */
export function CustomerDetailPage() {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const { loyalty, reservations } = useStore(businessStore, (state) => state.features);
  const { can } = usePermissions();
  // Stands after the hooks, since React needs them to run in the same order on every render.
  // Without a restaurant id nothing is shown.
  if (!restaurantId) return null;

  return (
    <CustomersScope>
      <CustomerRecord
        restaurantId={restaurantId}
        backPath="/customers"
        canManageCustomerPrivacy={can("manage_customer_privacy")}
        canAdjustLoyalty={can("manage_loyalty")}
        loyaltyFeatureEnabled={loyalty}
        reservationsFeatureEnabled={reservations}
      />
    </CustomersScope>
  );
}
