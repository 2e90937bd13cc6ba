import {
  clampCutFeedLines,
  clampFeedLines,
  KITCHEN_LAYOUT_DEFAULTS,
  type KitchenReceiptCustomization,
  RECEIPT_LAYOUT_DEFAULTS,
  type ReceiptCustomization,
  type ReceiptTextSize,
  resolveKitchenTextSize,
} from "@/settings/receipts/layouts";
import type { PrintPayload } from "../model/printPayload";
import type { ReceiptFormat } from "../model/receiptBuilder";

/** The whole layout of a payload that may bring only a part of it. */
export function effectiveReceiptCustomization({
  receiptCustomization,
}: Pick<PrintPayload, "receiptCustomization">): ReceiptCustomization {
  return {
    ...RECEIPT_LAYOUT_DEFAULTS,
    ...receiptCustomization,
    cutFeedLines: clampFeedLines(receiptCustomization?.cutFeedLines),
  };
}

export function effectiveKitchenCustomization({
  kitchenReceiptCustomization: given,
}: Pick<PrintPayload, "kitchenReceiptCustomization">): KitchenReceiptCustomization {
  return {
    largeText: given?.largeText !== false,
    textSize: resolveKitchenTextSize(given),
    cutFeedLines: clampCutFeedLines(given?.cutFeedLines ?? undefined, KITCHEN_LAYOUT_DEFAULTS.cutFeedLines),
    showOptions: given?.showOptions !== false,
    showKitchenNote: given?.showKitchenNote !== false,
    showOrigin: given?.showOrigin !== false,
    showRouteDateTime: given?.showRouteDateTime !== false,
    showFooterLineCount: given?.showFooterLineCount !== false,
    showCovers: given?.showCovers !== false,
    showOrderNumber: given?.showOrderNumber !== false,
    showTableNumber: given?.showTableNumber !== false,
    showItemNotes: given?.showItemNotes !== false,
  };
}

const CURRENCY_LABELS: Readonly<Record<ReceiptFormat["charset"], Readonly<Record<string, string>>>> = {
  accents: { EUR: "€", USD: "$", GBP: "£" },
  ascii: { EUR: "EUR", USD: "$", GBP: "GBP" },
};

export interface ReceiptLocaleChoice {
  currency?: string | null;
  /** Anything but "fr" and "en" goes by the currency. */
  language?: string | null;
  charset?: string | null;
  textSize?: ReceiptTextSize | null;
  isKitchen?: boolean;
  isReport?: boolean;
}

function textSizeOf({ textSize, isKitchen, isReport }: ReceiptLocaleChoice): ReceiptTextSize {
  if (isReport || !textSize) return "normal";
  return isKitchen && textSize !== "small" ? "normal" : textSize;
}

export function resolveReceiptLocale(choice: ReceiptLocaleChoice): ReceiptFormat {
  const { currency, language, charset } = choice;
  const code = (currency || "EUR").toUpperCase();
  const usual =
    code === "EUR"
      ? ({ language: "fr", charset: "accents" } as const)
      : ({ language: "en", charset: "ascii" } as const);
  const letters = charset === "accents" || charset === "ascii" ? charset : usual.charset;

  return {
    language: language === "fr" || language === "en" ? language : usual.language,
    charset: letters,
    currencyLabel: CURRENCY_LABELS[letters][code] ?? code,
    textSize: textSizeOf(choice),
  };
}

/** How a payload is to be printed. A kitchen ticket sets its larger sizes itself, line by line. */
export function resolveReceiptFormat(payload: PrintPayload): ReceiptFormat {
  const { language, charset, textSize } = effectiveReceiptCustomization(payload);
  const isKitchen = payload.isKitchenReceipt === true;
  const kitchenSize = resolveKitchenTextSize(payload.kitchenReceiptCustomization) === "small" ? "small" : "normal";

  return resolveReceiptLocale({
    currency: payload.currency,
    language,
    charset,
    textSize: isKitchen ? kitchenSize : textSize,
    isKitchen,
    isReport: payload.isXReport === true || payload.isZReport === true,
  });
}

/** Characters per line on paper of this width. */
export const paperColumns = (paperWidth: string | undefined): 32 | 48 => (paperWidth === "58" ? 32 : 48);

/** The same for a target that has a small font. Only tests call it. */
export function receiptColumns(paperWidth: string | undefined, textSize: ReceiptTextSize = "normal"): number {
  const columns = paperColumns(paperWidth);
  return textSize === "small" ? Math.round((columns * 4) / 3) : columns;
}
