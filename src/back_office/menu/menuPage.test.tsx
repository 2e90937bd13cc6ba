import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { fetchMenuSettings, saveMenuSettings } from "@/back_office/shared/catalogue/menuSettings";
import { fetchAdminProducts } from "@/back_office/shared/catalogue/products";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { sharedVatRate } from "./editor/useProductForm";
import { MenuPage } from "./MenuPage";
import { importMenuRows } from "./tools/csv/importMenuRows";
import { parseMenuCsv } from "./tools/csv/parseMenuCsv";
import { applyTemplate } from "./tree/templates/applyTemplate";
import { STARTER_MENU_TEMPLATES } from "./tree/templates/starterMenuTemplates";

let backEnd: BackEnd;
const R = COMPTOIR.id;
const records = () => kinds(backEnd.context.store);
const named = (name: string) =>
  records()
    .products.list(R)
    .filter((product) => product.name === name);

const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <MenuPage />
      <UnsavedChangesDialog />
    </MemoryRouter>,
  );
const button = (name: string | RegExp) => screen.findByRole("button", { name });
const press = async (name: string | RegExp) => void fireEvent.click(await button(name));
const type = (label: string | RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  menuAdminUiStore.setState(menuAdminUiStore.getInitialState());
});
afterAll(() => backEnd.dispose());

it("opens where its address says, and where something is to be created", async () => {
  open("/menu?section=categorization&tab=subcategories");
  await button("Modifier la categorie Viandes");
  act(() => menuAdminUiStore.getState().requestCreate("article"));
  await screen.findByRole("heading", { name: "Nouveau produit" });
  expect(screen.getByRole("tab", { name: "Catalogue", selected: true })).toBeTruthy();
  expect(menuAdminUiStore.getState().createIntent).toBeNull();
});

it("shows who sees to the offers alone just these", async () => {
  const { user } = authStore.getState();
  authStore.setState({ user: user && { ...user, role: "CASHIER" } });
  permissionsStore.setState({ mine: ["manage_offers"] });
  open("/menu?section=overview");
  await screen.findByRole("tab", { name: "Offres" });
  expect(screen.queryByRole("button", { name: "Importer un CSV" })).toBeNull();
  authStore.setState({ user });
  permissionsStore.setState(permissionsStore.getInitialState());
});

it("creates a product in the category chosen in its form, leads to what is missing, and asks before edits are lost", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Entrées");
  await press("Ajouter un article");
  await press("Creer l'article");
  expect(screen.getByText("Le nom est obligatoire")).toBeTruthy();
  expect(document.activeElement?.id).toBe("product-name");
  screen.getByLabelText("Description").focus();
  await press("Creer l'article");
  expect(document.activeElement?.id).toBe("product-name");
  type("Nom *", "Houmous");
  fireEvent.click(screen.getByLabelText("Catégorie *"));
  fireEvent.click(screen.getByRole("option", { name: "Salades" }));
  await press("Creer l'article");
  type("Prix : Sur place", "7€50");

  await press("Modifier la categorie Burgers");
  const question = await screen.findByRole("alertdialog");
  fireEvent.click(within(question).getByRole("button", { name: "Annuler" }));
  await press("Creer l'article");
  await waitFor(() => expect(named("Houmous")).toMatchObject([{ price: 7.5, categoryId: "salades" }]));
  await screen.findByText('"Houmous" a ete ajoute. Voulez-vous ajouter des personnalisations ?');
});

