/*
 * Renders the page that decides where this till's customer receipt is printed and how. The receipt
 * printer in use drives both the header status and the picker's selection, and a new choice goes
 * straight to setTicketPrinter. The kitchen printer and the zones are read only to show what else
 * each printer is used for. The detailed receipt options come ready-made from the parent, while
 * the layout of the receipt is edited in another tab, opened through openTab.
 */
import { ReceiptText } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { setTicketPrinter } from "../model/printerChanges";
import { printerUsageMap } from "../model/printerLabels";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { WizardStepSection } from "./WizardStepSection";
import { ZoneName, ZonePageHeader } from "./ZonePageHeader";
import { ZonePrinterPicker } from "./ZonePrinterPicker";

/** Where this till's customers get their receipt, and which. */
export function TicketPrinterEditor({
  zones,
  ticketSettings,
  onBack,
}: {
  zones: readonly KitchenPrinterRoute[];
  /**
   * Placed as it stands at the top of step 2. This component neither reads nor changes it, so
   * whoever passes it in owns its state and its saving.
   */
  ticketSettings: ReactNode;
  onBack: () => void;
}) {
  const { tests, openTab } = usePrinting();
  // canDropTicketPrinter decides whether the picker is given a noneLabel at all. The property is
  // spread in, so it is absent, not undefined, when the printer may not be dropped.
  const { printerCaisse, printerKitchen, canDropTicketPrinter } = usePrintersInUse();
  const printers = useStore(knownPrintersStore, (state) => state.printers);

  // Having no receipt printer is marked as a fault in the header even where dropping it is
  // allowed, since the till then prints no receipt.
  return (
    <div className="flex flex-col gap-8">
      <ZonePageHeader
        tone="reglages"
        icon={ReceiptText}
        eyebrow={tr("Ticket client de cette caisse")}
        name={<ZoneName>{tr("Ticket client")}</ZoneName>}
        status={
          printerCaisse
            ? {
                text: tr("Le ticket de caisse sort sur {{p0}}.", {
                  p0: printerNameForPath([...printers], printerCaisse),
                }),
                isFault: false,
              }
            : { text: tr("Aucune imprimante : pas de ticket imprimé"), isFault: true }
        }
        onBack={onBack}
      />
      <WizardStepSection
        number={1}
        title={tr("Sur quelle imprimante ?")}
        hint={tr("Touche l’imprimante où sort le ticket remis au client. Elle peut aussi sortir les bons d’une zone.")}
      >
        <ZonePrinterPicker
          label={tr("Imprimante du ticket client")}
          value={printerCaisse ?? ""}
          onChange={setTicketPrinter}
          {...(canDropTicketPrinter ? { noneLabel: tr("Aucune (pas de ticket imprimé)") } : {})}
          usage={printerUsageMap(zones, "ticket", printerKitchen)}
          onTest={tests.testPath}
          documentTest={{ label: tr("Ticket test"), onTest: tests.testTicket }}
          onOpenPrinters={() => openTab("printers")}
        />
      </WizardStepSection>
      <WizardStepSection number={2} title={tr("Quand et comment l’imprimer ?")}>
        {ticketSettings}
        <SettingsSection>
          <SettingsRow
            label={tr("Personnaliser le ticket")}
            description={tr("En-tête, logo, mentions, pied de ticket")}
            onClick={() => openTab("ticket")}
          />
        </SettingsSection>
      </WizardStepSection>
    </div>
  );
}
