import { Printer, TriangleAlert } from "lucide-react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printersInUse, restPrinterPath } from "@/settings/printers/printerRoles";
import { printerLabel, zoneLabel } from "../model/printerLabels";
import { knownPrinterName } from "../model/zoneEntries";
import {
  patchWizardZone,
  withCategories,
  wizardMainPrinter,
  type ZoneWizardState,
  zoneWarning,
} from "../model/zoneWizard";
import { usePrinting } from "../printingContext";
import { ZoneCoverageTable } from "../zones/ZoneCoverageTable";

function RecapLine({ name, printer, warning }: { name: string; printer: string | null; warning: string | null }) {
  const Icon = warning ? TriangleAlert : Printer;

  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-3">
      <Icon aria-hidden size={20} className={warning ? "text-warning" : "text-muted"} />
      <span className="min-w-32 flex-1">
        <span className="block font-semibold text-main">{name}</span>
        {warning && <span className="block text-sm text-warning">{warning}</span>}
      </span>
      {printer && <span className="text-sm wrap-anywhere text-muted">{printer}</span>}
    </li>
  );
}

/** What will be stored, and where every category will print. */
export function WizardRecapStep({
  state,
  onChange,
}: {
  state: ZoneWizardState;
  onChange: (state: ZoneWizardState) => void;
}) {
  const { menu } = usePrinting();
  const printers = useStore(knownPrintersStore, (store) => store.printers);
  const printerKitchen = useStore(deviceSettingsStore, (store) => store.printerKitchen);
  const labelOf = (path: string | null) => printerLabel(path, knownPrinterName(printers, path));
  const {
    printerKitchen: mainPath,
    printerCaisse: ticketPath,
    kitchenPrinterRoutes: zones,
  } = printersInUse(
    {
      printerCaisse: state.ticketPrinter || null,
      printerKitchen: wizardMainPrinter(state, printerKitchen),
      kitchenPrinterRoutes: state.zones,
    },
    printers,
  );

  const restPath = restPrinterPath(mainPath, zones);

  return (
    <>
      <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
        <RecapLine
          name={tr("Ticket client")}
          printer={labelOf(ticketPath)}
          warning={ticketPath ? null : tr("Pas de ticket imprimé")}
        />
        {zones.map((zone) => (
          <RecapLine
            key={zone.id}
            name={zoneLabel(zone)}
            printer={labelOf(zone.printerPath)}
            warning={zoneWarning(zone)}
          />
        ))}
        <RecapLine
          name={tr("Tout le reste de la carte")}
          printer={labelOf(restPath)}
          warning={restPath ? null : tr("Aucun bon imprimé")}
        />
      </ul>
      <ZoneCoverageTable
        zones={zones}
        mainPath={mainPath}
        onAssign={(zone, categoryId) =>
          onChange(patchWizardZone(state, zone.id, withCategories(zone, [categoryId], menu.index)))
        }
      />
    </>
  );
}
