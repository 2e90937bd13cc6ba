import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { uuid } from "@/core/lib/ids";
import { round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import {
  adjustOrder,
  collectOrderAdjustment,
  createOrder,
  fetchOrder,
  reapplyFormulas,
  refundOrder,
  setOrderCustomer,
} from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formatAmount } from "@/i18n";
import { openCharges } from "@/payments/collect/openCollections";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { collectBalance } from "../money/collectBalance";
import { ordersStore } from "../ordersStore";
import { newTotal } from "./edit/pendingAdditions";
import { OrderDetailModal } from "./OrderDetailModal";

let backEnd: BackEnd;
let hurry: ReturnType<typeof setInterval>;
const charges = () =>
  backEnd.context.store
    .kind<{ id: string; amount: number; isAccepted: boolean }>("tpe-payment")
    .list(COMPTOIR.id)
    .filter(({ isAccepted }) => isAccepted);
const balancesOf = ({ id }: Order) =>
  kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    // An exchange of dishes is written down too, without money.
    .filter(({ kind, amount }) => kind === "ADJUSTMENT" && amount !== 0)
    .map(({ method, amount }) => `${method} ${amount}`);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

const sell = async (...products: string[]) => {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: products.map((menuItemId) => ({ menuItemId, name: menuItemId, price: 0, quantity: 1 })),
  });

  await startCounterPayment(order.id);
  return (await confirmCounterPayment(order.id, "CASH")).order;
};

/** A paid coffee that a dessert was added to: 8.50 more. */
const dearer = async () =>
  (await adjustOrder((await sell("expresso")).id, { remove: [], add: [{ productId: "fondant", quantity: 1 }] }, uuid()))
    .order;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  await catalogStore.getState().loadMenu();
});
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});
afterEach(() => {
  clearInterval(hurry);
  vi.useRealTimers();
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  vi.restoreAllMocks();
});
afterAll(() => backEnd.dispose());

it("shows what an order with a tip costs before its money is taken", async () => {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "expresso", name: "Expresso", price: 2.2, quantity: 1 }],
    tip: 1.5,
  });

  render(
    <OrderDetailModal
      order={(await startCounterPayment(order.id)).order}
      onClose={() => undefined}
      onConfirm={async () => undefined}
    />,
  );
  expect(screen.getByText("Reste dû").nextSibling).toHaveProperty("textContent", expect.stringMatching(/^3,70/));
});

it("charges one card for a balance whose booking was cut off, however often it is tried", async () => {
  backEnd.knowAdditions();
  const order = await dearer();
  const before = charges().length;
  // Waiting goes fifty times as fast.
  hurry = setInterval(() => void vi.advanceTimersByTime(500), 10);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/adjust/collect");
  expect(await collectBalance(order, "CARD", 8.5)).toBe(false);
  expect([charges().length - before, openCharges().length, toasts().at(-1)]).toEqual([
    1,
    1,
    expect.stringMatching(/carte débitée de 8,50 €.*ne l'encaissez pas une seconde fois/),
  ]);
  backEnd.faults.dropAnswer = () => false;
  // Whatever is chosen now: the card has paid it.
  expect(await collectBalance(order, "CASH", 8.5)).toBe(true);
  expect([charges().length - before, balancesOf(order), openCharges(), (await fetchOrder(order.id)).due?.left]).toEqual(
    [1, ["CARD 8.5"], [], 0],
  );
});

it("says that nothing is left to collect when a colleague was faster", async () => {
  const { order } = await adjustOrder(
    (await sell("expresso")).id,
    { remove: [], add: [{ productId: "expresso", quantity: 1 }] },
    uuid(),
  );

  await collectOrderAdjustment(order.id, { method: "CASH", amount: 2.2 });
  expect(await collectBalance(order, "COUNTER", 2.2)).toBe(false);
  expect([toasts(), balancesOf(order)]).toEqual([["Il ne reste rien à encaisser sur cette commande."], ["CASH 2.2"]]);
});

it("books a balance once when the till forgot that it had asked", async () => {
  const order = await dearer();
  const payment = { method: "CARD", amount: 8.5, paymentDetails: { tpeTransactionId: "T-1" } };
  await collectOrderAdjustment(order.id, payment);
  await collectOrderAdjustment(order.id, payment);
  expect(balancesOf(order)).toEqual(["CARD 8.5"]);
});

it("changes a paid order, combo or not, and lets its balance wait when asked", async () => {
  backEnd.knowAdditions();
  const sold = await sell("expresso");
  const onClose = vi.fn();
  // Made of a combo as far as the till knows: that must not send it where paid orders cannot be changed.
  const order = { ...sold, items: sold.items.map((item) => ({ ...item, comboMenuId: "menu" })) };
  const { rerender } = render(<OrderDetailModal variant="inline" order={order} onClose={onClose} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  expect(editor.getByRole("button", { name: /^Enregistrer/ })).toHaveProperty("disabled", true);
  fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), { target: { value: "fondant" } });
  fireEvent.click(await editor.findByRole("button", { name: /^Fondant/ }));
  fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
  const settle = within(await screen.findByRole("dialog", { name: "Regler l'ajustement" }));
  fireEvent.click(settle.getByRole("button", { name: "Encaisser plus tard" }));
  const question = within(await screen.findByRole("alertdialog"));
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(question.getByRole("button", { name: "Encaisser plus tard" }));
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());

  rerender(<OrderDetailModal variant="inline" order={await fetchOrder(order.id)} onClose={onClose} />);
  await press("Encaisser le solde");
  await press("Espèces");
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(2));
  expect(balancesOf(order)).toEqual(["CASH 8.5"]);
});