it("renames a menu whose content cannot be read, and leaves its prices alone", async () => {
  const before = records().menus.get(R, "carte-du-midi").overrides;
  expect(before.length).toBeGreaterThan(0);
  // Nobody here has seen this menu's entries yet.
  const other = records().menus.create(R, {
    ...records().menus.get(R, "carte-du-midi"),
    id: "soir",
    name: "Soir",
    overrides: [],
  });

  open("/menu?section=menus");
  await button(`Modifier ${other.name}`);
  records().menus.patch(R, "soir", { overrides: before });
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/overrides");
  await press("Modifier Soir");
  await screen.findByText(/Le contenu de ce menu n'a pas pu etre lu/, undefined);
  type("Nom *", "Dîner");
  await press("Enregistrer");
  await waitFor(() => expect(records().menus.get(R, "soir")).toMatchObject({ name: "Dîner", overrides: before }));
  records().menus.remove(R, "soir");
});

async function pickTime(label: string, time: string) {
  const [hour = "", minutes] = time.split(":");
  await press(new RegExp(`^${label}`));
  await press(hour);
  await press(`:${minutes}`);
}

it("saves no menu with half a slot, or none at all: it would take over every till at once", async () => {
  open("/menu?section=menus");
  await press("Nouveau menu");
  type("Nom *", "Nuit");
  fireEvent.click(screen.getByRole("checkbox", { name: "Activation par creneau horaire" }));
  await press("Creer");
  await waitFor(() => expect(toasts()).toEqual([expect.stringMatching(/^Choisis les heures ou les jours/)]));
  await pickTime("De", "23:00");
  await press("Creer");
  await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/^Choisis les deux heures, ou aucune/)));
  await pickTime("À", "02:00");
  await press("Creer");
  await waitFor(() => expect(toasts()).toContain("Menu enregistre"));
  const [night] = records()
    .menus.list(R)
    .filter(({ name }) => name === "Nuit");

  expect(night).toMatchObject({ scheduleFrom: "23:00", scheduleTo: "02:00" });
  records().menus.remove(R, night?.id ?? "");
});

it("makes one menu, however often its creation is tried, and takes out only what was unticked", async () => {
  open("/menu?section=menus");
  await press("Nouveau menu");
  type("Nom *", "Brunch");
  fireEvent.click(await screen.findByRole("checkbox", { name: /Desserts/ }));
  backEnd.faults.dropAnswer = ({ method, url }) => method === "GET" && url.includes("/overrides");
  await press("Creer");
  await waitFor(() =>
    expect(
      records()
        .menus.list(R)
        .filter(({ name }) => name === "Brunch"),
    ).toHaveLength(1),
  );
  await waitFor(() => expect(toasts().length).toBeGreaterThan(0));
  backEnd.faults.dropAnswer = () => false;
  await press("Creer");
  await waitFor(() => expect(toasts()).toContain("Menu enregistre"));
  const [brunch, ...others] = records()
    .menus.list(R)
    .filter(({ name }) => name === "Brunch");

  expect([others.length, brunch?.categoryIds]).toEqual([0, ["desserts"]]);

  // Somebody has set prices meanwhile.
  const [first, second] = brunch?.overrides ?? [];
  records().menus.patch(R, brunch?.id ?? "", {
    overrides: (brunch?.overrides ?? []).map((entry) => ({ ...entry, priceOverride: 5 })),
  });
  await press("Modifier Brunch");
  const name = records().products.get(R, first?.productId ?? "").name;
  fireEvent.click(await screen.findByRole("checkbox", { name: new RegExp(`^${name}`) }));
  await press("Enregistrer");
  await waitFor(() =>
    expect(
      records()
        .menus.get(R, brunch?.id ?? "")
        .overrides.map(({ productId }) => productId),
    ).not.toContain(first?.productId),
  );
  const after = records().menus.get(R, brunch?.id ?? "");
  expect(after.overrides).toHaveLength((brunch?.overrides.length ?? 0) - 1);
  expect(after.overrides.find(({ productId }) => productId === second?.productId)?.priceOverride).toBe(5);
});

it("opens the categories in which a search finds something, and leaves them afterwards as they were", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Desserts");
  const search = screen.getByPlaceholderText("Rechercher...");
  fireEvent.change(search, { target: { value: "césar" } });
  await button(/^Prix de Salade César/);
  // All categories stay, and an empty one says so by itself.
  await button("Deplier la categorie Desserts");
  await press("Replier la categorie Salades");
  await waitFor(() => expect(screen.queryByRole("button", { name: /^Prix de Salade César/ })).toBeNull());
  fireEvent.change(search, { target: { value: "" } });
  await button("Replier la categorie Desserts");
  await button("Deplier la categorie Salades");
});

