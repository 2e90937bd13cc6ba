export {
  ACCENT_COLOR_PRESETS,
  applyBrandTheme,
  type BrandTheme,
  brandThemeCssVars,
  type ColorPreset,
  DEFAULT_BRAND_THEME,
  isDefaultBrandTheme,
  isHexColor,
  normalizeBrandTheme,
  normalizeHexColor,
  PRIMARY_COLOR_PRESETS,
  RADIUS_PRESET_LABELS,
  type RadiusPreset,
} from "./brandTheme";
export { brandThemeStore } from "./brandThemeStore";
export { type Theme, themeStore } from "./themeStore";
