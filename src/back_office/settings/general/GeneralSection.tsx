import { usePermissions } from "@/core/permissions/usePermissions";
import { AppearanceGroups } from "./AppearanceGroups";
import { CatalogDisplayGroups } from "./catalog/CatalogDisplayGroups";
import { ConnectedAccountGroup } from "./ConnectedAccountGroup";
import { DeviceIdentityGroup } from "./DeviceIdentityGroup";
import { OrderAutoCloseGroup } from "./OrderAutoCloseGroup";
import { PeripheralsGroup } from "./PeripheralsGroup";
import { SecuritySettings } from "./SecuritySettings";
import { TrainingModeGroup } from "./TrainingModeGroup";

/** The till in hand. */
export function GeneralSection() {
  const { can } = usePermissions();

  return (
    <>
      <DeviceIdentityGroup />
      <AppearanceGroups />
      <PeripheralsGroup />
      <CatalogDisplayGroups />
      <OrderAutoCloseGroup />
      {can("access_settings") && (
        <>
          <SecuritySettings />
          <TrainingModeGroup />
        </>
      )}
      <ConnectedAccountGroup />
    </>
  );
}
