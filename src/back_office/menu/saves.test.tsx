import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import type { ReactElement } from "react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { asRecord, type JsonRecord } from "@/core/lib/json";
import { flattenCategories } from "@/core/menu/menu";
import { fetchMenu } from "@/core/menu/menuService";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { tilePrice } from "@/register/catalog/panel/tilePrice";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { BLANK_DAILY_SPECIAL } from "../../../server/menu/blankRecords";
import { kinds } from "../../../server/model";
import { promoteToCatalog } from "../shared/catalogue/optionCatalog";
import { duplicateOptionGroup } from "../shared/catalogue/optionGroups";
import { SuppliersTab } from "../stock/suppliers/SuppliersTab";
import { MenuPage } from "./MenuPage";

/** The page is fetched in parts, on a machine that may be busy. */
const WHILE_OTHERS_WORK = { timeout: 15_000 };
const R = COMPTOIR.id;
const MIDI = "carte-du-midi";

let backEnd: BackEnd;
/** The bodies of the edits, by their address. */
const sent = new Map<string, JsonRecord>();
const records = () => kinds(backEnd.context.store);

const page = (query: string) => (
  <MemoryRouter initialEntries={[`/menu?${query}`]}>
    <MenuPage />
  </MemoryRouter>
);

const click = async (role: string, name: string | RegExp) => {
  const control = (await screen.findAllByRole(role, { name, hidden: true }, WHILE_OTHERS_WORK)).at(-1) as HTMLElement;
  await waitFor(() => expect(control.hasAttribute("disabled")).toBe(false), WHILE_OTHERS_WORK);
  fireEvent.click(control);
};

const press = (name: string | RegExp) => click("button", name);
const type = async (label: string | RegExp, value: string) =>
  fireEvent.change(await screen.findByLabelText(label, {}, WHILE_OTHERS_WORK), { target: { value } });
const told = (message: string) =>
  waitFor(
    () => expect(notifStore.getState().notifs.map((notif) => notif.message)).toContain(message),
    WHILE_OTHERS_WORK,
  );
const entryOf = (productId: string) =>
  records()
    .menus.get(R, MIDI)
    .overrides.find((entry) => entry.productId === productId);

interface Save {
  what: string;
  screen: ReactElement;
  edit: () => Promise<unknown>;
  /** The button, or the switch, that saves. */
  save: string | [role: string, name: string];
  path: string;
  /** What the body has at least. */
  fields: string;
  stored: () => unknown;
  edited: object;
  /** What somebody else changes while the form is open. */
  colleague?: [change: () => unknown, kept: object];
}

const PRODUCT =
  "name description price categoryId vatRate pricingType image allergens isVegetarian isVegan isGlutenFree isSpicy isNew isPopular isPromo promoPrice visibleOnKiosk visibleOnline takeawayPrice " +
  "happyHourEnabled happyHourPrice happyHourFrom happyHourTo happyHourDays happyHourLabel additionalCategoryIds imageUrls translations tieredPricing";
const FORMULA =
  "name description image kind price buyQuantity getQuantity getPercent percent stackable autoApply active availableFrom availableTo availableDays categoryId order groups";
const ENTRY = "productId priceOverride isVisible";

const changing = (
  kind:
    | "products"
    | "categories"
    | "formulas"
    | "optionGroups"
    | "optionCatalog"
    | "offers"
    | "upsellRules"
    | "dailySpecials"
    | "suppliers"
    | "menus",
  id: string,
  changes: object,
) => ({
  stored: () => records()[kind].get(R, id),
  colleague: [() => records()[kind].patch(R, id, changes), changes] satisfies Save["colleague"],
});