it("completes a menu with categories alone, but puts none in its place that sells nothing", async () => {
  open("/menu");
  await press("Importer un catalogue (JSON)");
  type("Ou coller le contenu du catalogue", '{"version":1,"categories":[{"name":"Glaces"}]}');
  await press("Charger");
  const importing = () => screen.getByRole<HTMLButtonElement>("button", { name: "Importer" });
  await waitFor(() => expect(importing().disabled).toBe(false));
  await press(/^Remplacer/);
  expect(screen.getByRole("alert").textContent).toMatch(/^Il n'y a aucun article/);
  expect(importing().disabled).toBe(true);
});

it("goes on with the search when it brings back an article whose price was typed", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Prix de Salade César/);
  const price = () => screen.queryByLabelText("Prix de Salade César");
  expect(document.activeElement).toBe(price());
  type("Prix de Salade César", "11");
  const search = screen.getByPlaceholderText("Rechercher...");
  search.focus();
  fireEvent.change(search, { target: { value: "niçoise" } });
  await waitFor(() => expect(price()).toBeNull());
  fireEvent.change(search, { target: { value: "salade" } });
  await waitFor(() => expect(price()).toHaveProperty("value", "11"));
  expect(document.activeElement).toBe(search);
});

it("keeps a price that it cannot read beside one that it saves, and says which", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Prix de Salade César/);
  type("Prix de Salade César", "8,909");
  await press(/^Prix de Salade niçoise/);
  type("Prix de Salade niçoise", "15,90");
  await press("Enregistrer");
  await waitFor(() => expect(toasts()).toEqual(["1 prix modifie"]));
  expect(named("Salade niçoise")[0]?.price).toBe(15.9);
  const field = screen.getByLabelText<HTMLInputElement>("Prix de Salade César");
  expect([field.value, field.getAttribute("aria-invalid")]).toEqual(["8,909", "true"]);
  screen.getByText("Prix illisible : Salade César");
  // Whoever leaves now is asked, and stays with it.
  fireEvent.click(screen.getByRole("tab", { name: "Formules" }));
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: /^Enregistrer/ }));
  await waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
  type("Prix de Salade César", "8,90");
  await press("Enregistrer");
  await waitFor(() => expect(named("Salade César")[0]?.price).toBe(8.9));
});

it("saves a price in the menu in which it was begun", async () => {
  menuAdminUiStore.getState().setFilterMenuId("carte-du-midi");
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Prix de Salade César/);
  type("Prix de Salade César", "11");
  act(() => menuAdminUiStore.getState().setFilterMenuId(null));
  expect(screen.queryByLabelText("Prix de Salade César")).toBeNull();
  const own = named("Salade César")[0]?.price;
  await press("Enregistrer");
  await waitFor(() => expect(toasts()).toContain('1 prix modifie pour le menu "Carte du midi"'));
  expect(named("Salade César")[0]?.price).toBe(own);
  expect(
    records()
      .menus.get(R, "carte-du-midi")
      .overrides.find(({ productId }) => productId === named("Salade César")[0]?.id)?.priceOverride,
  ).toBe(11);
});

