import { asRecord, asText } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import type { ShellResult } from "@/core/platform/desktopShell";
import { PRINT_MAYBE_SENT } from "@/core/platform/printerText";
import { tr } from "@/i18n";

/** How a print, a printer test or a drawer opening went. */
export type PrintResult = ShellResult;

export const printErrorText = (error: unknown, otherwise = String(error)): string =>
  error instanceof Error ? error.message : (asText(error) ?? asText(asRecord(error).message) ?? otherwise);

/** After such a failure nothing may be printed again by itself: somebody must look first. */
export const isPrintMaybeSent = (error: unknown): boolean => printErrorText(error).includes(PRINT_MAYBE_SENT);

/** How the errors of printers begin. What follows (an address, a name, a cause) stays as it is. */
const PRINTER_ERRORS: readonly string[] = [
  "Imprimante non connectee (",
  "Imprimante USB debranchee ou eteinte (",
  "Imprimante systeme introuvable : ",
  "Imprimante USB introuvable: ",
  "Imprimante reseau injoignable (",
  "Chemin imprimante USB non autorise: ",
  "Chemin imprimante non autorise: ",
  "Chemin imprimante non reconnu: ",
  "Chemin imprimante etiquette non autorise: ",
  "Hote imprimante non autorise (LAN uniquement): ",
  "Hote imprimante etiquette non autorise (LAN uniquement): ",
  "Hote imprimante non autorise: ",
  "Port imprimante invalide: ",
  "Port serie non autorise: ",
  "Vitesse serie non supportee: ",
  "Adresse Bluetooth invalide: ",
  "Connexion Bluetooth impossible (imprimante eteinte, hors de portee, non appairee ou deja connectee a un autre appareil) : ",
];

export function translatePrinterError(text: string): string {
  const whole = tr(text);
  if (whole !== text) return whole;
  const beginning = PRINTER_ERRORS.find((known) => text.startsWith(known));
  return beginning ? tr(beginning) + text.slice(beginning.length) : text;
}

const translatedResult = (result: PrintResult): PrintResult =>
  result.success || !result.error ? result : { ...result, error: translatePrinterError(result.error) };

export const failure = (error: unknown): PrintResult => ({
  success: false,
  error: translatePrinterError(printErrorText(error)),
});

/** A printer road that throws answers like one that refuses. */
export async function asPrintResult(action: () => Promise<PrintResult>): Promise<PrintResult> {
  try {
    return translatedResult(await action());
  } catch (error) {
    return failure(error);
  }
}

/** Turns a refusal into the error that a print job fails with. */
export function requireSuccess({ success, error }: PrintResult, otherwise: string): void {
  if (!success) throw new Error(error || otherwise);
}

const RETRY_DELAY_MS = 500;

/** Tries a print again after a failure, but never one that may have come out. */
export const retryPrint = <T>(print: () => Promise<T>, retries = 2): Promise<T> =>
  retry(print, {
    attempts: retries + 1,
    delayMs: () => RETRY_DELAY_MS,
    isWorthIt: (error) => !isPrintMaybeSent(error),
  });
