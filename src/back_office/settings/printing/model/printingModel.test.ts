import fc from "fast-check";
import { expect, it } from "vitest";
import type { MenuCategory } from "@/core/menu/menu";
import type { ServiceMode } from "@/core/orders/order";
import { routeKitchenTickets } from "@/kitchen/tickets/kitchenPlanner";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { buildLabelLines, wrapLabelText } from "@/printing/render/labels/labelLines";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { newKitchenRoute } from "@/settings/printers/kitchenZones";
import {
  type FlatCategory,
  type FlatProduct,
  flattenMenuCategories,
  flattenMenuProducts,
} from "@/settings/printers/menuLists";
import { NO_PRINTER } from "@/settings/printers/printerRoles";
import { KITCHEN_LAYOUT_DEFAULTS, RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import { categoryChainIndex } from "./categoryIndex";
import { kitchenPreviewPayload, previewOrderFixture } from "./previewOrder";
import { printerDisplayName, printerLabel, printerPathKindLabel, printerUsageMap } from "./printerLabels";
import { scanNoticeText } from "./scanNotice";
import { isTicketPrinterMirrorZone, zoneCoverageRows } from "./zoneCoverage";
import { zoneOverviewEntries } from "./zoneEntries";
import {
  addWizardZone,
  choiceOnlyCategories,
  initZoneWizard,
  suggestStationCategories,
  suggestStationPrinter,
  wizardMainPrinter,
  wizardStepProblem,
  zoneWizardSteps,
} from "./zoneWizard";

const zone = (name: string, patch: Partial<KitchenPrinterRoute> = {}): KitchenPrinterRoute => ({
  ...newKitchenRoute(`tcp://${name}`),
  id: name,
  name,
  ...patch,
});
const product = (id: string, categoryId: string, choices: string[] = []) => ({
  id,
  name: id,
  categoryId,
  optionGroups: [{ items: choices.map((productId) => ({ productId })) }],
});
const MENU = [
  {
    id: "food",
    name: "Plats",
    items: [product("steak", "food")],
    children: [{ id: "grill", name: "Grillades", items: [product("ribs", "grill")], children: [] }],
  },
  { id: "drinks", name: "Boissons", items: [product("cola", "drinks"), product("tea", "drinks")], children: [] },
  { id: "deals", name: "Formules", items: [product("lunch", "deals", ["ribs", "cola"])], children: [] },
] as unknown as MenuCategory[];
const CATEGORIES = flattenMenuCategories(MENU);
const PRODUCTS = flattenMenuProducts(MENU);
const rows = (zones: KitchenPrinterRoute[], main: string | null = null) =>
  zoneCoverageRows(CATEGORIES, PRODUCTS, zones, main);
const seen = (zones: KitchenPrinterRoute[], main: string | null = null) =>
  rows(zones, main).map(({ categoryId, zones: names, orphanCount, fallbackCount, duplicateCount, viaChoicesCount }) => [
    categoryId,
    names.join("+"),
    orphanCount,
    fallbackCount,
    duplicateCount,
    viaChoicesCount,
  ]);

it("finds the dishes that print nowhere, by default or twice", () => {
  expect(seen([])).toEqual([
    ["food", "", 2, 0, 0, 0],
    ["drinks", "", 2, 0, 0, 0],
    ["deals", "", 1, 0, 0, 0],
  ]);
  const kitchen = zone("Cuisine", { categoryIds: ["food"] });
  const bar = zone("Bar", { categoryIds: ["drinks"] });
  expect(seen([kitchen])).toEqual([
    ["food", "Cuisine", 0, 0, 0, 0],
    ["drinks", "Cuisine", 0, 2, 0, 0],
    ["deals", "Cuisine", 0, 0, 0, 1],
  ]);
  expect(seen([kitchen, bar])[2]).toEqual(["deals", "Cuisine+Bar", 0, 0, 0, 1]);
  expect(seen([kitchen], "tcp://main")[1]).toEqual(["drinks", "Zone principale", 0, 0, 0, 0]);
  expect(seen([zone("Tout", { allMenu: true, excludedProductIds: ["tea"] }), bar])[1]).toEqual([
    "drinks",
    "Tout+Bar",
    0,
    0,
    1,
    0,
  ]);
  expect(seen([zone("Salle", { allMenu: true, serviceModes: ["DINE_IN"] })])[0]).toEqual(["food", "Salle", 2, 0, 0, 0]);
  expect(
    seen([
      { ...kitchen, enabled: false },
      { ...bar, printerPath: "" },
    ])[1]?.[2],
  ).toBe(2);
});

it("foretells what the kitchen planner prints", () => {
  const ids = ["steak", "ribs", "cola", "tea"];
  const anyZone = (name: string) =>
    fc
      .record({
        categoryIds: fc.subarray(["food", "grill", "drinks"]),
        productIds: fc.subarray(ids),
        excludedProductIds: fc.subarray(ids),
        allMenu: fc.boolean(),
        enabled: fc.boolean(),
        serviceModes: fc.subarray<ServiceMode>(["DINE_IN", "TAKEAWAY"]),
      })
      .map((patch) => zone(name, patch));

  fc.assert(
    fc.property(
      anyZone("A"),
      anyZone("B"),
      fc.constantFrom(null, NO_PRINTER, "tcp://main"),
      fc.constantFrom(...ids),
      (a, b, main, id) => {
        const only = PRODUCTS.filter((entry) => entry.id === id);
        const [row] = zoneCoverageRows(CATEGORIES, only, [a, b], main);
        const planned = (["DINE_IN", "TAKEAWAY", "DELIVERY"] as const).map((serviceMode) => {
          const order = { id: "o", items: [{ menuItemId: id, quantity: 1 }], serviceMode } as unknown as KitchenOrder;

          return routeKitchenTickets(order, MENU, main, [a, b])
            .filter(({ copies }) => copies > 0)
            .map(({ routeName }) => routeName.replace("Cuisine", "Zone principale"));
        });

        expect([...new Set(planned.flat())].sort()).toEqual([...(row?.zones ?? [])].sort());
        expect([planned.some((names) => names.length === 0), planned.some((names) => names.length > 1)]).toEqual([
          row?.orphanCount === 1,
          row?.duplicateCount === 1,
        ]);
      },
    ),
    { numRuns: 400 },
  );
});

it("names printers so that people recognise them", () => {
  const path = "tcp://10.0.0.5:9100";
  expect([
    printerDisplayName(`Reseau (${path})`, path),
    printerDisplayName("Reseau (10.0.0.5:9100)", path),
    printerDisplayName(path, `tspl:${path}`),
    printerDisplayName("Bar (étage)", path),
  ]).toEqual(["Reseau", "Reseau", "Réseau · 10.0.0.5", "Bar (étage)"]);
  expect(
    ["bt://AA", "usb://1/2", "serial:///dev/ttyS0", "printer:HP", `58mm:${path}`].map(printerPathKindLabel),
  ).toEqual(["Bluetooth", "USB", "Port série", "Imprimante de l’ordinateur", "Adresse saisie à la main"]);
  expect([
    printerLabel("", "Bar"),
    printerLabel(path, "Bar"),
    printerLabel(path, "Bar (10.0.0.5:9100)"),
    printerLabel("serial:///dev/ttyS0?baud=9600", null),
  ]).toEqual([null, "Bar · 10.0.0.5:9100", "10.0.0.5:9100", "/dev/ttyS0"]);
  const usage = printerUsageMap(
    [zone("Bar", { printerPath: `tspl:${path}` }), zone("Grill", { printerPath: path })],
    "Grill",
    path,
  );

  expect(usage.get(path)).toEqual(["Zone principale", "Bar"]);
});

it("proposes what each station prepares", () => {
  const menu = (...names: string[]): FlatCategory[] => names.map((name) => ({ id: name, name, depth: 0 }));
  const suggest = (station: string, held: string[] = []) =>
    suggestStationCategories(
      station,
      menu("Plats du jour", "Burgers", "Boissons", "Glaces", "Formules", "Grillades"),
      new Set(held),
      new Set(["Formules"]),
    );

  expect([
    suggest("Cuisine chaude"),
    suggest("Grill", ["Burgers"]),
    suggest("Bar à desserts"),
    suggest("Desserts"),
    suggest("  "),
  ]).toEqual([["Plats du jour", "Burgers"], ["Plats du jour", "Grillades"], ["Boissons"], ["Glaces"], []]);
  const printers = [
    { path: "a", name: "Barbecue", type: "usb" },
    { path: "b", name: "Bar (10.0.0.2)", type: "network" },
  ];
  const folder = { path: "virtual://cuisine", name: "Cuisine (virtual://cuisine)", type: "usb" };

  expect([
    suggestStationPrinter(" bar ", printers),
    suggestStationPrinter("Grill", printers),
    suggestStationPrinter("", printers),
    suggestStationPrinter("Cuisine", [folder]),
    // The restaurant has real printers by now: no cook reads a folder.
    suggestStationPrinter("Cuisine", [folder, ...printers]),
  ]).toEqual(["b", null, null, "virtual://cuisine", null]);
  expect([...choiceOnlyCategories(CATEGORIES, PRODUCTS)]).toEqual(["deals"]);

  // A steak with an article for its side is no formula: it needs a cook.
  const groupOf = (...productIds: Array<string | null>) => ({ items: productIds.map((productId) => ({ productId })) });
  const dish = (id: string, ...optionGroups: object[]) => ({ id, name: id, categoryId: id, optionGroups });
  const sold = [
    dish("steak", groupOf(null), groupOf("frites", "salade")),
    dish("menu", groupOf("burger"), groupOf("cola")),
  ];
  const shelves = sold.map((item) => ({ id: item.id, name: item.id, items: [item] })) as never;
  const formulas = choiceOnlyCategories(flattenMenuCategories(shelves), flattenMenuProducts(shelves));
  expect([...formulas]).toEqual(["menu"]);
});

it("keeps people on a step of the wizard until the station can print", () => {
  const mirror = zone("Ticket", { allMenu: true, enabled: false });
  expect([
    isTicketPrinterMirrorZone(mirror, "tcp://Ticket"),
    isTicketPrinterMirrorZone({ ...mirror, enabled: true }, "tcp://Ticket"),
  ]).toEqual([true, false]);
  let state = initZoneWizard([mirror, zone("Bar")], "tcp://Ticket");
  expect(state.zones.map(({ name }) => name)).toEqual(["Bar"]);
  state = addWizardZone(addWizardZone(state, " bar "), "Grill");
  const problems = () => zoneWizardSteps(state).map((step) => wizardStepProblem(step, state) !== null);
  expect([state.zones.map(({ name }) => name), problems()]).toEqual([
    ["Bar", "Grill"],
    [false, false, true, true, false],
  ]);
  state = { ...state, zones: state.zones.map((each) => ({ ...each, printerPath: "usb", allMenu: true })) };
  expect(problems()).toEqual([false, false, false, false, false]);
});

it("lays product labels out as the label printer does", () => {
  expect([
    wrapLabelText("Salade de chèvre chaud au miel", 24),
    wrapLabelText("x".repeat(30), 24).map(({ length }) => length),
  ]).toEqual([
    ["Salade de chèvre chaud", "au miel"],
    [24, 6],
  ]);
  const labels = (labelPerItem: boolean) =>
    buildLabelLines(
      kitchenPreviewPayload(
        previewOrderFixture("0042", "2026-04-04T10:05:00Z"),
        RECEIPT_LAYOUT_DEFAULTS,
        KITCHEN_LAYOUT_DEFAULTS,
        labelPerItem,
      ),
    );
  const [first = [], second = []] = labels(false);
  expect([labels(false).length, labels(true).length]).toEqual([2, 7]);
  expect(first.filter(({ large }) => large).map(({ text }) => text)).toEqual(["N° 0042"]);
  expect(first.map(({ text }) => text)).toContain("  > Cheddar, Bacon");
  expect(second.map(({ text }) => text)).toEqual([
    "N° 0042",
    "(suite)",
    expect.any(String),
    "-".repeat(24),
    "NOTE: Allergie :",
    "arachides",
  ]);
  const options = [
    { name: "Sans oignons", removed: true },
    { name: "Noix", removed: true },
  ];
  const [label = []] = buildLabelLines({
    orderNumber: "7",
    date: "2026-04-04T10:05:00Z",
    items: [{ name: "Burger", quantity: 1.5, price: 0, options }],
    labelPerItem: true,
  });

  expect(label.slice(-3).map(({ text }) => text)).toEqual(["1.5x Burger", "  SANS OIGNONS", "  SANS NOIX"]);
});

it("says what to do when a search finds nothing on the network", () => {
  const notice = (scan: Partial<Parameters<typeof scanNoticeText>[0]>) =>
    scanNoticeText({ networkPrinterCount: 0, networks: ["10.0.0.0/24"], deep: false, target: "", ...scan });

  expect([
    notice({ networkPrinterCount: 1, target: "x" }),
    notice({ target: " 10.0.0.9 " })?.slice(0, 30),
    notice({})?.includes("scan approfondi"),
    notice({ deep: true, networks: [] })?.includes("ce réseau"),
  ]).toEqual([null, "Rien ne répond à 10.0.0.9 sur ", true, true]);
});

it("finds everything under a category", () => {
  const flat: FlatCategory[] = [
    ["a", 0],
    ["b", 1],
    ["c", 2],
    ["d", 1],
    ["e", 0],
  ].map(([id, depth]) => ({ id: String(id), name: "", depth: Number(depth) }));
  const items: FlatProduct[] = ["c", "d", "e", "gone"].map((categoryId) => ({
    id: `in-${categoryId}`,
    name: "",
    categoryId,
    categoryName: "",
  }));
  const index = categoryChainIndex(flat, items);
  expect([
    index.ancestorsOf("c"),
    index.ancestorsOf("e"),
    index.hasChildren("b"),
    index.hasChildren("d"),
    index.productsOf("a"),
    index.chainOf({ categoryId: "gone" }),
  ]).toEqual([["b", "a"], [], true, false, ["in-c", "in-d"], ["gone"]]);
});

it("prints what no station takes where somebody reads it, unless nobody is to", () => {
  const folder = "virtual://cuisine";
  const labels = zone("Étiquettes", { printerPath: "tspl:tcp://labels" });
  const kitchen = zone("Cuisine", { printerPath: "tcp://kitchen" });
  const bar = zone("Bar", { printerPath: "tcp://bar" });
  const after = (current: string | null) => wizardMainPrinter({ zones: [labels, kitchen, bar] }, current);
  expect([null, folder, "tcp://pass", NO_PRINTER].map(after)).toEqual([
    "tcp://kitchen",
    "tcp://kitchen",
    "tcp://pass",
    NO_PRINTER,
  ]);
  expect(wizardMainPrinter({ zones: [zone("Bar", { printerPath: "virtual://bar" })] }, folder)).toBe(folder);
  const shown = (main: string | null) => zoneOverviewEntries([kitchen, bar], main, [])[0]?.printerPath;
  // After its printer was removed the first zone stands in, and says so.
  expect([null, NO_PRINTER, "tcp://pass"].map(shown)).toEqual(["tcp://kitchen", null, "tcp://pass"]);
});