it("changes in the list of articles the price of the menu that is chosen there, and says what a deletion takes", async () => {
  const own = named("Salade César")[0]?.price;
  open("/menu?section=articles");
  await press(/^Salades \(/);
  fireEvent.change(await screen.findByLabelText("Filtrer par menu"), { target: { value: "carte-du-midi" } });
  await press(/^Prix de Salade César/);
  type("Prix de Salade César", "10,50");
  await press("Enregistrer");
  await waitFor(() => expect(toasts()).toContain('1 prix modifie pour le menu "Carte du midi"'));
  expect(named("Salade César")[0]?.price).toBe(own);
  await button(/^Prix de Salade César : 10.50/);

  await press("Supprimer Salade César");
  await screen.findByText(/de tout le restaurant, et pas seulement du menu « Carte du midi »/);
  await press("Annuler");
  fireEvent.change(screen.getByLabelText("Filtrer par menu"), { target: { value: "" } });
  await button(new RegExp(`^Prix de Salade César : ${own}`));
});

it("brings one dish into a menu by its price there, and nothing of its category", async () => {
  records().menus.create(R, {
    ...records().menus.get(R, "carte-du-midi"),
    id: "soir",
    name: "Soir",
    categoryIds: [],
    overrides: [],
  });
  open("/menu?section=overview");
  await press("Deplier la categorie Salades");
  await press(/^Salade César/);
  fireEvent.click(await screen.findByRole("tab", { name: /^Prix/ }));
  await press("Ajouter un prix spécifique au menu : Sur place");
  await screen.findByRole("group", { name: "Soir" });
  type("Prix : Soir", "9");
  await press("Enregistrer ce prix : Soir");
  await waitFor(() => expect(toasts()).toContain("Soir : article ajoute au menu"));
  expect(records().menus.get(R, "soir")).toMatchObject({ categoryIds: [], overrides: [{ priceOverride: 9 }] });
  records().menus.remove(R, "soir");
});

it("puts a new article on the menu in whose list it was made, and says that a category goes from all of them", async () => {
  const [terrine] = named("Terrine de campagne");
  records().menus.create(R, {
    ...records().menus.get(R, "carte-du-midi"),
    id: "soir",
    name: "Soir",
    categoryIds: [],
    overrides: [{ id: "soir-terrine", productId: terrine?.id ?? "", priceOverride: null, isVisible: true }],
  });
  menuAdminUiStore.getState().setFilterMenuId("soir");
  open("/menu?section=overview");
  await press("Deplier la categorie Entrées");
  await press("Ajouter un article");
  type("Nom *", "Bar rôti");
  type("Prix : Sur place", "24");
  await press("Creer l'article");
  await button(/^Bar rôti/);
  expect(
    records()
      .menus.get(R, "soir")
      .overrides.map(({ productId }) => productId),
  ).toEqual([terrine?.id, named("Bar rôti")[0]?.id]);

  await press("Supprimer la categorie Entrées");
  await screen.findByText(/^Entrées · \d+ articles$/);
  await screen.findByText(/de tout le restaurant, et pas seulement du menu « Soir »/);
  await press("Annuler");

  // The list of articles goes on with the menu in whose tree one was asked for.
  await press("Ajouter");
  await press("Article");
  await screen.findByRole("heading", { name: "Nouveau produit" });
  expect((await screen.findByLabelText<HTMLSelectElement>("Filtrer par menu")).value).toBe("soir");
  records().menus.remove(R, "soir");
});

it("taxes a new wine as the others, whenever its category is chosen, and leaves a rate that somebody chose", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Vins");
  await press("Ajouter un article");
  const rate = () => screen.getByLabelText<HTMLSelectElement>("TVA : Sur place").value;

  const choose = (category: string) => {
    fireEvent.click(screen.getByLabelText("Catégorie *"));
    fireEvent.click(screen.getByRole("option", { name: category }));
  };

  expect(rate()).toBe("20");
  type("Nom *", "Rosé");
  choose("Desserts");
  expect(rate()).toBe("10");
  type("TVA : Sur place", "5.5");
  type("TVA : Sur place", "10");
  choose("Vins");
  expect(rate()).toBe("10");
});

it("taxes no new wine of a business that owes no VAT any more as the old ones", async () => {
  const former = await fetchMenuSettings();
  await saveMenuSettings({ vatRates: [0], defaultVatRate: 0 });
  await importMenuRows(parseMenuCsv("categorie;nom;prix\nVins;Chinon;5").rows);
  expect(named("Chinon")).toMatchObject([{ vatRate: 0 }]);
  records().products.remove(R, named("Chinon")[0]?.id ?? "");
  open("/menu?section=overview");
  await press("Deplier la categorie Vins");
  await press("Ajouter un article");
  await waitFor(() => expect(screen.getByLabelText<HTMLSelectElement>("TVA : Sur place").value).toBe("0"));
  await saveMenuSettings(former);
});

it.each([
  ["wines", 20],
  ["reds", 20],
  ["new reds", 20],
  ["drinks", undefined],
  ["sodas", 5.5],
  ["new", undefined],
])("goes by the articles in, below or around the category %s", (categoryId, rate) => {
  const categories = [
    ["wines", null],
    ["reds", "wines"],
    ["new reds", "wines"],
    ["drinks", null],
    ["beers", "drinks"],
    ["sodas", "drinks"],
    ["new", null],
  ].map(([id, parentId]) => ({ id, parentId }) as AdminCategory);
  const products = [
    ["reds", 20],
    ["beers", 20],
    ["sodas", 5.5],
  ].map(([id, vatRate]) => ({ categoryId: id, vatRate }) as AdminProduct);

  expect(sharedVatRate(categoryId, products, categories)).toBe(rate);
});

