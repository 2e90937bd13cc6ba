/*
 * Offers the switch for taking delivery orders and the list of platforms. Both change the shared
 * draft and save nothing themselves: the button in the credentials form sends them. The footer
 * about no connected platform depends on the saved `config`, not on the draft.
 */
import { Check } from "lucide-react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { DELIVERY_PLATFORMS } from "./deliveryConfig";
import type { DeliverySettings } from "./useDeliveryConfig";

export function DeliveryPlatformPicker({
  delivery: { config, platform, form, edit, choosePlatform },
}: {
  delivery: DeliverySettings;
}) {
  // The tick follows `platform`, the one being set up, rather than `config.source`, so it can
  // stand on a platform that isn't saved yet.
  return (
    <>
      <SettingsSection
        title={tr("Livraison")}
        footer={!config && tr("Aucune plateforme n'est encore connectée : choisis-en une puis enregistre.")}
      >
        <SettingsToggleRow
          label={tr("Réception des commandes livraison")}
          description={tr("Désactive pour ignorer les commandes envoyées par la plateforme.")}
          checked={form.active}
          onChange={(active) => edit({ active })}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Plateforme")}
        footer={tr("Une seule plateforme peut être connectée à la fois par restaurant.")}
      >
        {DELIVERY_PLATFORMS().map(({ id, label }) => (
          <SettingsRow key={id} label={label} onClick={() => choosePlatform(id)}>
            {id === platform && (
              <Check role="img" aria-label={tr("Plateforme choisie")} size={20} className="text-action-text" />
            )}
          </SettingsRow>
        ))}
      </SettingsSection>
    </>
  );
}
