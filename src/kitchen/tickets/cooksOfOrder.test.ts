import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { changePaper } from "@/core/kitchen/changePaper";
import type { Order, OrderItem } from "@/core/orders/order";
import { ticketItems } from "@/kitchen/outside/waiterKitchenTickets";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { notePapers, papersOf } from "./cooksOfOrder";
import { routeKitchenTickets } from "./kitchenPlanner";

const GRILL = "virtual://desserts";
let shell: ReturnType<typeof openInShell>;
let hurry: ReturnType<typeof setInterval>;

/** The till as a page loads it: modules of its own, over what the device has kept. */
async function openPage() {
  vi.resetModules();
  const [
    { printOwnTicket },
    { reprintKitchenTicket: reprint },
    { processKitchenRetryQueue },
    { printKitchenModification },
    { tellSaleSent },
    settings,
  ] = await Promise.all([
    import("@/kitchen/queue/printTicket"),
    import("@/kitchen/queue/kitchenBacklog"),
    import("@/kitchen/queue/kitchenRetries"),
    import("@/kitchen/changes/printChanges"),
    import("@/core/connection/sentSales"),
    import("@/settings/device/deviceSettingsStore"),
  ]);

  settings.deviceSettingsStore.setState(deviceSettingsStore.getState());

  const change = (before: Order, after: Partial<Order>) =>
    printKitchenModification([{ before, after: { ...before, ...after }, said: {} }]);

  return {
    sell: (order: Order) => printOwnTicket(order).catch(() => undefined),
    retry: () => processKitchenRetryQueue(Date.now() + 21_000),
    reprint,
    change,
    callOff: (order: Order, dish: string) =>
      change(order, { items: order.items.filter(({ menuItemId }) => menuItemId !== dish) }),
    tellSaleSent,
    /** The owner changes who makes what. */
    setZones: (kitchenPrinterRoutes: KitchenPrinterRoute[], printerKitchen: string | null = KITCHEN) => {
      for (const store of [deviceSettingsStore, settings.deviceSettingsStore])
        store.setState({ kitchenPrinterRoutes, printerKitchen });
    },
  };
}

const zone = (
  name: string,
  printerPath: string,
  productIds: string[],
  more: Partial<KitchenPrinterRoute> = {},
): KitchenPrinterRoute => ({
  id: name,
  name,
  printerPath,
  productIds,
  categoryIds: [],
  allMenu: false,
  copies: 1,
  enabled: true,
  ...more,
});

const dish = (menuItemId: string): OrderItem => ({
  id: menuItemId,
  menuItemId,
  name: menuItemId,
  quantity: 1,
  unitPrice: 5,
  totalPrice: 5,
  options: [],
  isHeld: false,
  firedAt: null,
  courseNumber: null,
});
const orderOf = (...dishes: string[]) =>
  ({
    id: "order-1",
    orderNumber: "12",
    displayOrderNumber: "12",
    status: "PAID",
    serviceMode: "DINE_IN",
    totalAmount: 5,
    createdAt: "2026-03-02T12:00:00.000Z",
    items: dishes.map(dish),
  }) as unknown as Order;

/** The changes that came out since the last look, by printer. */
function changes(): Record<string, string[]> {
  const printers = { bar: COUNTER, grill: GRILL, kitchen: KITCHEN };
  const read = Object.entries(printers).map(([cook, path]) => {
    const lines = shell.tickets(path).flatMap((paper) => paper.match(/(?:RETIRE|AJOUT):\s+\S+|EMPORTER/g) ?? []);
    shell.clear(path);
    return [cook, lines.map((text) => text.replaceAll(/\s+/g, " "))] as const;
  });

  return Object.fromEntries(read.filter(([, lines]) => lines.length > 0));
}

beforeEach(() => {
  localStorage.clear();
  // Waiting goes ten times as fast.
  hurry = setInterval(() => void vi.advanceTimersByTime(100), 10);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true });
});
afterEach(() => {
  shell.close();
  vi.useRealTimers();
  clearInterval(hurry);
});

const BAR = zone("Bar", COUNTER, ["cola"]);
const NO_BAR = zone("Bar", COUNTER, ["sirop"]);
const order = orderOf("cola", "burger");

it("a dish whose paper came out at the printer that stands in is called off there", async () => {
  const till = await openPage();
  till.setZones([BAR]);
  shell.setState(COUNTER, "off");
  await till.sell(order);
  shell.setState(COUNTER, "ok");
  await till.callOff(order, "cola");
  expect(changes()).toEqual({ kitchen: ["RETIRE: cola"] });
});

