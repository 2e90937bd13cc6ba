import { Info, Wand2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import {
  routeCategoryTogglePatch,
  withAddedRoute,
  withoutRoute,
  withPatchedRoute,
} from "@/settings/printers/kitchenZones";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { POSButton } from "@/ui/kit";
import { SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { changeZones, choosePrinters } from "../model/printerChanges";
import { isTicketPrinterMirrorZone } from "../model/zoneCoverage";
import { MAIN_ZONE, zoneOverviewEntries } from "../model/zoneEntries";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { KitchenSetupWizard } from "../wizard/KitchenSetupWizard";
import { KitchenModeSwitch } from "./KitchenModeSwitch";
import { MainZoneEditor } from "./MainZoneEditor";
import { SimpleKitchenSetup } from "./SimpleKitchenSetup";
import { TicketPrinterEditor } from "./TicketPrinterEditor";
import { MirrorZoneWarning, NewZoneCard, TicketPrinterCard, ZoneCard } from "./ZoneCards";
import { ZoneCoverageTable } from "./ZoneCoverageTable";
import { ZoneEditor } from "./ZoneEditor";

const TICKET = "ticket";

const patchZone = (id: string, patch: Partial<KitchenPrinterRoute>) =>
  changeZones((zones) => withPatchedRoute(zones, id, patch));

function FormulaSwitch() {
  const isOn = useStore(deviceSettingsStore, (state) => state.splitFormulaPrinting);

  return (
    <SettingsSection
      footer={tr(
        "Le plat part dans la zone de sa catégorie, la boisson dans la sienne. Sinon, la formule sort entière sur un seul bon.",
      )}
    >
      <SettingsToggleRow
        label={tr("Répartir les formules entre les zones")}
        checked={isOn}
        onChange={deviceSettingsStore.getState().setSplitFormulaPrinting}
      />
    </SettingsSection>
  );
}

function ZonesOverview({
  zones,
  onOpen,
  onAdd,
  onRemove,
  onOpenWizard,
}: {
  zones: readonly KitchenPrinterRoute[];
  onOpen: (page: string) => void;
  onAdd: () => void;
  onRemove: (id: string) => void;
  onOpenWizard: () => void;
}) {
  const printerCaisse = useStore(deviceSettingsStore, (state) => state.printerCaisse);
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const { printerKitchen: mainPath } = usePrintersInUse();

  return (
    <>
      <div className="flex flex-wrap items-center gap-3 rounded-lg bg-info-solid/10 px-4 py-3">
        <Info aria-hidden size={20} className="shrink-0 text-info" />
        <p className="min-w-52 flex-1 text-sm text-main">
          {tr("Le ticket client sort à la caisse ; chaque zone sort ses bons sur sa propre imprimante.")}
        </p>
        <POSButton variant="secondary" size="sm" onClick={onOpenWizard} className="gap-2.5 px-4">
          <Wand2 aria-hidden size={18} />
          {tr("Assistant de configuration")}
        </POSButton>
      </div>
      {zones
        .filter((zone) => isTicketPrinterMirrorZone(zone, printerCaisse))
        .map((zone) => (
          <MirrorZoneWarning key={zone.id} name={zone.name} onRemove={() => onRemove(zone.id)} />
        ))}
      <div className="grid gap-3 sm:grid-cols-2">
        <TicketPrinterCard onOpen={() => onOpen(TICKET)} />
        {zoneOverviewEntries(zones, mainPath, printers).map((entry, position) => (
          <ZoneCard key={entry.id} entry={entry} position={position} onOpen={() => onOpen(entry.id)} />
        ))}
        <NewZoneCard onClick={onAdd} />
      </div>
      <ZoneCoverageTable
        zones={zones}
        mainPath={mainPath}
        onAssign={(zone, categoryId, productIds) =>
          patchZone(zone.id, routeCategoryTogglePatch(zone, categoryId, productIds))
        }
      />
    </>
  );
}

/** Where the kitchen's tickets of this till come out. Every change is stored at once. */
export function KitchenZonesView({
  initialPage,
  ticketSettings,
}: {
  initialPage: string | null;
  ticketSettings: ReactNode;
}) {
  const { mode, setMode } = usePrinting();
  const zones = useStore(deviceSettingsStore, (state) => state.kitchenPrinterRoutes);
  const [page, setPage] = useState(initialPage);
  const [isWizardOpen, setWizardOpen] = useState(false);
  const showOverview = () => setPage(null);

  const addZone = () => {
    const { kitchenPrinterRoutes, printerKitchen } = deviceSettingsStore.getState();
    const { routes, selectedRouteId } = withAddedRoute(kitchenPrinterRoutes, printerKitchen);
    changeZones(() => routes);
    setPage(selectedRouteId);
  };

  const removeZone = (id: string) => {
    const { routes, mode: next } = withoutRoute(deviceSettingsStore.getState().kitchenPrinterRoutes, id);
    changeZones(() => routes);
    if (next) setMode(next);
  };

  if (isWizardOpen) {
    return (
      <KitchenSetupWizard
        onCancel={() => setWizardOpen(false)}
        onFinish={({ zones: chosen, ticketPrinter, mainPrinter }) => {
          choosePrinters({ kitchenPrinterRoutes: chosen, printerCaisse: ticketPrinter, printerKitchen: mainPrinter });
          setMode("advanced");
          setWizardOpen(false);
          showOverview();
        }}
      />
    );
  }

  if (mode === "simple") {
    return (
      <>
        <POSButton variant="secondary" onClick={() => setWizardOpen(true)} className="h-auto min-h-14 w-full py-3">
          <Wand2 aria-hidden size={20} className="shrink-0" />
          {tr("Assistant de configuration : ticket client, postes et imprimantes")}
        </POSButton>
        <KitchenModeSwitch zoneCount={zones.length} />
        <SimpleKitchenSetup />
      </>
    );
  }

  if (page === TICKET)
    return <TicketPrinterEditor zones={zones} ticketSettings={ticketSettings} onBack={showOverview} />;
  if (page === MAIN_ZONE) return <MainZoneEditor zones={zones} onBack={showOverview} />;

  const zone = zones.find(({ id }) => id === page);

  if (zone) {
    return (
      <ZoneEditor
        key={zone.id}
        zone={zone}
        zones={zones}
        onChange={(patch) => patchZone(zone.id, patch)}
        onRemove={() => {
          removeZone(zone.id);
          showOverview();
        }}
        onBack={showOverview}
      />
    );
  }

  return (
    <>
      <ZonesOverview
        zones={zones}
        onOpen={setPage}
        onAdd={addZone}
        onRemove={removeZone}
        onOpenWizard={() => setWizardOpen(true)}
      />
      <FormulaSwitch />
      {zones.length === 0 && <KitchenModeSwitch zoneCount={0} />}
    </>
  );
}