it("follows the balance and the customer that a colleague changes while they are on the screen", async () => {
  backEnd.knowAdditions();
  const sold = await sell("expresso");
  const hear = async () => ordersStore.getState().onOrderUpdated(await fetchOrder(sold.id));
  render(<OrderDetailModal variant="inline" order={sold} onClose={cleanup} />);
  const customer = kinds(backEnd.context.store).customers.list(COMPTOIR.id)[0];
  await setOrderCustomer(sold.id, customer?.id ?? "");
  await hear();
  await within(screen.getByRole("region", { name: "Client" })).findByText(customer?.name ?? "");

  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), { target: { value: "frites" } });
  fireEvent.click(await editor.findByRole("button", { name: /^Frites/ }));
  fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
  const settle = within(await screen.findByRole("dialog", { name: "Regler l'ajustement" }));
  await adjustOrder(sold.id, { remove: [], add: [{ productId: "expresso", quantity: 1 }] }, uuid());
  await hear();
  await settle.findByText(/^7[.,]10/);
  await collectOrderAdjustment(sold.id, { method: "CASH", amount: 7.1 });
  await hear();
  await settle.findByText(/n'est plus dû/);
  expect(settle.queryByRole("button", { name: "Espèces" })).toBeNull();
});

it("adds a dish to a paid order once, though the order already shows it and the answer is lost again and again", async () => {
  backEnd.knowAdditions();
  const sold = await sell("expresso");
  const { rerender } = render(<OrderDetailModal variant="inline" order={sold} onClose={cleanup} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  fireEvent.click(editor.getByRole("button", { name: "Retirer cet article" }));
  fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), { target: { value: "frites" } });
  fireEvent.click(await editor.findByRole("button", { name: /^Frites/ }));
  hurry = setInterval(() => void vi.advanceTimersByTime(100), 10);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/adjust");
  fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
  await vi.waitFor(() => expect(toasts().at(-1)).toMatch(/^Erreur modification/));
  backEnd.faults.dropAnswer = () => false;
  const changed = await fetchOrder(sold.id);
  rerender(<OrderDetailModal variant="inline" order={changed} onClose={cleanup} />);
  fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
  await vi.waitFor(() => screen.getByRole("dialog", { name: "Regler l'ajustement" }));
  expect((await fetchOrder(sold.id)).items.map(({ menuItemId, quantity }) => [menuItemId, quantity])).toEqual([
    ["frites", 1],
  ]);
});

