export type ReceiptTextSize = "small" | "normal" | "large";
export type KitchenTextSize = ReceiptTextSize | "xlarge";

/** How this till lays out customer receipts and bills. */
export interface ReceiptCustomization {
  /** In millimetres. */
  paperWidth: "58" | "80";
  /** A PNG image; printers get no other kind. */
  logoDataUrl: string | null;
  showLogo: boolean;
  /** Empty: the restaurant's name. */
  headerTitle: string;
  headerSubtitle: string;
  footerMessage: string;
  legalNote: string;
  showAddress: boolean;
  showPhone: boolean;
  showSiret: boolean;
  showTvaNumber: boolean;
  showFiscalNumber: boolean;
  showVatBreakdown: boolean;
  showItemOptions: boolean;
  showItemNotes: boolean;
  /** The unit price without VAT, under each item. */
  showItemUnitHT: boolean;
  showPoweredBy: boolean;
  cutFeedLines: number;
  language: "auto" | "fr" | "en";
  /** Whether the printer knows accents. */
  charset: "auto" | "accents" | "ascii";
  textSize: ReceiptTextSize;
  timeFormat: "24h" | "12h";
  /** Print a slip for each part payment at a table. */
  partialPaymentReceipt: boolean;
  billShowHeader: boolean;
  billTitle: string;
  billFooterMessage: string;
  billShowVat: boolean;
  showCovers: boolean;
}

/** How this till lays out kitchen tickets. */
export interface KitchenReceiptCustomization {
  cutFeedLines: number;
  /** The older form of `textSize`. */
  largeText: boolean;
  textSize: KitchenTextSize;
  showOptions: boolean;
  showKitchenNote: boolean;
  showOrigin: boolean;
  showRouteDateTime: boolean;
  showFooterLineCount: boolean;
  showCovers: boolean;
  showOrderNumber: boolean;
  showTableNumber: boolean;
  showItemNotes: boolean;
}

export const RECEIPT_LAYOUT_DEFAULTS: Readonly<ReceiptCustomization> = {
  paperWidth: "80",
  logoDataUrl: null,
  showLogo: true,
  headerTitle: "",
  headerSubtitle: "",
  footerMessage: "Merci de votre visite !",
  legalNote: "Prix TTC - TVA incluse",
  showAddress: true,
  showPhone: true,
  showSiret: true,
  showTvaNumber: true,
  showFiscalNumber: true,
  showVatBreakdown: true,
  showItemOptions: true,
  showItemNotes: true,
  showItemUnitHT: true,
  showPoweredBy: true,
  cutFeedLines: 2,
  language: "auto",
  charset: "auto",
  textSize: "normal",
  timeFormat: "24h",
  partialPaymentReceipt: false,
  billShowHeader: true,
  billTitle: "",
  billFooterMessage: "",
  billShowVat: true,
  showCovers: false,
};

export const KITCHEN_LAYOUT_DEFAULTS: Readonly<KitchenReceiptCustomization> = {
  cutFeedLines: 6,
  largeText: true,
  textSize: "large",
  showOptions: true,
  showKitchenNote: true,
  showOrigin: true,
  showRouteDateTime: true,
  showFooterLineCount: true,
  showCovers: true,
  showOrderNumber: true,
  showTableNumber: true,
  showItemNotes: true,
};

/** How a logo begins that a printer can take. */
export const PNG_DATA_URL = "data:image/png;base64,";

const MAX_FEED_LINES = 12;

/** Empty lines before the cut, from whatever was stored or sent: 0 to 12, or the default when it is no number. */
export function clampCutFeedLines(value: unknown, fallback: number): number {
  const readable =
    value === null || typeof value === "number" || typeof value === "string" || typeof value === "boolean";
  const lines = readable ? Number(value) : Number.NaN;
  return Number.isFinite(lines) ? Math.min(MAX_FEED_LINES, Math.max(0, Math.round(lines))) : fallback;
}

/** The same for a customer receipt. */
export const clampFeedLines = (value: unknown): number =>
  clampCutFeedLines(value, RECEIPT_LAYOUT_DEFAULTS.cutFeedLines);

const KITCHEN_TEXT_SIZES: readonly unknown[] = ["small", "normal", "large", "xlarge"] satisfies KitchenTextSize[];

/** Layouts of old know only "large text" or not. */
export function resolveKitchenTextSize(
  layout: { textSize?: unknown; largeText?: unknown } | null | undefined,
): KitchenTextSize {
  if (KITCHEN_TEXT_SIZES.includes(layout?.textSize)) return layout?.textSize as KitchenTextSize;
  return layout?.largeText === false ? "normal" : "large";
}