it("saves a typed stock and a menu price with the article, and stays while one of them is refused", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Entrées");
  await press(/^Terrine de campagne/);
  fireEvent.click(await screen.findByRole("tab", { name: "Stock" }));
  type(/^Quantite en stock/, "1,5");
  fireEvent.click(screen.getByRole("tab", { name: "Prix" }));
  await press("Ajouter un prix spécifique au menu : Sur place");
  fireEvent.change(await screen.findByLabelText("Prix : Carte du midi"), { target: { value: "6,5" } });
  type("Prix : Sur place", "8,80");
  await press("Enregistrer les modifications");
  await waitFor(() =>
    expect(toasts()).toEqual(["Stock : Quantite invalide.", "Carte du midi : article ajoute au menu"]),
  );
  expect(screen.getByLabelText<HTMLInputElement>("Prix : Sur place").value).toBe("8,80");

  type(/^Quantite en stock/, "12");
  await press("Enregistrer les modifications");
  await waitFor(() => expect(screen.queryByRole("heading", { name: "Terrine de campagne" })).toBeNull());
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(named("Terrine de campagne")).toMatchObject([{ price: 8.8, stock: { quantity: 12 } }]);
  expect(
    records()
      .menus.list(R)
      .flatMap(({ overrides }) => overrides),
  ).toContainEqual(expect.objectContaining({ productId: named("Terrine de campagne")[0]?.id, priceOverride: 6.5 }));
});

it("keeps a stock that is being typed when a newer one arrives, and when it is refused on the way out", async () => {
  open("/menu?section=overview");
  await press("Deplier la categorie Entrées");
  await button(/^Terrine de campagne/);
  // Goods came in since the list was read, and the newer list arrives while the threshold is being typed.
  backEnd.context.store.transaction(() =>
    records().products.patch(R, named("Terrine de campagne")[0]?.id ?? "", {
      stock: { quantity: 7, isAvailable: true, temporaryUnavailableUntil: null },
    }),
  );
  await press(/^Terrine de campagne/);
  fireEvent.click(screen.getByRole("tab", { name: "Stock" }));
  type(/^Seuil de stock bas/, "3");
  await waitFor(() => expect(screen.getByLabelText<HTMLInputElement>(/^Quantite en stock/).value).toBe("7"));
  expect(screen.getByLabelText<HTMLInputElement>(/^Seuil de stock bas/).value).toBe("3");

  type(/^Seuil de stock bas/, "3,5");
  fireEvent.click(screen.getByRole("tab", { name: "Prix" }));
  type("Prix : Sur place", "8,90");
  await press("Modifier la categorie Salades");
  fireEvent.click(
    within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Enregistrer et continuer" }),
  );
  await waitFor(() => expect(named("Terrine de campagne")).toMatchObject([{ price: 8.9 }]));
  await waitFor(() => expect(toasts()).toContain("Article modifie"));
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)));
  fireEvent.click(screen.getByRole("tab", { name: "Stock" }));
  expect(screen.getByLabelText<HTMLInputElement>(/^Seuil de stock bas/).value).toBe("3,5");
});

it("opens another category once the slow save of this one has ended, also for who is asked and says to save", async () => {
  let end = () => {};
  const answer = new Promise<void>((done) => (end = done));
  const client = getClient();
  const { send } = client;

  client.send = async (call) => {
    if (call.method === "PUT") await answer;
    return send(call);
  };

  open("/menu?section=overview");
  await press("Modifier la categorie Vins");
  type("Nom *", "Vins et cidres");
  await press("Enregistrer les modifications");
  await press("Modifier la categorie Burgers");
  await press("Enregistrer et continuer");
  client.send = send;
  end();
  await waitFor(() => expect(screen.getByLabelText<HTMLInputElement>("Nom *").value).toBe("Burgers"));
  expect(screen.queryByRole("alertdialog")).toBeNull();
});

