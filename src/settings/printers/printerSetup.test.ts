import { expect, it } from "vitest";
import { serviceTypesSummary, toggleServiceType } from "../device/preferenceOptions";
import { isPaymentMethodEnabled, parsePaymentMethodToggles, withPaymentMethod } from "../device/tillPreferences";
import { logoFileProblem } from "../receipts/ticketDraft";
import type { KitchenPrinterRoute } from "./kitchenRoutes";
import { routeCategoryTogglePatch, routeCoversWholeMenu, routeProductTogglePatch } from "./kitchenZones";
import { addKnownPrinter, loadKnownPrinters, sanitizeKnownPrinters } from "./knownPrinters";
import { flattenMenuProducts } from "./menuLists";
import {
  buildManualPrinterPath,
  normalizeManualPrinterPath,
  PRINTER_PRESETS,
  toggleLabelPrinterPath,
} from "./printerPaths";
import {
  applySinglePrinterFallback,
  assignPrinterRole,
  labelPerItemForPrinter,
  mergeAssignedPrinters,
  NO_PRINTER,
  printersInUse,
  removeKnownPrinter,
} from "./printerRoles";
import { explainPrinterError } from "./printerTrouble";

const zone = (more: Partial<KitchenPrinterRoute> = {}): KitchenPrinterRoute => ({
  id: "z",
  name: "Bar",
  printerPath: "p",
  categoryIds: [],
  productIds: [],
  copies: 1,
  enabled: true,
  ...more,
});

it("reads printer addresses as people type them", () => {
  expect([" 192.168.1.50 ", "192.168.1.50:9200", " imprimante.local ", " "].map(normalizeManualPrinterPath)).toEqual([
    "tcp://192.168.1.50:9100",
    "tcp://192.168.1.50:9200",
    "imprimante.local",
    "",
  ]);
  const build = (
    assistantConnection: "network" | "bluetooth" | "usb",
    assistantEndpoint: string,
    isAndroidHardware = false,
    paperWidth: "58" | "80" = "80",
  ) =>
    buildManualPrinterPath({
      assistantConnection,
      assistantEndpoint,
      selectedPreset: PRINTER_PRESETS[0],
      isAndroidHardware,
      paperWidth,
    }).assistantPath;

  expect([
    build("network", "tcp://10.0.0.5", false, "58"),
    build("network", " "),
    build("bluetooth", "AA:BB"),
    build("usb", "lp0"),
    build("usb", "/lp0", true),
    build("usb", "/dev/usb/lp1", true),
  ]).toEqual(["58mm:tcp://10.0.0.5:9100", "", "bluetooth://AA:BB", "/dev/usb/lp0", "usb://lp0", "/dev/usb/lp1"]);
});

it("keeps a list of printers without doubles or noise", () => {
  const many = Array.from({ length: 30 }, (_, index) => ({ path: `p${index}`, name: "x" }));
  expect(sanitizeKnownPrinters([{ path: "", name: "x" }, null, many[0], ...many])).toHaveLength(24);
  expect(sanitizeKnownPrinters({})).toEqual([]);
  localStorage.setItem("caisse-known-printers", "[");
  expect(loadKnownPrinters()).toEqual([]);
  const list = addKnownPrinter(
    addKnownPrinter(addKnownPrinter([], "tcp://10.0.0.1:9100"), "58mm:x", "Bar"),
    "tcp://10.0.0.1:9100",
    "Caisse",
  );

  expect(list.map(({ name, type }) => `${name} ${type}`)).toEqual(["Bar usb", "Caisse network"]);
  // The same printer on another port is no new printer.
  expect(
    mergeAssignedPrinters(list, [
      { path: "tcp://10.0.0.1:9200", name: "x" },
      { path: "usb", name: "y" },
    ]).map(({ path }) => path),
  ).toEqual(["58mm:x", "tcp://10.0.0.1:9100", "usb"]);
});

const [COUNTER, KITCHEN, BAR] = ["virtual://comptoir", "virtual://cuisine", "tspl:virtual://bar"];

