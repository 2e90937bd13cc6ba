import { asList, asText, asTexts, isRecord, type JsonRecord } from "@/core/lib/json";
import type { ServiceMode } from "@/core/orders/order";

/** A preparation zone: the part of each order that comes out on its own printer. */
export interface KitchenPrinterRoute {
  id: string;
  /** Printed on the zone's tickets. */
  name: string;
  /** Empty: the zone prints nothing. */
  printerPath: string;
  /** Whole categories, with their sub-categories. */
  categoryIds: string[];
  /** Products that the zone takes whatever their category. */
  productIds: string[];
  /** Products of its categories that it leaves to others. */
  excludedProductIds?: string[];
  /** 1 to 5 */
  copies: number;
  enabled: boolean;
  /** None: every service mode. */
  serviceModes?: ServiceMode[];
  /** The printer prints one label per item. */
  labelPerItem?: boolean;
  /** Without it a zone takes the whole menu when it has neither categories nor products. */
  allMenu?: boolean;
}

const MAX_COPIES = 5;

export const clampCopies = (copies: unknown): number =>
  typeof copies === "number" && Number.isFinite(copies) ? Math.min(MAX_COPIES, Math.max(1, Math.round(copies))) : 1;

function readRoute(route: JsonRecord): KitchenPrinterRoute {
  const { excludedProductIds, serviceModes, labelPerItem, allMenu } = route;

  return {
    id: asText(route.id) ?? "",
    name: asText(route.name) ?? "",
    printerPath: asText(route.printerPath) ?? "",
    categoryIds: asTexts(route.categoryIds),
    productIds: asTexts(route.productIds),
    copies: clampCopies(route.copies),
    enabled: route.enabled !== false,
    ...(Array.isArray(excludedProductIds) ? { excludedProductIds: asTexts(excludedProductIds) } : {}),
    ...(Array.isArray(serviceModes) ? { serviceModes: asTexts(serviceModes) as ServiceMode[] } : {}),
    ...(labelPerItem === true ? { labelPerItem } : {}),
    ...(typeof allMenu === "boolean" ? { allMenu } : {}),
  };
}

/** The zones in a value that was stored or received; what is no zone is left out. */
export const readKitchenPrinterRoutes = (value: unknown): KitchenPrinterRoute[] =>
  asList(value)
    .filter(isRecord)
    .map(readRoute)
    .filter(({ id, name }) => id && name);

export function parseKitchenPrinterRoutes(text: string | null): KitchenPrinterRoute[] {
  try {
    return readKitchenPrinterRoutes(JSON.parse(text ?? "null"));
  } catch {
    return [];
  }
}

const distinct = <T extends string>(values: readonly T[] | undefined): T[] =>
  [...new Set(values ?? [])].filter(Boolean);

/** The zones as they are saved. */
export const normalizeKitchenPrinterRoutes = (routes: readonly KitchenPrinterRoute[]): KitchenPrinterRoute[] =>
  routes
    .map((route) => ({
      ...route,
      name: route.name.trim(),
      printerPath: route.printerPath.trim(),
      categoryIds: distinct(route.categoryIds),
      productIds: distinct(route.productIds),
      serviceModes: distinct(route.serviceModes),
      copies: clampCopies(route.copies),
      labelPerItem: route.labelPerItem === true,
    }))
    .filter(({ name }) => name);
