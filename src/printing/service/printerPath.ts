import { tr } from "@/i18n";

/** The address to print on, or an error that says which printer the till lacks. */
export function requirePrinterPath(path: string | null | undefined, role: string): string {
  const address = path?.trim();
  if (!address) throw new Error(tr("Aucune imprimante {{p0}} configuree", { p0: role }));
  return address;
}

/** The printer of receipts, slips and reports. Only a missing address gives way to the till's own. */
export const receiptPrinterPath = (path: string | undefined, printerCaisse: string | null): string =>
  requirePrinterPath(path ?? printerCaisse, tr("ticket client"));
