import { isRecord, type JsonRecord } from "@/core/lib/json";
import {
  clampCutFeedLines,
  clampFeedLines,
  KITCHEN_LAYOUT_DEFAULTS,
  type KitchenReceiptCustomization,
  PNG_DATA_URL,
  RECEIPT_LAYOUT_DEFAULTS,
  type ReceiptCustomization,
  resolveKitchenTextSize,
} from "./layouts";

const MAX_TITLE = 40;
const MAX_FOOTER = 200;

/** Printers get PNG images only. */
const pngLogo = (logo: unknown): string | null =>
  typeof logo === "string" && logo.startsWith(PNG_DATA_URL) ? logo : null;

const oneOf = <T extends string>(value: unknown, accepted: readonly T[], otherwise: T): T =>
  accepted.find((entry) => entry === value) ?? otherwise;

const textOr = (value: unknown, otherwise: string): string => (typeof value === "string" ? value : otherwise);

/** Each switch of the defaults: on or off only when exactly that was stored. */
function switches<Layout extends object>(defaults: Layout, stored: JsonRecord): Partial<Layout> {
  const flags = Object.entries(defaults).filter(([, value]) => typeof value === "boolean");

  return Object.fromEntries(
    flags.map(([name, on]) => [name, on ? stored[name] !== false : stored[name] === true]),
  ) as Partial<Layout>;
}

/** A layout as a screen, the server or this device hands it over, whatever it is, ready to be kept. */
export function normalizeReceiptCustomization(value: unknown): ReceiptCustomization {
  const defaults: ReceiptCustomization = { ...RECEIPT_LAYOUT_DEFAULTS };
  if (!isRecord(value)) return defaults;

  return {
    ...defaults,
    ...value,
    ...switches(RECEIPT_LAYOUT_DEFAULTS, value),
    logoDataUrl: pngLogo(value.logoDataUrl),
    paperWidth: value.paperWidth === "58" ? "58" : "80",
    headerTitle: textOr(value.headerTitle, defaults.headerTitle),
    headerSubtitle: textOr(value.headerSubtitle, defaults.headerSubtitle),
    footerMessage: textOr(value.footerMessage, defaults.footerMessage),
    legalNote: textOr(value.legalNote, defaults.legalNote),
    cutFeedLines: clampFeedLines(value.cutFeedLines),
    language: oneOf(value.language, ["fr", "en"], "auto"),
    charset: oneOf(value.charset, ["accents", "ascii"], "auto"),
    textSize: oneOf(value.textSize, ["small", "large"], "normal"),
    timeFormat: oneOf(value.timeFormat, ["12h"], "24h"),
    billTitle: textOr(value.billTitle, "").slice(0, MAX_TITLE),
    billFooterMessage: textOr(value.billFooterMessage, "").slice(0, MAX_FOOTER),
  };
}

function fromText<T>(text: string | null, read: (value: unknown) => T): T {
  try {
    return read(JSON.parse(text ?? "null"));
  } catch {
    return read(undefined);
  }
}

export const parseReceiptCustomization = (text: string | null): ReceiptCustomization =>
  fromText(text, normalizeReceiptCustomization);

export const normalizeKitchenReceiptCustomization = (
  layout: Partial<KitchenReceiptCustomization>,
): KitchenReceiptCustomization => ({
  ...KITCHEN_LAYOUT_DEFAULTS,
  ...layout,
  ...switches(KITCHEN_LAYOUT_DEFAULTS, layout as JsonRecord),
  cutFeedLines: clampCutFeedLines(layout.cutFeedLines, KITCHEN_LAYOUT_DEFAULTS.cutFeedLines),
  textSize: resolveKitchenTextSize(layout),
});

const readKitchenReceiptCustomization = (value: unknown): KitchenReceiptCustomization =>
  normalizeKitchenReceiptCustomization(isRecord(value) ? value : {});

export const parseKitchenReceiptCustomization = (text: string | null): KitchenReceiptCustomization =>
  fromText(text, readKitchenReceiptCustomization);
