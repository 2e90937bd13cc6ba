import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";
import { MenuPage } from "./MenuPage";

/** The page is fetched in parts, on a machine that may be busy. */
const WHILE_OTHERS_WORK = { timeout: 15_000 };

let backEnd: BackEnd;
let colleague: DemoClient;
const R = COMPTOIR.id;
const records = () => kinds(backEnd.context.store);

const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <MenuPage />
    </MemoryRouter>,
  );
const press = async (name: string | RegExp) =>
  void fireEvent.click(await screen.findByRole("button", { name }, WHILE_OTHERS_WORK));
const type = (label: string | RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const told = (message: string) => waitFor(() => expect(toasts()).toContain(message), WHILE_OTHERS_WORK);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ additions: true });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  colleague = demoClient(backEnd, "karim");
});
afterEach(() => {
  cleanup();
  notifStore.setState({ notifs: [] });
  menuAdminUiStore.setState(menuAdminUiStore.getInitialState());
});
afterAll(() => backEnd.dispose());

it("keeps the allergens, options and translations that a colleague added to the same article", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Entrées");
  await press(/^Terrine de campagne/);
  const { id, allergens, optionGroupIds } = records()
    .products.list(R)
    .find(({ name }) => name === "Terrine de campagne") ?? { id: "", allergens: [], optionGroupIds: [] };

  fireEvent.click(await screen.findByRole("tab", { name: /^Allergènes/ }));
  // What the editor has read when it opened is there.
  await act(() => new Promise((resolve) => setTimeout(resolve, 200)));
  await colleague("PUT", `/api/admin/products/${id}`, {
    allergens: [...allergens, "celeri"],
    optionGroupIds: [...optionGroupIds, "cuisson"],
    translations: { es: { name: "Terrina" } },
  });
  await press("Lupin");
  fireEvent.click(screen.getByRole("tab", { name: /^Options/ }));
  await press(/^Sauces/);
  fireEvent.click(screen.getByRole("tab", { name: /^Traductions/ }));
  type(/^Nom \(/, "Country terrine");
  await press("Enregistrer les modifications");
  await told("Article modifie");
  const after = records().products.get(R, id);
  expect(after.allergens.toSorted()).toEqual([...allergens, "celeri", "lupin"].toSorted());
  expect(after.optionGroupIds.toSorted()).toEqual([...optionGroupIds, "cuisson", "sauces"].toSorted());
  expect(after.translations).toEqual({ en: { name: "Country terrine" }, es: { name: "Terrina" } });
});

const inMenu = (productId: string) =>
  records()
    .menus.get(R, "carte-du-midi")
    .overrides.find((entry) => entry.productId === productId);

it("saves a price in a menu and leaves the article hidden there that a colleague has hidden meanwhile", async () => {
  await colleague("PUT", "/api/admin/menus/carte-du-midi/overrides", {
    productId: "cesar",
    priceOverride: 12,
    isVisible: true,
  });
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Salade César/);
  fireEvent.click(await screen.findByRole("tab", { name: /^Prix/ }));
  await press("Ajouter un prix spécifique au menu : Sur place");
  await screen.findByRole("group", { name: "Carte du midi" });
  await colleague("PUT", "/api/admin/menus/carte-du-midi/overrides", { productId: "cesar", isVisible: false });
  type("Prix : Carte du midi", "11,5");
  await press("Enregistrer ce prix : Carte du midi");
  await told("Carte du midi : prix menu enregistre");
  expect(inMenu("cesar")).toMatchObject({ priceOverride: 11.5, isVisible: false });
  // The row says what has become of it.
  await screen.findByRole("button", { name: "Masque" });
});

it("saves a price typed in the list of a menu likewise", async () => {
  await colleague("PUT", "/api/admin/menus/carte-du-midi/overrides", {
    productId: "cesar",
    priceOverride: 12,
    isVisible: true,
  });
  menuAdminUiStore.getState().setFilterMenuId("carte-du-midi");
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Prix de Salade César/);
  await colleague("PUT", "/api/admin/menus/carte-du-midi/overrides", { productId: "cesar", isVisible: false });
  type("Prix de Salade César", "11");
  await press("Enregistrer");
  await told('1 prix modifie pour le menu "Carte du midi"');
  expect(inMenu("cesar")).toMatchObject({ priceOverride: 11, isVisible: false });
});

