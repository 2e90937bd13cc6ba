import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { CartStore } from "@/register/cart/CartStore";
import { tableStore } from "@/tables/store/tableStore";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { mayLeave } from "@/ui/unsaved/unsavedChangesStore";
import { kinds } from "../../../server/model";
import { ClientsHubPage } from "./ClientsHubPage";
import { CustomerDetailPage } from "./record/CustomerDetailPage";

const sent: string[] = [];
let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ messengers: { EMAIL: async ({ to }) => sent.push(to) > 0 } });
  backEnd.addMember("bistro", "ana@bistro.test");
  backEnd.context.store.saveSetting("bistro", "loyalty", {
    enabled: true,
    mode: "POINTS",
    pointsPerEuro: 1,
    eurosPer100: 5,
  });
  const { customers, loyaltyAccounts, categories, products } = records();
  const createdAt = new Date().toISOString();
  const nothing = {
    addressLine1: null,
    addressLine2: null,
    postalCode: null,
    city: null,
    notes: null,
    birthDate: null,
    allergens: [],
    customerGroupId: null,
    orderCount: 2,
    totalSpent: 40,
    consentGiven: true,
    consentDate: createdAt,
    anonymizedAt: null,
    acquisitionSource: "MANUAL" as const,
    createdAt,
  };

  customers.put("bistro", { ...nothing, id: "lea", name: "Léa Petit", phone: "0639980101", email: "lea@example.com" });
  customers.put("bistro", { ...nothing, id: "tom", name: "Tom Roux", phone: "0639980202", email: "tom@example.com" });
  loyaltyAccounts.put("bistro", {
    id: "a-lea",
    phone: "0639980101",
    customerName: "Léa Petit",
    points: 30,
    totalEarned: 30,
    totalRedeemed: 0,
    createdAt,
    updatedAt: createdAt,
  });
  const category = {
    description: null,
    image: null,
    active: true,
    parentId: null,
    availableFrom: null,
    availableTo: null,
    availableDays: [],
    createdAt,
  };

  categories.put("bistro", { ...category, id: "cafes", name: "Cafés", order: 0 });
  products.put("bistro", {
    id: "expresso",
    name: "Expresso",
    description: null,
    price: 2,
    takeawayPrice: null,
    vatRate: 10,
    image: null,
    categoryId: "cafes",
    categoryLinks: [],
    optionGroupIds: [],
    active: true,
    order: 0,
    allergens: [],
    pricingType: "UNIT",
    tieredPricing: null,
    createdAt,
  });
});
beforeEach(async () => {
  await signIn();
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
});
afterAll(() => backEnd.dispose());

const records = () => kinds(backEnd.context.store);
const balance = () => records().loyaltyAccounts.get("bistro", "a-lea").points;
const said = () => notifStore.getState().notifs.map(({ message }) => message);
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const type = (label: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <Routes>
        <Route path="/customers" element={<ClientsHubPage />} />
        <Route path="/customers/:id" element={<CustomerDetailPage />} />
      </Routes>
      <UnsavedChangesDialog />
    </MemoryRouter>,
  );

