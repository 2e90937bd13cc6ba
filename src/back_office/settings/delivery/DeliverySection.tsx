/*
 * Loads the delivery connection once and hands the same state to the panels that edit, save and
 * test it.
 */
import { tr } from "@/i18n";
import { SettingsLoader } from "@/ui/settings";
import { DeliveryCredentialsForm } from "./DeliveryCredentialsForm";
import { DeliveryPlatformPicker } from "./DeliveryPlatformPicker";
import { DeliveryWebhookPanel } from "./DeliveryWebhookPanel";
import { useDeliveryConfig } from "./useDeliveryConfig";

/** The one outside platform whose orders the restaurant takes. */
export function DeliverySection() {
  // Called here and not in each panel, since every call would hold its own saving and busy flags
  // and its own revealed secret.
  const delivery = useDeliveryConfig();

  return (
    <SettingsLoader
      of={delivery}
      title={tr("Livraison")}
      failure={tr("Impossible de charger la configuration livraison")}
    >
      {({ config }) => (
        <>
          <DeliveryPlatformPicker delivery={delivery} />
          <DeliveryCredentialsForm delivery={delivery} />
          {config && <DeliveryWebhookPanel delivery={delivery} config={config} />}
        </>
      )}
    </SettingsLoader>
  );
}
