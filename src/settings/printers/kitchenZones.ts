import { uuid } from "@/core/lib/ids";
import { toggled } from "@/core/lib/toggled";
import type { ServiceMode } from "@/core/orders/order";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "./kitchenRoutes";

/** One kitchen printer for everything, or preparation zones. */
export type KitchenMode = "simple" | "advanced";

export const ZONE_SERVICE_MODE_OPTIONS: ReadonlyArray<{ mode: ServiceMode; label: string }> = [
  {
    mode: "DINE_IN",
    get label() {
      return tr("Sur place");
    },
  },
  {
    mode: "TAKEAWAY",
    get label() {
      return tr("A emporter");
    },
  },
  {
    mode: "DELIVERY",
    get label() {
      return tr("Livraison");
    },
  },
];

export const newKitchenRoute = (printerPath = ""): KitchenPrinterRoute => ({
  id: uuid(),
  name: tr("Nouveau poste"),
  printerPath,
  categoryIds: [],
  productIds: [],
  copies: 1,
  enabled: true,
  allMenu: false,
});

export function withAddedRoute(
  routes: readonly KitchenPrinterRoute[],
  kitchenPrinter: string | null,
  create: (printerPath?: string) => KitchenPrinterRoute = newKitchenRoute,
) {
  const route = create(kitchenPrinter ?? undefined);
  return { routes: [...routes, route], selectedRouteId: route.id, mode: "advanced" as KitchenMode };
}

export function withoutRoute(
  routes: readonly KitchenPrinterRoute[],
  id: string,
): { routes: KitchenPrinterRoute[]; selectedRouteId: string | null; mode: KitchenMode | null } {
  const left = routes.filter((route) => route.id !== id);
  return { routes: left, selectedRouteId: left[0]?.id ?? null, mode: left.length === 0 ? "simple" : null };
}

export const withPatchedRoute = (
  routes: readonly KitchenPrinterRoute[],
  id: string,
  patch: Partial<KitchenPrinterRoute>,
): KitchenPrinterRoute[] => routes.map((route) => (route.id === id ? { ...route, ...patch } : route));

export const routeCoversWholeMenu = ({
  allMenu,
  categoryIds,
  productIds,
}: Pick<KitchenPrinterRoute, "allMenu" | "categoryIds" | "productIds">): boolean =>
  allMenu ?? (categoryIds.length === 0 && productIds.length === 0);

/** The chain is a category's id followed by those of its ancestors. */
export const routeHoldsCategoryChain = (
  { categoryIds }: Pick<KitchenPrinterRoute, "categoryIds">,
  chain: readonly string[],
): boolean => chain.some((id) => categoryIds.includes(id));

export const routeTakesProduct = (route: KitchenPrinterRoute, productId: string, chain: readonly string[]): boolean =>
  route.productIds.includes(productId) ||
  (routeHoldsCategoryChain(route, chain) && !route.excludedProductIds?.includes(productId));

/** What the kitchen planner goes by, order after order. A named product belongs to the zone whatever its category. */
export function zoneCoversProduct(zone: KitchenPrinterRoute, productId: string, chain: readonly string[]): boolean {
  if (zone.productIds.includes(productId)) return true;
  if (zone.excludedProductIds?.includes(productId)) return false;
  return routeCoversWholeMenu(zone) || routeHoldsCategoryChain(zone, chain);
}

export const routeCategoryTogglePatch = (
  route: KitchenPrinterRoute,
  categoryId: string,
  productIds: readonly string[] = [],
) => ({
  categoryIds: toggled(route.categoryIds, categoryId),
  excludedProductIds: (route.excludedProductIds ?? []).filter((id) => !productIds.includes(id)),
  allMenu: false,
});

/** A product that comes with its category is switched off by an exception, any other one is named. */
export function routeProductTogglePatch(
  route: KitchenPrinterRoute,
  productId: string,
  chain: readonly string[] = [],
): Partial<KitchenPrinterRoute> {
  if (routeHoldsCategoryChain(route, chain) && !route.productIds.includes(productId))
    return { excludedProductIds: toggled(route.excludedProductIds, productId) };

  return {
    productIds: toggled(route.productIds, productId),
    excludedProductIds: (route.excludedProductIds ?? []).filter((id) => id !== productId),
    allMenu: false,
  };
}

export const toggleRouteServiceMode = (route: Pick<KitchenPrinterRoute, "serviceModes">, mode: ServiceMode) => ({
  serviceModes: toggled(route.serviceModes, mode),
});
