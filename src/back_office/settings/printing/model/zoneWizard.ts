import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import {
  newKitchenRoute,
  routeCategoryTogglePatch,
  routeCoversWholeMenu,
  withPatchedRoute,
} from "@/settings/printers/kitchenZones";
import type { KnownPrinter } from "@/settings/printers/knownPrinters";
import type { FlatCategory, FlatProduct } from "@/settings/printers/menuLists";
import { isFolder, isLabelPrinterPath } from "@/settings/printers/printerPaths";
import { type CategoryIndex, categoryChainIndex } from "./categoryIndex";
import { isTicketPrinterMirrorZone } from "./zoneCoverage";

/** The wizard's own copy of the set-up: nothing is stored before its end. */
export interface ZoneWizardState {
  /** Empty: no receipt is printed. */
  ticketPrinter: string;
  zones: KitchenPrinterRoute[];
}

export type WizardStep = { kind: "ticket" | "stations" | "recap" } | { kind: "zone"; zoneId: string };

const MAX_NAME = 100;

export const DEFAULT_STATIONS = (): string[] => [tr("Cuisine"), tr("Bar"), tr("Desserts"), tr("Pizza"), tr("Shisha")];

export const initZoneWizard = (
  zones: readonly KitchenPrinterRoute[],
  ticketPrinter: string | null,
): ZoneWizardState => ({
  ticketPrinter: ticketPrinter ?? "",
  zones: zones.filter((zone) => !isTicketPrinterMirrorZone(zone, ticketPrinter)).map((zone) => ({ ...zone })),
});

export const zoneWizardSteps = ({ zones }: ZoneWizardState): WizardStep[] => [
  { kind: "ticket" },
  { kind: "stations" },
  ...zones.map(({ id }): WizardStep => ({ kind: "zone", zoneId: id })),
  { kind: "recap" },
];

const zoneOf = (step: WizardStep, { zones }: ZoneWizardState) =>
  step.kind === "zone" ? zones.find(({ id }) => id === step.zoneId) : undefined;

export function zoneWizardStepLabel(step: WizardStep, state: ZoneWizardState): string {
  if (step.kind === "ticket") return tr("Ticket client");
  if (step.kind === "stations") return tr("Postes");
  return step.kind === "recap" ? tr("Récapitulatif") : (zoneOf(step, state)?.name ?? "");
}

const takesNothing = (zone: KitchenPrinterRoute) =>
  !routeCoversWholeMenu(zone) && zone.categoryIds.length + zone.productIds.length === 0;

/** What keeps the person on the step; null when it is done. */
export function wizardStepProblem(step: WizardStep, state: ZoneWizardState): string | null {
  if (step.kind === "stations")
    return state.zones.length > 0 ? null : tr("Ajoute au moins un poste (la cuisine par exemple).");

  const zone = zoneOf(step, state);
  if (!zone) return null;
  if (!zone.printerPath) return tr("Choisis l’imprimante de ce poste.");
  return takesNothing(zone) ? tr("Coche au moins une catégorie, ou choisis « Toute la carte ».") : null;
}

export function zoneWarning(zone: KitchenPrinterRoute): string | null {
  if (!zone.printerPath) return tr("Pas d’imprimante : aucun bon ne sortira.");
  return takesNothing(zone) ? tr("Rien de coché : aucun bon ne sortira.") : null;
}

const isSameName = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase();

export const isStationTaken = (zones: readonly KitchenPrinterRoute[], name: string): boolean =>
  zones.some((zone) => isSameName(zone.name, name));

export function addWizardZone(state: ZoneWizardState, text: string): ZoneWizardState {
  const name = text.trim().slice(0, MAX_NAME);

  return !name || isStationTaken(state.zones, name)
    ? state
    : { ...state, zones: [...state.zones, { ...newKitchenRoute(), name }] };
}

export const removeWizardZone = (state: ZoneWizardState, id: string): ZoneWizardState => ({
  ...state,
  zones: state.zones.filter((zone) => zone.id !== id),
});

export const patchWizardZone = (
  state: ZoneWizardState,
  id: string,
  patch: Partial<KitchenPrinterRoute>,
): ZoneWizardState => ({ ...state, zones: withPatchedRoute(state.zones, id, patch) });