const SAVES: Save[] = [
  {
    what: "a product",
    screen: page("section=overview"),
    edit: () =>
      press("Deplier la categorie Salades")
        .then(() => press(/^Salade César/))
        .then(() => type(/^Nom/, "Salade César maison")),
    save: "Enregistrer les modifications",
    path: "products/cesar",
    fields: PRODUCT,
    edited: { name: "Salade César maison", isPopular: true, happyHourPrice: 9 },
    ...changing("products", "cesar", { takeawayPrice: 11 }),
  },
  {
    what: "a product's price in a menu",
    screen: page("section=overview"),
    edit: async () => {
      await press("Deplier la categorie Salades");
      await press(/^Salade César/);
      await click("tab", /^Prix/);
      await press("Ajouter un prix spécifique au menu : Sur place");
      await type("Prix : Carte du midi", "11,5");
    },
    save: "Enregistrer ce prix : Carte du midi",
    path: `menus/${MIDI}/overrides`,
    fields: ENTRY,
    stored: () => entryOf("cesar"),
    edited: { priceOverride: 11.5, isVisible: true },
  },
  {
    what: "a menu's price in the tree",
    screen: page("section=overview"),
    edit: async () => {
      menuAdminUiStore.getState().setFilterMenuId(MIDI);
      await press("Deplier la categorie Salades");
      await press(/^Prix de Salade César/);
      await type(/^Prix de Salade César/, "11");
    },
    save: "Enregistrer",
    path: `menus/${MIDI}/overrides`,
    fields: ENTRY,
    stored: () => entryOf("cesar"),
    edited: { priceOverride: 11, isVisible: true },
  },
  {
    what: "a category",
    screen: page("section=overview"),
    edit: () => press("Modifier la categorie Desserts").then(() => type("Description", "Faits ici")),
    save: "Enregistrer les modifications",
    path: "categories/desserts",
    fields: "name description image parentId availableFrom availableTo availableDays translations",
    edited: { description: "Faits ici" },
    ...changing("categories", "desserts", { name: "Douceurs" }),
  },
  {
    what: "a menu",
    screen: page("section=menus"),
    edit: () =>
      press("Modifier Carte du midi")
        .then(() => screen.findByRole("checkbox", { name: /^Vins/ }, WHILE_OTHERS_WORK))
        .then(() => type("Description", "En semaine")),
    save: "Enregistrer",
    path: `menus/${MIDI}`,
    fields: "name description image active scheduleEnabled scheduleFrom scheduleTo scheduleDays categoryIds productIds",
    edited: { description: "En semaine" },
    ...changing("menus", MIDI, { scheduleTo: "15:00" }),
  },
  {
    what: "a formula",
    screen: page("section=formulas"),
    edit: () => press("Modifier Menu enfant").then(() => type("Nom du groupe 1", "Le plat")),
    save: "Enregistrer",
    path: "formulas/menu-enfant",
    fields: FORMULA,
    edited: { groups: [{ name: "Le plat" }, {}, {}] },
    ...changing("formulas", "menu-enfant", { price: 12 }),
  },
  {
    what: "a formula's switch",
    screen: page("section=formulas"),
    edit: () => screen.findByRole("switch", { name: "Activer Menu enfant" }, WHILE_OTHERS_WORK),
    save: ["switch", "Activer Menu enfant"],
    path: "formulas/menu-enfant",
    fields: FORMULA,
    edited: { active: false },
    ...changing("formulas", "menu-enfant", { price: 13 }),
  },
  {
    what: "an option group",
    screen: page("section=customizations&tab=options"),
    edit: () => press(/^Sauces/).then(() => type("Remarques", "Maison")),
    save: "Enregistrer",
    path: "options/sauces",
    fields: "name description notes",
    edited: { notes: "Maison" },
    ...changing("optionGroups", "sauces", { description: "Au choix" }),
  },
  {
    what: "its rules",
    screen: page("section=customizations&tab=options"),
    edit: () =>
      press(/^Sauces/)
        .then(() => click("tab", "Regles"))
        .then(() => type("Options gratuites incluses", "2")),
    save: "Enregistrer les regles",
    path: "options/sauces",
    fields: "type minSelect maxSelect freeCount maxQtyPerItem",
    edited: { freeCount: 2 },
    ...changing("optionGroups", "sauces", { maxSelect: 6 }),
  },
  {
    what: "an ingredient, of which some is sold meanwhile",
    screen: page("section=articles&tab=items"),
    edit: () => press("Cheddar").then(() => type("Nom de l'item *", "Cheddar affiné")),
    save: "Enregistrer les modifications",
    path: "option-catalog/cheddar",
    fields: "name price image groupAssignments",
    edited: { name: "Cheddar affiné", stock: 7 },
    stored: () => records().optionCatalog.get(R, "cheddar"),
    colleague: [() => records().optionCatalog.patch(R, "cheddar", { stock: 7, price: 2 }), { price: 2 }],
  },
  {
    what: "an offer",
    screen: page("section=customizations&tab=offers"),
    edit: () => press("Modifier Retour du marché").then(() => type("Badge personnalisé", "Du jour")),
    save: "Enregistrer",
    path: "offers/retour-du-marche",
    fields:
      "name description image badgeText discountType discountValue productIds categoryIds startsAt endsAt availableFrom availableTo availableDays active priority",
    edited: { badgeText: "Du jour" },
    ...changing("offers", "retour-du-marche", { priority: 40 }),
  },
  {
    what: "what an upsell rule suggests",
    screen: page("section=customizations&tab=upsell"),
    edit: () =>
      press("Modifier Une boisson avec le burger")
        .then(() => click("checkbox", /^Blonde pression/))
        .then(() => type("Message", "")),
    save: "Enregistrer",
    path: "upsell/burger-boisson",
    fields: "name triggerProductId triggerCategoryIds suggestedProductIds priority",
    edited: { suggestedProductIds: ["limonade", "cola"], message: null },
    ...changing("upsellRules", "burger-boisson", { priority: 7 }),
  },
  {
    what: "an upsell rule's name",
    screen: page("section=customizations&tab=upsell"),
    edit: () => press("Modifier Une boisson avec le burger").then(() => type("Nom de la règle", "Boisson")),
    save: "Enregistrer",
    path: "upsell/burger-boisson",
    fields: "name triggerProductId triggerCategoryIds suggestedProductIds priority",
    edited: { name: "Boisson" },
    ...changing("upsellRules", "burger-boisson", { suggestedProductIds: ["cola"] }),
  },
  {
    what: "a daily special",
    screen: page("section=menus&tab=specials"),
    edit: () => press(/^Risotto.*Chaque/).then(() => type("Prix special", "12")),
    save: "Enregistrer",
    path: "daily-specials/jeudi",
    fields: "productId specialPrice discountPercent date dayOfWeek badge isActive",
    edited: { specialPrice: 12 },
    ...changing("dailySpecials", "jeudi", { badge: "Nouveau" }),
  },
  {
    what: "a supplier",
    screen: <SuppliersTab />,
    edit: () => press("Modifier Halles").then(() => type("Notes", "Le mardi")),
    save: "Enregistrer",
    path: "stock/suppliers/halles",
    fields: "name contactName email phone notes",
    edited: { notes: "Le mardi" },
    ...changing("suppliers", "halles", { phone: "04 00 00 00 00" }),
  },
];