it("gives points once, although the first answer was lost", async () => {
  backEnd.knowAdditions();
  open("/customers/lea?tab=loyalty");

  const adjust = async () => {
    fireEvent.click(await screen.findByRole("button", { name: "Ajuster les points" }));
    type(/^Points \(/, "+50");
    type("Motif (obligatoire)", "Attente trop longue");
    press("Valider");
  };

  await adjust();
  await waitFor(() => expect(said()).toContain("Points ajustés"));
  expect(balance()).toBe(80);
  notifStore.setState({ notifs: [] });

  backEnd.faults.dropAnswer = ({ url }) => url.includes("/adjust");
  await adjust();
  await screen.findByText("Impossible d'ajuster les points.");
  expect(balance()).toBe(130);
  backEnd.faults.dropAnswer = () => false;
  press("Valider");
  await waitFor(() => expect(said()).toContain("Points ajustés"));
  expect(balance()).toBe(130);
});

it("sends a campaign once, however often its answer is lost", async () => {
  backEnd.knowAdditions();
  open("/customers?tab=loyalty");
  press("Campagnes");
  await screen.findByText("Aucune campagne pour l’instant.");
  press("Lancer une campagne");
  const dialog = within(screen.getByRole("dialog"));
  await dialog.findByText("2 clients joignables (consentement et coordonnées requis)");
  type("Nom de la campagne", "Rentrée");
  type("Objet", "Un café offert");
  type("Message", "À bientôt");
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.endsWith("/campaigns");
  press("Envoyer à 2 clients");
  await waitFor(() => expect(said().join()).toContain("ne partira qu'une fois"));
  backEnd.faults.dropAnswer = () => false;
  press("Envoyer à 2 clients");
  await waitFor(() => expect(said()).toContain("Campagne envoyée à 2 clients"));
  expect(sent.sort()).toEqual(["lea@example.com", "tom@example.com"]);
  expect(await screen.findByRole("cell", { name: "Rentrée" })).toBeTruthy();
});

it.each([
  ["customers", "Nouveau client", "Nom *", true],
  ["groups", "Nouveau groupe", "Nom du groupe", true],
  // Saved would mean sent, to everybody.
  ["loyalty", "Lancer une campagne", "Message", false],
])("asks before what is being typed is left (%s)", async (tab, opening, field, canSave) => {
  open(`/customers?tab=${tab}`);
  if (tab === "loyalty") press("Campagnes");
  fireEvent.click((await screen.findAllByRole("button", { name: opening }))[0] as HTMLElement);
  type(field, "Bonjour");
  press("Fermer");
  await screen.findByText("Modifications non enregistrees");
  expect(screen.queryByRole("button", { name: "Enregistrer et continuer" }) !== null).toBe(canSave);
  press("Quitter sans enregistrer");
  await waitFor(() => expect(screen.queryByLabelText(field)).toBeNull());
});

it("saves what was edited of the program, and not what a colleague has changed since", async () => {
  backEnd.knowAdditions();
  const { store } = backEnd.context;
  const program = () => store.setting<object>("bistro", "loyalty", {});
  const before = program();
  open("/customers?tab=loyalty");
  await screen.findByRole("button", { name: /^Visites/ });
  store.saveSetting("bistro", "loyalty", {
    ...before,
    mode: "REWARDS",
    rewards: [{ id: "r", productId: "expresso", pointsCost: 50 }],
    expiryMonths: 24,
  });
  fireEvent.click(screen.getByRole("switch", { name: "Demander le numéro à la borne, même sans programme" }));
  press("Enregistrer");
  await waitFor(() => expect(said()).toContain("Programme de fidélité enregistré"));
  expect(program()).toMatchObject({ mode: "REWARDS", rewards: [{ id: "r" }], expiryMonths: 24, collectPhone: true });
  store.saveSetting("bistro", "loyalty", before);
});

it("leaves proposed rewards behind without a question, and asks once they are touched", async () => {
  const { store } = backEnd.context;
  const before = store.setting<object>("bistro", "loyalty", {});
  store.saveSetting("bistro", "loyalty", { ...before, mode: "REWARDS", rewards: [] });
  open("/customers?tab=loyalty");
  await screen.findByText(/^Suggestions tirées de votre menu/);
  expect(mayLeave()).toBe(true);
  press("Ajouter une récompense");
  await waitFor(() => expect(mayLeave()).toBe(false));
  store.saveSetting("bistro", "loyalty", before);
});

it("tells who may only look at customers why nothing was changed, and offers them no page that is closed to them", async () => {
  const id = backEnd.addMember("bistro", "theo@bistro.test", "CASHIER");
  backEnd.context.sessions.accounts.patch("bistro", id, { overrides: { granted: [], revoked: ["manage_customers"] } });
  await signIn("theo@bistro.test");
  open("/customers");
  await screen.findAllByText("Tom Roux");
  expect([
    screen.queryByRole("link", { name: "Réglages du module" }),
    screen.queryByText(/^Analyse détaillée/),
  ]).toEqual([null, null]);
  cleanup();
  open("/customers/tom");
  fireEvent.click(await screen.findByRole("button", { name: "Modifier" }));
  type("Ville", "Lyon");
  press("Enregistrer");
  await waitFor(() => expect(said()).toEqual(["Vous n'avez pas le droit de faire cette action"]));
});

it("corrects a number in the sale under way and at the customer's table too", async () => {
  const { setCustomer, clear } = CartStore.getState();
  const { openSession, setSessionCustomer, closeSession } = tableStore.getState();
  const tom = { id: "tom", name: "Tom Roux", phone: "0639980202" };
  setCustomer(tom);

  for (const [table, customer] of [
    ["t1", tom],
    ["t2", { ...tom, id: "lea" }],
  ] as const) {
    openSession(table, 2);
    setSessionCustomer(table, customer);
  }

  open("/customers/tom");
  fireEvent.click(await screen.findByRole("button", { name: "Modifier" }));
  type("Telephone", "0639980203");
  press("Enregistrer");
  await waitFor(() => expect(said()).toContain("Client mis a jour"));
  const { sessions } = tableStore.getState();
  expect([CartStore.getState().customer?.phone, sessions.t1?.customer?.phone, sessions.t2?.customer?.phone]).toEqual([
    "0639980203",
    "0639980203",
    "0639980202",
  ]);
  clear();
  closeSession("t1");
  closeSession("t2");
});

it("leaves a sale the number that its customer typed when something else is changed on their record", async () => {
  const tom = records().customers.get("bistro", "tom");
  records().customers.put("bistro", { ...tom, phone: null });
  CartStore.getState().setCustomer({ id: "tom", name: "Tom", phone: "0639980204" });
  open("/customers/tom?tab=rgpd");
  fireEvent.click(await screen.findByRole("button", { name: "Retirer le consentement RGPD" }));
  await waitFor(() => expect(said()).toContain("Consentement retire"));
  expect(CartStore.getState().customer).toMatchObject({ name: "Tom Roux", phone: "0639980204" });
  CartStore.getState().clear();
  records().customers.put("bistro", tom);
});

it("asks before balances are lost, keeps what is typed meanwhile, and switches every till", async () => {
  open("/customers?tab=loyalty");
  fireEvent.click(await screen.findByRole("button", { name: /^Visites/ }));
  await screen.findByText(/1 client a encore des points/);
  await screen.findByRole("option", { name: "Expresso" });
  type("Produit offert", "expresso");
  press("Enregistrer");
  const question = within(await screen.findByRole("alertdialog"));
  expect(balance()).toBeGreaterThan(0);
  fireEvent.click(question.getByRole("button", { name: "Changer quand même" }));
  press("1 an");
  await waitFor(() => expect(said()).toContain("Programme de fidélité enregistré"));
  expect([balance(), screen.getByRole("button", { name: "1 an" }).getAttribute("aria-pressed")]).toEqual([0, "true"]);

  fireEvent.click(screen.getByRole("switch", { name: "Activer la fidélité" }));
  press("Enregistrer");
  await waitFor(() => expect(businessStore.getState().features.loyalty).toBe(false));
  businessStore.getState().applyFeaturesUpdate({ loyalty: true });
});

it("says what a customer owes before nobody can ask them for it any more", async () => {
  await createOrder({
    ...saleOf("bistro", "Menu"),
    paymentDeferred: true,
    customerId: "tom",
    customerName: "Tom Roux",
  });
  open("/customers/tom?tab=rgpd");
  fireEvent.click(await screen.findByRole("button", { name: /^Anonymiser/ }));
  const question = await screen.findByRole("alertdialog");
  await within(question).findByText(/Ce client doit encore 4,50.€/);
  fireEvent.click(within(question).getByRole("button", { name: "Annuler" }));
});

it("tells a customer who does not exist from a server that does not answer", async () => {
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/customers/nobody");
  open("/customers/nobody");
  const retry = await screen.findByRole("button", { name: /R[ée]essayer/ });
  expect(screen.queryByText("Client introuvable.")).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  fireEvent.click(retry);
  expect(await screen.findByText("Client introuvable.")).toBeTruthy();
});

it("never shows a server that does not answer as a restaurant without customers", async () => {
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/api/admin/customers");
  open("/customers");
  const retry = await screen.findByRole("button", { name: /R[ée]essayer/ });
  expect(screen.queryByText("Aucun client enregistre")).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  fireEvent.click(retry);
  const row = (name: string) => screen.queryByRole("button", { name: new RegExp(`${name}.*@example.com`) });
  await waitFor(() => expect(row("Léa Petit")).toBeTruthy());
  fireEvent.change(screen.getByPlaceholderText("Nom, téléphone, email…"), { target: { value: "roux" } });
  await waitFor(() => expect(row("Léa Petit")).toBeNull());
  expect(row("Tom Roux")).toBeTruthy();
});

it("gives a group's discount to what stands below a ticked category too", async () => {
  const below = { ...records().categories.get("bistro", "cafes"), id: "filtres", name: "Filtres", parentId: "cafes" };
  records().categories.put("bistro", below);
  open("/customers?tab=groups");
  fireEvent.click((await screen.findAllByRole("button", { name: "Nouveau groupe" }))[0] as HTMLElement);
  type("Nom du groupe", "Voisins");
  press("Categories ou produits");
  const whole = (name: RegExp) => screen.findByRole("checkbox", { name });
  fireEvent.click(await whole(/^Cafés \(toute/));
  expect((await whole(/^Cafés › Filtres/)).matches(":checked")).toBe(true);
  press("Enregistrer");
  await waitFor(() =>
    expect(
      records()
        .customerGroups.list("bistro")
        .map(({ categoryIds }) => categoryIds),
    ).toEqual([["cafes", "filtres"]]),
  );
});
