import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { HistoryOrderPanel } from "@/orders/history/HistoryOrderPanel";
import { allMoneyInHand, moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { editingOrderStore } from "../editing/editingOrderStore";
import { useEditedOrder } from "../page/editedOrder";
import { CheckoutDialogs } from "./CheckoutDialogs";
import { saveEditWithoutPayment } from "./edits/saveEdit";
import { openPayment } from "./paymentGuard";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
/** The payment is not even opened. */
let isCut = false;
const legsOf = ({ id }: Order) =>
  kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    .map(({ method, amount }) => `${method} ${amount}`)
    .sort();
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ url }, reply) =>
        isCut && url.endsWith("/payments/counter") ? reply.status(504).send({}) : undefined,
      );
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
afterEach(() => {
  cleanup();
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

const { addItem, updateQuantity, setDiscount } = CartStore.getState();
const curry = { menuItemId: "curry", name: "Curry", price: 15.9 };
const fries = { menuItemId: "frites", name: "Frites maison", price: 4.9 };

/** Of 20.80, one guest has paid 8.50 in cash; the card of the other was refused, and the register takes it up again. */
async function takeUpShared(): Promise<Order> {
  addItem(curry);
  addItem(fries);
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, outcome: "refuse" });
  await refreshTpeStatus();
  await processOrder("MIXED", {
    payments: [
      { method: "CASH", amount: 8.5 },
      { method: "CARD", amount: 12.3 },
    ],
  });
  const order = await fetchOrder(allMoneyInHand()[0]?.orderId ?? "");
  notifStore.setState({ notifs: [] });
  editingOrderStore.getState().enterEditMode(order);
  render(<CheckoutDialogs />, { wrapper: MemoryRouter });
  renderHook(useEditedOrder);
  await waitFor(() => expect(CartStore.getState().items).toHaveLength(2));
  return order;
}

const dish = (name: string) => CartStore.getState().items.find((line) => line.name.startsWith(name))?.cartId ?? "";

const payInRegister = () => {
  act(() => void openPayment());
  return Promise.resolve();
};

const payFromList = async ({ id }: Order) => {
  expect(await saveEditWithoutPayment()).toBe(true);
  render(<HistoryOrderPanel order={await fetchOrder(id)} onClose={() => undefined} onChanged={() => undefined} />);
  await press("Paiement séparé");
};

it.each<[string, () => void, string[]]>([
  ["one more dish", () => addItem(fries), ["CASH 8.5", "COUNTER 17.2"]],
  ["a discount", () => setDiscount({ type: "amount", value: 5 }), ["CASH 8.5", "COUNTER 7.3"]],
  ["nothing changed", () => undefined, ["CASH 8.5", "COUNTER 12.3"]],
  ["less than was given", () => updateQuantity(dish("Curry"), 0), ["CASH 4.9"]],
])("what a guest gave is asked for once, with %s, in the register and from the list", async (_what, change, legs) => {
  for (const pay of [payInRegister, payFromList]) {
    const order = await takeUpShared();
    act(change);
    await pay(order);
    await screen.findByText(/Déjà payé : 8,50/);

    if (legs.length > 1) {
      await press("Reste");
      await press("TPE externe");
    } else screen.getByText("À rendre");
    await press("Valider le paiement");
    await waitFor(() => expect(legsOf(order)).toEqual(legs));
    await waitFor(() => expect(moneyInHandOf(order.id).parts).toEqual([]));
    expect(toasts().filter((text) => /rendre|rendez/.test(text))).toEqual(
      legs.length > 1 ? [] : [expect.stringMatching(/^3,60.€ à rendre aux clients$/)],
    );
    cleanup();
    notifStore.setState({ notifs: [] });
  }
});

it("says once what goes back when a guest had given more, though the server does not answer", async () => {
  const order = await takeUpShared();
  act(() => updateQuantity(dish("Curry"), 0));
  expect(await saveEditWithoutPayment()).toBe(true);
  render(<HistoryOrderPanel order={await fetchOrder(order.id)} onClose={cleanup} onChanged={() => undefined} />);
  await press("Paiement séparé");
  await screen.findByText("À rendre");
  isCut = true;
  await press("Valider le paiement");
  await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/^Encaissement impossible/)));
  isCut = false;
  await press("Paiement séparé");
  await press("Valider le paiement");
  await waitFor(() => expect(legsOf(order)).toEqual(["CASH 4.9"]));
  expect(toasts().filter((text) => /rendre/.test(text))).toHaveLength(1);
});

it("leaves a friend's tip alone when the next guest chooses theirs", async () => {
  const restaurantId = COMPTOIR.id;
  const items = [curry, fries].map(({ menuItemId }) => ({ menuItemId, quantity: 1 }));
  const { order } = await createOrder({ restaurantId, items, tip: 5, paymentDeferred: true });
  // The curry, and the tip.
  await getClient().post("/api/admin/cash/deposits", { orderId: order.id, amount: 20.9, deviceId: "tablette" });
  editingOrderStore.getState().enterEditMode(await fetchOrder(order.id));
  render(<CheckoutDialogs />, { wrapper: MemoryRouter });
  renderHook(useEditedOrder);
  await waitFor(() => expect(CartStore.getState().items).toHaveLength(2));
  act(() => void openPayment());
  const asked = async () => (await screen.findByText("À payer")).nextSibling?.textContent;
  await waitFor(async () => expect(await asked()).toMatch(/^4,90/));
  await press("2€");
  expect(await asked()).toMatch(/^6,90/);
  await press("Non");
  expect(await asked()).toMatch(/^4,90/);
  await press(/^TPE externe/);
  await waitFor(() => expect(legsOf(order)).toContain("COUNTER 4.9"));
});
