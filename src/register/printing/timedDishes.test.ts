import "fake-indexeddb/auto";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithWorks } from "@/core/connection/openWork";
import { uuid } from "@/core/lib/ids";
import { wait } from "@/core/lib/wait";
import type { Order } from "@/core/orders/order";
import { adjustOrder, fetchActiveOrders, fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { callDishesInTime } from "@/kitchen/changes/heldDishes";
import { inChangesTurn } from "@/kitchen/changes/kitchenChanges";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { processKitchenRetryQueue } from "@/kitchen/queue/kitchenRetries";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendTableModifications } from "@/kitchen/table/tableChanges";
import { collectOrder } from "@/orders/money/collectOrder";
import { ordersStore } from "@/orders/ordersStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { transferTableLine } from "@/tables/server/moveLine";
import { tableStore } from "@/tables/store/tableStore";
import { followTableOrder } from "@/tables/sync/followOrders";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { runOrderClock } from "../../../server/orders/clock";
import { demoClient } from "../../../server/testing/demoClient";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { saveEditWithoutPayment } from "../checkout/edits/saveEdit";
import { payLater } from "../checkout/payLater";
import { processOrder } from "../checkout/processOrder";
import { editingOrderStore } from "../editing/editingOrderStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { sendCartToTable } from "../table/sendCartToTable";

/** "Dans 5 min": the cook waits for the paper that says "MAINTENANT", and makes the dish once for each. */

const MINUTE = 60_000;
let clock = Date.now();

