import { asRecord } from "@/core/lib/json";
import { tr } from "@/i18n";

export type RadiusPreset = "sharp" | "default" | "round";

/** How a restaurant dresses its tills. A missing colour keeps the stylesheet's own. */
export interface BrandTheme {
  accent: string | null;
  primary: string | null;
  radius: RadiusPreset;
}

export const DEFAULT_BRAND_THEME: BrandTheme = { accent: null, primary: null, radius: "default" };

export interface ColorPreset {
  readonly label: string;
  readonly value: string;
}

const preset = (value: string, label: () => string): ColorPreset => ({
  value,
  get label() {
    return label();
  },
});

export const ACCENT_COLOR_PRESETS: readonly ColorPreset[] = [
  preset("#17B26A", () => tr("Vert VARNO")),
  preset("#E04848", () => tr("Rouge")),
  preset("#E8892B", () => tr("Orange")),
  preset("#C99A1D", () => tr("Or")),
  preset("#2B73D1", () => tr("Bleu")),
  preset("#7A5AF8", () => tr("Violet")),
  preset("#D6477F", () => tr("Rose")),
  preset("#475467", () => tr("Ardoise")),
];

export const PRIMARY_COLOR_PRESETS: readonly ColorPreset[] = [
  preset("#052E1C", () => tr("Forêt")),
  preset("#14213D", () => tr("Nuit")),
  preset("#4A1420", () => tr("Bordeaux")),
  preset("#1F2937", () => tr("Anthracite")),
  preset("#3B2417", () => tr("Chocolat")),
  preset("#2E1A47", () => tr("Aubergine")),
];

export const RADIUS_PRESET_LABELS: Readonly<Record<RadiusPreset, string>> = {
  get sharp() {
    return tr("Carrés");
  },
  get default() {
    return tr("Standard");
  },
  get round() {
    return tr("Arrondis");
  },
};

export const isHexColor = (text: string): boolean => /^#[0-9a-f]{6}$/i.test(text.trim());

export const normalizeHexColor = (text: string): string => text.trim().toUpperCase();

const toColor = (value: unknown): string | null =>
  typeof value === "string" && isHexColor(value) ? normalizeHexColor(value) : null;

export function normalizeBrandTheme(value: unknown): BrandTheme {
  const { accent, primary, radius } = asRecord(value);

  return {
    accent: toColor(accent),
    primary: toColor(primary),
    radius: radius === "sharp" || radius === "round" ? radius : "default",
  };
}

export const isDefaultBrandTheme = (theme: BrandTheme): boolean =>
  theme.accent === null && theme.primary === null && theme.radius === "default";

type Rgb = [red: number, green: number, blue: number];

const DARK_FOREGROUND = "#04150D";
const WHITE = "#FFFFFF";
const BLACK = "#000000";

const toRgb = (color: string): Rgb => {
  const value = Number.parseInt(color.trim().slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
};

function luminance(color: string): number {
  const [red, green, blue] = toRgb(color).map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Rgb;

  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The contrast ratio of two colours as accessibility rules count it: text needs 4.5. */
function contrastRatio(a: string, b: string): number {
  const [lighter, darker] = [luminance(a), luminance(b)].sort((x, y) => y - x) as [number, number];
  return (lighter + 0.05) / (darker + 0.05);
}

function mix(from: string, towards: string, share: number): string {
  const target = toRgb(towards);
  const channels = toRgb(from).map((channel, index) => Math.round(channel + ((target[index] ?? 0) - channel) * share));
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}

const foregroundOn = (color: string): string =>
  contrastRatio(color, DARK_FOREGROUND) >= contrastRatio(color, WHITE) ? DARK_FOREGROUND : WHITE;

/** A darker accent that white text can stand on. */
function strongShade(accent: string): string {
  let strong = mix(accent, BLACK, 0.2);
  for (let step = 1; step <= 8 && contrastRatio(strong, WHITE) < 4.5; step++)
    strong = mix(accent, BLACK, 0.2 + step * 0.08);
  return strong;
}

type CssVars = Record<string, string>;

function setColor(vars: CssVars, name: string, color: string) {
  vars[name] = color;
  vars[`${name}-rgb`] = toRgb(color).join(" ");
}

const BASE_RADII = { xs: 6, sm: 8, md: 12, lg: 14, xl: 20 } as const;
const RADIUS_SCALES: Readonly<Record<RadiusPreset, number>> = { sharp: 0.25, default: 1, round: 1.6 };

/** The custom properties that a brand theme overrides: in both themes, and in the light one only. */
export function brandThemeCssVars(theme: BrandTheme): { shared: CssVars; light: CssVars } {
  const shared: CssVars = {};
  const light: CssVars = {};

  if (theme.accent && isHexColor(theme.accent)) {
    const strong = strongShade(theme.accent);
    setColor(shared, "--color-action", theme.accent);
    setColor(shared, "--color-action-foreground", foregroundOn(theme.accent));
    setColor(shared, "--color-action-strong", strong);
    setColor(shared, "--color-link", strong);
  }

  if (theme.primary && isHexColor(theme.primary)) setColor(light, "--color-primary", theme.primary);

  if (theme.radius !== "default") {
    for (const [name, base] of Object.entries(BASE_RADII))
      shared[`--r-${name}`] = `${Math.round(base * RADIUS_SCALES[theme.radius])}px`;
  }

  return { shared, light };
}

function rule(selector: string, vars: CssVars): string {
  const properties = Object.entries(vars).map(([name, value]) => `${name}:${value}`);
  return properties.length > 0 ? `${selector}{${properties.join(";")}}` : "";
}

function brandThemeCss(theme: BrandTheme): string {
  const { shared, light } = brandThemeCssVars(theme);
  return [rule("html:root,html:root.dark", shared), rule("html:root:not(.dark)", light)].filter(Boolean).join("\n");
}

const STYLE_ID = "brand-theme";

export function applyBrandTheme(theme: BrandTheme): void {
  let style = document.getElementById(STYLE_ID);

  if (!style) {
    style = document.createElement("style");
    style.id = STYLE_ID;
    document.head.append(style);
  }

  style.textContent = brandThemeCss(theme);
}
