import { Printer } from "lucide-react";
import { useEffect, useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenMode } from "@/settings/printers/kitchenZones";
import { SettingsSubview } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { CustomerTicketSettings } from "./design/CustomerTicketSettings";
import { PrinterDesignPage } from "./design/PrinterDesignPage";
import { TicketDraftBar } from "./design/TicketDraftBar";
import { useTicketDraft } from "./design/useTicketDraft";
import { keepPrintersInUse } from "./model/printerChanges";
import {
  isPrintFormatTab,
  normalizePrinterSettingsTab,
  type PrintFormatTab,
  type PrintingTab,
  printTabLabels,
} from "./model/printingTabs";
import { DrawerSettingsView } from "./printers/DrawerSettingsView";
import { PrintersView } from "./printers/PrintersView";
import { type Printing, PrintingContext } from "./printingContext";
import { usePrinterMenu } from "./usePrinterMenu";
import { usePrinterTests } from "./usePrinterTests";
import { KitchenZonesView } from "./zones/KitchenZonesView";

/** A till that was set up elsewhere brings printers which this device has never met. */
function usePrintersInUse() {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = useStore(deviceSettingsStore);
  useEffect(keepPrintersInUse, [printerCaisse, printerKitchen, kitchenPrinterRoutes]);
}

/** What this till prints, on which printer, and how it looks. With `zonesOnly`, its preparation zones alone. */
export function PrinterSection({ zonesOnly = false }: { zonesOnly?: boolean }) {
  const [query] = useSearchParams();
  const navigate = useNavigate();
  const [tab, setTab] = useState<PrintingTab>(() =>
    zonesOnly ? "routing" : normalizePrinterSettingsTab(query.get("tab")),
  );
  const [zoneId, setZoneId] = useState(() => query.get("zone"));
  const [lastFormat, setLastFormat] = useState<PrintFormatTab>(isPrintFormatTab(tab) ? tab : "ticket");
  const [mode, setMode] = useState<KitchenMode>(() =>
    deviceSettingsStore.getState().kitchenPrinterRoutes.length > 0 ? "advanced" : "simple",
  );
  const menu = usePrinterMenu();
  const tests = usePrinterTests();
  const draft = useTicketDraft();
  usePrintersInUse();

  const show = (next: PrintingTab) => {
    setTab(next);
    if (isPrintFormatTab(next)) setLastFormat(next);
  };

  const printing: Printing = {
    menu,
    mode,
    setMode,
    tests,
    canPrint: supportsDirectPrinting(),
    paperWidth: draft.receipt.paperWidth,
    setPaperWidth: (paperWidth) => draft.editReceipt({ paperWidth }),
    openTab: (next) =>
      guardedNavigate(() => (zonesOnly ? void navigate(`/settings?section=impression&tab=${next}`) : show(next))),
    openZone: (id) =>
      guardedNavigate(() => {
        setZoneId(id);
        show("routing");
      }),
  };
  const ticketSettings = <CustomerTicketSettings receipt={draft.receipt} onReceiptChange={draft.editReceipt} />;
  const zones = <KitchenZonesView initialPage={zoneId} ticketSettings={ticketSettings} />;

  const subview = () => {
    if (tab === "drawer") return <DrawerSettingsView />;
    if (tab === "routing") return zones;

    return <PrintersView ticketSettings={ticketSettings} />;
  };

  const printersHeader = {
    icon: Printer,
    tone: "reglages" as const,
    eyebrow: tr("Vente · Tickets & impression"),
    description: tr(
      "Quelle imprimante sort le ticket client de cette caisse, et ce que fait chaque imprimante du restaurant.",
    ),
  };

  const page = () => {
    if (zonesOnly) return zones;
    if (isPrintFormatTab(tab)) return <PrinterDesignPage tab={tab} draft={draft} />;

    return (
      <SettingsSubview
        key={tab}
        title={printTabLabels()[tab]}
        parent={tr("Tickets & impression")}
        onBack={() => printing.openTab(lastFormat)}
        {...(tab === "printers" ? { header: printersHeader } : {})}
      >
        {subview()}
      </SettingsSubview>
    );
  };

  return (
    <PrintingContext value={printing}>
      {!isPrintFormatTab(tab) && <TicketDraftBar draft={draft} />}
      {page()}
    </PrintingContext>
  );
}

export const PreparationZonesSection = () => <PrinterSection zonesOnly />;