it("adds a category to a menu beside what a colleague has put into it", async () => {
  await colleague("PUT", "/api/admin/menus/carte-du-midi", { categoryIds: ["entrees"] });
  open("/menu?section=menus");
  await press("Modifier Carte du midi");
  await screen.findByRole("checkbox", { name: /^Vins/ });
  await colleague("PUT", "/api/admin/menus/carte-du-midi", { categoryIds: ["entrees", "bieres"] });
  await colleague("PUT", "/api/admin/menus/carte-du-midi/overrides", { productId: "cola", priceOverride: 2 });
  fireEvent.click(screen.getByRole("checkbox", { name: /^Vins/ }));
  await press("Enregistrer");
  await told("Menu enregistre");
  const { categoryIds } = records().menus.get(R, "carte-du-midi");
  expect(categoryIds.toSorted()).toEqual(["bieres", "entrees", "vins"]);
  expect(inMenu("cola")).toMatchObject({ priceOverride: 2, isVisible: true });
});

it("adds an article to an offer beside the one that a colleague has added", async () => {
  open("/menu?section=customizations&tab=offers");
  await press("Modifier Retour du marché");
  await colleague("PUT", "/api/admin/offers/retour-du-marche", { productIds: ["plat-du-jour", "risotto", "cola"] });
  await press("Salade César");
  await press("Enregistrer");
  await told("Offre enregistrée");
  expect(records().offers.get(R, "retour-du-marche").productIds.toSorted()).toEqual([
    "cesar",
    "cola",
    "plat-du-jour",
    "risotto",
  ]);
});

it("changes how many options are free, and not how many a colleague allows by now", async () => {
  open("/menu?section=customizations&tab=options");
  await press(/^Sauces/);
  fireEvent.click(await screen.findByRole("tab", { name: "Regles" }));
  await colleague("PUT", "/api/admin/options/sauces", { maxSelect: 6 });
  type("Options gratuites incluses", "2");
  await press("Enregistrer les regles");
  await told("Regles enregistrees");
  expect(records().optionGroups.get(R, "sauces")).toMatchObject({ maxSelect: 6, freeCount: 2 });
});

it("asks before the steps of a formula replace those that a colleague has changed", async () => {
  open("/menu?section=formulas");
  await press("Modifier Menu enfant");
  const { groups, ...rest } = records().formulas.get(R, "menu-enfant");
  const [first, ...others] = groups;
  await colleague("PUT", "/api/admin/formulas/menu-enfant", {
    ...rest,
    price: 12,
    groups: [{ ...first, productIds: ["steak-enfant"] }, ...others],
  });
  type("Nom du groupe 1", "Le plat");
  await press("Enregistrer");
  await told(
    "Quelqu'un a changé les étapes de cette formule entre-temps. Enregistrez encore une fois pour les remplacer par les vôtres.",
  );
  expect(records().formulas.get(R, "menu-enfant").groups[0]).toMatchObject({
    name: "Plat",
    productIds: ["steak-enfant"],
  });
  await press("Enregistrer");
  await told("Formule modifiée");
  expect(records().formulas.get(R, "menu-enfant")).toMatchObject({
    price: 12,
    groups: [{ name: "Le plat", productIds: ["steak-enfant", "pates-enfant"] }, {}, {}],
  });
});

it("says that a colleague has deleted the article that is being saved, and takes it off the list", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Desserts");
  await press(/^Fondant/);
  const { id } = records()
    .products.list(R)
    .find(({ name }) => name.startsWith("Fondant")) ?? { id: "" };

  await colleague("DELETE", `/api/admin/products/${id}`);
  type("Nom *", "Fondant noir");
  await press("Enregistrer les modifications");
  await told("Cet article n'existe plus : quelqu'un l'a supprimé entre-temps.");
  await waitFor(() => expect(screen.queryByRole("button", { name: /^Fondant/ })).toBeNull(), WHILE_OTHERS_WORK);
  expect(screen.getByLabelText<HTMLInputElement>("Nom *").value).toBe("Fondant noir");
});
