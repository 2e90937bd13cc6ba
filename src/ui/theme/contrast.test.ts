// @vitest-environment node
import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { describe, expect, it } from "vitest";
import { ACCENT_COLOR_PRESETS, brandThemeCssVars, DEFAULT_BRAND_THEME, PRIMARY_COLOR_PRESETS } from "./brandTheme";

/** The theme's own colour declarations, computed as a browser does, for every brand colour that can be chosen. */
const css = readFileSync(fileURLToPath(new URL("../styles/theme.css", import.meta.url)), "utf8");

type Vars = Record<string, string>;
type Rgb = [number, number, number];

function variables(selector: string, source: string): Vars {
  const vars: Vars = {};

  for (const block of source.matchAll(new RegExp(`(?:^|\\n)\\s*${selector} \\{([^}]*)\\}`, "g"))) {
    for (const [, name, value] of (block[1] ?? "").matchAll(/(--[\w-]+):\s*([^;]+);/g)) vars[name ?? ""] = value ?? "";
  }

  return vars;
}

const supports = css.indexOf("@supports (color: oklch");
const older = css.indexOf("@supports not (color: color-mix");
const supportsEnd = css.indexOf("@theme inline");
const plain = css.slice(0, supports) + css.slice(supportsEnd);
const modern = css.slice(supports, older);
const unmixed = css.slice(older, supportsEnd);

const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);

const fromLinear = (value: number) => {
  const clipped = Math.min(1, Math.max(0, value));
  return clipped <= 0.0031308 ? clipped * 12.92 : 1.055 * clipped ** (1 / 2.4) - 0.055;
};

function toOklch(rgb: Rgb): [l: number, c: number, h: number] {
  const [r, g, b] = rgb.map(toLinear) as Rgb;
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const a = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const bb = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  return [0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s, Math.hypot(a, bb), Math.atan2(bb, a)];
}

function fromOklch([lightness, chroma, hue]: [number, number, number]): Rgb {
  const a = chroma * Math.cos(hue);
  const b = chroma * Math.sin(hue);
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;

  return [
    fromLinear(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s),
    fromLinear(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s),
    fromLinear(-0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s),
  ];
}

/** `0.44`, `l` or `min(l, 0.44)`. */
function component(text: string, own: Record<string, number>): number {
  const call = /^(min|max)\((.+), (.+)\)$/.exec(text);
  if (call) return Math[call[1] as "min" | "max"](component(call[2] ?? "", own), component(call[3] ?? "", own));
  return own[text] ?? Number(text);
}

const blend = (over: Rgb, under: Rgb, share: number): Rgb =>
  over.map((value, index) => value * share + (under[index] ?? 0) * (1 - share)) as Rgb;

function colour(value: string, vars: Vars): Rgb {
  const text = value.trim();
  if (text === "black") return [0, 0, 0];
  if (text === "white") return [1, 1, 1];

  const reference = /^var\((--[\w-]+)\)$/.exec(text);
  if (reference) return colour(vars[reference[1] ?? ""] ?? "", vars);

  const mixed = /^color-mix\(in srgb, (.+) (\d+)%, (\w+)\)$/.exec(text);
  if (mixed) return blend(colour(mixed[1] ?? "", vars), colour(mixed[3] ?? "", vars), Number(mixed[2]) / 100);

  const relative = /^oklch\(from (var\([\w-]+\)) (\S+|\w+\([^)]*\)) (\S+|\w+\([^)]*\)) h\)$/.exec(text);

  if (relative) {
    const [l, c, h] = toOklch(colour(relative[1] ?? "", vars));
    return fromOklch([component(relative[2] ?? "", { l, c }), component(relative[3] ?? "", { l, c }), h]);
  }

  if (!/^#[0-9a-f]{6}$/i.test(text)) throw new Error(`Not a colour this test understands: ${text}`);
  return [1, 3, 5].map((start) => Number.parseInt(text.slice(start, start + 2), 16) / 255) as Rgb;
}

function contrast(a: Rgb, b: Rgb): number {
  const [light, dark] = [a, b]
    .map((rgb) => 0.2126 * toLinear(rgb[0]) + 0.7152 * toLinear(rgb[1]) + 0.0722 * toLinear(rgb[2]))
    .sort((x, y) => y - x) as [number, number];

  return (light + 0.05) / (dark + 0.05);
}