it.each<[string, Array<string | null>, string[], Array<string | null>]>([
  ["nothing but folders", [COUNTER, KITCHEN, BAR], [], [COUNTER, KITCHEN, BAR]],
  ["one printer, chosen for the receipts", ["a", KITCHEN, BAR], ["a"], ["a", "a", ""]],
  ["one printer, chosen for the kitchen", [COUNTER, "a", BAR], ["a"], ["a", "a", ""]],
  ["one printer, chosen for a zone", [COUNTER, KITCHEN, "a"], ["a"], ["a", "a", "a"]],
  ["a printer that only prints labels", [COUNTER, KITCHEN, "tspl:a"], ["a"], [null, null, "tspl:a"]],
  ["one of two printers", ["a", KITCHEN, BAR], ["a", "b"], ["a", null, ""]],
  ["no paper for what is in no zone", ["a", NO_PRINTER, BAR], ["a", "b"], ["a", NO_PRINTER, ""]],
  ["the same with one printer", ["a", NO_PRINTER, "a"], ["a"], ["a", NO_PRINTER, "a"]],
])("leaves nothing in a folder beside a real printer: %s", (_what, [caisse, kitchen, bar], known, expected) => {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = printersInUse(
    {
      printerCaisse: caisse ?? null,
      printerKitchen: kitchen ?? null,
      kitchenPrinterRoutes: [zone({ printerPath: bar ?? "" })],
    },
    [COUNTER, KITCHEN, ...known].map((path) => ({ path, name: path, type: "network" })),
  );

  expect([printerCaisse, printerKitchen, kitchenPrinterRoutes[0]?.printerPath]).toEqual(expected);
});

it("gives roles to printers and takes them away", () => {
  expect([assignPrinterRole("kitchen", "b", "a", "b"), assignPrinterRole("caisse", "b", "a", null)]).toEqual([
    { caisse: "a", kitchen: null },
    { caisse: "b", kitchen: null },
  ]);
  const removal = removeKnownPrinter({
    printers: [],
    path: "p",
    selectedCaisse: "p",
    selectedKitchen: "q",
    kitchenPrinterRoutes: [zone(), zone({ printerPath: "tspl:p" })],
  });

  expect([removal.assignments, removal.kitchenPrinterRoutes.map(({ printerPath }) => printerPath)]).toEqual([
    { caisse: null, kitchen: "q" },
    ["", "tspl:p"],
  ]);
  const onlyZone = {
    printerCaisse: " ",
    printerKitchen: null,
    kitchenPrinterRoutes: [zone(), zone({ printerPath: "off", enabled: false })],
  };

  expect([
    applySinglePrinterFallback(onlyZone, 1).printerCaisse,
    applySinglePrinterFallback(onlyZone, 2).printerCaisse,
  ]).toEqual(["p", " "]);
  const labels = {
    printerCaisse: null,
    printerKitchen: null,
    kitchenPrinterRoutes: [zone({ printerPath: "58mm:tspl:p" })],
  };

  expect(applySinglePrinterFallback(labels, 1)).toEqual({ printerCaisse: null, printerKitchen: null });
  expect(["p", "58mm:p", "tspl:58mm:p", "58mm:tspl:p"].map(toggleLabelPrinterPath)).toEqual([
    "tspl:p",
    "tspl:58mm:p",
    "58mm:p",
    "58mm:p",
  ]);
  expect([
    labelPerItemForPrinter([zone({ enabled: false, labelPerItem: true }), zone()], "p"),
    labelPerItemForPrinter([zone({ labelPerItem: true })], "p"),
  ]).toEqual([false, true]);
});

