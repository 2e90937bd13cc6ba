import { cleanup, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { createCreditNote } from "@/payments/credits/creditNotes";
import { refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { currentAmounts } from "./checkoutAmounts";
import { CheckoutDialogs } from "./CheckoutDialogs";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { processOrder } from "./processOrder";

/** The customer was told what they pay with their credit note. */

let backEnd: BackEnd;
const simulate = (more: object = {}) =>
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, ...more });
const take = async (menuItemId: string) =>
  (await createOrder({ restaurantId: COMPTOIR.id, items: [{ menuItemId, quantity: 1 }] })).order;
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

/** A dish for 17.00, of which the note pays 5.00. */
function ring(code = "AV-1", available = 5): void {
  CartStore.getState().addCustomItem("Plat du jour", 17);
  CartStore.getState().setCreditNote({ code, available });
  expect(currentAmounts().restToPay).toBe(17 - available);
}

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
afterEach(() => {
  cleanup();
  simulate();
  closeCheckoutDialogs();
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

it("is still in the cart after another order was collected in between, like the customer's first name", async () => {
  ring();
  CartStore.getState().setGuestName("Léa");
  const order = await take("expresso");
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  expect(currentAmounts().restToPay).toBe(2.2);
  await processOrder("CASH");
  expect(await fetchOrder(order.id)).toMatchObject({ paymentStatus: "SUCCEEDED", paymentMethod: "CASH" });
  expect([currentAmounts().restToPay, CartStore.getState().guestName]).toEqual([12, "Léa"]);
});

it("is not used by an order that awaits its payment, and the customer is told so", async () => {
  const { id } = await take("frites");
  await startCounterPayment(id);
  await confirmCounterPayment(id, "CASH");
  const { code } = await createCreditNote({ orderId: id, amount: 4, reason: "Froid" });
  const isLeftOut = new RegExp(`L'avoir ${code} n'est pas utilisé`);

  ring(code, 4);
  CartStore.getState().setCustomer({ id: "c", name: "Ana" });
  checkoutStore.setState({ isPayLaterOpen: true });
  render(<CheckoutDialogs />);
  await screen.findByText(isLeftOut);
  cleanup();
  closeCheckoutDialogs();

  simulate({ outcome: "refuse" });
  await refreshTpeStatus();
  await processOrder("CARD");
  expect(toasts()).toEqual([expect.stringMatching(isLeftOut)]);
});
