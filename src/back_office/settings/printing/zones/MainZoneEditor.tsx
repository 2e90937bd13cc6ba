/*
 * Renders the page of the fallback kitchen printer, whose content is worked out and not chosen.
 * The printers in use and the zones go through restPrinterPath to give the path shown as selected,
 * while the menu is checked against the working zones to count the articles left over. That count
 * feeds only the description in step 2, which has no control to edit. A choice in the picker goes
 * straight to setKitchenPrinter, so the page keeps no draft and has nothing to save on the way
 * back.
 */
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { zoneCoversProduct } from "@/settings/printers/kitchenZones";
import { restPrinterPath } from "@/settings/printers/printerRoles";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { setKitchenPrinter } from "../model/printerChanges";
import { printerUsageMap } from "../model/printerLabels";
import { MAIN_ZONE, zoneTone } from "../model/zoneEntries";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { WizardStepSection } from "./WizardStepSection";
import { zoneIcon } from "./zoneIcons";
import { ZoneName, ZonePageHeader } from "./ZonePageHeader";
import { ZonePrinterPicker } from "./ZonePrinterPicker";

/** The main kitchen printer, which gets whatever no zone takes. */
export function MainZoneEditor({ zones, onBack }: { zones: readonly KitchenPrinterRoute[]; onBack: () => void }) {
  const { menu, tests, openTab } = usePrinting();
  const { printerCaisse, printerKitchen, canDropKitchenPrinter } = usePrintersInUse();
  const restPath = restPrinterPath(printerKitchen, zones);
  // A zone counts only when it is enabled and has a printer. Pausing a zone or clearing its
  // printer therefore puts its articles back in the count below.
  const active = zones.filter(({ enabled, printerPath }) => enabled && printerPath);
  // An article held by several zones is taken out of the count once. With 10 articles, 4 covered
  // by one active zone and 2 of those 4 also by another, left is 6.
  const left = menu.products.filter(
    (product) => !active.some((zone) => zoneCoversProduct(zone, product.id, menu.index.chainOf(product))),
  ).length;

  // The failure test has to come first: a failed load with no products gives left = 0, and the
  // last sentence would then claim that every article already has a zone.
  const restText = () => {
    if (menu.hasFailed) return tr("La carte n'a pas pu être chargée.");
    if (left > 0) return tr("{{p0}} article(s) ne sont dans aucune autre zone", { p0: left });
    return tr("Tous les articles sont déjà dans une zone");
  };

  return (
    <div className="flex flex-col gap-8">
      <ZonePageHeader
        tone={zoneTone(0)}
        icon={zoneIcon(0)}
        eyebrow={tr("Nom de la zone")}
        name={<ZoneName>{tr("Zone principale")}</ZoneName>}
        chip={{ text: tr("Principale"), isOn: true }}
        onBack={onBack}
      />
      <WizardStepSection
        number={1}
        title={tr("Sur quelle imprimante ?")}
        hint={
          restPath
            ? tr("Les articles qui ne sont dans aucune autre zone sortent sur cette imprimante.")
            : tr("Aucune imprimante : les articles qui ne sont dans aucune autre zone ne sortent sur aucun bon.")
        }
      >
        <ZonePrinterPicker
          value={restPath}
          onChange={setKitchenPrinter}
          {...(canDropKitchenPrinter ? { noneLabel: tr("Aucune (ne rien imprimer)") } : {})}
          usage={printerUsageMap(zones, MAIN_ZONE, null)}
          ticketPrinterPath={printerCaisse}
          onTest={tests.testPath}
          documentTest={{ label: tr("Bon cuisine test"), onTest: tests.testKitchenTicket }}
          onOpenPrinters={() => openTab("printers")}
        />
      </WizardStepSection>
      <WizardStepSection
        number={2}
        title={tr("Qu’est-ce qui part dans cette zone ?")}
        hint={tr("Pour envoyer une catégorie ailleurs, coche-la dans une autre zone.")}
      >
        <SettingsSection>
          <SettingsRow label={tr("Tout le reste de la carte")} description={restText()} />
        </SettingsSection>
      </WizardStepSection>
    </div>
  );
}
