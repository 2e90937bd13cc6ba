import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { tellTakenBack } from "@/kitchen/changes/kitchenChanges";
import { printKitchenModification } from "@/kitchen/changes/printChanges";
import { endRequests } from "@/kitchen/queue/cancelledOrders";
import { hearOfChangedOrder } from "@/kitchen/queue/kitchenRetries";
import { doubtedTicket } from "@/kitchen/queue/printTicket";
import { giveUpTicket, readTicketsToCheck } from "@/kitchen/queue/ticketsToCheck";
import { tellKitchenIsUnaware } from "@/kitchen/spoken/kitchenReach";
import { kitchenWordStore } from "@/kitchen/spoken/kitchenWord";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendTableModifications, stageLineCancel } from "@/kitchen/table/tableChanges";
import { ordersStore } from "@/orders/ordersStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { cancelTable } from "./table/actions/closeTable";

/** On a tablet without printers, people tell the cooks what no paper says. */

const restaurantId = COMPTOIR.id;
const TABLE = "default-t1";
const FRITES = { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 1 };
const TEA = { menuItemId: "the", name: "Thé ou infusion", price: 3.5, quantity: 2 };

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  await catalogStore.getState().loadMenu();
});
afterAll(() => backEnd.dispose());

const devices = () => backEnd.context.store.kind<{ id: string }>("device");
beforeEach(() => {
  for (const { id } of devices().list(restaurantId)) devices().remove(restaurantId, id);
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: null, kitchenPrinterRoutes: [] });
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
  kitchenWordStore.setState({ readers: [] });
});

async function cooking(): Promise<Order> {
  const { order } = await createOrder({ restaurantId, items: [FRITES, TEA] });
  await updateKdsStatus(order.id, "PREPARING");
  return fetchOrder(order.id);
}

async function atTable(): Promise<void> {
  tableStore.getState().openSession(TABLE, 2);
  const items = tableStore.getState().addLinesToTable(TABLE, [FRITES, TEA]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "T1", restaurantId, items });
}

/** What is left once everything has gone that goes by itself. */
function waiting(): string[] {
  for (const { id } of notifStore.getState().notifs) notifStore.getState().leaveNotif(id);
  return notifStore.getState().notifs.map(({ message }) => message);
}

const CHANGES: Array<[string, () => Promise<unknown>, RegExp]> = [
  [
    "an order that is cancelled on the board",
    async () => {
      const order = await cooking();
      ordersStore.setState({ isInitialized: true, orders: [order] });
      await ordersStore.getState().cancelOrder(order.id);
    },
    /^#\d+ : modification à annoncer en cuisine — annulé : 1x Frites maison · annulé : 2x Thé ou infusion$/,
  ],
  [
    "a dish that is given back",
    async () => {
      const order = await cooking();
      await tellTakenBack(order, [order.items[0]?.id ?? ""]);
    },
    /^#\d+ : modification à annoncer en cuisine — annulé : 1x Frites maison$/,
  ],
  [
    "a dish that is cancelled at its table",
    async () => {
      await atTable();
      const [frites] = tableStore.getState().sessions[TABLE]?.items ?? [];
      if (frites) stageLineCancel(TABLE, frites, 1, "Froides");
      await sendTableModifications(TABLE);
    },
    /^T1 : modification à annoncer en cuisine — annulé : 1x Frites maison$/,
  ],
  [
    "a table that is cancelled",
    () => atTable().then(() => cancelTable(TABLE)),
    /^T1 : modification à annoncer en cuisine — annulé : 1x Frites maison · annulé : 2x Thé ou infusion$/,
  ],
];

it.each(CHANGES)("what the cooks must hear of %s waits until somebody has noted it", async (_what, act, word) => {
  await act();
  await expect.poll(waiting).toContainEqual(expect.stringMatching(word));
});

it("lays one message over the table whose dishes are cancelled: the others would cover its categories", async () => {
  globalThis.location.hash = `#/tables/${TABLE}`;
  await atTable();
  notifStore.setState({ notifs: [] });
  for (const line of tableStore.getState().sessions[TABLE]?.items ?? []) stageLineCancel(TABLE, line, 1, "Froides");
  await sendTableModifications(TABLE);
  const messages = () => notifStore.getState().notifs.map(({ message }) => message);
  await expect.poll(() => messages().join()).toContain("à annoncer");
  expect(messages()).toEqual([expect.stringMatching(/annulé : 1x Frites maison · annulé : 1x Thé/)]);
  globalThis.location.hash = "";
});

it("asks to tell of a dish that was added until its order is cancelled, and not only until the rest is ready", async () => {
  const before = await cooking();
  const [frites] = before.items.map((item) => ({ ...item, id: `${item.id}-more` }));
  const after = { ...before, items: [...before.items, ...(frites ? [frites] : [])] };
  await printKitchenModification([{ before, after, said: {} }]);
  await printKitchenModification([{ before, after: { ...after, items: before.items.slice(1) }, said: {} }]);
  const left = ["ajouté : 1x Frites maison", "annulé : 1x Frites maison"].map((word) => expect.stringContaining(word));
  await expect.poll(waiting).toEqual(left);

  for (const [status, said] of [
    ["READY", left],
    ["CANCELLED", left.slice(1)],
  ] as const) {
    backEnd.context.store.kind<{ id: string; status: string }>("order").patch(restaurantId, before.id, { status });
    await endRequests(before.id);
    expect(waiting()).toEqual(said);
  }
});

it("asks nobody for good to tell cooks who read a screen", async () => {
  devices().create(restaurantId, {
    identifier: "kds",
    type: "KDS",
    name: "",
    active: true,
    lastHeartbeat: new Date().toISOString(),
  } as never);
  await tellTakenBack(await cooking());
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([expect.stringMatching(/à annoncer/)]);
  expect(waiting()).toEqual([]);
});

it.each<[string, string, boolean]>([
  ["is cancelled", "CANCELLED", true],
  ["is ready", "READY", true],
  ["is still cooked", "PREPARING", false],
])("asks to tell the kitchen of an order until that %s, at whatever till", async (_when, status, isOver) => {
  const [order, other] = [await cooking(), await cooking()];
  await tellKitchenIsUnaware(order);
  const ticket = () => readTicketsToCheck().filter(({ id }) => id === order.id).length;
  giveUpTicket(doubtedTicket(order, "1"));
  expect([waiting().length, ticket()]).toEqual([1, 1]);
  backEnd.context.store.kind<{ id: string; status: string }>("order").patch(restaurantId, order.id, { status });
  hearOfChangedOrder(other.id);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(waiting()).toHaveLength(1);
  // The till may have been off when it was announced.
  if (isOver) await endRequests();
  else hearOfChangedOrder(order.id);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([waiting().length, ticket()]).toEqual([isOver ? 0 : 1, status === "CANCELLED" ? 0 : 1]);
});
