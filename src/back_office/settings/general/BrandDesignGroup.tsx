/*
 * Lets managers choose the till's colours and corner shapes. Values are read from brandThemeStore,
 * and the rows send partial changes through change, which has the store save them. Other users see
 * the same rows with a footer saying who may edit, and the reset row appears when there is
 * something to reset.
 */
import { RotateCcw } from "lucide-react";
import { useStore } from "zustand";
import { notifStore } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { SegmentedChoiceRow, SettingsRow, SettingsSection } from "@/ui/settings";
import {
  ACCENT_COLOR_PRESETS,
  type BrandTheme,
  brandThemeStore,
  DEFAULT_BRAND_THEME,
  isDefaultBrandTheme,
  PRIMARY_COLOR_PRESETS,
  RADIUS_PRESET_LABELS,
} from "@/ui/theme";
import { ColorPickerRow } from "./ColorPickerRow";

/**
 * The order in which the shapes are offered; the values also serve as keys into
 * RADIUS_PRESET_LABELS.
 */
const RADII = ["sharp", "default", "round"] as const;

/** The restaurant's colours and shapes, on all its tills at once. */
export function BrandDesignGroup() {
  const theme = useStore(brandThemeStore, (state) => state.theme);
  const { role, can } = usePermissions();
  // Role and permission are both required: a MANAGER without access_settings can look but not
  // change.
  const mayChange = (role === "ADMIN" || role === "MANAGER") && can("access_settings");

  // The permission is checked again here because the shapes row is not disabled for other users.
  // save answers with a falsy value when it fails, which raises the error message; success is
  // silent.
  const change = async (changes: Partial<BrandTheme>) => {
    if (mayChange && !(await brandThemeStore.getState().save(changes)))
      notifStore.getState().addNotif(tr("Enregistrement impossible"), "error");
  };

  return (
    <SettingsSection
      title={tr("Design de la caisse")}
      footer={
        mayChange
          ? tr(
              "Ces couleurs et ces formes s'appliquent à toutes les caisses de ton établissement, en clair comme en sombre (la couleur de base : en clair seulement).",
            )
          : tr("Seul un responsable peut modifier le design de l'établissement.")
      }
    >
      <ColorPickerRow
        label={tr("Couleur principale")}
        value={theme.accent}
        presets={ACCENT_COLOR_PRESETS}
        disabled={!mayChange}
        onChange={(accent) => void change({ accent })}
      />
      <ColorPickerRow
        label={tr("Couleur de base")}
        value={theme.primary}
        presets={PRIMARY_COLOR_PRESETS}
        disabled={!mayChange}
        onChange={(primary) => void change({ primary })}
      />
      <SegmentedChoiceRow
        label={tr("Formes")}
        options={RADII.map((value) => ({ value, label: RADIUS_PRESET_LABELS[value] }))}
        value={theme.radius}
        onChange={(radius) => void change({ radius })}
      />
      {mayChange && !isDefaultBrandTheme(theme) && (
        <SettingsRow
          icon={<RotateCcw aria-hidden size={20} />}
          label={tr("Revenir au design VARNO")}
          onClick={() => void change(DEFAULT_BRAND_THEME)}
        />
      )}
    </SettingsSection>
  );
}
