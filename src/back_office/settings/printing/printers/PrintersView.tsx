import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { usePrinting } from "../printingContext";
import { AddPrinterSections } from "./AddPrinterSections";
import { FoundPrintersList } from "./FoundPrintersList";
import { TicketPrinterSummary } from "./TicketPrinterSummary";

/** The printers that this till knows, and how it meets others. */
export function PrintersView({ ticketSettings }: { ticketSettings: ReactNode }) {
  const { openTab } = usePrinting();

  return (
    <>
      <TicketPrinterSummary />
      {ticketSettings}
      <FoundPrintersList />
      <AddPrinterSections />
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
