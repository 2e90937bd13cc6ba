/*
 * Lays out the establishment settings. The identity and hours drafts are created here, shown
 * through loaders that hand their values to the editing groups, and passed together to one save
 * bar. The currency, time zone and closure groups take no props and look after their own values.
 */
import { tr } from "@/i18n";
import { SettingsLoader, SettingsSaveBar } from "@/ui/settings";
import { IdentityGroups } from "./IdentityGroups";
import { CurrencyGroup, TimeZoneGroup } from "./MoneyAndTimeGroups";
import { useOpeningHours } from "./openingHours";
import { OpeningHoursGroup } from "./OpeningHoursGroup";
import { useRestaurantIdentity } from "./restaurantIdentity";
import { SpecialClosures } from "./SpecialClosures";

/**
 * Who the restaurant is, its money and its hours. Identity and hours wait for the save bar; the rest applies at once.
 */
export function EstablishmentSection() {
  // The same draft objects go to the loaders and to the save bar, so what a group edits is what
  // the bar saves.
  const identity = useRestaurantIdentity();
  const hours = useOpeningHours();

  return (
    <>
      <SettingsLoader of={identity} title={tr("Identité")}>
        {(values) => <IdentityGroups values={values} onEdit={identity.edit} />}
      </SettingsLoader>
      <CurrencyGroup />
      <TimeZoneGroup />
      <SettingsLoader of={hours} title={tr("Horaires d'ouverture")} failure={tr("Impossible de charger les horaires")}>
        {(week) => <OpeningHoursGroup week={week} onEdit={hours.edit} />}
      </SettingsLoader>
      <SpecialClosures />
      <SettingsSaveBar drafts={[identity, hours]} />
    </>
  );
}
