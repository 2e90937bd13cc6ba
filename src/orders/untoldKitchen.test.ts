import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, deferOrder, fetchOrder } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { kitchenWordStore } from "@/kitchen/spoken/kitchenWord";
import { catalogStore } from "@/register/catalog/catalogStore";
import { processOrder } from "@/register/checkout/processOrder";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { collectUnpaidOrder } from "./money/takePayment";
import { ordersStore } from "./ordersStore";

/** On a tablet without printers, an order is collected that another till sold. */

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  await catalogStore.getState().loadMenu();
});
afterAll(() => backEnd.dispose());
const devices = () => backEnd.context.store.kind<{ id: string }>("device");
beforeEach(() => {
  for (const { id } of devices().list(COMPTOIR.id)) devices().remove(COMPTOIR.id, id);
  deviceSettingsStore.setState({
    autoPrintMode: "none",
    autoPrintKitchen: true,
    printerKitchen: null,
    kitchenPrinterRoutes: [],
  });
  notifStore.setState({ notifs: [] });
  kitchenWordStore.setState({ readers: [] });
});

const messages = () => notifStore.getState().notifs.map(({ message }) => message);

async function take(source?: string): Promise<Order> {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "curry", quantity: 1 }],
  });

  if (source)
    backEnd.context.store.kind<{ id: string; source: string }>("order").patch(COMPTOIR.id, order.id, { source });
  return fetchOrder(order.id);
}

/** Its card was refused. */
const stopped = async (source?: string) => (await startCounterPayment((await take(source)).id)).order;

async function handedOver(): Promise<Order> {
  const { id } = await take();
  await deferOrder(id, "Repassera");
  await updateKdsStatus(id, "PREPARING");
  return fetchOrder(id);
}

it("whoever collects an order whose payment had stopped hears that the cooks do not know of it", async () => {
  await collectUnpaidOrder(await stopped(), "CASH");
  await vi.waitFor(() =>
    expect(messages()).toEqual(["Paiement confirme", expect.stringMatching(/la cuisine n'a rien reçu/)]),
  );
  notifStore.setState({ notifs: [] });
  await collectUnpaidOrder(await stopped(), "CASH");
  await ordersStore.getState().confirmOrder(await stopped(), "CASH");
  const reminded = "Paiement confirme · à annoncer en cuisine";
  expect(messages()).toEqual([reminded, reminded]);
});

const showOn = (type: string) => {
  businessStore.setState(({ features }) => ({ features: { ...features, kds: true } }));
  devices().create(COMPTOIR.id, {
    identifier: "other",
    type,
    name: "",
    active: true,
    lastHeartbeat: new Date().toISOString(),
    platform: "",
    appVersion: "",
  } as never);
};

it.each<[string, (order: Order) => Promise<unknown>, string]>([
  ["the history", (order) => collectUnpaidOrder(order, "CASH"), "Paiement confirme"],
  [
    "the register",
    (order) => {
      editingOrderStore.getState().enterEditMode(order);
      loadOrderIntoCart(order);
      return processOrder("CASH");
    },
    "Commande encaissee",
  ],
])(
  "says so in %s also where the till that sold the order shows it on its board, each time",
  async (_door, pay, end) => {
    showOn("CAISSE");
    await pay(await stopped());
    await vi.waitFor(() =>
      expect(messages()).toEqual(expect.arrayContaining([end, expect.stringMatching(/la cuisine n'a rien reçu/)])),
    );
    notifStore.setState({ notifs: [] });
    await pay(await stopped());
    expect(messages()).toContain(`${end} · à annoncer en cuisine`);
  },
);

it.each<[string, () => Promise<Order>, () => void]>([
  ["the cooks had its ticket when it was handed over", handedOver, () => undefined],
  ["it came from a kiosk, and another till prints it", () => stopped("KIOSK"), () => undefined],
  ["this tablet prints nothing on purpose", stopped, () => deviceSettingsStore.setState({ autoPrintKitchen: false })],
  ["the kitchen has a screen", stopped, () => showOn("KDS")],
])("says nothing of the kitchen when %s", async (_why, prepare, set) => {
  const order = await prepare();
  set();
  await collectUnpaidOrder(order, "CASH");
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(messages()).toContain("Paiement confirme");
  expect(messages().join()).not.toMatch(/annoncer|rien reçu/);
});