it("a dish of two cooks is on two papers at the printer that stands in, and each paper says whose it is", async () => {
  const till = await openPage();
  till.setZones([zone("Chaud", KITCHEN, ["cola"]), BAR]);
  shell.setState(COUNTER, "off");
  const readers = () =>
    shell.tickets(KITCHEN).map((paper) => /cola/.test(paper) && (/POUR : \w+/.exec(paper)?.[0] ?? ""));

  await till.sell(order);
  expect(readers()).toEqual(["", "POUR : Bar", false]);
  shell.clear(KITCHEN);
  shell.setState(COUNTER, "ok");
  await till.callOff(order, "cola");
  expect(readers()).toEqual(["", "POUR : Bar"]);
  expect(changes()).toEqual({ kitchen: ["RETIRE: cola", "RETIRE: cola"] });
});

it("a dish that was printed again for its station is called off there too", async () => {
  const till = await openPage();
  till.setZones([BAR]);
  shell.setState(COUNTER, "off");
  await till.sell(order);
  shell.setState(COUNTER, "ok");
  await till.reprint(order);
  await till.callOff(order, "cola");
  expect(changes()).toEqual({ bar: ["RETIRE: cola"], kitchen: ["RETIRE: cola"] });
});

it("the cook who has a dish hears that it goes though others make such dishes since, also after a reload and an edit", async () => {
  const before = await openPage();
  before.setZones([BAR]);
  await before.sell({ ...order, id: "offline-1" });
  before.tellSaleSent("offline-1", order);
  const till = await openPage();
  till.setZones([NO_BAR]);
  const longer = orderOf("cola", "burger", "tarte", "sirop");
  await till.change(order, longer);
  expect(changes()).toEqual({ bar: ["AJOUT: sirop"], kitchen: ["AJOUT: tarte"] });
  till.setZones([zone("Bar", COUNTER, ["tarte"])]);
  await till.change(longer, { status: "CANCELLED" });
  expect(changes()).toEqual({
    bar: ["RETIRE: cola", "RETIRE: sirop"],
    kitchen: ["RETIRE: burger", "RETIRE: tarte"],
  });
});

it("a dish that changed stations while its paper waited is called off at whoever got the paper", async () => {
  const till = await openPage();
  till.setZones([BAR, zone("Grill", GRILL, ["burger"])], null);
  shell.setState(COUNTER, "off");
  await till.sell(order);
  till.setZones([NO_BAR, zone("Grill", GRILL, ["burger", "cola"])], null);
  await till.retry();
  expect(shell.tickets(GRILL).join()).toMatch(/burger[^]*cola/);
  shell.setState(COUNTER, "ok");
  await till.callOff(order, "cola");
  expect(changes()).toEqual({ grill: ["RETIRE: cola"] });
});

it("two cooks who both get a dish both hear that it goes, though the paper of one still waits", async () => {
  const till = await openPage();
  till.setZones([BAR, zone("Passe", GRILL, [], { allMenu: true })], null);
  shell.setState(COUNTER, "off");
  await till.sell(order);
  const told = till.callOff(order, "cola");
  shell.setState(COUNTER, "ok");
  await told;
  await till.retry();
  expect(changes()).toEqual({ bar: ["RETIRE: cola"], grill: ["RETIRE: cola"] });
});

it.each<[string, KitchenPrinterRoute[], string | null, string]>([
  ["whose printer was replaced reads it on the new one", [zone("Bar", GRILL, ["sirop"])], KITCHEN, "grill"],
  ["that is paused reads nothing", [{ ...NO_BAR, enabled: false }], KITCHEN, "kitchen"],
  ["that is gone reads nothing", [], KITCHEN, "kitchen"],
  ["whose printer has another name reads it there", [zone("Zinc", COUNTER, ["sirop"])], KITCHEN, "bar"],
])("a station %s", async (_what, zones, main, cook) => {
  const till = await openPage();
  till.setZones([BAR]);
  await till.sell(order);
  till.setZones(zones, main);
  await till.callOff(order, "cola");
  expect(changes()).toEqual({ [cook]: ["RETIRE: cola"] });
});

it("a station that serves guests on the spot hears that its dish is to take away", async () => {
  const till = await openPage();
  till.setZones([{ ...BAR, serviceModes: ["DINE_IN"] }]);
  await till.sell(order);
  await till.change(order, { serviceMode: "TAKEAWAY" });
  expect(changes()).toEqual({ bar: ["EMPORTER"], kitchen: ["EMPORTER"] });
});