/** A dish at its price of today. */
const dish = (id: string) => {
  const { name, price } = catalogStore.getState().menuItemById.get(id) ?? expect.fail();
  return { menuItemId: id, name, price };
};

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  let backEnd: BackEnd;
  let shell: ReturnType<typeof openInShell>;
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({ additions: !plain });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    await catalogStore.getState().loadMenu();
  });
  afterAll(() => backEnd.dispose());
  beforeEach(() => {
    // No clock goes back.
    vi.useFakeTimers({ toFake: ["Date"], now: (clock += 24 * 60 * MINUTE) });
    shell = openInShell();
    // Kept on the device: the till reads them again whenever its session is renewed.
    const { setPrinters, setAutoPrintMode, setAutoPrintKitchen } = deviceSettingsStore.getState();
    setPrinters(COUNTER, KITCHEN);
    setAutoPrintMode("none");
    setAutoPrintKitchen(true);
    vi.spyOn(console, "info").mockReturnValue();
    CartStore.getState().clear();
  });
  afterEach(() => {
    vi.useRealTimers();
    shell.close();
  });

  const cart = () => CartStore.getState();
  const held = () => cart().items.find(({ menuItemId }) => menuItemId === "frites")?.cartId ?? "";

  const papers = async () => {
    await vi.waitFor(() => expect(readKitchenRetryQueue()).toEqual([]));
    return shell.tickets(KITCHEN).map((ticket) => ticket.replaceAll(/\s+/g, " "));
  };

  /** The kitchen has read it. */
  async function firstTicket(): Promise<string[]> {
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).not.toEqual([]));
    const tickets = await papers();
    shell.clear(KITCHEN);
    return tickets;
  }

  async function sell(end: () => Promise<unknown> = () => processOrder("CASH"), minutes = 5): Promise<Order> {
    cart().addItem(dish("frites"));
    cart().addItem(dish("the"));
    cart().setItemHold(held(), true, minutes);
    // Another guest says when.
    cart().addItem(dish("frites"));
    cart().setItemHold(cart().items.at(-1)?.cartId ?? "", true);
    await end();
    expect(await firstTicket()).toEqual([expect.stringMatching(new RegExp(`Frites.* Dans ${minutes} min.*Thé`))]);
    const [order] = (await fetchActiveOrders()).toSorted((a, b) => b.createdAt.localeCompare(a.createdAt));
    return order ?? expect.fail();
  }

  const serverSends = () => runOrderClock(backEnd.context, kinds(backEnd.context.store));

  /** What comes out until then. `sends`: the server does not wait for a till. */
  async function after(minutes: number, sends = true): Promise<string[]> {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    if (sends) serverSends();
    await callDishesInTime();
    await catchUpWaiterKitchenTickets();
    return papers();
  }

  const CALLED = expect.stringMatching(/MODIFICATION.*1x Frites maison > MAINTENANT/);
  const countHeld = async ({ id }: Order) => (await fetchOrder(id)).items.filter((item) => item.isHeld).length;

  const putOff = () => {
    cart().setCustomer({ id: "camille-roux", name: "Camille Roux" });
    return payLater();
  };

  it.each<[string, () => Promise<unknown>]>([
    ["paid", () => processOrder("CASH")],
    ["put off", putOff],
    ["sent to a table", () => sendCartToTable({ id: "default-t5", name: "T5" }, 2)],
  ])("calls for a dish of an order that was %s when its time has come, and once", async (_how, end) => {
    await sell(end);
    expect(await after(4)).toEqual([]);
    expect(await after(1.2)).toEqual([CALLED]);
    expect(await after(0.2)).toEqual([CALLED]);
    expect(await after(10)).toEqual([CALLED]);
  });

  describe("of a cart that was sent to a table", () => {
    const T6 = { id: "default-t6", name: "T6" };
    const lines = () => tableStore.getState().sessions[T6.id]?.items ?? [];

    const fillCart = () => {
      cart().addItem(dish("frites"));
      cart().addItem(dish("the"));
      cart().setItemHold(held(), true, 5);
    };

    afterEach(() => tableStore.getState().closeSession(T6.id));

    it("calls for a dish once, though its options were changed before its time had come", async () => {
      fillCart();
      await sendCartToTable(T6, 2);
      expect(await firstTicket()).toEqual([expect.stringMatching(/Frites.* Dans 5 min.*Thé/)]);
      const [line] = lines();
      expect(line).toMatchObject({ sent: true, isKeptBack: true, wantedIn: 5 });
      tableStore.getState().setItemPendingOptions(T6.id, line?.id ?? "", { selectedOptions: [], basePrice: 4.9 });
      await sendTableModifications(T6.id);
      expect(lines()[0]?.backendLineId).not.toBe(line?.backendLineId);
      // A plain server takes each dish that is added for one to be made now.
      expect(await papers()).toEqual([plain ? CALLED : expect.stringMatching(/Frites maison > Dans 4 min/)]);
      shell.clear(KITCHEN);
      expect(await after(5.1)).toEqual(plain ? [] : [CALLED]);
      expect(await after(1)).toEqual(plain ? [] : [CALLED]);
    });

    it("counts from when the server has it, where that was silent at first", async () => {
      fillCart();
      await backEnd.stop();
      await sendCartToTable(T6, 2);
      expect(lines().map(({ sent, isHeld = false, wantedIn }) => [sent, isHeld, wantedIn])).toEqual([
        [false, false, 5],
        [false, false, undefined],
      ]);
      await backEnd.restart();
      ConnectionStore.getState().markServerReachable();
      vi.setSystemTime(Date.now() + MINUTE);
      await goOnWithWorks();
      expect(await firstTicket()).toEqual([expect.stringMatching(/Frites.* Dans 5 min.*Thé/)]);
      expect(await after(4.5)).toEqual([]);
      expect(await after(1)).toEqual([CALLED]);
    });
  });

  it("says nothing of a dish that was sent by hand, here or at another till, cancelled, or of an order that is gone", async () => {
    const fireHere = async (order: Order, itemId: string) => {
      await ordersStore.getState().initLoad();
      await ordersStore.getState().fireHeldItem(order.id, itemId);
      expect(await papers()).toEqual([CALLED]);
      shell.clear(KITCHEN);
    };

    const other = demoClient(backEnd, "karim", "till-b");
    const acts: Array<(order: Order, itemId: string) => Promise<unknown>> = [
      fireHere,
      ({ id }, itemId) =>
        other("PATCH", `/api/orders/${id}/items/${itemId}/fire`, plain ? undefined : { printsItself: true }),
      ({ id }, itemId) => adjustOrder(id, { remove: [itemId] }, uuid()),
      ({ id }) => other("POST", `/api/admin/orders/${id}/refund`, {}),
    ];

    for (const act of acts) {
      const order = await sell();
      vi.setSystemTime(Date.now() + 2 * MINUTE);
      await act(order, order.items.find((item) => item.isHeld)?.id ?? "");
      expect((await after(4)).filter((paper) => paper.includes("MAINTENANT"))).toEqual([]);
      const isOver = (await fetchOrder(order.id)).status === "CANCELLED";
      expect(await countHeld(order)).toBe(isOver ? 0 : 1);
      shell.clear(KITCHEN);
    }
  });

  it("follows a dish that is wanted later than its ticket says", async () => {
    const order = await sell(putOff);
    vi.setSystemTime(Date.now() + 3 * MINUTE);
    editingOrderStore.getState().enterEditMode(await fetchOrder(order.id));
    loadOrderIntoCart(await fetchOrder(order.id));
    cart().setItemHold(held(), true, 20);
    expect(await saveEditWithoutPayment()).toBe(true);
    const told = expect.stringMatching(/Frites maison > Dans 20 min/);
    await vi.waitFor(async () => expect(await papers()).toEqual([told]));
    expect(await after(18)).toEqual([told]);
    expect(await after(3.5)).toEqual([told, CALLED]);
    expect(await after(20)).toEqual([told, CALLED]);
  });

  it("calls during an outage for what was sold in it", async () => {
    await backEnd.stop();
    cart().addItem(dish("frites"));
    cart().setItemHold(held(), true, 5);
    await processOrder("CASH");
    await firstTicket();
    expect(await after(5.1, false).catch(() => papers())).toEqual([CALLED]);
    await backEnd.restart();
    ConnectionStore.getState().markServerReachable();
    await ConnectionStore.getState().processOfflineQueue();
    await replayAdminMutations();
    expect(await after(1)).toEqual([CALLED]);
  });

  if (!plain) return;

  it("calls for it at a server that leaves that to its tills, and tells it", async () => {
    const order = await sell();
    expect(await after(5.1, false)).toEqual([CALLED]);
    expect(await countHeld(order)).toBe(1);
    expect(await after(1)).toEqual([CALLED]);
  });

  it.each(["before", "after"])("calls once for a dish that somebody sends just %s its time has come", async (when) => {
    const order = await sell();
    await ordersStore.getState().initLoad();
    const itemId = order.items.find((item) => item.isHeld)?.id ?? "";
    const send = () => ordersStore.getState().fireHeldItem(order.id, itemId);
    vi.setSystemTime(Date.now() + 5.1 * MINUTE);
    // Another change of an order is under way.
    let endChange = () => {};
    const change = new Promise<void>((resolve) => (endChange = resolve));
    const turns = [inChangesTurn(() => change), ...(when === "before" ? [send()] : [])];
    turns.push(callDishesInTime());
    await wait(200);
    if (when === "after") turns.push(send());
    endChange();
    await Promise.all(turns);
    expect(await papers()).toEqual([CALLED]);
    expect(await after(1)).toEqual([CALLED]);
  });

  it.each([{ isChanged: false }, { isChanged: true }])(
    "calls for it although the first card was refused",
    async (paid) => {
      const { store } = backEnd.context;
      store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, outcome: "refuse" });
      cart().addItem(dish("frites"));
      cart().setItemHold(held(), true, 5);
      await processOrder("CARD");
      store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
      const order = (await fetchActiveOrders()).find(({ status }) => status === "AWAITING_PAYMENT") ?? expect.fail();

      if (paid.isChanged) {
        editingOrderStore.getState().enterEditMode(order);
        loadOrderIntoCart(order);
        cart().addItem(dish("the"));
        await processOrder("CASH");
      } else await collectOrder({ order, method: "CASH" });

      expect(await firstTicket()).toEqual([expect.stringMatching(/Frites/)]);
      expect(await after(5.1)).toEqual([CALLED]);
    },
  );

  it("calls for it after the page was closed, and names the table where its guests sit by now", async () => {
    const { openSession, addLinesToTable } = tableStore.getState();
    const [T1, T2] = ["default-t1", "default-t2"] as const;
    openSession(T1, 2);
    const items = addLinesToTable(T1, [
      { ...dish("frites"), quantity: 1 },
      { ...dish("the"), quantity: 1 },
    ]);
    const order = await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId: COMPTOIR.id, items });
    await firstTicket();
    editingOrderStore.getState().enterEditMode(await fetchOrder(order?.id ?? ""));
    loadOrderIntoCart(await fetchOrder(order?.id ?? ""));
    cart().setItemHold(held(), true, 5);
    expect(await saveEditWithoutPayment()).toBe(true);
    expect(await firstTicket()).toEqual([expect.stringMatching(/TABLE T1.*Frites maison > Dans 5 min/)]);
    followTableOrder(await fetchOrder(order?.id ?? ""));
    const [line] = tableStore.getState().sessions[T1]?.items ?? [];
    expect(await transferTableLine(T1, line ?? expect.fail(), 1, T2, "T2")).toBe(true);
    await papers();
    shell.clear(KITCHEN);

    const session = authStore.getState();
    vi.resetModules();
    (await import("@/core/session/authStore")).authStore.setState(session);
    const next = await import("@/kitchen/changes/heldDishes");
    vi.setSystemTime(Date.now() + 5.1 * MINUTE);
    await next.callDishesInTime();
    await next.callDishesInTime();
    expect(await firstTicket()).toEqual([expect.stringMatching(/TABLE T2.*1x Frites maison > MAINTENANT/)]);
  });

  it("puts dishes that are wanted together on one paper", async () => {
    cart().addItem(dish("frites"));
    cart().addItem(dish("the"));
    for (const { cartId } of cart().items) cart().setItemHold(cartId, true, 10);
    await processOrder("CASH");
    await firstTicket();
    expect(await after(10.1)).toEqual([expect.stringMatching(/Frites.* MAINTENANT.*Thé.* MAINTENANT/)]);
  });

  it("comes out late: a printer that is off, a till that slept; not hours later", async () => {
    await sell();
    shell.setState(KITCHEN, "off");
    vi.setSystemTime(Date.now() + 5.1 * MINUTE);
    await callDishesInTime();
    await vi.waitFor(() => expect(readKitchenRetryQueue()).toMatchObject([{ state: { step: "late" } }]), 10_000);
    shell.setState(KITCHEN, "ok");
    await processKitchenRetryQueue(Date.now() + MINUTE);
    expect(await papers()).toEqual([CALLED]);
    shell.clear(KITCHEN);

    await sell();
    expect(await after(50)).toEqual([CALLED]);
    shell.clear(KITCHEN);
    await sell();
    expect(await after(300)).toEqual([]);
  });
});
