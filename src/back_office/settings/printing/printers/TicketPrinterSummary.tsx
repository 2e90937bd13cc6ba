import { Printer } from "lucide-react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { ds, Panel, POSButton } from "@/ui/kit";
import { ToneIcon } from "@/ui/settings";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";

export function TicketPrinterSummary() {
  const { tests, canPrint } = usePrinting();
  const { printerCaisse: path } = usePrintersInUse();
  const printers = useStore(knownPrintersStore, (state) => state.printers);

  return (
    <Panel className="flex flex-wrap items-center gap-4">
      <ToneIcon large tone="reglages" icon={Printer} />
      <div className="min-w-40 flex-1">
        <p className={ds.text.eyebrow}>{tr("Ticket client de cette caisse")}</p>
        <p className="font-display text-lg font-bold wrap-anywhere text-main">
          {path ? printerNameForPath([...printers], path) : tr("Aucune imprimante choisie")}
        </p>
        <p className="text-sm wrap-anywhere text-muted">
          {path ? path.replace(/^[a-z]+:\/\//i, "") : tr("Choisis-en une dans la liste ci-dessous.")}
        </p>
      </div>
      {path && (
        <POSButton variant="secondary" disabled={!canPrint || tests.running !== null} onClick={tests.testTicket}>
          {tr("Imprimer un ticket test")}
        </POSButton>
      )}
    </Panel>
  );
}
