import { Sparkles } from "lucide-react";
import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { routeCoversWholeMenu } from "@/settings/printers/kitchenZones";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { isLabelPrinterPath, toggleLabelPrinterPath } from "@/settings/printers/printerPaths";
import { ds, POSButton } from "@/ui/kit";
import { printerDisplayName, printerUsageMap } from "../model/printerLabels";
import {
  choiceOnlyCategories,
  suggestStationCategories,
  suggestStationPrinter,
  withCategories,
  type ZoneWizardState,
} from "../model/zoneWizard";
import { usePrinting } from "../printingContext";
import { ZoneContentPicker } from "../zones/ZoneContentPicker";
import { ZonePrinterPicker } from "../zones/ZonePrinterPicker";

const SuggestionBanner = ({ text, action, onAccept }: { text: string; action: string; onAccept: () => void }) => (
  <div className="flex flex-wrap items-center gap-3 rounded-lg bg-info-solid/10 px-4 py-3">
    <Sparkles aria-hidden size={20} className="shrink-0 text-info" />
    <p className="min-w-52 flex-1 text-sm text-main">{text}</p>
    <POSButton size="sm" onClick={onAccept} className="px-4">
      {action}
    </POSButton>
  </div>
);

interface WizardZoneStepProps {
  zone: KitchenPrinterRoute;
  state: ZoneWizardState;
  onChange: (patch: Partial<KitchenPrinterRoute>) => void;
}

/** One station: its printer and what it prepares, with what its name suggests. */
export function WizardZoneStep({ zone, state, onChange }: WizardZoneStepProps) {
  const { menu, tests } = usePrinting();
  const printers = useStore(knownPrintersStore, (store) => store.printers);
  const printerKitchen = useStore(deviceSettingsStore, (store) => store.printerKitchen);

  const suggestedPath = zone.printerPath ? null : suggestStationPrinter(zone.name, printers);
  const suggestedPrinter = printers.find(({ path }) => path === suggestedPath);
  const formulas = choiceOnlyCategories(menu.categories, menu.products);
  const inOtherZones = new Set(
    state.zones.filter(({ id }) => id !== zone.id).flatMap(({ categoryIds }) => categoryIds),
  );
  const suggested = routeCoversWholeMenu(zone)
    ? []
    : suggestStationCategories(zone.name, menu.categories, inOtherZones, formulas).filter(
        (id) => !zone.categoryIds.includes(id),
      );
  const namesOf = (ids: Iterable<string>) =>
    [...ids].map((id) => menu.categories.find((category) => category.id === id)?.name).join(", ");

  return (
    <>
      <section className="flex flex-col gap-3">
        <h4 className={ds.text.sectionTitle}>{tr("1. Son imprimante")}</h4>
        {suggestedPrinter && (
          <SuggestionBanner
            text={tr("L’imprimante « {{p0}} » semble être celle de ce poste.", {
              p0: printerDisplayName(suggestedPrinter.name, suggestedPrinter.path),
            })}
            action={tr("L’utiliser")}
            onAccept={() => onChange({ printerPath: suggestedPrinter.path })}
          />
        )}
        <ZonePrinterPicker
          value={withoutLabelMark(zone.printerPath)}
          onChange={(path) =>
            onChange({ printerPath: isLabelPrinterPath(zone.printerPath) ? toggleLabelPrinterPath(path) : path })
          }
          usage={printerUsageMap(state.zones, zone.id, printerKitchen)}
          ticketPrinterPath={state.ticketPrinter || null}
          onTest={tests.testPath}
        />
      </section>
      <section className="flex flex-col gap-3">
        <h4 className={ds.text.sectionTitle}>{tr("2. Ce qu’il prépare")}</h4>
        {suggested.length > 0 && (
          <SuggestionBanner
            text={tr("Pour « {{p0}} », on dirait : {{p1}}.", { p0: zone.name, p1: namesOf(suggested) })}
            action={tr("Tout cocher")}
            onAccept={() => onChange(withCategories(zone, suggested, menu.index))}
          />
        )}
        {formulas.size > 0 && (
          <p className="text-sm text-muted">
            {tr(
              "Les formules ({{p0}}) n’ont pas besoin de poste : chacun de leurs choix part dans le poste de son article.",
              { p0: namesOf(formulas) },
            )}
          </p>
        )}
        <ZoneContentPicker zone={zone} zones={state.zones} onChange={onChange} categoriesOnly />
      </section>
    </>
  );
}