describe.each([
  { server: "our back end", plain: false },
  { server: "a plain server", plain: true },
])("with $server", ({ plain }) => {
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: (app) => {
        app.addHook(
          "preValidation",
          async ({ method, url, body }) => void (method === "PUT" && sent.set(url, { ...asRecord(body) })),
        );
      },
    });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    const createdAt = new Date().toISOString();
    records().products.patch(R, "cesar", {
      isPopular: true,
      happyHourEnabled: true,
      happyHourPrice: 9,
      happyHourFrom: null,
      happyHourTo: null,
      happyHourDays: [],
    });
    records().suppliers.put(R, {
      id: "halles",
      name: "Halles",
      contactName: null,
      email: null,
      phone: null,
      notes: null,
      createdAt,
    });
    for (const { id } of records().dailySpecials.list(R)) records().dailySpecials.remove(R, id);
    records().dailySpecials.put(R, {
      ...BLANK_DAILY_SPECIAL,
      id: "jeudi",
      productId: "risotto",
      dayOfWeek: 4,
      createdAt,
      updatedAt: createdAt,
    });
  });
  afterEach(() => {
    cleanup();
    sent.clear();
    backEnd.faults.dropAnswer = () => false;
    notifStore.setState({ notifs: [] });
    menuAdminUiStore.setState(menuAdminUiStore.getInitialState());
    expect(backEnd.missed).toEqual([]);
  });
  afterAll(async () => {
    authStore.getState().logout();
    await backEnd.dispose();
  });

  it.each(SAVES)(
    "saves $what",
    { timeout: 60_000 },
    async ({ screen: shown, edit, save, path, fields, stored, edited, colleague }) => {
      const [change, kept] = colleague ?? [];
      render(shown);
      await edit();
      change?.();
      await (typeof save === "string" ? press(save) : click(...save));
      await waitFor(() => expect(stored()).toMatchObject(edited), WHILE_OTHERS_WORK);
      expect(Object.keys(sent.get(`/api/admin/${path}`) ?? {})).toEqual(expect.arrayContaining(fields.split(" ")));
      if (kept) expect(stored()).toMatchObject(kept);
    },
  );

  it.each(["at once", "after an outage"])(
    "takes one starter off a menu and leaves the others there, %s",
    { timeout: 60_000 },
    async (when) => {
      const [gone, priced, ...others] = records().products.list(R, { state: "entrees" });
      const entries = [gone, priced].map((product) => ({
        id: `midi-${product?.id}`,
        productId: product?.id ?? "",
        priceOverride: 5,
        isVisible: true,
      }));

      records().menus.patch(R, MIDI, { categoryIds: ["entrees"], overrides: entries });
      render(page("section=menus"));
      await press("Modifier Carte du midi");
      await click("checkbox", new RegExp(`^${gone?.name}`));
      if (when !== "at once") await backEnd.stop();
      await press("Enregistrer");
      await told("Menu enregistre");
      if (when !== "at once") await backEnd.restart();
      const held = () =>
        Object.fromEntries(
          records()
            .menus.get(R, MIDI)
            .overrides.map(({ productId, priceOverride }) => [productId, priceOverride]),
        );

      await vi.waitFor(async () => {
        await replayAdminMutations();
        expect(held()).toEqual({ [priced?.id ?? ""]: 5, ...Object.fromEntries(others.map(({ id }) => [id, null])) });
      }, WHILE_OTHERS_WORK);
      expect([others.length > 0, records().menus.get(R, MIDI).categoryIds]).toEqual([true, []]);
    },
  );

  it.each([
    {
      what: "an offer",
      count: () => records().offers.count(R),
      open: () => (
        render(page("section=customizations&tab=offers")),
        press("Nouvelle offre").then(() => type("Nom *", "Retour du marché"))
      ),
      make: async () => {
        notifStore.setState({ notifs: [] });
        await press("Créer");
        await waitFor(() => expect(notifStore.getState().notifs).not.toEqual([]), WHILE_OTHERS_WORK);
        expect(notifStore.getState().notifs[0]?.message).toBe("Offre enregistrée");
      },
    },
    {
      what: "a copy of an option group",
      count: () => records().optionGroups.count(R),
      make: () => duplicateOptionGroup("sauces", false, 0),
    },
    {
      what: "an ingredient of an option",
      count: () => records().optionCatalog.count(R),
      make: () =>
        promoteToCatalog({ name: "Mayonnaise", price: 1, image: null, optionItemIds: ["s-mayo"], productId: null }),
    },
  ])(
    "makes $what once, when the link breaks with its answer and the person presses again",
    { timeout: 60_000 },
    async ({ count, open, make }) => {
      const before = count();
      await open?.();
      let isCut = false;
      backEnd.faults.dropAnswer = ({ method }) => (isCut ||= method === "POST");
      await expect(make()).rejects.toThrow();
      expect(count()).toBe(before + 1);
      backEnd.faults.dropAnswer = () => false;
      await make();
      expect(count()).toBe(before + 1);
    },
  );

  it("names a happy hour on its tile", async () => {
    const product = flattenCategories(await fetchMenu(R))
      .flatMap(({ items }) => items)
      .find(({ id }) => id === "cesar");

    expect(product && tilePrice(product)).toMatchObject({
      shown: 9,
      struck: records().products.get(R, "cesar").price,
      badge: "Happy hour",
    });
  });
});