it("keeps the products of a deleted category, and the category while they cannot be read", async () => {
  records().menus.create(R, {
    ...records().menus.get(R, "carte-du-midi"),
    id: "frais",
    name: "Frais",
    categoryIds: ["salades"],
    overrides: [],
  });
  open("/menu?section=overview");
  await press("Supprimer la categorie Salades");
  backEnd.faults.dropAnswer = ({ method, url }) => method === "GET" && url.startsWith("/api/admin/products");
  await press(/^Conserver les articles/);
  await waitFor(() => expect(toasts()).toContain("Erreur suppression"));
  expect(records().categories.find(R, "salades")).toBeDefined();

  backEnd.faults.dropAnswer = () => false;
  // One that this screen has not seen.
  records().products.create(R, {
    ...records().products.get(R, "expresso"),
    id: "neuf",
    name: "Neuf",
    categoryId: "salades",
  });
  await press(/^Conserver les articles/);
  await waitFor(() => expect(records().categories.find(R, "salades")).toBeUndefined());
  expect(named("Neuf")).toMatchObject([{ categoryId: "entrees" }]);
  expect(named("Salade César")).toHaveLength(1);
  const { categoryIds, overrides } = records().menus.get(R, "frais");
  expect(categoryIds).toEqual([]);
  expect(overrides.map(({ productId }) => productId)).toEqual(
    expect.arrayContaining(["neuf", named("Salade César")[0]?.id]),
  );
});

it("keeps the products of a deleted subcategory beside it, and says where they go", async () => {
  records().categories.create(R, {
    ...records().categories.get(R, "entrees"),
    id: "tartares",
    name: "Tartares",
    parentId: "plats",
  });
  records().products.create(R, {
    ...records().products.get(R, "expresso"),
    id: "tartare-essai",
    name: "Tartare d'essai",
    categoryId: "tartares",
  });
  open("/menu?section=categorization&tab=subcategories");
  await press("Supprimer la categorie Tartares");
  await screen.findByText("Les articles seront deplaces vers « Plats »");
  await press(/^Conserver les articles/);
  await waitFor(() => expect(records().categories.find(R, "tartares")).toBeUndefined());
  expect(named("Tartare d'essai")).toMatchObject([{ categoryId: "plats" }]);
});

it("counts what the subcategories of a category have before it is deleted", async () => {
  const below = records()
    .categories.list(R)
    .filter(({ parentId }) => parentId === "plats")
    .map(({ id }) => id);
  const dishes = records()
    .products.list(R)
    .filter(({ categoryId }) => below.includes(categoryId));

  open("/menu?section=categorization");
  await press("Supprimer la categorie Plats");
  await screen.findByText(new RegExp(`^Plats · .* · ${below.length} sous-catégories \\(${dishes.length} articles\\)$`));
  await press("Annuler");
});

it("names what a search hides before it deletes it with the others", async () => {
  open("/menu?section=overview");
  const { setSearch } = menuAdminUiStore.getState();

  for (const name of ["Chocolat chaud", "Fondant au chocolat"]) {
    act(() => setSearch(name));
    await press(`Selectionner les articles : ${name}`);
  }

  await press("Supprimer");
  const question = await screen.findByRole("alertdialog");
  expect(question.textContent).toContain("Supprimer 2 articles ?Chocolat chaudFondant au chocolat");
});

it("puts a new subcategory below the only main category there is", async () => {
  const others = records()
    .categories.list(R)
    .filter(({ id, parentId }) => !parentId && id !== "plats");

  for (const { id } of others) records().categories.patch(R, id, { parentId: "plats" });
  open("/menu?section=overview");
  await press("Ajouter");
  await press("Sous-categorie");
  expect((await screen.findByLabelText<HTMLSelectElement>("Categorie parente *")).value).toBe("plats");
  for (const { id } of others) records().categories.patch(R, id, { parentId: null });
});

it("adds nothing twice when an import or a template is repeated", async () => {
  const row = { description: "", price: 3, vatRate: 10 };
  const rows = [
    { ...row, category: "Épices", name: "Cumin" },
    { ...row, category: "épices", name: "Curry" },
    { ...row, category: "Épices", name: "cumin" },
  ];

  expect(await importMenuRows(rows)).toEqual({ categories: 1, products: 2, existing: 1, failed: 0 });
  expect(await importMenuRows(rows)).toEqual({ categories: 0, products: 0, existing: 3, failed: 0 });

  const bakery = STARTER_MENU_TEMPLATES.find(({ id }) => id === "bakery");
  if (!bakery) throw new Error("The template is gone");

  const before = records().products.count(R);
  let made = 0;
  // The power goes after some products.
  await expect(
    applyTemplate(bakery, () => {
      if (++made === 6) throw new Error("Stopped");
    }),
  ).rejects.toThrow("Stopped");
  await applyTemplate(bakery, () => undefined);
  expect(records().products.count(R) - before).toBe(9);
  expect((await fetchAdminProducts()).filter(({ name }) => name === "Croissant")).toHaveLength(1);
});

