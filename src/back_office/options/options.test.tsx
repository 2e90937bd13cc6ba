import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { MenuPage } from "@/back_office/menu/MenuPage";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { formatDay, todayKey } from "@/ui/date";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";

let backEnd: BackEnd;
const R = COMPTOIR.id;
const records = () => kinds(backEnd.context.store);

const open = (section: string, tab: string) =>
  render(
    <MemoryRouter initialEntries={[`/menu?section=${section}&subtab=${tab}`]}>
      <MenuPage />
      <UnsavedChangesDialog />
    </MemoryRouter>,
  );
const button = (name: string | RegExp) => screen.findByRole("button", { name });

const press = async (name: string | RegExp) => {
  await waitFor(async () => expect((await button(name)).hasAttribute("disabled")).toBe(false));
  fireEvent.click(await button(name));
};

const tab = async (name: string | RegExp) =>
  void fireEvent.click((await screen.findAllByRole("tab", { name })).at(-1) as HTMLElement);
const type = (label: string | RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const said = (message: string) => waitFor(() => expect(toasts()).toContain(message));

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

const optionGroup = (id: string) => records().optionGroups.get(R, id);
const option = (id: string) =>
  records()
    .optionGroups.list(R)
    .flatMap(({ items }) => items)
    .find((item) => item.id === id);

const sold = async (id: string) => {
  const { products } = (await (await fetch(`${backEnd.url}/api/menu/${R}`)).json()) as {
    products: Array<{
      id: string;
      price: number;
      optionGroups: Array<{ id: string; items: Array<{ id: string; isAvailable: boolean }> }>;
    }>;
  };

  return products.find((product) => product.id === id);
};

it("keeps the prices that are typed while another option is renamed, and saves them together", async () => {
  open("customizations", "options");
  await press(/^Suppléments/);
  await tab(/^Options/);
  await tab("Prix");
  type("Prix de Cheddar", "1,80");
  type("Prix de Bacon", "2.40");
  type("Prix de Œuf au plat", "1,505");
  await press("Œuf au plat");
  type("Nom de l'option", "Œuf miroir");
  fireEvent.keyDown(screen.getByLabelText("Nom de l'option"), { key: "Enter" });
  await button("Œuf miroir");
  expect(["Cheddar", "Bacon"].map((name) => screen.getByLabelText<HTMLInputElement>(`Prix de ${name}`).value)).toEqual([
    "1,80",
    "2.40",
  ]);

  await tab(/^Infos/);
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Annuler" }));
  await press("Enregistrer");
  await said("2 prix modifies");
  screen.getByText("Prix illisible : Œuf miroir");
  expect(screen.getByLabelText("Prix de Œuf miroir")).toHaveProperty("value", "1,505");
  expect(["x-cheddar", "x-bacon", "x-oeuf"].map((id) => [option(id)?.name, option(id)?.price])).toEqual([
    ["Cheddar", 1.8],
    ["Bacon", 2.4],
    ["Œuf miroir", 1.5],
  ]);
});

it("takes one new option after the other from the keyboard alone", async () => {
  open("customizations", "options");
  await press(/^Sauces/);
  await tab(/^Options/);
  const name = screen.getByLabelText("Ou creer : nom de l'option");
  const user = userEvent.setup();
  await user.click(name);

  // Nobody waits for the answer before they type on.
  await user.keyboard("Miel{Tab}0,70{Enter}Tapenade{Tab}0,80{Enter}");
  await waitFor(() =>
    expect(optionGroup("sauces").items.slice(-2)).toMatchObject([
      { name: "Miel", price: 0.7 },
      { name: "Tapenade", price: 0.8 },
    ]),
  );
  expect(document.activeElement).toBe(name);
  expect(name).toHaveProperty("value", "");
  // What is not saved comes back.
  await user.keyboard("Miel{Tab}0,90{Enter}");
  await press("Annuler");
  await waitFor(() => expect(name).toHaveProperty("value", "Miel"));
});

it("gives no new option away because its price was mistyped, and takes an empty one for nothing", async () => {
  open("customizations", "options");
  await press(/^Sauces/);
  await tab(/^Options/);

  const fill = (name: string, price: string) => {
    type("Ou creer : nom de l'option", name);
    type("Prix", price);
  };

  fill("Câpres", "0,,8");
  await press("Ajouter");
  await said("Prix illisible.");
  type("Prix", "0,8");
  await press("Ajouter");
  fill("Moutarde", "");
  await press("Ajouter");
  await waitFor(() =>
    expect(optionGroup("sauces").items.slice(-2)).toMatchObject([
      { name: "Câpres", price: 0.8 },
      { name: "Moutarde", price: 0 },
    ]),
  );
});

it("asks for a new option that was typed and not added yet, when a guest calls", async () => {
  open("customizations", "options");
  await press(/^Sauces/);
  await tab(/^Options/);
  fireEvent.change(screen.getByLabelText("Ou creer : nom de l'option"), { target: { value: "Pesto" } });
  fireEvent.change(screen.getByLabelText("Prix"), { target: { value: "1,20" } });
  await press("Fermer le detail");
  await press("Enregistrer et continuer");

  await waitFor(() => expect(screen.queryByLabelText("Ou creer : nom de l'option")).toBeNull());
  expect(optionGroup("sauces").items.filter(({ name }) => name === "Pesto")).toMatchObject([{ price: 1.2 }]);
});

it("does not take a group from the articles that have it through their category", async () => {
  records().optionGroups.patch(R, "lait", { categoryIds: ["desserts"] });
  const before = records()
    .products.list(R)
    .filter(({ optionGroupIds }) => optionGroupIds.includes("lait"))
    .map(({ id }) => id);

  open("customizations", "options");
  await press(/^Lait/);
  await tab(/^Articles/);
  fireEvent.click(await screen.findByRole("checkbox", { name: /^Eaux/ }));
  await press("Enregistrer les assignations");
  await said("Assignation mise a jour");
  const after = records()
    .products.list(R)
    .filter(({ optionGroupIds }) => optionGroupIds.includes("lait"));

  expect(after.map(({ id }) => id)).toEqual(expect.arrayContaining([...before, "fondant", "eau-plate"]));
  expect(optionGroup("lait").categoryIds).toEqual([]);
});

it("takes an option off sale that only has the name of an entry, and says when it cannot", async () => {
  const entry = {
    price: 0.8,
    image: null,
    stock: null,
    lowStockThreshold: null,
    isAvailable: true,
    temporaryUnavailableUntil: null,
    temporaryUnavailableReason: null,
    active: true,
    createdAt: "",
    updatedAt: "",
  };

  records().optionCatalog.put(R, { ...entry, id: "mayo", name: "Mayonnaise" });
  open("articles", "items");
  fireEvent.click(await screen.findByRole("checkbox", { name: "Selectionner Mayonnaise" }));
  await press("Rupture");
  await said("1 item en rupture");
  expect(
    (await sold("entrecote"))?.optionGroups.flatMap(({ items }) => items).find(({ id }) => id === "s-mayo")
      ?.isAvailable,
  ).toBe(false);

  fireEvent.click(screen.getByRole("checkbox", { name: "Selectionner Béarnaise" }));
  // A plain server's list shows that it was done.
  backEnd.knowAdditions();
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/promote");
  await press("Rupture");
  await said("Erreur traitement en lot");
  expect(screen.getByRole<HTMLInputElement>("checkbox", { name: "Selectionner Béarnaise" }).checked).toBe(true);
});

it("keeps the count of an option that is taken off sale and put back", async () => {
  const cheddar = () => records().optionCatalog.get(R, "cheddar");
  const { stock } = cheddar();
  open("articles", "items");

  for (const [name, isAvailable] of [
    ["Rupture", false],
    ["Disponible", true],
  ] as const) {
    fireEvent.click(await screen.findByRole("checkbox", { name: "Selectionner Cheddar" }));
    await press(name);
    await waitFor(() => expect(cheddar()).toMatchObject({ stock, isAvailable }));
    await waitFor(() => expect(screen.queryByText("1 sélectionné")).toBeNull());
  }
});

it("takes an item out of a group, reprices it in another, and never makes it twice", async () => {
  open("articles", "items");
  await press("Cheddar");
  await press(/^Groupes ?\d/);
  await screen.findByLabelText("Prix dans Suppléments");
  type("Prix dans Suppléments", "2,20");
  fireEvent.click(screen.getByRole("checkbox", { name: "Sauces" }));
  await press("Enregistrer les modifications");
  await said("Item modifie");
  expect(option("x-cheddar")?.price).toBe(2.2);
  const inSauces = () => optionGroup("sauces").items.filter(({ name }) => name === "Cheddar");
  expect(inSauces()).toMatchObject([{ price: 1.5, catalogId: "cheddar" }]);

  await press("Nouvel item");
  type("Nom de l'item *", " cheddar ");
  await press("Creer l'item");
  await said('Item "cheddar" existait deja — mis a jour au lieu d\'etre duplique');
  expect(records().optionCatalog.get(R, "cheddar")).toMatchObject({ name: "Cheddar", price: 1.5, stock: 32 });

  await waitFor(() =>
    expect(
      within(screen.getByRole("checkbox", { name: "Selectionner Cheddar" }).closest("li") as HTMLElement).getAllByText(
        "Sauces",
      ),
    ).not.toEqual([]),
  );
  await press("Cheddar");
  await press(/^Groupes ?\d/);
  fireEvent.click(screen.getByRole("checkbox", { name: "Sauces" }));
  notifStore.setState({ notifs: [] });
  await press("Enregistrer les modifications");
  await said("Item modifie");
  expect(inSauces()).toEqual([]);
  expect(option("x-cheddar")?.price).toBe(2.2);
});

it("saves a typed stock with the item's other fields, and makes one entry for both", async () => {
  const entries = () =>
    records()
      .optionCatalog.list(R)
      .filter(({ name }) => name.startsWith("Œuf"));

  open("articles", "items");
  await press(/^Œuf/);
  await press("Stock");
  type(/^Quantite en stock/, "24");
  await press("Prix");
  type("Prix de reference", "1,20");
  await press("Enregistrer les modifications");
  await said("Item modifie");
  await waitFor(() => expect(screen.queryByLabelText("Prix de reference")).toBeNull());
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(entries()).toMatchObject([{ stock: 24, price: 1.2 }]);
});

it("keeps a component that no group uses within reach, and lists it at the price that it was given", async () => {
  const row = () => within(screen.getByRole("checkbox", { name: "Selectionner Truffe" }).closest("li") as HTMLElement);

  const make = async (price: string) => {
    await press("Nouvel item");
    type("Nom de l'item *", "Truffe");
    type("Prix de reference", price);
    await press("Creer l'item");
  };

  open("articles", "items");
  await make("6");
  await said("Item cree");
  await waitFor(() =>
    expect([row().getAllByText("Aucun groupe").length, row().getAllByText("6,00 €").length]).toEqual([2, 1]),
  );
  await make("7");
  await said('Item "Truffe" existait deja — mis a jour au lieu d\'etre duplique');
  expect(
    records()
      .optionCatalog.list(R)
      .filter(({ name }) => name === "Truffe"),
  ).toMatchObject([{ price: 7 }]);
  await waitFor(() => expect(row().getByText("7,00 €")).toBeTruthy());

  await press("Truffe");
  await press("Groupes");
  fireEvent.click(await screen.findByRole("checkbox", { name: "Sauces" }));
  await press("Enregistrer les modifications");
  await waitFor(() => expect(row().getAllByText("Sauces")).not.toEqual([]));
  // The group asked the reference price, and follows it.
  await press("Truffe");
  type("Prix de reference", "9");
  expect(screen.getByLabelText("Prix dans Sauces")).toHaveProperty("placeholder", "9");
  await press("Enregistrer les modifications");
  await waitFor(() => expect(row().getByText("9,00 €")).toBeTruthy());
  expect(optionGroup("sauces").items.find(({ name }) => name === "Truffe")?.price).toBe(9);

  await press("Supprimer : Truffe");
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Supprimer" }));
  await said("Item supprime");
  expect(
    records()
      .optionCatalog.list(R)
      .filter(({ name }) => name === "Truffe"),
  ).toEqual([]);
});

it("leaves the price of an option alone when an item of its name is made without one", async () => {
  const bacon = option("x-bacon")?.price;

  const make = async (name: string, price: string, group: string) => {
    await press("Nouvel item");
    type("Nom de l'item *", name);
    type("Prix de reference", price);
    await press(/^Groupes/);
    fireEvent.click(await screen.findByRole("checkbox", { name: group }));
    await press("Creer l'item");
    await waitFor(() => expect(screen.queryByLabelText("Nom de l'item *")).toBeNull());
  };

  const inGroup = (id: string, name: string) => optionGroup(id).items.find((item) => item.name === name);
  open("articles", "items");
  // No entry stands behind this option yet.
  await make("poivre vert", "", "Sauces");
  const entry = records()
    .optionCatalog.list(R)
    .find(({ name }) => name === "poivre vert");

  expect([inGroup("sauces", "Poivre vert"), entry]).toMatchObject([
    { price: 1.2, catalogId: entry?.id },
    { price: 1.2 },
  ]);
  // This one has an entry, and comes into another group at what it costs.
  await make("Bacon", "", "Sauces");
  expect([option("x-bacon")?.price, inGroup("sauces", "Bacon")?.price]).toEqual([bacon, 2]);
  await make("Ketchup", "0,60", "Sauces");
  expect(inGroup("sauces", "Ketchup")?.price).toBe(0.6);
});

it("puts a special on its day, and the till sells it at its price", async () => {
  const today = todayKey();
  const noon = {
    ...records().menus.get(R, "carte-du-midi"),
    id: "midi-essai",
    name: "Midi",
    active: true,
    scheduleEnabled: true,
    scheduleFrom: "03:00",
    scheduleTo: "03:01",
    scheduleDays: [],
    categoryIds: [],
  };

  records().menus.create(R, {
    ...noon,
    overrides: [{ ...noon.overrides[0], productId: "linguine", priceOverride: 13, isVisible: true }],
  } as never);
  open("menus", "specials");
  await press(`Nouveau plat du jour ${formatDay(today, "full")}`);
  type("Rechercher un article...", "linguine");
  await press(/^Linguine/);
  type("Prix special", "cher");
  expect((await button("Enregistrer")).hasAttribute("disabled")).toBe(true);
  type("Prix special", "11,50");
  await screen.findByText(/Prix demandé à la caisse : 11.50/);
  screen.getByText(/Pendant le menu « Midi », son propre prix est demandé : 13.00/);
  await press("Enregistrer");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(
    records()
      .dailySpecials.list(R)
      .find(({ productId }) => productId === "linguine"),
  ).toMatchObject({ date: today, specialPrice: 11.5 });
  expect(Number((await sold("linguine"))?.price)).toBe(11.5);
});

it("makes one offer of two tries, and none of a reduction that cannot be read", async () => {
  backEnd.knowAdditions();
  open("customizations", "offers");
  await press("Nouvelle offre");
  type("Nom *", "Flash");
  await press("% off");
  type("Valeur de la réduction", "dix");
  await press("Créer");
  await screen.findByText("Indiquez un pourcentage entre 0 et 100.", { selector: "[role=alert]" });
  type("Valeur de la réduction", "10");
  let lost = 0;
  backEnd.faults.dropAnswer = ({ url, method }) => method === "POST" && url.endsWith("/offers") && lost++ === 0;
  await press("Créer");
  await waitFor(() => expect(lost).toBe(1));
  await waitFor(async () => expect((await button("Créer")).hasAttribute("disabled")).toBe(false));
  await press("Créer");
  await said("Offre enregistrée");
  expect(
    records()
      .offers.list(R)
      .filter(({ name }) => name === "Flash"),
  ).toMatchObject([{ discountValue: 10, startsAt: `${todayKey()}T00:00:00.000Z`, endsAt: null }]);
});

it("asks before the edits of a rule are dropped, and stays with them when they could not be saved", async () => {
  open("customizations", "upsell");
  await press("Modifier Une boisson avec le burger");
  type("Nom de la règle", "Une bière avec le burger");

  const leaveSaving = async () => {
    await press("Annuler");
    await press("Enregistrer et continuer");
  };

  let lost = 0;
  backEnd.faults.dropAnswer = ({ url, method }) => method === "PUT" && url.includes("/upsell/") && lost++ === 0;
  await leaveSaving();
  await waitFor(() => expect(lost).toBe(1));
  await waitFor(() => expect(toasts()).toHaveLength(1));
  expect(screen.getByLabelText<HTMLInputElement>("Nom de la règle").value).toBe("Une bière avec le burger");
  await leaveSaving();
  await said("Règle upsell enregistrée");
  await waitFor(() => expect(screen.queryByLabelText("Nom de la règle")).toBeNull());
  expect(records().upsellRules.get(R, "burger-boisson").name).toBe("Une bière avec le burger");
});

it("leaves a switched formula where it is, until the list is opened again", async () => {
  const names = async () =>
    (await screen.findAllByRole("switch", { name: /^Activer / })).map((each) =>
      each.getAttribute("aria-label")?.replace("Activer ", ""),
    );
  const before = ["Crêpes et café", "La tournée", "Menu enfant"];
  const isOn = () => records().formulas.get(R, "crepes-cafe").active;

  const toggle = async () => {
    const wasOn = isOn();
    await waitFor(() =>
      expect(screen.getByRole("switch", { name: "Activer Crêpes et café" }).hasAttribute("disabled")).toBe(false),
    );
    fireEvent.click(screen.getByRole("switch", { name: "Activer Crêpes et café" }));
    await waitFor(() =>
      expect(screen.getByRole("switch", { name: "Activer Crêpes et café" }).getAttribute("aria-checked")).toBe(
        String(!wasOn),
      ),
    );
    expect([isOn(), await names()]).toEqual([!wasOn, before]);
  };

  const { unmount } = open("formulas", "");
  expect(await names()).toEqual(before);
  await toggle();
  await toggle();
  await toggle();
  unmount();
  open("formulas", "");
  expect(await names()).toEqual(["La tournée", "Menu enfant", "Crêpes et café"]);
});