it.each([
  ["a dish is called off where its paper comes out, when all printers were away", [BAR], "bar"],
  ["a dish that waits goes with its station", [NO_BAR], "kitchen"],
])("%s", async (_what, zones, cook) => {
  const till = await openPage();
  till.setZones([BAR]);
  for (const printer of [COUNTER, KITCHEN]) shell.setState(printer, "off");
  await till.sell(order);
  till.setZones(zones);
  await till.callOff(order, "cola");
  for (const printer of [COUNTER, KITCHEN]) shell.setState(printer, "ok");
  await till.retry();
  const printer = cook === "bar" ? COUNTER : KITCHEN;
  expect(shell.tickets(printer).join()).toMatch(/1x {2}cola[^]*RETIRE:\s+cola/);
  expect(changes()).toEqual({ [cook]: ["RETIRE: cola"] });
});

it("a combo that two cooks share is called off by both, though the formulas have another cook since", async () => {
  deviceSettingsStore.setState({ splitFormulaPrinting: true });
  const till = await openPage();
  till.setZones([BAR, zone("Grill", GRILL, ["burger"])]);
  const options = ["burger", "cola"].map((name) => ({ name, productId: name, price: 0 }));
  const midi = { ...orderOf("tarte"), items: [{ ...dish("midi"), comboMenuId: "midi", options }, dish("tarte")] };
  await till.sell(midi);
  till.setZones([zone("Bar", COUNTER, ["tarte"]), zone("Grill", GRILL, ["midi"])]);
  await till.callOff(midi, "midi");
  expect(
    [COUNTER, GRILL, KITCHEN].map((path) => /RETIRE:\s+midi\s+>? ?(\w+)/.exec(shell.tickets(path).join())?.[1]),
  ).toEqual(["cola", "burger", undefined]);
});

describe.each([KITCHEN, null])("while nothing is changed, with %s for what no station takes", (main) => {
  const part = (name: string) => ({ name, productId: name, price: 0 });
  const combo = (id: string, ...parts: string[]) => ({
    ...dish("midi"),
    id,
    comboMenuId: "midi",
    options: parts.map(part),
  });
  const items = [
    combo("1", "cola", "burger"),
    combo("2", "cola"),
    combo("3", "tarte"),
    { ...dish("burger"), options: [part("frites")] },
    { ...dish("tarte"), options: [part("frites"), part("cola")] },
    dish("cola"),
    dish("frites"),
  ];
  const grill = zone("Grill", GRILL, ["burger"]);

  it.each<[string, KitchenPrinterRoute[]]>([
    ["one printer", []],
    ["two stations", [BAR, grill]],
    ["a station that makes nothing of it", [NO_BAR, grill]],
    ["a pass that reads everything", [zone("Passe", "virtual://passe", [], { allMenu: true }), BAR, grill]],
    [
      "two who make the same",
      [zone("Friteuse", COUNTER, ["frites"]), zone("Grill", GRILL, ["burger", "frites", "midi"])],
    ],
  ])("%s: whoever makes a dish hears that it goes, or what comes with it", (_kitchen, zones) => {
    for (const splitFormulas of [true, false]) {
      const plan = (lines: OrderItem[]) =>
        routeKitchenTickets({ ...orderOf(), items: lines }, [], main, zones, { splitFormulas });
      const id = `${main}-${_kitchen}-${splitFormulas}`;
      notePapers(
        { id },
        plan(items).map(({ dishes = [], zoneId, printerPath }) => ({
          dishes,
          place: { ...(zoneId ? { zoneId } : {}), printerPath },
        })),
      );

      for (const one of items)
        for (const after of [[], [{ ...one, options: [part("frites"), part("burger")], note: "vite" }]]) {
          const now = items.flatMap((item) => (item === one ? after : [item]));
          const lines = changePaper({ status: "PAID", items }, { status: "PAID", items: now });
          const read = (papers?: OrderItem["papers"]) =>
            plan(ticketItems("t", "", papers ? lines.map((line) => ({ ...line, papers })) : lines)).flatMap(
              ({ printerPath, order: { items: read } }) =>
                read.map(({ name, options = [] }) =>
                  [printerPath, name, ...options.map((option) => option.name)].join(" "),
                ),
            );

          expect(read(papersOf(id)).toSorted()).toEqual(read().toSorted());
        }
    }
  });
});