it.each([
  ["FR", 20],
  ["GB", 20],
  ["SA", 15],
])("taxes the wine of a template in %s at %i %%, and its dishes as usual", async (country, rate) => {
  const former = await fetchMenuSettings();
  await saveMenuSettings({ country, vatRates: [0, 5], defaultVatRate: 5 });
  const name = `Carte ${country}`;
  const restaurant = STARTER_MENU_TEMPLATES.find(({ id }) => id === "restaurant");
  const products = restaurant?.categories.flatMap((category) => category.products) ?? [];
  await applyTemplate({ ...STARTER_MENU_TEMPLATES[0]!, categories: [{ name, products }] }, () => undefined);
  const made = records()
    .products.list(R)
    .filter(({ categoryId }) => records().categories.get(R, categoryId).name === name);
  const atRate = made.filter(({ vatRate }) => vatRate === rate).map((product) => product.name);
  expect(atRate.toSorted()).toEqual(["Verre de vin blanc", "Verre de vin rouge"]);
  expect(made.filter(({ vatRate }) => vatRate === 5)).toHaveLength(made.length - 2);
  await saveMenuSettings(former);
});

it("taxes the products of a spreadsheet without VAT at the restaurant's usual rate", async () => {
  const former = await fetchMenuSettings();
  await saveMenuSettings({ vatRates: [5.5, 10], defaultVatRate: 5.5 });
  await importMenuRows(parseMenuCsv("nom;prix;tva\nBaguette;1,20;\nSandwich;5;10").rows);
  expect([named("Baguette"), named("Sandwich")]).toMatchObject([[{ vatRate: 5.5 }], [{ vatRate: 10 }]]);
  await saveMenuSettings(former);
});

async function chooseCsv(lines: readonly string[]) {
  open("/menu");
  await press("Importer un CSV");
  const file = new File([lines.join("\n")], "carte.csv");
  fireEvent.change(document.querySelector("input[type=file]") as HTMLElement, { target: { files: [file] } });
}

it("says what a spreadsheet will have taxed lower than alcohol, and taxes a cider as those on the menu", async () => {
  await importMenuRows(parseMenuCsv("categorie;nom;prix;tva\nCidres;Brut;4;20").rows);
  await chooseCsv(["nom;prix;categorie", "Poiré;5;cidres", "Far breton;4;Desserts", "Clafoutis;4;Goûter"]);
  await screen.findByText("2 articles sans TVA seront taxés à 10 %.");
  expect(screen.getByText("Vin, bière, alcool : 20 % dans la colonne tva.")).toBeTruthy();
  await button("Modifier la categorie Cidres");
  await press("Importer 3 produits");
  await screen.findByText("Import termine !");
  expect([named("Poiré"), named("Clafoutis")]).toMatchObject([[{ vatRate: 20 }], [{ vatRate: 10 }]]);
  // By its cross: the menu behind it is the new one.
  fireEvent.click(screen.getAllByRole("button", { name: "Fermer" })[0] as HTMLElement);
  await button("Modifier la categorie Goûter");
});

it("says that a spreadsheet changes no price of what is there already", async () => {
  const prices = () => named("Terrine de campagne").map(({ price }) => price);
  const before = prices();
  await chooseCsv(["nom;prix;categorie", "Terrine de campagne;99;Entrées", "Flan;6;Desserts"]);
  await screen.findByText("1 article sans TVA sera taxé à 10 %.");
  await press("Importer 2 produits");
  await screen.findByText("Un article deja present garde son prix et sa TVA.");
  expect(prices()).toEqual(before);
});

it("proposes the restaurant's own VAT rate for a new article, also when its settings cannot be read", async () => {
  const settings = { vatRates: [6, 12, 21], defaultVatRate: 12 };
  await saveMenuSettings(settings);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/settings/menu");
  open("/menu?section=articles");
  await press("Nouveau produit");
  fireEvent.click(await screen.findByRole("tab", { name: /^Prix/ }));
  expect(screen.getByLabelText<HTMLSelectElement>("TVA : Sur place").value).toBe("12");
});
