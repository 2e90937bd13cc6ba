import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { changePaper } from "@/core/kitchen/changePaper";
import type { Combo, MenuCategory } from "@/core/menu/menu";
import { writeMenuCache } from "@/core/menu/menuCaches";
import { notifStore } from "@/core/notify/notifStore";
import type { Order, OrderItem, OrderItemOption } from "@/core/orders/order";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import type { DesktopShell } from "@/core/platform/desktopShell";
import { i18n } from "@/i18n";
import { printKitchenModification } from "@/kitchen/changes/printChanges";
import { buildWaiterKitchenOrder, ticketItems } from "@/kitchen/outside/waiterKitchenTickets";
import { autoPrintKitchenTicket, printTableKitchenTicket } from "@/kitchen/table/tableKitchenPrints";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import type { PrintPayload } from "@/printing/model/printPayload";
import { printedText } from "@/printing/testing/printed";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { NO_PRINTER } from "@/settings/printers/printerRoles";
import { KITCHEN_LAYOUT_DEFAULTS, RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import { printKitchenTestTicket, printKitchenTickets } from "./kitchenJobs";
import { buildKitchenPayload } from "./kitchenPayload";
import { createPrintedCopySet, planKitchenTickets, printedCopyKeys, routeKitchenTickets } from "./kitchenPlanner";

const category = (id: string, productIds: string[], children: unknown[] = []) => ({
  id,
  name: id,
  parentId: null,
  image: null,
  items: productIds.map((product) => ({ id: product, name: product, categoryId: id })),
  children,
});
const MENU = [
  category("Boissons", ["cola"]),
  category("Burgers", ["burger", "veggie"]),
  category("Menus", ["menu"]),
  category("Desserts", ["tarte"]),
  category("Plats", [], [category("Pâtes", ["lasagnes"])]),
] as never;

const zone = (name: string, categoryIds: string[], more: Partial<KitchenPrinterRoute> = {}): KitchenPrinterRoute => ({
  id: name,
  name,
  printerPath: `p-${name}`,
  categoryIds,
  productIds: [],
  copies: 1,
  enabled: true,
  ...more,
});
const BAR = zone("Bar", ["Boissons"]);
const GRILL = zone("Grill", ["Burgers"]);
const HOT = zone("Chaud", ["Menus"]);

const line = (menuItemId: string, options: Array<Partial<OrderItemOption>> = []): OrderItem =>
  ({
    id: menuItemId,
    menuItemId,
    name: menuItemId,
    quantity: 1,
    unitPrice: 5,
    totalPrice: 5,
    options,
    isHeld: false,
    firedAt: null,
    courseNumber: null,
  }) as OrderItem;
const orderOf = (...items: OrderItem[]): KitchenOrder => ({
  id: "o-1",
  orderNumber: "12",
  status: "PAID",
  totalAmount: 5,
  createdAt: "2026-03-02T12:00:00.000Z",
  items,
});
const WITH_COFFEE = line("menu", [
  { name: "burger", productId: "burger" },
  { name: "cola", productId: "cola" },
  { name: "café", productId: "cafe" },
]);
const FORMULA = line("menu", [
  { name: "burger", productId: "burger" },
  { name: "frites" },
  { name: "cola", productId: "cola" },
]);

/** "Bar@p-Bar [cola]": who prints what, with the options in brackets. */
const plan = (
  order: KitchenOrder,
  zones: KitchenPrinterRoute[],
  main: string | null,
  splitFormulas = false,
  combos: Combo[] = [],
) =>
  routeKitchenTickets(order, MENU, main, zones, { splitFormulas, combos }).map(
    ({ routeName, printerPath, copies, order: part, fallbackPrinterPath }) =>
      `${routeName}@${printerPath}${copies > 1 ? ` x${copies}` : ""} [${part.items.map(({ name, options }) => name + (options?.length ? `(${options.map((option) => option.name).join(" ")})` : "")).join(" ")}]${fallbackPrinterPath ? ` or ${fallbackPrinterPath}` : ""}`,
  );

describe("the plan of an order", () => {
  const order = orderOf(line("cola"), line("burger"), line("tarte"));

  it.each<[string, string[], string[]]>([
    ["one kitchen printer", plan(order, [], "P"), ["Cuisine@P [cola burger tarte]"]],
    ["no printer", plan(order, [], null), []],
    [
      "zones, the rest to the main printer",
      plan(order, [BAR, GRILL], "P"),
      ["Bar@p-Bar [cola] or P", "Grill@p-Grill [burger] or P", "Cuisine@P [tarte]"],
    ],
    [
      "zones without a main printer",
      plan(order, [BAR, GRILL], null),
      ["Bar@p-Bar [cola]", "Grill@p-Grill [burger]", "Bar@p-Bar [tarte]"],
    ],
    [
      "no paper for the rest, but for a dish that was typed in, by a waiter too",
      plan(
        orderOf(line("burger"), line("tarte"), line("custom-1"), { ...line(""), name: "daube" }),
        [GRILL, BAR],
        NO_PRINTER,
      ),
      ["Grill@p-Grill [burger custom-1 daube]", "Cuisine@ [tarte]"],
    ],
    [
      "a product that its zone leaves out",
      plan(orderOf(line("veggie")), [{ ...GRILL, excludedProductIds: ["veggie"] }], "P"),
      ["Cuisine@P [veggie]"],
    ],
    [
      "a product that its zone names",
      plan(orderOf(line("veggie")), [{ ...GRILL, productIds: ["veggie"], excludedProductIds: ["veggie"] }], "P"),
      ["Grill@p-Grill [veggie] or P"],
    ],
    [
      "a sub-category",
      plan(orderOf(line("lasagnes")), [zone("Plats", ["Plats"])], "P"),
      ["Plats@p-Plats [lasagnes] or P"],
    ],
    [
      "a zone for dine-in only",
      plan({ ...orderOf(line("cola")), serviceMode: "TAKEAWAY" }, [{ ...BAR, serviceModes: ["DINE_IN"] }, GRILL], "P"),
      ["Cuisine@P [cola]"],
    ],
    [
      "copies, on the main printer itself",
      plan(orderOf(line("cola")), [{ ...BAR, copies: 3, printerPath: "P" }], "P"),
      ["Bar@P x3 [cola]"],
    ],
    [
      "a formula over its zones",
      plan(orderOf(FORMULA), [HOT, GRILL, BAR], "P", true),
      ["Chaud@p-Chaud [menu(frites)] or P", "Grill@p-Grill [menu(burger frites)] or P", "Bar@p-Bar [menu(cola)] or P"],
    ],
    [
      "the first zone gets what is nobody's",
      plan(orderOf(FORMULA), [BAR, GRILL, HOT], "P", true),
      ["Bar@p-Bar [menu(frites cola)] or P", "Grill@p-Grill [menu(burger)] or P", "Chaud@p-Chaud [menu(frites)] or P"],
    ],
    [
      "a dish of a formula that no zone takes, once",
      plan(orderOf(WITH_COFFEE), [HOT, GRILL, BAR], "P", true),
      ["Chaud@p-Chaud [menu(café)] or P", "Grill@p-Grill [menu(burger)] or P", "Bar@p-Bar [menu(cola)] or P"],
    ],
    [
      "the same where two zones take the formula and none its dishes",
      plan(orderOf(line("menu", [{ name: "café", productId: "cafe" }])), [HOT, zone("Passe", ["Menus"])], "P", true),
      ["Chaud@p-Chaud [menu(café)] or P", "Passe@p-Passe [menu] or P"],
    ],
    [
      "a formula kept whole",
      plan(orderOf(FORMULA), [HOT, GRILL, BAR], "P"),
      ["Chaud@p-Chaud [menu(burger frites cola)] or P"],
    ],
    [
      "a formula whose drink only has a zone",
      plan(orderOf(FORMULA), [BAR], "P", true),
      ["Bar@p-Bar [menu(cola)] or P", "Cuisine@P [menu(burger frites)]"],
    ],
    [
      "a dish whose side only has a zone",
      plan(
        orderOf(line("lasagnes", [{ name: "tarte", productId: "tarte" }])),
        [zone("Froid", ["Desserts"])],
        "P",
        true,
      ),
      ["Froid@p-Froid [lasagnes(tarte)] or P", "Cuisine@P [lasagnes]"],
    ],
    [
      "a formula that nobody takes whole",
      plan(orderOf(FORMULA), [GRILL, BAR], null),
      ["Grill@p-Grill [menu(burger frites)]", "Bar@p-Bar [menu(cola)]"],
    ],
  ])("%s", (_case, found, wanted) => expect(found).toEqual(wanted));

  it("sends each choice of a combo, and how it is wanted, to the cook who has it", () => {
    const selectedOptions = [
      {
        stepName: "Plat",
        productId: "burger",
        productName: "burger",
        extraPrice: 0,
        options: [{ name: "saignant", price: 0 }],
      },
      { stepName: "Boisson", productId: "cola", productName: "cola", extraPrice: 0 },
    ];
    const { items } = normalizeOrder({
      items: [{ id: "c", productId: "midi", comboMenuId: "midi", productName: "Midi", quantity: 1, selectedOptions }],
    });

    expect(plan(orderOf(...items), [BAR, GRILL], "P", true)).toEqual([
      "Bar@p-Bar [Midi(cola)] or P",
      "Grill@p-Grill [Midi(burger saignant)] or P",
    ]);
  });

  it("knows a combo by the menu where a waiter's ticket does not call it one, and takes it back from all who may have it", () => {
    const combos = [
      {
        id: "midi",
        steps: [
          { products: [{ productId: "burger" }, { productId: "veggie" }] },
          { products: [{ productId: "cola" }] },
        ],
      },
    ] as unknown as Combo[];
    const ticket = (kind: string, options: OrderItemOption[]) =>
      buildWaiterKitchenOrder("t", "", {
        label: "4",
        kind,
        lines: [{ productId: "midi", categoryId: null, name: "midi", quantity: 1, options }],
      });
    const chosen = ["burger", "cola"].map((productId) => ({ name: productId, price: 0, productId }));
    expect(plan(ticket("COMMANDE", chosen), [BAR, GRILL], "P", true, combos)).toEqual([
      "Bar@p-Bar [midi(cola)] or P",
      "Grill@p-Grill [midi(burger)] or P",
    ]);
    expect(plan(ticket("ANNULATION", []), [BAR, GRILL], "P", true, combos)).toEqual([
      "Bar@p-Bar [midi] or P",
      "Grill@p-Grill [midi] or P",
    ]);
    expect(plan(ticket("ANNULATION", []), [BAR], "P", true, combos)).toEqual([
      "Bar@p-Bar [midi] or P",
      "Cuisine@P [midi]",
    ]);
    expect(plan(ticket("ANNULATION", []), [BAR], "P", false, combos)).toEqual(["Cuisine@P [midi]"]);
  });

  it("has whoever makes a part of a combo read its remarks, and gives nobody else a paper", () => {
    const remark = { name: "ALLERGIE LAIT" };
    const burger = { name: "burger", productId: "burger" };
    const cola = { name: "cola", productId: "cola" };
    const midi = (...options: Array<Partial<OrderItemOption>>) => ({ ...line("midi", options), comboMenuId: "midi" });
    const sent = (item: OrderItem, zones = [BAR, GRILL], main: string | null = "P") =>
      plan(orderOf(item), zones, main, true).map((job) => job.replace(" or P", ""));
    const without = { ...burger, name: "Sans oignons" };
    const waits = { name: "Plus tard" };

    expect(sent(midi(waits, burger, without, cola, remark))).toEqual([
      "Bar@p-Bar [midi(Plus tard cola ALLERGIE LAIT)]",
      "Grill@p-Grill [midi(Plus tard burger Sans oignons ALLERGIE LAIT)]",
    ]);
    const tart = { name: "tarte", productId: "tarte" };
    expect(sent(midi(burger, cola, tart, remark), [BAR, GRILL, zone("Froid", ["Desserts"])])).toEqual([
      "Bar@p-Bar [midi(cola ALLERGIE LAIT)]",
      "Grill@p-Grill [midi(burger ALLERGIE LAIT)]",
      "Froid@p-Froid [midi(tarte ALLERGIE LAIT)]",
    ]);
    expect(sent(midi(burger, tart, remark))).toEqual([
      "Grill@p-Grill [midi(burger ALLERGIE LAIT)]",
      "Cuisine@P [midi(tarte ALLERGIE LAIT)]",
    ]);
    expect(sent(midi(burger, tart, remark), [BAR, GRILL], null)).toEqual([
      "Grill@p-Grill [midi(burger tarte ALLERGIE LAIT)]",
    ]);
    expect(sent(midi(tart, remark))).toEqual(["Cuisine@P [midi(tarte ALLERGIE LAIT)]"]);
  });

  it("has the main kitchen make the dessert of a combo that stands among the dishes of a station", () => {
    const options = [
      { name: "burger", productId: "burger" },
      { name: "tarte", productId: "tarte" },
    ];
    const combo = { ...line("menu-burger", options), categoryId: "Burgers", comboMenuId: "menu-burger" };
    const whole = "Grill@p-Grill [menu-burger(burger tarte)] or P";
    expect(plan(orderOf(combo), [BAR, GRILL], "P", true)).toEqual([
      "Grill@p-Grill [menu-burger(burger)] or P",
      "Cuisine@P [menu-burger(tarte)]",
    ]);
    expect(plan(orderOf(combo), [BAR, GRILL], "P")).toEqual([whole]);
    expect(plan(orderOf(combo), [BAR, GRILL], null, true)).toEqual([whole.replace(" or P", "")]);
    const station = zone("Menus", ["Menus"]);
    expect(plan(orderOf({ ...combo, categoryId: "Menus" }), [BAR, station], "P", true)).toEqual([
      "Menus@p-Menus [menu-burger(burger tarte)] or P",
    ]);
  });

  it("tells every cook of a combo what is said of the whole of it", () => {
    const held = line("menu", [...(WITH_COFFEE.options ?? []), { name: "Plus tard", isForAll: true }]);
    expect(plan(orderOf(held), [GRILL, BAR], "P", true)).toEqual([
      "Grill@p-Grill [menu(burger Plus tard)] or P",
      "Bar@p-Bar [menu(cola Plus tard)] or P",
      "Cuisine@P [menu(café Plus tard)]",
    ]);
  });

  describe("a change reaches the cooks who have the dish", () => {
    const cola = { name: "cola", productId: "cola" };
    const isDefault = true;
    const combo = { ...line("midi", [{ name: "burger", productId: "burger" }, cola]), comboMenuId: "midi" };
    const tart = { name: "tarte", price: 0, productId: "tarte" };
    const steak = line("lasagnes", [tart]);
    const rare = line("lasagnes", [{ name: "saignant", price: 0 }]);
    const COLD = zone("Froid", ["Desserts"]);
    const zones = [BAR, GRILL, COLD];

    const changed = (had: OrderItem[], has: OrderItem[], main: string | null) => {
      const paper = changePaper({ status: "PREPARING", items: had }, { status: "PREPARING", items: has });
      return plan(orderOf(...ticketItems("t", "", paper)), zones, main, true).map((job) => job.replace(" or P", ""));
    };

    it.each<[string, OrderItem[], OrderItem[], string | null, string[]]>([
      [
        "a dish that goes",
        [steak],
        [],
        "P",
        ["Froid@p-Froid [RETIRE: lasagnes(tarte)]", "Cuisine@P [RETIRE: lasagnes]"],
      ],
      ["without a main printer", [steak], [], null, ["Froid@p-Froid [RETIRE: lasagnes(tarte)]"]],
      [
        "a usual choice of another cook",
        [line("menu", [{ ...cola, isDefault }])],
        [],
        "P",
        ["Bar@p-Bar [RETIRE: menu(cola)]", "Cuisine@P [RETIRE: menu]"],
      ],
      [
        "a combo that comes",
        [],
        [combo],
        "P",
        ["Bar@p-Bar [AJOUT: midi(cola)]", "Grill@p-Grill [AJOUT: midi(burger)]"],
      ],
      [
        "another side",
        [steak],
        [line("lasagnes", [cola])],
        "P",
        ["Bar@p-Bar [lasagnes(+ cola)]", "Froid@p-Froid [lasagnes(- tarte)]"],
      ],
      [
        "a remark",
        [combo],
        [{ ...combo, note: "vite" }],
        "P",
        ["Bar@p-Bar [midi(NOTE: vite)]", "Grill@p-Grill [midi(NOTE: vite)]"],
      ],
      [
        "a sauce, without a main printer",
        [steak],
        [{ ...steak, options: [...(steak.options ?? []), { name: "poivre", price: 0 }] }],
        null,
        ["Froid@p-Froid [lasagnes(+ poivre)]"],
      ],
      [
        "how one of two is cooked: the other could be meant too, and the cook of its side has nothing new to make",
        [rare, { ...rare, id: "2", options: [tart, ...(rare.options ?? [])], note: "sans sel" }],
        [rare, { ...rare, id: "2", options: [tart, { name: "bien cuit", price: 0 }], note: "sans sel" }],
        "P",
        ["Cuisine@P [lasagnes(tarte sans sel - saignant + bien cuit)]"],
      ],
      [
        "another side of one of two: both cooks of the sides read which one, and whoever fries it has nothing new to make",
        [
          { ...rare, options: [tart, ...(rare.options ?? [])] },
          { ...steak, id: "2" },
        ],
        [
          { ...rare, options: [{ ...cola, price: 0 }, ...(rare.options ?? [])] },
          { ...steak, id: "2" },
        ],
        "P",
        ["Bar@p-Bar [lasagnes(saignant + cola)]", "Froid@p-Froid [lasagnes(saignant - tarte)]"],
      ],
      [
        "how the only rare one is cooked",
        [rare, steak],
        [{ ...rare, options: [{ name: "bien cuit", price: 0 }] }, steak],
        "P",
        ["Cuisine@P [lasagnes(- saignant + bien cuit)]"],
      ],
      [
        "one of two formulas",
        [line("menu", [cola]), { ...steak, id: "2", menuItemId: "menu", name: "menu" }],
        [line("menu", [cola])],
        "P",
        ["Froid@p-Froid [RETIRE: menu(tarte)]", "Cuisine@P [RETIRE: menu]"],
      ],
    ])("%s", (_case, had, has, main, wanted) => expect(changed(had, has, main)).toEqual(wanted));
  });

  it("brings a dish to its zone also when its category has left the menu since it was ordered", () => {
    const shelf = (id: string, product: string, parentId: string | null = null, children: MenuCategory[] = []) =>
      ({
        ...category(id, [], children),
        parentId,
        items: [{ id: product, categoryId: id, optionGroups: [] }],
      }) as never;
    const [plats, pasta, desserts] = [
      (...children: MenuCategory[]) => shelf("Plats", "steak", null, children),
      shelf("Pâtes", "lasagnes", "Plats"),
      (...children: MenuCategory[]) => shelf("Desserts", "tarte", null, children),
    ];
    const ices = shelf("Glaces", "sorbet", "Desserts");
    const zones = {
      printerKitchen: "P",
      kitchenPrinterRoutes: [zone("Chaud", ["Plats"]), zone("Froid", ["Desserts"])],
      splitFormulaPrinting: true,
    };
    const held = orderOf({ ...line("sorbet"), categoryId: "Glaces" }, line("tarte"), line("lasagnes"));
    const papers = () =>
      planKitchenTickets(held, zones).map(({ routeName, order }) => [
        routeName,
        ...order.items.map(({ name }) => name),
      ]);

    const menus = [[plats(pasta), desserts(ices)], [plats(pasta)], [plats()], [plats(), desserts()], [plats(pasta)]];

    for (const menu of menus) {
      writeMenuCache("bistro", menu);

      expect(papers()).toEqual([
        ["Chaud", "lasagnes"],
        ["Froid", "sorbet", "tarte"],
      ]);
    }

    localStorage.clear();
  });

  it("brings a dish that lunch and dinner both sell to whoever makes it now", () => {
    const shelf = (id: string) =>
      ({ ...category(id, []), items: [{ id: "tarte", categoryId: "Midi", optionGroups: [] }] }) as never;
    const zones = {
      printerKitchen: "P",
      kitchenPrinterRoutes: [zone("Comptoir", ["Midi"]), zone("Froid", ["Soir"])],
      splitFormulaPrinting: false,
    };
    const sold = orderOf({ ...line("tarte"), categoryId: "Midi" });

    for (const [menu, cook] of [
      ["Soir", "Froid"],
      ["Midi", "Comptoir"],
      ["Soir", "Froid"],
    ] as const) {
      writeMenuCache("bistro", [shelf(menu)]);
      expect(planKitchenTickets(sold, zones).map(({ routeName }) => routeName)).toEqual([cook]);
    }

    localStorage.clear();
  });

  it("gives every copy a key of its own, the same at each attempt", () => {
    const twice = () => printedCopyKeys(routeKitchenTickets(order, MENU, null, [{ ...BAR, copies: 2 }, GRILL])).flat();
    expect(twice()).toEqual(["Bar|p-Bar|0", "Bar|p-Bar|1", "Grill|p-Grill|0", "Bar|p-Bar|0|2"]);
    expect(twice()).toEqual(twice());
    const sly = routeKitchenTickets(orderOf(line("cola"), line("burger"), line("tarte")), MENU, null, [
      BAR,
      { ...GRILL, name: "Bar|p-Bar", printerPath: "0" },
    ]);
    const keys = printedCopyKeys(sly).flat();
    expect(new Set(keys).size).toBe(keys.length);
  });
});

describe("on the printers", () => {
  let shell: ReturnType<typeof openInShell>;
  const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
  /** How often each dish stands on the tickets of a printer. */
  const dishes = (path: string, ...names: string[]) =>
    names.map((name) => shell.tickets(path).filter((ticket) => new RegExp(`1x {2}${name}`).test(ticket)).length);

  beforeEach(() => {
    notifStore.setState({ notifs: [] });
    shell = openInShell();
    localStorage.setItem("caisse_menu_cache", JSON.stringify({ categories: MENU }));
    const { setPrinters, setKitchenPrinterRoutes, setAutoPrintKitchen } = deviceSettingsStore.getState();
    setPrinters(null, KITCHEN);
    setAutoPrintKitchen(true);
    setKitchenPrinterRoutes([{ ...BAR, printerPath: COUNTER, copies: 2 }]);
  });
  afterEach(() => shell.close());

  const order = orderOf(line("cola"), line("burger"));

  it("prints every copy once, also when an attempt had to be repeated", async () => {
    shell.setState(KITCHEN, "off");
    const printed = createPrintedCopySet();
    await expect(printKitchenTickets(order, undefined, printed)).rejects.toThrow(
      "1/2 impression(s) cuisine en echec — Cuisine: Imprimante non connectee (cuisine)",
    );
    shell.setState(KITCHEN, "ok");
    await printKitchenTickets(order, undefined, printed);
    expect([dishes(COUNTER, "cola", "burger"), dishes(KITCHEN, "cola", "burger")]).toEqual([
      [2, 0],
      [0, 1],
    ]);
    expect(toasts()).toEqual([]);
  });

  it("turns to the main printer, copy by copy, and says so", async () => {
    shell.setState(COUNTER, "off");
    const printed = createPrintedCopySet();
    await printKitchenTickets(order, undefined, printed);
    expect([dishes(COUNTER, "cola"), dishes(KITCHEN, "cola", "burger")]).toEqual([[0], [2, 1]]);
    expect([...printed]).toEqual([`Bar|${COUNTER}|0`, `Bar|${COUNTER}|1`, `Cuisine|${KITCHEN}|0`]);
    expect(toasts()).toEqual([
      "Imprimante injoignable pour : Bar. Bon(s) imprime(s) sur l'imprimante cuisine generale.",
    ]);
  });

  it.each([
    ["a zone's printer", COUNTER, "ok"],
    ["the printer that stands in", KITCHEN, "off"],
  ] as const)(
    "never repeats a ticket that may have come out on %s, and has somebody look",
    async (_case, failing, counter) => {
      shell.setState(COUNTER, counter);
      shell.setState(failing, "maybe-sent");
      await autoPrintKitchenTicket(orderOf(line("cola")), "Table 4");
      shell.setState(failing, "ok");
      expect(shell.tickets(failing)).toHaveLength(2);
      expect(shell.tickets(failing === COUNTER ? KITCHEN : COUNTER)).toEqual([]);
      expect(toasts()).toEqual([
        expect.stringMatching(
          /^Imprimante sans confirmation pour : Bar\. Vérifie que le bon de la commande 0012 est sorti/,
        ),
      ]);
    },
  );

  it("has no other cook wait for a printer that hangs, from the next order on", async () => {
    await printKitchenTickets(order);
    const { printer } = shell.shell;
    let repair = () => {};
    const repaired = new Promise<void>((resolve) => (repair = resolve));
    globalThis.varnoShell = {
      ...shell.shell,
      printer: {
        ...(printer as NonNullable<DesktopShell["printer"]>),
        print: async (ticket) => {
          if ((ticket as PrintPayload).printerPath === COUNTER) await repaired;
          return printer?.print(ticket) ?? { success: false };
        },
      },
    };
    const printing = [printKitchenTickets(order), printKitchenTickets(order)];
    await vi.waitFor(() => expect(dishes(KITCHEN, "burger")).toEqual([2]));
    repair();
    await Promise.all(printing);
    expect([dishes(COUNTER, "cola"), dishes(KITCHEN, "burger")]).toEqual([[6], [3]]);
  });

  it("prints the second ticket of a zone that also gets what nobody takes", async () => {
    deviceSettingsStore.getState().setPrinters(null, null);
    deviceSettingsStore.getState().setKitchenPrinterRoutes([
      { ...BAR, printerPath: COUNTER },
      { ...GRILL, printerPath: KITCHEN },
    ]);
    await printKitchenTickets(orderOf(line("cola"), line("tarte"), line("burger")));
    expect([dishes(COUNTER, "cola", "tarte", "burger"), dishes(KITCHEN, "burger")]).toEqual([[1, 1, 0], [1]]);
  });

  it("tells why a table's ticket did not come out", async () => {
    vi.useFakeTimers();
    shell.setState(KITCHEN, "off");
    const printing = printTableKitchenTicket(orderOf(line("burger")), "T4");
    await vi.advanceTimersByTimeAsync(1000);
    await printing;
    vi.useRealTimers();
    deviceSettingsStore.getState().setPrinters(null, null);
    deviceSettingsStore.getState().setKitchenPrinterRoutes([]);
    await printTableKitchenTicket(orderOf(line("burger")), "5");
    globalThis.varnoShell = undefined;
    await printTableKitchenTicket(orderOf(line("burger")), "T6");
    deviceSettingsStore.getState().setAutoPrintKitchen(false);
    await printTableKitchenTicket(orderOf(line("burger")), "T7");
    expect(toasts()).toEqual([
      "Bon cuisine non imprime pour T4 : Aucune impression cuisine n'a abouti — Cuisine: Imprimante non connectee (cuisine)",
      "Bon cuisine non imprimé pour Table 5 : aucun poste cuisine ne reçoit ces articles (Zones de préparation).",
      "Bon cuisine non imprimé : le navigateur ne peut pas imprimer en cuisine, utilise l'application caisse.",
    ]);
  });

  it("sends changes to the cook who has the dish, under the table's name", async () => {
    const change = (productId: string, name: string) => ({ productId, categoryId: null, name, quantity: 1 });
    await printKitchenTickets(
      buildWaiterKitchenOrder("1", order.createdAt, {
        label: "T4",
        kind: "MODIFICATION",
        lines: [change("burger", "AJOUT: burger"), change("cola", "RETIRE: cola")],
      }),
    );
    const [bar] = shell.tickets(COUNTER);
    const [kitchen] = shell.tickets(KITCHEN);
    expect(bar).toMatch(/\*\*\* ANNULATION \*\*\*[\s\S]*TABLE T4[\s\S]*1x {2}RETIRE:\s+cola/);
    expect(kitchen).toMatch(/\*\*\* MODIFICATION \*\*\*[\s\S]*TABLE T4[\s\S]*1x {2}AJOUT:\s+burger/);
    await printKitchenTestTicket();
    expect(shell.tickets(KITCHEN)[1]).toMatch(/2x {2}Burger\s+Classic[\s\S]*Cuisson separee/);
  });

  it("tells the cook who has a dish that it is not wanted, though others make such dishes since", async () => {
    const before = { ...orderOf(line("cola"), line("burger")), id: "o-moved" } as Order;
    await printKitchenTickets(before);
    [COUNTER, KITCHEN].forEach(shell.clear);
    // The bar has given its drinks to the kitchen, and makes the burgers.
    deviceSettingsStore
      .getState()
      .setKitchenPrinterRoutes([{ ...BAR, categoryIds: ["Burgers"], printerPath: COUNTER }]);
    await printKitchenModification([
      { before, after: { ...before, items: [line("burger"), line("tarte")] }, said: {} },
    ]);
    const read = (path: string) => shell.tickets(path).map((ticket) => /(?:RETIRE|AJOUT): +\S+/.exec(ticket)?.[0]);
    expect([read(COUNTER), read(KITCHEN)]).toEqual([["RETIRE: cola"], ["AJOUT: tarte"]]);
  });

  it("tells nobody at a paused station that a dish is not wanted: whoever has its dishes since reads it", async () => {
    const before = { ...orderOf(line("cola"), line("burger")), id: "o-paused" } as Order;
    await printKitchenTickets(before);
    [COUNTER, KITCHEN].forEach(shell.clear);
    deviceSettingsStore.getState().setKitchenPrinterRoutes([{ ...BAR, printerPath: COUNTER, enabled: false }]);
    await printKitchenModification([{ before, after: { ...before, items: [line("burger")] }, said: {} }]);
    expect([COUNTER, KITCHEN].map(shell.tickets)).toEqual([[], [expect.stringMatching(/RETIRE:\s+cola/)]]);
  });

  it("calls off an added dish at whoever got it, though others made such dishes when the order began", async () => {
    const before = { ...orderOf(line("cola")), id: "o-longer" } as Order;
    const longer = { ...before, items: [line("cola"), line("burger")] };
    await printKitchenTickets(before);
    deviceSettingsStore
      .getState()
      .setKitchenPrinterRoutes([{ ...BAR, categoryIds: ["Burgers"], printerPath: COUNTER }]);
    await printKitchenModification([{ before, after: longer, said: {} }]);
    [COUNTER, KITCHEN].forEach(shell.clear);
    await printKitchenModification([{ before: longer, after: before, said: {} }]);
    expect([COUNTER, KITCHEN].map(shell.tickets)).toEqual([[expect.stringMatching(/RETIRE:\s+burger/)], []]);
  });

  it("says that a dish is not wanted also when the kitchen printer has become a station's since", async () => {
    deviceSettingsStore.getState().setKitchenPrinterRoutes([]);
    const before = { ...orderOf(line("cola"), line("burger")), id: "o-former" } as Order;
    await printKitchenTickets(before);
    shell.clear(KITCHEN);
    deviceSettingsStore.getState().setPrinters(null, null);
    deviceSettingsStore.getState().setKitchenPrinterRoutes([
      { ...BAR, printerPath: COUNTER },
      { ...GRILL, printerPath: KITCHEN },
    ]);
    await printKitchenModification([{ before, after: { ...before, items: [line("cola")] }, said: {} }]);
    expect(shell.tickets(KITCHEN)).toEqual([expect.stringMatching(/RETIRE:\s+burger/)]);
  });

  it("repeats an allergy to the cook who is called for a held dish, or gets another one", async () => {
    const held = { ...line("burger"), isHeld: true };
    const before = { ...orderOf(held), kitchenNote: "ALLERGIE noix" } as Order;
    const after = { ...before, items: [{ ...held, isHeld: false }, line("tarte")] };
    await printKitchenModification([{ before, after, said: {} }]);
    const lines = [{ productId: "burger", categoryId: null, name: "burger", quantity: 1 }];
    const ticket = { label: "T4", kind: "COMMANDE", kitchenNote: "ALLERGIE lait", lines };
    await printKitchenTickets(buildWaiterKitchenOrder("1", order.createdAt, ticket));
    expect(shell.tickets(KITCHEN).map((text) => text.replaceAll(/\s+/g, " "))).toEqual([
      expect.stringMatching(/burger > MAINTENANT .*AJOUT: tarte .*NOTE: ALLERGIE noix/),
      expect.stringMatching(/burger .*NOTE: ALLERGIE lait/),
    ]);
  });

  it("says which dish has to wait, on tickets without notes too", async () => {
    const { setKitchenReceiptCustomization, kitchenReceiptCustomization } = deviceSettingsStore.getState();
    const waiting = orderOf(
      { ...line("burger"), wanted: "Dans 20 min", note: "sans sel" },
      { ...line("tarte"), isHeld: true },
    );

    await printKitchenTickets(waiting);
    setKitchenReceiptCustomization({ ...kitchenReceiptCustomization, showItemNotes: false });
    await printKitchenTickets(waiting);
    setKitchenReceiptCustomization(kitchenReceiptCustomization);
    const [whole, short] = shell.tickets(KITCHEN).map((ticket) => ticket.replaceAll(/\s+/g, " "));
    expect(whole).toMatch(/burger.*Dans 20 min · sans sel.*tarte.*Plus tard/);
    expect(short).toMatch(/burger.*Dans 20 min.*tarte.*Plus tard/);
    expect(short).not.toContain("sel");
  });

  it("says what has changed, on tickets without options too", async () => {
    const { setKitchenReceiptCustomization, kitchenReceiptCustomization } = deviceSettingsStore.getState();
    setKitchenReceiptCustomization({ ...kitchenReceiptCustomization, showOptions: false });
    const before = { ...orderOf(line("burger")), id: "o-mute" } as Order;
    const after = { ...before, items: [{ ...line("burger"), note: "ALLERGIE noix" }] };
    await printKitchenModification([{ before, after, said: {} }]);
    setKitchenReceiptCustomization(kitchenReceiptCustomization);
    expect(shell.tickets(KITCHEN).join()).toMatch(/1x {2}burger\s+> NOTE: ALLERGIE\s+noix/);
  });

  it("says of a combo's dish what it is made without as clearly as of any other", async () => {
    const burger = {
      stepName: "Burger",
      productId: "burger",
      productName: "burger",
      options: [{ name: "Sans tomate" }],
    };
    const combo = { id: "c", productId: "m", comboMenuId: "m", productName: "Menu", selectedOptions: [burger] };
    await printKitchenTickets({ ...order, ...normalizeOrder({ ...order, items: [combo] }) });
    expect(shell.tickets(KITCHEN).join()).toMatch(/> Burger: burger\s+> SANS TOMATE/);
  });

  it.each([
    ["58", "normal", "fr", "SANS"],
    ["58", "xlarge", "en", "NO"],
    ["80", "normal", "fr", "SANS"],
    ["80", "xlarge", "en", "NO"],
  ] as const)(
    "breaks no line of %s mm between what leaves an ingredient out and its name (%s, %s)",
    async (paperWidth, textSize, language, without) => {
      const of = (stepName: string, productName: string, ...options: string[]) => ({
        stepName,
        productId: productName,
        productName,
        options: options.map((name) => ({ name })),
      });
      const combo = {
        id: "c",
        productId: "m",
        comboMenuId: "m",
        productName: "Menu",
        selectedOptions: [
          of("Burger", "Classique", "Sans assaisonnement", "Sans fromage de chèvre frais"),
          // A drink of that name, not a dish without something.
          of("Boisson", "Sans alcool", "Sans glaçons"),
        ],
      };
      const bread = { name: "Sans gluten", price: 1, groupName: "Pain du burger" };
      const burger = { id: "b", productId: "b", productName: "Burger", selectedOptions: [bread] };
      const payload = buildKitchenPayload(normalizeOrder({ ...order, items: [combo, burger] }), {
        receiptCustomization: { ...RECEIPT_LAYOUT_DEFAULTS, paperWidth, language },
        kitchenReceiptCustomization: { ...KITCHEN_LAYOUT_DEFAULTS, textSize },
        printerPath: KITCHEN,
      });
      const lines = (await printedText(payload)).split("\n").map((text) => text.trim());
      expect(lines).toContain(`> ${without} ASSAISONNEMENT`);
      expect(lines).toContain(`> ${without} GLAÇONS`);
      expect(lines.filter((text) => /^>$|(^|\s)(sans|no)$/i.test(text))).toEqual([]);
      expect(lines.join(" ")).toMatch(/> Boisson: Sans alcool .*> Pain du burger: Sans gluten/);
    },
  );

  it("tells of a combo that changes in the same words", () => {
    const menu = (...names: string[]) =>
      normalizeOrder({
        ...order,
        items: [
          {
            id: "c",
            productId: "m",
            comboMenuId: "m",
            productName: "Menu",
            quantity: 1,
            selectedOptions: [
              { stepName: "Burger", productId: "b", productName: "burger", options: names.map((name) => ({ name })) },
            ],
          },
        ],
      });

    expect(changePaper(menu(), menu("Sans tomate")).map(({ options }) => options.map(({ name }) => name))).toEqual([
      ["+ SANS tomate"],
    ]);
  });

  it("is in the kitchen's language, whatever the screens are in, and calls no first order a change", async ({
    onTestFinished,
  }) => {
    await i18n.changeLanguage("en");
    onTestFinished(() => i18n.changeLanguage("fr"));
    await printKitchenTickets({ ...orderOf(line("burger")), serviceMode: "TAKEAWAY" });
    const lines = [{ productId: "burger", categoryId: null, name: "burger", quantity: 1 }];
    const ticket = { label: "T4", kind: "COMMANDE", lines };
    await printKitchenTickets(buildWaiterKitchenOrder("1", order.createdAt, ticket));
    const [sold, ordered] = shell.tickets(KITCHEN);
    expect(sold).toContain("SERVICE : A emporter");
    expect(ordered).toMatch(/^\s*TABLE T4/);
  });

  it("names the table on the labels of what has no number", async () => {
    deviceSettingsStore
      .getState()
      .setKitchenPrinterRoutes([{ ...BAR, printerPath: `tspl:${COUNTER}`, labelPerItem: true }]);
    const cola = { productId: "cola", categoryId: null, name: "cola", quantity: 1 };
    const ticket = { label: "Terrasse 4", lines: [cola] };
    await printKitchenTickets(buildWaiterKitchenOrder("1", order.createdAt, { ...ticket, kind: "COMMANDE" }));
    await printKitchenTickets(buildWaiterKitchenOrder("2", order.createdAt, { ...ticket, kind: "ANNULATION" }));
    expect(shell.tickets(COUNTER).map((label) => label.replaceAll(/\s+/g, " "))).toEqual([
      expect.stringMatching(/TABLE Terrasse 4 .*1x cola/),
      expect.stringMatching(/^ANNULATION TABLE Terrasse 4 .*1x cola/),
    ]);
    expect(shell.tickets(COUNTER).join()).not.toContain("N°");
  });

  it("says the number and the table on the labels of a table's drink, and of its cancellation", async () => {
    deviceSettingsStore
      .getState()
      .setKitchenPrinterRoutes([{ ...BAR, printerPath: `tspl:${COUNTER}`, labelPerItem: true }]);
    const drink = { ...orderOf(line("cola")), displayOrderNumber: "2" } as Order;
    await printTableKitchenTicket(drink, "7");
    const said = { table: { name: "7" } };
    await printKitchenModification([{ before: drink, after: { ...drink, items: [] }, said }]);
    expect(shell.tickets(COUNTER).map((label) => label.replaceAll(/\s+/g, " "))).toEqual([
      expect.stringMatching(/^N° 2 TABLE 7 .*1x cola/),
      expect.stringMatching(/^ANNULATION N° 2 TABLE 7 .*1x RETIRE: cola/),
    ]);
  });

  it("has one label per item printed where the zone wants it", async () => {
    const payloads: PrintPayload[] = [];
    globalThis.varnoShell = {
      printer: {
        ...(shell.shell.printer as NonNullable<DesktopShell["printer"]>),
        print: async (payload) => ({ success: payloads.push(payload as PrintPayload) > 0 }),
      },
    };
    deviceSettingsStore
      .getState()
      .setKitchenPrinterRoutes([{ ...BAR, printerPath: "tspl:virtual://bar", labelPerItem: true }]);
    await printKitchenTickets(order);
    expect(payloads.map(({ printerPath, labelPerItem }) => [printerPath, labelPerItem])).toEqual([
      ["tspl:virtual://bar", true],
      [KITCHEN, undefined],
    ]);
  });
});
