import type { ServiceType } from "@/core/business/features";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { SERVICE_TYPE_OPTIONS, toggleServiceType } from "@/settings/device/preferenceOptions";
import { SettingsSection, SettingsSubview, SettingsToggleRow } from "@/ui/settings";
import type { BusinessFeaturesDraft } from "./useBusinessFeatures";

export function ServiceTypesView({
  features: { features, update },
  onBack,
}: {
  features: BusinessFeaturesDraft;
  onBack: () => void;
}) {
  const toggle = (key: ServiceType) => {
    const serviceTypes = toggleServiceType(features.serviceTypes, key);
    if (serviceTypes) update({ serviceTypes: serviceTypes as ServiceType[] });
    else toast(tr("Garde au moins un mode de service actif."), "info");
  };

  return (
    <SettingsSubview title={tr("Modes de service")} parent={tr("Ventes")} onBack={onBack}>
      <SettingsSection
        footer={tr("Au moins un mode doit rester actif. Ils déterminent les boutons proposés en haut de la caisse.")}
      >
        {SERVICE_TYPE_OPTIONS.map(({ key, label, description }) => (
          <SettingsToggleRow
            key={key}
            label={label}
            description={description}
            checked={features.serviceTypes.includes(key)}
            onChange={() => toggle(key)}
          />
        ))}
      </SettingsSection>
    </SettingsSubview>
  );
}
