export {
  ACCENT_COLOR_PRESETS,
  applyBrandTheme,
  type BrandTheme,
  type ColorPreset,
  DEFAULT_BRAND_THEME,
  isDefaultBrandTheme,
  isHexColor,
  normalizeHexColor,
  PRIMARY_COLOR_PRESETS,
  RADIUS_PRESET_LABELS,
} from "./brandTheme";
export { brandThemeStore } from "./brandThemeStore";
export { themeStore } from "./themeStore";
