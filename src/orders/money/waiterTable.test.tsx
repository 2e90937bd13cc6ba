import { cleanup, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { catalogStore } from "@/register/catalog/catalogStore";
import { currentAmounts } from "@/register/checkout/checkoutAmounts";
import { processOrder } from "@/register/checkout/processOrder";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { useEditedOrder } from "@/register/page/editedOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { floorPlan } from "@/tables/floor/floorPlan";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";
import { OrderBoardPage } from "../board/OrderBoardPage";
import { OrderCard } from "../board/OrderCard";
import { retryCard } from "../board/retryCard";
import { HistoryOrderPanel } from "../history/HistoryOrderPanel";

/** The order of a table that is served with the waiters' app, at a plain server: its bill alone says what was paid. */

let backEnd: BackEnd;
let waiter: DemoClient;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  waiter = demoClient(backEnd, "lea");
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  businessStore.getState().applyFeaturesUpdate({ sharedFloorPlan: true });
  await floorPlan.loadFloorPlanFromBackend();
});
afterEach(() => {
  cleanup();
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

/** Two portions of chips, and a way to pay a part of them at another till. */
async function serve(tableName: string) {
  const tableId = tableStore.getState().tables.find(({ name }) => name === tableName)?.id ?? "";
  const { id } = (await waiter("POST", "/api/waiter/bills", { tableId, covers: 2 })).body.data.bill;
  const { order } = (
    await waiter("POST", `/api/waiter/bills/${id}/orders`, {
      items: [{ productId: "frites", quantity: 2 }],
      idempotencyKey: id,
    })
  ).body;

  const payPart = (paidAmount: number) =>
    waiter("POST", `/api/admin/table-bills/${id}/register-payments`, { paidAmount });

  return { tableId, orderId: String(order.id), payPart };
}

it("is collected from a list until its guests pay a part at the table, and there from then on", async () => {
  const { tableId, orderId, payPart } = await serve("4");
  render(<HistoryOrderPanel order={await fetchOrder(orderId)} onClose={() => undefined} onChanged={() => undefined} />);
  await screen.findByRole("button", { name: /^TPE externe/ });
  await payPart(4.9);
  await press(/^TPE externe/);
  await press("Ouvrir la table 4");
  await waitFor(() => expect(window.location.hash).toBe(`#/tables/${tableId}`));
  expect((await fetchOrder(orderId)).paymentStatus).not.toBe("SUCCEEDED");
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Le montant de cette commande a changé/),
  ]);
});

it("is left out when all that awaits its payment is confirmed", async () => {
  const [shared, whole, other] = [await serve("5"), await serve("6"), await serve("7")];
  // Its payment was begun before the kitchen had it.
  for (const { orderId } of [shared, whole, other])
    kinds(backEnd.context.store).orders.patch(COMPTOIR.id, orderId, { status: "AWAITING_PAYMENT" });
  await shared.payPart(4.9);
  render(<OrderBoardPage />, { wrapper: MemoryRouter });
  fireEvent.click(await screen.findByTitle("Tout confirmer"));
  await screen.findByText(/^2 commandes seront enregistrées comme payées au comptoir : 19,60/);
});

it("charges no card for all of it from the board", async () => {
  const { orderId, payPart } = await serve("8");
  kinds(backEnd.context.store).orders.patch(COMPTOIR.id, orderId, { status: "AWAITING_PAYMENT" });
  await payPart(4.9);
  expect(await retryCard(await fetchOrder(orderId))).toBe(false);
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Le montant de cette commande a changé/),
  ]);
  expect((await fetchOrder(orderId)).paymentStatus).not.toBe("SUCCEEDED");
});

it("is paid at its table from the board too", async () => {
  const { orderId, payPart } = await serve("9");
  kinds(backEnd.context.store).orders.patch(COMPTOIR.id, orderId, { status: "AWAITING_PAYMENT" });
  const order = await fetchOrder(orderId);
  const card = () => render(<OrderCard order={order} onTap={() => undefined} />, { wrapper: MemoryRouter });
  card();
  const cash = await screen.findByRole("button", { name: "Espèces" });
  await payPart(4.9);
  fireEvent.click(cash);
  await waitFor(() => expect(notifStore.getState().notifs).toHaveLength(1));
  expect((await fetchOrder(orderId)).paymentStatus).not.toBe("SUCCEEDED");
  cleanup();
  card();
  await screen.findByRole("button", { name: "Ouvrir la table 9" });
  expect(screen.queryByRole("button", { name: "Espèces" })).toBeNull();
});

it("is not charged whole in the register either, when they pay while it is changed there", async () => {
  const { orderId, payPart } = await serve("10");
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(await fetchOrder(orderId));
  renderHook(useEditedOrder);
  await waitFor(() => expect(currentAmounts()).toMatchObject({ grandTotal: 9.8, restToPay: 9.8 }));
  await waitFor(() => expect(editingOrderStore.getState().editingOrder?.due).toBeDefined());
  await payPart(4.9);
  await processOrder("CASH");
  expect((await fetchOrder(orderId)).paymentStatus).not.toBe("SUCCEEDED");
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Le montant de cette commande a changé/),
  ]);
});
