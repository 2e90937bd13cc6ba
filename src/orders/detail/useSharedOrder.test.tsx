import { act, cleanup, fireEvent, render, renderHook, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { formulasStore } from "@/pricing/formulasStore";
import { CartStore } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { CheckoutDialogs } from "@/register/checkout/CheckoutDialogs";
import { openPayment } from "@/register/checkout/paymentGuard";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { useEditedOrder } from "@/register/page/editedOrder";
import { formulasOf } from "../../../server/demo/comptoir";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { HistoryOrderPanel } from "../history/HistoryOrderPanel";

let backEnd: BackEnd;
const formulas = () => kinds(backEnd.context.store).formulas;
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  const [deal] = formulasOf(new Date().toISOString());
  if (!deal) throw new Error("the demo has deals");

  const course = (...productIds: string[]) => ({
    role: "COMPONENT" as const,
    name: "",
    quantity: 1,
    categoryIds: [],
    productIds,
  });

  formulas().put(COMPTOIR.id, {
    ...deal,
    id: "midi",
    name: "Midi",
    price: 20,
    groups: [course("curry", "linguine"), course("tarte-citron")],
  });
  await formulasStore.getState().load();
  await catalogStore.getState().loadMenu();
});
afterEach(() => {
  cleanup();
  editingOrderStore.getState().exitEditMode();
});
afterAll(() => backEnd.dispose());

const inRegister = async (order: Order) => {
  editingOrderStore.getState().enterEditMode(order);
  render(<CheckoutDialogs />, { wrapper: MemoryRouter });
  renderHook(useEditedOrder);
  await waitFor(() => expect(CartStore.getState().items).toHaveLength(order.items.length));
  act(() => void openPayment());
  await press("Paiement séparé");
};

const inPanel = async (order: Order) => {
  render(<HistoryOrderPanel order={order} onClose={() => undefined} onChanged={() => undefined} />);
  await press("Paiement séparé");
};

const orderOf = async (items: Record<string, number>, more: object = {}) => {
  const lines = Object.entries(items).map(([menuItemId, quantity]) => ({ menuItemId, quantity }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: lines, applyFormulas: true, ...more });
  return fetchOrder(order.id);
};

/** The page was opened on the orders: nothing has asked for the menu. */
const inPanelAtOnce = async (order: Order) => {
  catalogStore.setState(catalogStore.getInitialState());
  catalogIndexes.setState(catalogIndexes.getInitialState());
  await inPanel(order);
  await waitFor(() => expect(catalogStore.getState().menuItemById.size).toBeGreaterThan(0));
};

/** What each guest is asked for, one after the other, for the dishes that they had. */
async function payApart(order: Order, guests: readonly RegExp[][], open: (order: Order) => Promise<void>) {
  await open(order);
  const dialog = within(await screen.findByRole("dialog", { name: "Paiement scindé" }));

  for (const dishes of guests) {
    for (const name of dishes) fireEvent.click(dialog.getByRole("button", { name }));
    fireEvent.click(dialog.getByRole("button", { name: /^Espèces/ }));
  }

  return moneyInHandOf(order.id).parts.map(({ amount }) => amount);
}

const BEERS = { blanche: 1, ipa: 3 };
const DRINKERS = [[/^Blanche/], [/^IPA/], [/^IPA/], [/^IPA/]];
const LUNCH = { curry: 1, "tarte-citron": 1, linguine: 1 };
const EATERS = [[/^Curry/, /^Tarte/], [/^Linguine/]];

it.each([
  { name: "four beers for three", items: BEERS, guests: DRINKERS, parts: [3.93, 3.62, 3.62, 3.63] },
  {
    name: "four beers for three, of a table",
    items: BEERS,
    more: { tableName: "6" },
    guests: DRINKERS,
    parts: [3.93, 3.62, 3.62, 3.63],
  },
  { name: "a formula of two courses", items: LUNCH, guests: EATERS, parts: [20, 15.9] },
  {
    name: "a formula of two courses, less the percentage of a group",
    items: LUNCH,
    more: { customerGroupId: "voisins" },
    guests: EATERS,
    parts: [18, 14.31],
  },
])("asks the same of each guest in the register and in the order's panel: $name", async (bill) => {
  for (const open of [inPanel, inRegister]) {
    const order = await orderOf(bill.items, bill.more);
    expect(await payApart(order, bill.guests, open)).toEqual(bill.parts);
    expect(round2(bill.parts.reduce((sum, part) => sum + part, 0))).toBe(order.totalAmount);
    cleanup();
    editingOrderStore.getState().exitEditMode();
  }
});

it.each([
  { name: "four beers for three", items: BEERS, guests: DRINKERS, parts: [3.93, 3.62, 3.62, 3.63] },
  {
    name: "six beers with a discount",
    items: { ipa: 6 },
    more: { discount: { type: "amount", value: 1.97 } },
    guests: Array.from({ length: 6 }, () => [/^IPA/]),
    parts: [3.67, 3.67, 3.67, 3.67, 3.67, 3.68],
  },
])(
  "knows who has paid for what when friends leave one after the other: $name",
  async ({ items, more, guests, parts }) => {
    const order = await orderOf(items, more);

    for (const guest of guests) {
      await payApart(order, [guest], inPanel);
      cleanup();
    }

    expect(moneyInHandOf(order.id).parts.map(({ amount }) => amount)).toEqual(parts);
    await inPanel(order);
    await press("Valider le paiement");
    await waitFor(async () => expect(isPaid(await fetchOrder(order.id))).toBe(true));
  },
);

it("gives a friend both back who has paid in two ways, also after the others have paid", async () => {
  const order = await orderOf(BEERS);
  await inPanel(order);
  const dialog = within(await screen.findByRole("dialog", { name: "Paiement scindé" }));
  fireEvent.click(dialog.getByRole("button", { name: /^Blanche/ }));
  fireEvent.change(dialog.getByLabelText("Montant de ce paiement"), { target: { value: "1" } });
  for (const way of [/^Espèces/, /^TPE externe/]) fireEvent.click(dialog.getByRole("button", { name: way }));
  cleanup();
  await payApart(order, [[/^IPA/]], inPanel);
  cleanup();

  await inPanel(order);
  fireEvent.click((await screen.findAllByLabelText("Supprimer ce paiement"))[0] as HTMLElement);
  expect(moneyInHandOf(order.id).parts).toMatchObject([{ method: "CASH", amount: 3.62 }]);
  await screen.findByRole("button", { name: "Blanche en bouteille 33 cl, 0 sur 1 sélectionné(s)" });
});

it("knows the deals where the page was opened on the orders", async () => {
  expect(await payApart(await orderOf(LUNCH), EATERS, inPanelAtOnce)).toEqual([20, 15.9]);
});

it("asks for what the lines say where the formula is another one by now", async () => {
  const order = await orderOf(LUNCH);
  formulas().patch(COMPTOIR.id, "midi", { price: 18 });
  await formulasStore.getState().load();
  expect(await payApart(order, EATERS, inPanel)).toEqual([22.27, 13.63]);
});
