import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { requireNativePlugin } from "@/core/platform/nativePlugins";
import { isAndroidPhoneShell } from "@/core/platform/platform";
import { readPrinterAddress, withPaperWidth } from "@/core/platform/printerAddress";
import { getCurrency, i18n, inLanguage, tr } from "@/i18n";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { PrintPayload } from "../model/printPayload";
import { encodeBase64Bytes } from "../render/escpos/encodeBase64Bytes";
import { fitPageToContent, receiptHtmlDocument } from "../render/html/htmlDocument";
import { receiptBytes, testPageBytes } from "../render/receiptBytes";
import { effectiveReceiptCustomization, resolveReceiptLocale } from "../render/receiptFormat";
import { withRestaurantClock } from "../render/receiptTimes";
import type { NotedPaper } from "./openPapers";
import { asPrintResult, isPrintMaybeSent, type PrintResult } from "./printResult";

/** Prints through the plugin of an Android device: the till writes the printer's bytes itself. */
async function printRaw(
  printerPath: string,
  layoutWidth: string,
  render: (paperWidth: string) => Promise<Uint8Array> | Uint8Array,
): Promise<PrintResult> {
  if (!printerPath.trim()) return { success: false, error: "Aucune imprimante configuree" };
  const { address, isLabelPrinter, paperWidth = layoutWidth } = readPrinterAddress(printerPath.trim());
  if (isLabelPrinter) return { success: false, error: "Imprimante etiquette TSPL non prise en charge sur Android" };

  return requireNativePlugin("KeloHardware").printRaw({
    printerPath: address,
    data: encodeBase64Bytes(await render(paperWidth)),
  });
}

/** Prints on the payload's printer. Never fails: what went wrong stands in the answer. */
export async function sendPrintPayload(
  payload: PrintPayload,
  { number, handedOverAt }: Partial<Pick<NotedPaper, "number" | "handedOverAt">> = {},
): Promise<PrintResult> {
  const { timeZone } = businessStore.getState();
  const priced = { ...payload, currency: payload.currency || getCurrency(), timeZone };
  const shell = getDesktopShell()?.printer;
  if (shell) return asPrintResult(() => (number ? shell.print(priced, number, handedOverAt) : shell.print(priced)));
  if (!isAndroidPhoneShell())
    return { success: false, error: tr("Impression materielle indisponible sur cette plateforme") };

  return asPrintResult(() =>
    printRaw(priced.printerPath ?? "", effectiveReceiptCustomization(priced).paperWidth, (width) =>
      receiptBytes(withRestaurantClock(priced), width),
    ),
  );
}

/** Prints what a customer waits for. */
export async function sendPaper(payload: PrintPayload, paper: NotedPaper): Promise<PrintResult> {
  const result = await sendPrintPayload(payload, paper);
  paper.end(result.success, isPrintMaybeSent(result.error));
  return result;
}

export async function testPrinter(
  path: string,
  message?: string,
  feedLines?: number,
  paperWidth: "58" | "80" = "80",
): Promise<PrintResult> {
  const shell = getDesktopShell()?.printer;
  if (shell) return asPrintResult(() => shell.test(withPaperWidth(path, paperWidth), message, feedLines));
  if (!isAndroidPhoneShell()) return { success: false, error: tr("Test imprimante indisponible sur cette plateforme") };
  return asPrintResult(() => printRaw(path, paperWidth, (width) => testPageBytes(width, message, feedLines)));
}

/** The page needs a moment to lay itself out, and the dialogue may stay open for a while. */
const PRINT_AFTER_MS = 250;
const REMOVE_AFTER_MS = 60_000;

const paperLanguage = ({ language }: ReceiptCustomization): "fr" | "en" =>
  resolveReceiptLocale({ currency: getCurrency(), language }).language;

/** What `write` says is in the language of the papers: whoever sells may have the screens in another one. */
export const inPaperLanguage = <T>(layout: ReceiptCustomization, write: () => T): T =>
  inLanguage(paperLanguage(layout), write);

/** Has the browser's own dialogue print a page. What comes of it nobody learns; `end` is called when it is closed. */
export async function webPrint(
  write: () => string,
  layout: ReceiptCustomization,
  end: () => void = () => undefined,
): Promise<void> {
  // French screens may not have them yet. Where they cannot be fetched, a French paper is better than none.
  await i18n.ready(paperLanguage(layout)).catch(() => undefined);
  openDialogue(
    inPaperLanguage(layout, () => receiptHtmlDocument(write(), layout)),
    end,
  );
}

function openDialogue(html: string, end: () => void): void {
  const frame = document.createElement("iframe");

  const fail = (error: unknown) => {
    reportError("printer:webPrint", error);
    frame.remove();
    end();
  };

  try {
    frame.setAttribute("aria-hidden", "true");
    frame.style.cssText = "position:fixed;right:0;bottom:0;width:0;height:0;border:0;visibility:hidden";
    frame.srcdoc = html;

    frame.onload = () => {
      const page = frame.contentWindow;
      if (!page) return;
      setTimeout(() => {
        try {
          fitPageToContent(page.document);
          const before = document.activeElement;
          page.focus();
          page.print();
          end();
          // The keys of the next sale would go to the printed page.
          frame.blur();
          globalThis.focus();
          if (before instanceof HTMLElement) before.focus({ preventScroll: true });
          setTimeout(() => frame.remove(), REMOVE_AFTER_MS);
        } catch (error) {
          fail(error);
        }
      }, PRINT_AFTER_MS);
    };

    document.body.append(frame);
  } catch (error) {
    fail(error);
  }
}
