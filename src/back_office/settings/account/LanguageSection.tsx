import { Check } from "lucide-react";
import { useStore } from "zustand";
import { getLanguage, i18n, LANGUAGES, tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { chooseLanguage, LanguageFlag } from "@/ui/kit";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";

export function LanguageMenuToggle() {
  const isOn = useStore(deviceSettingsStore, (state) => state.showLanguageSwitcher);

  return (
    <SettingsToggleRow
      label={tr("Sélecteur de langue dans l'en-tête")}
      checked={isOn}
      onChange={deviceSettingsStore.getState().setShowLanguageSwitcher}
    />
  );
}

export function LanguageSection() {
  const current = getLanguage(i18n.language);

  return (
    <>
      <SettingsSection
        title={tr("Langue de l'interface")}
        footer={tr("Choisissez la langue de cet appareil. Elle s'applique tout de suite, sans redémarrer.")}
      >
        {LANGUAGES.map((language) => (
          <SettingsRow
            key={language.code}
            icon={<LanguageFlag code={language.code} />}
            label={language.label}
            onClick={() => chooseLanguage(language.code)}
          >
            {language === current && (
              <Check role="img" aria-label={tr("Langue active")} size={20} className="text-action-text" />
            )}
          </SettingsRow>
        ))}
      </SettingsSection>
      <SettingsSection
        title={tr("En-tête")}
        footer={tr("Affiche un menu de langue dans l'en-tête pour changer de langue en un geste.")}
      >
        <LanguageMenuToggle />
      </SettingsSection>
    </>
  );
}
