import { tr } from "@/i18n";
import { SettingsSection } from "@/ui/settings";
import { BOOKING_PROVIDERS, IntegrationProviderTiles } from "../integrations/IntegrationProviderTiles";

export const ReservationSection = () => (
  <SettingsSection
    footer={tr(
      "Ces services ne sont pas encore disponibles. Les réservations se saisissent en attendant depuis le module Réservations.",
    )}
  >
    <IntegrationProviderTiles providers={BOOKING_PROVIDERS()} />
  </SettingsSection>
);