it("goes on with an edit although a dish that was to go is given back on another till", async () => {
  backEnd.knowAdditions();
  const sold = await sell("expresso", "frites");
  const { rerender } = render(<OrderDetailModal variant="inline" order={sold} onClose={cleanup} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  fireEvent.click(editor.getAllByRole("button", { name: "Retirer cet article" })[0] as HTMLElement);
  fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), { target: { value: "curry" } });
  fireEvent.click(await editor.findByRole("button", { name: /^Curry/ }));
  await refundOrder(sold.id, undefined, [sold.items[0]?.id ?? ""]);
  rerender(<OrderDetailModal variant="inline" order={await fetchOrder(sold.id)} onClose={cleanup} />);
  fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
  await screen.findByRole("dialog", { name: "Regler l'ajustement" });
  expect((await fetchOrder(sold.id)).items.map(({ menuItemId }) => menuItemId)).toEqual([
    "expresso",
    "frites",
    "curry",
  ]);
});

it("lets a chosen dish be left out again that a colleague has given back meanwhile", async () => {
  backEnd.knowAdditions();
  const sold = await sell("expresso", "frites");
  const { rerender } = render(<OrderDetailModal variant="inline" order={sold} onClose={cleanup} />);
  await press(/^1× Expresso/);
  await refundOrder(sold.id, undefined, [sold.items[0]?.id ?? ""]);
  rerender(<OrderDetailModal variant="inline" order={await fetchOrder(sold.id)} onClose={cleanup} />);
  await press(/^Remboursé.*Expresso/);
  expect(screen.queryByRole("button", { name: /Expresso/ })).toBeNull();
  await press(/^1× Frites/);
  await screen.findByRole("button", { name: "Emettre un avoir (4,90 €)" });
});

it.each([
  ["a percentage", { discount: { type: "percent", value: 15 } }],
  ["an amount", { discount: { type: "amount", value: 4 } }],
  ["nothing", {}],
] as const)("names the sum that a changed order then costs, with %s off", async (_what, more) => {
  const items = ["saumon", "expresso"].map((menuItemId) => ({ menuItemId, name: menuItemId, price: 0, quantity: 1 }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, ...more });
  await startCounterPayment(order.id);
  const { order: paid } = await confirmCounterPayment(order.id, "CASH");
  const remove = [paid.items[1]?.id ?? ""];
  const added = { key: "", productId: "frites", name: "Frites", price: 4.9, quantity: 3 };
  const shown = newTotal(paid, new Set(remove), [added]);
  const changed = await adjustOrder(paid.id, { remove, add: [{ productId: "frites", quantity: 3 }] }, uuid());
  expect(changed.order.totalAmount).toBe(shown);
  expect(changed.delta).toBe(round2(shown - paid.totalAmount));
});

it.each([
  ["a dish of a deal is exchanged", ["steak-enfant", "sirop-enfant", "glace-enfant"], /steak/, /^Coquillettes/, 10.9],
  ["a deal loses a dish", ["steak-enfant", "sirop-enfant", "glace-enfant"], /Sirop/, undefined, 11.9],
  ["a deal comes about", ["expresso", "frites"], /Frites/, /^Crêpes/, 8.6],
])("announces what a paid order then costs when %s", async (_what, products, gone, added, total) => {
  const told = formatAmount(total);
  const items = products.map((menuItemId) => ({ menuItemId, name: menuItemId, price: 0, quantity: 1 }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, applyFormulas: true });
  await startCounterPayment(order.id);
  const { order: paid } = await confirmCounterPayment(order.id, "CASH");
  await formulasStore.getState().load();
  render(<OrderDetailModal variant="inline" order={paid} onClose={cleanup} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  fireEvent.click(within(editor.getByText(gone).closest("li") ?? expect.fail()).getByRole("button"));

  if (added) {
    fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), {
      target: { value: added.source.slice(1) },
    });
    fireEvent.click(await editor.findByRole("button", { name: added }));
  }

  editor.getByText((text) => text.endsWith(`Nouveau : ${told}`));
  // What has changed since is not known for sure.
  const { formulas } = formulasStore.getState();

  if (paid.items.some(({ formula }) => formula)) {
    act(() => formulasStore.setState({ formulas: [] }));
    editor.getByRole("button", { name: /^Enregistrer \(environ/ });
    act(() => formulasStore.setState({ formulas }));
  }

  fireEvent.click(editor.getByRole("button", { name: `Enregistrer (${told})` }));
  await waitFor(async () => expect((await fetchOrder(order.id)).totalAmount).toBe(total));
});

