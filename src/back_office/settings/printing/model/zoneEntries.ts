import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { routeCoversWholeMenu, ZONE_SERVICE_MODE_OPTIONS } from "@/settings/printers/kitchenZones";
import type { KnownPrinter } from "@/settings/printers/knownPrinters";
import { restPrinterPath } from "@/settings/printers/printerRoles";
import type { Tone } from "@/ui/settings";
import { printerLabel } from "./printerLabels";

/** A card of the zones' overview. */
export interface ZoneEntry {
  id: string;
  name: string;
  /** The main kitchen printer, which gets what no zone takes. */
  isMain: boolean;
  categoriesLabel: string;
  printerLabel: string | null;
  printerPath: string | null;
  servicesLabel: string;
  enabled: boolean;
}

export const MAIN_ZONE = "main";

const TONES: readonly Tone[] = ["coral", "blue", "amber", "equipes"];
export const zoneTone = (position: number): Tone => TONES[position % TONES.length] ?? "coral";

export const pluralCount = (count: number, one: string, many: string): string => `${count} ${count > 1 ? many : one}`;

export const serviceModesLabel = (modes: KitchenPrinterRoute["serviceModes"]): string =>
  modes?.length
    ? modes.map((mode) => ZONE_SERVICE_MODE_OPTIONS.find((option) => option.mode === mode)?.label ?? mode).join(", ")
    : tr("Tous les services");

/** The known printer's name; a label zone prints on the same machine. */
export const knownPrinterName = (
  printers: readonly KnownPrinter[],
  path: string | null | undefined,
): string | undefined => {
  const plain = path && withoutLabelMark(path);
  return printers.find((printer) => printer.path === plain)?.name;
};

function categoriesLabel(zone: KitchenPrinterRoute): string {
  const { categoryIds, productIds } = zone;
  if (routeCoversWholeMenu(zone)) return tr("Toute la carte");
  if (categoryIds.length + productIds.length === 0) return tr("Rien pour l’instant");

  const categories = pluralCount(categoryIds.length, tr("catégorie"), tr("catégories"));

  return productIds.length > 0
    ? `${categories} · ${pluralCount(productIds.length, tr("produit"), tr("produits"))}`
    : categories;
}

export function zoneOverviewEntries(
  zones: readonly KitchenPrinterRoute[],
  mainPath: string | null,
  printers: readonly KnownPrinter[],
): ZoneEntry[] {
  const restPath = restPrinterPath(mainPath, zones) || null;
  const labelOf = (path: string | null) => printerLabel(path, knownPrinterName(printers, path));
  const main: ZoneEntry = {
    id: MAIN_ZONE,
    name: tr("Zone principale"),
    isMain: true,
    categoriesLabel: tr("Tout le reste de la carte"),
    printerLabel: labelOf(restPath),
    printerPath: restPath,
    servicesLabel: tr("Tous les services"),
    enabled: true,
  };

  return [
    main,
    ...zones.map((zone) => ({
      id: zone.id,
      name: zone.name,
      isMain: false,
      categoriesLabel: categoriesLabel(zone),
      printerLabel: labelOf(zone.printerPath),
      printerPath: zone.printerPath || null,
      servicesLabel: serviceModesLabel(zone.serviceModes),
      enabled: zone.enabled,
    })),
  ];
}
