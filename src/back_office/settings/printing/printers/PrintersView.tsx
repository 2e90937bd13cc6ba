import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { usePrinting } from "../printingContext";
import { AddPrinterSections } from "./AddPrinterSections";
import { FoundPrintersList } from "./FoundPrintersList";
import { TicketPrinterSummary } from "./TicketPrinterSummary";

interface PrintersViewProps {
  ticketSettings: ReactNode;
  /** Of the receipt, as it is being edited: printers on narrow paper carry it in their address. */
  paperWidth: "58" | "80";
  onPaperWidthChange: (width: "58" | "80") => void;
}

/** The printers that this till knows, and how it meets others. */
export function PrintersView({ ticketSettings, paperWidth, onPaperWidthChange }: PrintersViewProps) {
  const { openTab } = usePrinting();

  return (
    <>
      <TicketPrinterSummary />
      {ticketSettings}
      <FoundPrintersList />
      <AddPrinterSections paperWidth={paperWidth} onPaperWidthChange={onPaperWidthChange} />
      <SettingsSection>
        <SettingsRow
          label={tr("Tiroir-caisse")}
          description={tr("Mode d'ouverture et test")}
          onClick={() => openTab("drawer")}
        />
      </SettingsSection>
    </>
  );
}
