import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { authStore } from "@/core/session/authStore";
import { CustomersScope } from "../CustomersScope";
import { LoyaltyProgramSettings } from "./LoyaltyProgramSettings";

/** The program's editor. This till follows its switch at once, the others by the server's word. */
export function LoyaltySettingsSection() {
  const restaurantName = useStore(authStore, (state) => state.restaurantInfo?.name);

  return (
    <CustomersScope>
      {/* Beside the list of the settings it has half the room of the window. */}
      <div className="@container">
        <LoyaltyProgramSettings
          restaurantName={restaurantName}
          onSaved={({ enabled }) => businessStore.getState().applyFeaturesUpdate({ loyalty: enabled })}
        />
      </div>
    </CustomersScope>
  );
}
