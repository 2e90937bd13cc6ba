import { tr } from "@/i18n";

export const PRINT_FORMAT_TABS = ["ticket", "bill", "kitchen", "label"] as const;
const PRINTER_SETUP_TABS = ["printers", "drawer", "routing"] as const;

export type PrintFormatTab = (typeof PRINT_FORMAT_TABS)[number];
export type PrintingTab = PrintFormatTab | (typeof PRINTER_SETUP_TABS)[number];

/** The French words that links use. */
const PRINTER_TAB_ALIASES: Readonly<Record<string, PrintingTab>> = {
  client: "ticket",
  addition: "bill",
  bon: "kitchen",
  etiquette: "label",
  zones: "routing",
};

export const isPrintFormatTab = (tab: PrintingTab): tab is PrintFormatTab =>
  PRINT_FORMAT_TABS.some((format) => format === tab);

export function normalizePrinterSettingsTab(text: string | null): PrintingTab {
  if (text && Object.hasOwn(PRINTER_TAB_ALIASES, text)) return PRINTER_TAB_ALIASES[text] ?? "ticket";
  return [...PRINT_FORMAT_TABS, ...PRINTER_SETUP_TABS].find((tab) => tab === text) ?? "ticket";
}

export const printTabLabels = (): Readonly<Record<PrintingTab, string>> => ({
  ticket: tr("Ticket client"),
  bill: tr("Addition"),
  kitchen: tr("Bon de préparation"),
  label: tr("Étiquette produit"),
  printers: tr("Imprimantes du ticket client"),
  drawer: tr("Tiroir-caisse"),
  routing: tr("Zones de préparation"),
});
