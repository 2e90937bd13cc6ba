/*
 * Gathers the settings for how the till looks on this device. The theme is read from themeStore,
 * and the floating buttons and the tracking tab from deviceSettingsStore; their rows call the
 * stores' setters directly, with no draft or save bar in between. The brand design sits among them
 * as a group of its own, and the language row leads to another settings section instead of
 * changing the language in place.
 */
import { Monitor, Moon, Sun } from "lucide-react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { getLanguage, i18n, tr } from "@/i18n";
import { keyedText } from "@/i18n/keyed";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { LanguageFlag } from "@/ui/kit";
import { SegmentedChoiceRow, SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { themeStore } from "@/ui/theme";
import { guardedNavigate } from "@/ui/unsaved";
import { LanguageMenuToggle } from "../account/LanguageSection";
import { BrandDesignGroup } from "./BrandDesignGroup";

/**
 * Shows the present language with its flag. Leaving for the language section goes through
 * guardedNavigate, because the move would otherwise take unsaved edits off the screen without
 * asking.
 */
function LanguageGroup() {
  const navigate = useNavigate();
  // i18n.language is a code; getLanguage gives the entry whose code picks the flag and whose label
  // is displayed.
  const language = getLanguage(i18n.language);

  return (
    <SettingsSection
      title={tr("Langue")}
      footer={tr("Les langues s'affichent dans l'en-tête, sous forme de drapeaux, pour changer de langue en un geste.")}
    >
      <SettingsRow
        label={tr("Langue de l'interface")}
        onClick={() => guardedNavigate(() => void navigate("/settings?section=langue"))}
      >
        <LanguageFlag code={language.code} />
        {language.label}
      </SettingsRow>
      <LanguageMenuToggle />
    </SettingsSection>
  );
}

/** What this device's screen looks like, and what stands on it. */
export function AppearanceGroups() {
  const { theme, setTheme } = useStore(themeStore);
  // Values and setters come from the same store, so a switch redraws from what was stored rather
  // than from a local copy.
  const {
    showKeyboardButton,
    setShowKeyboardButton,
    showAssistantButton,
    setShowAssistantButton,
    showTrackingTab,
    setShowTrackingTab,
  } = useStore(deviceSettingsStore);

  return (
    <>
      <SettingsSection title={tr("Apparence")}>
        <SegmentedChoiceRow
          label={tr("Thème")}
          options={[
            { value: "light", label: keyedText("settings.light"), icon: <Sun aria-hidden size={18} /> },
            { value: "dark", label: keyedText("settings.dark"), icon: <Moon aria-hidden size={18} /> },
            { value: "system", label: keyedText("settings.system"), icon: <Monitor aria-hidden size={18} /> },
          ]}
          value={theme}
          onChange={setTheme}
        />
      </SettingsSection>
      <BrandDesignGroup />
      <LanguageGroup />
      <SettingsSection
        title={tr("Boutons flottants")}
        footer={tr("Ces boutons s'affichent en bas à droite de l'écran. Ils se décalent à côté d'un panneau ouvert.")}
      >
        <SettingsToggleRow
          label={tr("Clavier à l'écran")}
          checked={showKeyboardButton}
          onChange={setShowKeyboardButton}
        />
        <SettingsToggleRow
          label={tr("Assistant VARNO IA")}
          checked={showAssistantButton}
          onChange={setShowAssistantButton}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Navigation")}
        footer={tr("Désactivé, l'onglet Suivi disparaît : la commande part directement en préparation une fois payée.")}
      >
        <SettingsToggleRow
          label={tr("Onglet Suivi des commandes")}
          checked={showTrackingTab}
          onChange={setShowTrackingTab}
        />
      </SettingsSection>
    </>
  );
}