it("says about what an order of a table costs without a dish of its deal", async () => {
  const items = ["steak-enfant", "sirop-enfant", "glace-enfant"].map((menuItemId) => ({
    menuItemId,
    name: menuItemId,
    price: 0,
    quantity: 1,
  }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, kitchenNote: "Table 4 — vite" });
  await reapplyFormulas([order.id]);
  await startCounterPayment(order.id);
  const { order: paid } = await confirmCounterPayment(order.id, "CASH");
  expect(paid.totalAmount).toBe(10.9);
  render(<OrderDetailModal variant="inline" order={paid} onClose={cleanup} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  fireEvent.click(editor.getAllByRole("button", { name: "Retirer cet article" })[0] ?? expect.fail());
  fireEvent.click(editor.getByRole("button", { name: `Enregistrer (environ ${formatAmount(3.92)})` }));
  await waitFor(async () => expect((await fetchOrder(order.id)).totalAmount).toBe(3.92));
});

it("tells dishes of one name apart where one is taken off an order", async () => {
  const line = { menuItemId: "burger-comptoir", name: "Burger", price: 0, quantity: 1 };
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [
      { ...line, selectedOptions: [{ id: "saignant", name: "Saignant", price: 0 }] },
      { ...line, selectedOptions: [{ id: "i-oignon", name: "Oignons", price: 0, removed: true }] },
      { ...line, note: "Bien chaud" },
    ],
  });

  await startCounterPayment(order.id);
  const { order: paid } = await confirmCounterPayment(order.id, "CASH");
  render(<OrderDetailModal variant="inline" order={paid} onClose={cleanup} />);
  await press("Modifier la commande");
  const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
  const lines = editor.getAllByRole("listitem").map(({ textContent }) => textContent);
  for (const [index, text] of ["Saignant", "Sans Oignons", "Bien chaud"].entries())
    expect(lines[index]).toContain(text);
});

it("says what is sold out where a dish is added to an order", async () => {
  const { products } = kinds(backEnd.context.store);
  const fondant = products.get(COMPTOIR.id, "fondant");
  const stock = { quantity: 0, isAvailable: true, temporaryUnavailableUntil: null };
  products.put(COMPTOIR.id, { ...fondant, stock });
  await catalogStore.getState().loadMenu();
  render(<OrderDetailModal variant="inline" order={await sell("expresso")} onClose={cleanup} />);
  await press("Modifier la commande");
  fireEvent.change(screen.getByPlaceholderText("Rechercher un article..."), { target: { value: "fondant" } });
  await screen.findByRole("button", { name: /^Fondant.*Rupture/ });
  products.put(COMPTOIR.id, fondant);
  await catalogStore.getState().loadMenu();
});

it("credits the discounted share of one line, once", async () => {
  backEnd.knowAdditions();
  const line = (menuItemId: string) => ({ menuItemId, name: menuItemId, price: 0, quantity: 1 });
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [line("saumon"), line("fondant")],
    discount: { type: "percent", value: 10 },
  });

  await startCounterPayment(order.id);
  const { order: paid } = await confirmCounterPayment(order.id, "CASH");
  render(<OrderDetailModal variant="inline" order={paid} onClose={cleanup} />);
  await press(/^1× Fondant/);
  await press("Emettre un avoir (7,65 €)");
  const reason = screen.getByLabelText("Motif de l'avoir (obligatoire)");
  fireEvent.change(reason, { target: { value: "  " } });
  expect(screen.getByRole("button", { name: /^Creer/ })).toHaveProperty("disabled", true);
  fireEvent.change(reason, { target: { value: "Brûlé" } });
  await press(/^Creer/);
  // The customer needs its code.
  const note = within(await screen.findByRole("dialog", { name: "Avoir cree" }));
  expect([note.getByRole("heading").textContent, note.getByText(/^AV-\w+$/)]).toEqual([
    expect.stringMatching(/7,65.€$/),
    expect.anything(),
  ]);
  fireEvent.click(note.getByRole("button", { name: "Fermer" }));

  render(<OrderDetailModal variant="inline" order={await fetchOrder(order.id)} onClose={cleanup} />);
  await screen.findByText("Remboursé");
  expect(screen.queryByRole("button", { name: /^1× Fondant/ })).toBeNull();
  // The rest is what was paid for the other.
  await press("Emettre un avoir");
  screen.getByRole("button", { name: "Creer (19.71 €)" });
});