/**
 * Where comes out what no station takes, and what a station's own printer does not print: on the printer of the first
 * station, unless somebody has chosen a printer for that, or none.
 */
export function wizardMainPrinter({ zones }: Pick<ZoneWizardState, "zones">, current: string | null): string | null {
  if (current !== null && !isFolder(current)) return current;
  const paths = zones.map(({ printerPath }) => printerPath);
  return paths.find((path) => path && !isFolder(path) && !isLabelPrinterPath(path)) ?? current;
}

/** Categories of formulas only: each choice prints in the zone of its own product, so they need no station. */
export function choiceOnlyCategories(
  categories: readonly FlatCategory[],
  products: readonly FlatProduct[],
): ReadonlySet<string> {
  const index = categoryChainIndex(categories, products);
  const formulas = new Set(
    products.filter(({ choiceProductIds, isDish }) => choiceProductIds && !isDish).map(({ id }) => id),
  );
  const isOnlyFormulas = (ids: readonly string[]) => ids.length > 0 && ids.every((id) => formulas.has(id));
  return new Set(categories.filter(({ id }) => isOnlyFormulas(index.productsOf(id))).map(({ id }) => id));
}

/** The printer that is called like the station. Beside a real printer, the folders of a till's first start are none. */
export function suggestStationPrinter(name: string, printers: readonly KnownPrinter[]): string | null {
  const wanted = name.trim().toLowerCase();

  const isNamed = (printer: KnownPrinter) => {
    const known = printer.name.toLowerCase();
    return known.split(/[ (]/)[0] === wanted || known.startsWith(`${wanted} `);
  };

  const real = printers.filter(({ path }) => !isFolder(path));
  return (wanted && (real.length > 0 ? real : printers).find(isNamed)?.path) || null;
}

/** The stations of usual restaurants and what they prepare. The first rule that knows the station's name counts. */
const STATION_RULES: ReadonlyArray<readonly [station: RegExp, categories: RegExp]> = [
  [
    /cuisine|kitchen|chaud|grill|plat/i,
    /food|plat|meal|starter|entr[ée]e|main|burger|pasta|p[âa]tes|breakfast|petit[- ]d[ée]j|brunch|lunch|salad|sandwich|soup|rice|cuisine|snack/i,
  ],
  [
    /bar|boisson|drink/i,
    /drink|boisson|cocktail|mocktail|coffee|caf[ée]|tea|th[ée]|juice|jus|soda|soft|beer|bi[èe]re|wine|vin|smoothie|milkshake|brew/i,
  ],
  [/dessert|p[âa]tisserie|sweet|sucr/i, /dessert|p[âa]tisserie|sweet|cake|g[âa]teau|glace|ice cream/i],
  [/shisha|chicha|hookah|narguil/i, /shisha|chicha|hookah|narguil/i],
  [/pizza/i, /pizza/i],
];

export function suggestStationCategories(
  name: string,
  categories: readonly FlatCategory[],
  inOtherZones: ReadonlySet<string>,
  formulas: ReadonlySet<string>,
): string[] {
  const station = name.trim();
  if (!station) return [];
  const prepares = STATION_RULES.find(([known]) => known.test(station))?.[1];

  return categories
    .filter(({ id, depth }) => depth === 0 && !inOtherZones.has(id) && !formulas.has(id))
    .filter((category) => prepares?.test(category.name) || category.name.toLowerCase().includes(station.toLowerCase()))
    .map(({ id }) => id);
}

/** The zone with these categories ticked. One that it holds already stays ticked. */
export function withCategories(
  zone: KitchenPrinterRoute,
  categoryIds: readonly string[],
  index: Pick<CategoryIndex, "productsOf">,
): Partial<KitchenPrinterRoute> {
  const ticked = categoryIds.reduce(
    (current, id) =>
      current.categoryIds.includes(id)
        ? current
        : { ...current, ...routeCategoryTogglePatch(current, id, index.productsOf(id)) },
    zone,
  );

  return { categoryIds: ticked.categoryIds, excludedProductIds: ticked.excludedProductIds ?? [], allMenu: false };
}
