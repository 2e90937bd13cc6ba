import type { ServiceMode } from "@/core/orders/order";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { routeCoversWholeMenu, zoneCoversProduct } from "@/settings/printers/kitchenZones";
import type { FlatCategory, FlatProduct } from "@/settings/printers/menuLists";
import { NO_PRINTER } from "@/settings/printers/printerRoles";
import { categoryChainIndex } from "./categoryIndex";
import { zoneLabel } from "./printerLabels";

/** Where the products of one top-level category will print. */
export interface CoverageRow {
  categoryId: string;
  name: string;
  productIds: string[];
  zones: string[];
  /** Products that print nowhere, in one service mode at least. */
  orphanCount: number;
  /** Products that no zone takes, and that one zone prints all the same. */
  fallbackCount: number;
  fallbackZone: string | null;
  duplicateCount: number;
  /** Formulas whose choices go to the zones of their own products. */
  viaChoicesCount: number;
}

const SERVICE_MODES: readonly ServiceMode[] = ["DINE_IN", "TAKEAWAY", "DELIVERY"];

export const zoneServesMode = (
  { serviceModes }: Pick<KitchenPrinterRoute, "serviceModes">,
  mode: ServiceMode,
): boolean => !serviceModes?.length || serviceModes.includes(mode);

/**
 * A paused zone that only showed where the customer's receipt comes out. Switched on again it would print the whole
 * menu a second time.
 */
export const isTicketPrinterMirrorZone = (zone: KitchenPrinterRoute, ticketPrinter: string | null): boolean =>
  !zone.enabled &&
  Boolean(ticketPrinter) &&
  withoutLabelMark(zone.printerPath) === ticketPrinter &&
  routeCoversWholeMenu(zone);

interface ProductCoverage {
  zones: Set<string>;
  isOrphan: boolean;
  fallback: string | null;
  isDuplicate: boolean;
  isViaChoices: boolean;
}

/** Foretells for every category where the kitchen planner will print it. */
export function zoneCoverageRows(
  categories: readonly FlatCategory[],
  products: readonly FlatProduct[],
  allZones: readonly KitchenPrinterRoute[],
  mainPath: string | null,
): CoverageRow[] {
  const index = categoryChainIndex(categories, products);
  const zones = allZones.filter(({ enabled, printerPath }) => enabled && printerPath);
  const byMode = zones.some(({ serviceModes }) => serviceModes?.length)
    ? SERVICE_MODES.map((mode) => zones.filter((zone) => zoneServesMode(zone, mode)))
    : [zones];
  const byId = new Map(products.map((product) => [product.id, product]));
  const takers = (product: FlatProduct, served: readonly KitchenPrinterRoute[]) =>
    served.filter((zone) => zoneCoversProduct(zone, product.id, index.chainOf(product))).map(zoneLabel);

  const coverageOf = (product: FlatProduct): ProductCoverage => {
    const coverage: ProductCoverage = {
      zones: new Set(),
      isOrphan: false,
      fallback: null,
      isDuplicate: false,
      isViaChoices: false,
    };
    const addAll = (names: readonly string[]) => names.forEach((name) => coverage.zones.add(name));

    for (const served of byMode) {
      const taking = takers(product, served);

      if (taking.length > 0 || mainPath) {
        addAll(taking.length > 0 ? taking : [tr("Zone principale")]);
        if (taking.length > 1) coverage.isDuplicate = true;
        continue;
      }

      const choices = (product.choiceProductIds ?? [])
        .flatMap((id) => byId.get(id) ?? [])
        .flatMap((choice) => takers(choice, served));
      const [first] = served;
      if (choices.length > 0) {
        coverage.isViaChoices = true;
        addAll(choices);
      } else if (first && mainPath !== NO_PRINTER) {
        coverage.fallback = zoneLabel(first);
        addAll([coverage.fallback]);
      } else coverage.isOrphan = true;
    }

    return coverage;
  };

  return categories
    .filter(({ depth }) => depth === 0)
    .map(({ id, name }) => {
      const productIds = index.productsOf(id);
      const covered = productIds.flatMap((productId) => byId.get(productId) ?? []).map(coverageOf);
      const fallen = covered.filter(({ fallback, isOrphan }) => fallback !== null && !isOrphan);

      return {
        categoryId: id,
        name,
        productIds,
        zones: [...new Set(covered.flatMap((coverage) => [...coverage.zones]))],
        orphanCount: covered.filter(({ isOrphan }) => isOrphan).length,
        fallbackCount: fallen.length,
        fallbackZone: fallen[0]?.fallback ?? null,
        duplicateCount: covered.filter(({ isDuplicate }) => isDuplicate).length,
        viaChoicesCount: covered.filter(({ isViaChoices }) => isViaChoices).length,
      };
    })
    .filter(({ productIds }) => productIds.length > 0);
}