const SURFACES = ["background", "surface", "surface-2"];
const TEXTS = [
  "main",
  "muted",
  "light",
  "primary-text",
  "action-text",
  "error",
  "success",
  "warning",
  "info",
  "varno-blue-700",
];
/** Badges and notices: a text on a thin layer of its own colour. */
const TINTS: Array<[text: string, tint: string, share: number]> = [
  ["action-text", "action", 0.1],
  ["success", "success", 0.1],
  ["warning", "warning-solid", 0.15],
  ["error", "error", 0.1],
  ["info", "info", 0.1],
];
const FILLS = [
  ["action-foreground", "action"],
  ["white", "action-strong"],
  ["white", "error-solid"],
  ["success-foreground", "success"],
  ["varno-green-900", "success-solid"],
  ["varno-green-900", "warning-solid"],
  ["white", "info-solid"],
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((number) => ["white", `accent-${number}`]),
];

function tooFaint(vars: Vars): string[] {
  const get = (name: string) => (name === "white" ? ([1, 1, 1] as Rgb) : colour(`var(--color-${name})`, vars));
  const pairs: Array<[string, Rgb, Rgb]> = [
    ...SURFACES.flatMap((surface) =>
      TEXTS.map((text): [string, Rgb, Rgb] => [`${text} on ${surface}`, get(text), get(surface)]),
    ),
    ...SURFACES.flatMap((surface) =>
      TINTS.map(([text, tint, share]): [string, Rgb, Rgb] => [
        `${text} on its tint over ${surface}`,
        get(text),
        blend(get(tint), get(surface), share),
      ]),
    ),
    ...FILLS.map(([text = "", fill = ""]): [string, Rgb, Rgb] => [`${text} on ${fill}`, get(text), get(fill)]),
  ];

  return pairs.flatMap(([name, text, under]) => {
    const ratio = contrast(text, under);
    return ratio < 4.5 ? [`${name}: ${ratio.toFixed(2)}`] : [];
  });
}

// Beside the colours on offer, the hardest that a restaurant can type in.
const ACCENTS = [
  null,
  ...ACCENT_COLOR_PRESETS.map((preset) => preset.value),
  "#000000",
  "#FFFFFF",
  "#FFFF00",
  "#0000FF",
  "#00FFFF",
];

describe.each([
  ["light", false],
  ["dark", true],
])("the %s theme", (_, dark) => {
  it.each(ACCENTS)("can be read with the accent %s", (accent) => {
    const { shared, light } = brandThemeCssVars({ ...DEFAULT_BRAND_THEME, accent });
    const vars = { ...variables(":root", plain), ...(dark ? variables(":root.dark", plain) : {}) };
    const newer = { ...variables(":root", modern), ...(dark ? variables(":root.dark", modern) : {}) };
    expect(Object.keys(newer)).not.toEqual([]);
    expect(tooFaint({ ...vars, ...newer, ...shared, ...(dark ? {} : light) })).toEqual([]);
    // A browser that cannot fix a colour's lightness mixes it instead: good for the colours on offer.
    if (!accent || ACCENT_COLOR_PRESETS.some((preset) => preset.value === accent))
      expect(tooFaint({ ...vars, ...shared, ...(dark ? {} : light) })).toEqual([]);
    // One that does not mix either has only the accent's darker shade, which is a little fainter on a tint.
    const oldest = { ...variables(":root", unmixed), ...(dark ? variables(":root.dark", unmixed) : {}) };
    expect(Object.keys(oldest)).not.toEqual([]);
    if (!accent || dark) expect(tooFaint({ ...vars, ...oldest, ...shared, ...(dark ? {} : light) })).toEqual([]);
  });
});

it("can be read in every base colour, however light", () => {
  for (const value of [...PRIMARY_COLOR_PRESETS.map((preset) => preset.value), "#FFFFFF", "#FFFF00", "#00FFFF"]) {
    const { light } = brandThemeCssVars({ ...DEFAULT_BRAND_THEME, primary: value });
    expect(tooFaint({ ...variables(":root", plain), ...variables(":root", modern), ...light })).toEqual([]);
  }
});