it("switches a zone's products on and off", () => {
  expect([zone(), zone({ allMenu: false }), zone({ categoryIds: ["a"] })].map(routeCoversWholeMenu)).toEqual([
    true,
    false,
    false,
  ]);
  const drinks = zone({ categoryIds: ["drinks"] });
  const off = { ...drinks, ...routeProductTogglePatch(drinks, "cola", ["soft", "drinks"]) };
  expect([off.excludedProductIds, routeProductTogglePatch(off, "cola", ["soft", "drinks"])]).toEqual([
    ["cola"],
    { excludedProductIds: [] },
  ]);
  expect(routeProductTogglePatch(drinks, "tarte", ["desserts"])).toEqual({
    productIds: ["tarte"],
    excludedProductIds: [],
    allMenu: false,
  });
  expect(routeCategoryTogglePatch(off, "drinks", ["cola"])).toEqual({
    categoryIds: [],
    excludedProductIds: [],
    allMenu: false,
  });
  const product = (id: string, categoryId: string) => ({
    id,
    name: id,
    categoryId,
    optionGroups: [{ items: [{ productId: "x" }, { productId: "x" }, { productId: null }] }],
  });
  const menu = [
    { id: "promo", name: "Promo", items: [product("cola", "drinks"), product("kiwi", "gone")] },
    { id: "drinks", name: "Boissons", items: [product("cola", "drinks")] },
  ];

  expect(
    flattenMenuProducts(menu as never).map(({ id, categoryId, choiceProductIds }) => [
      id,
      categoryId,
      choiceProductIds,
    ]),
  ).toEqual([
    ["cola", "drinks", ["x"]],
    ["kiwi", "promo", ["x"]],
  ]);
});

it("says why a printer does not answer", () => {
  const explain = (path: string, error: unknown) => explainPrinterError(path, error).message.slice(0, 60);
  const path = "tcp://192.168.1.50:9100";
  expect([
    explain(path, new Error("EHOSTUNREACH 192.168.1.50")),
    explain(path, "No route to host from /10.0.0.4 (port 1)"),
    explain(path, "Imprimante reseau injoignable (192.168.1.50:9100 - ECONNREFUSED)"),
    explain(`58mm:${path}`, "timed out"),
    explain("bluetooth://AA", "failed to connect"),
  ]).toEqual(
    [
      "L'imprimante 192.168.1.50 n'est pas jointe depuis cette caiss",
      "L'imprimante 192.168.1.50 n'est pas jointe depuis la caisse (",
      "L'imprimante 192.168.1.50 repond mais refuse la connexion. V",
      "Impossible de joindre l'imprimante 192.168.1.50. Verifie qu'",
      "Imprimante injoignable. Verifie le branchement, l'appairage ",
    ].map((text) => text.slice(0, 60)),
  );
  expect([explainPrinterError(path, "Plus de papier"), explainPrinterError(path, null)]).toEqual([
    { expected: false, message: "Plus de papier" },
    { expected: false, message: "Test imprimante impossible" },
  ]);
  const mib4 = 4 * 1024 * 1024;
  expect(
    [
      logoFileProblem({ type: "image/png", size: mib4 }),
      logoFileProblem({ type: "image/png", size: mib4 + 1 }),
      logoFileProblem({ type: "text/plain", size: 1 }),
    ].map(Boolean),
  ).toEqual([false, true, true]);
});

it("never leaves a till without a way to take money", () => {
  const off = { cash: false, card: false, mealVoucher: false };
  expect(parsePaymentMethodToggles(JSON.stringify(off))).toEqual({
    cash: true,
    card: true,
    mealVoucher: true,
    creditNote: true,
  });
  const cardOnly = parsePaymentMethodToggles(JSON.stringify({ ...off, card: true }));
  expect([
    withPaymentMethod(cardOnly, "card", false),
    withPaymentMethod(cardOnly, "creditNote", false)?.creditNote,
  ]).toEqual([null, false]);
  expect([
    isPaymentMethodEnabled("COUNTER", cardOnly),
    isPaymentMethodEnabled("MIXED", cardOnly),
    isPaymentMethodEnabled("MIXED", { ...cardOnly, cash: true }),
    isPaymentMethodEnabled("X", cardOnly),
  ]).toEqual([true, false, true, false]);
  expect([toggleServiceType(["takeaway"], "dine_in"), toggleServiceType(["dine_in"], "dine_in")]).toEqual([
    ["dine_in", "takeaway"],
    null,
  ]);
  expect([serviceTypesSummary(["takeaway", "dine_in"]), serviceTypesSummary([])]).toEqual([
    "Sur place, à emporter",
    "—",
  ]);
});
