import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { assistantSwitch } from "@/back_office/assistant/assistantSwitch";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { watchOpenWork } from "@/core/connection/networkRecovery";
import { startNetworkRecovery } from "@/core/connection/networkRecovery";
import { getClient } from "@/core/http/client";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { getPermissions } from "@/core/permissions/usePermissions";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import type { RestaurantInfo } from "@/core/session/user";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { processKitchenRetryQueue } from "@/kitchen/queue/kitchenRetries";
import { readKitchenRetryQueue, removeKitchenRetry } from "@/kitchen/queue/kitchenRetryQueue";
import { printOwnTicket } from "@/kitchen/queue/printTicket";
import { awaitedOrders, noteAwaited } from "@/kitchen/tickets/cooksOfOrder";
import { ordersStore } from "@/orders/ordersStore";
import { startFormulasPolling } from "@/pricing/formulasStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { tableStore } from "@/tables/store/tableStore";
import { brandThemeStore } from "@/ui/theme";
import { announceWaiterTicket } from "../../../server/routes/orders/waiterTickets";
import { saveBusinessSettings } from "../../../server/settings/business";
import { openRealtimeChannel, type RealtimeChannel } from "./channel";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
let channel: RealtimeChannel;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember(RESTAURANT, "ana@example.com");
});
afterAll(() => backEnd.dispose());

const open = async () => {
  channel = openRealtimeChannel(authStore.getState().token ?? "", "");
  await vi.waitFor(() => expect(channel.socket.connected).toBe(true), 5000);
  await vi.waitFor(() => expect(ordersStore.getState()).toMatchObject({ isInitialized: true, isLoading: false }));
};

beforeEach(async () => {
  notifStore.setState({ notifs: [] });
  const { token, user } = await loginWithPassword("", "ana@example.com", PASSWORD);
  authStore.getState().setAuth(token, user, "");
  await open();
});
afterEach(() => {
  channel.close();
  authStore.getState().logout();
});

const emit = (event: string, payload: unknown) => backEnd.context.realtime.emit(RESTAURANT, event, payload);
const shown = () => ordersStore.getState().orders.map((order) => `${order.items[0]?.name} ${order.status}`);
const newOrder = (name: string) =>
  createOrder({ restaurantId: RESTAURANT, items: [{ menuItemId: "custom-1", name, price: 5, quantity: 1 }] });

/** Another till of the restaurant, with a session of its own. */
async function otherClient() {
  const { token } = await loginWithPassword("", "ana@example.com", PASSWORD);

  return (method: string, path: string, body: unknown) =>
    fetch(`${backEnd.url}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });
}

it("prints what the restaurant is called now, and holds the member to changed rights at once", async () => {
  backEnd.knowAdditions();
  authStore.getState().setRestaurantInfo({ name: "Ancien nom", address: "", phone: "" } as RestaurantInfo);
  channel.close();
  const send = await otherClient();
  await send("PUT", "/api/admin/settings/restaurant-info", { name: "Chez Ana", siret: "123" });
  await open();
  await vi.waitFor(() => expect(authStore.getState().restaurantInfo).toMatchObject({ name: "Chez Ana", siret: "123" }));

  const id = backEnd.addMember(RESTAURANT, "bob@example.com", "CASHIER");
  const { token, user } = await loginWithPassword("", "bob@example.com", PASSWORD);
  channel.close();
  authStore.getState().setAuth(token, user, "");
  await open();
  expect(getPermissions().can("refund")).toBe(false);
  await send("PUT", `/api/admin/team/members/${id}/permissions`, {
    granted: [],
    revoked: ["void_item"],
    role: "MANAGER",
  });
  await vi.waitFor(() =>
    expect([getPermissions().can("refund"), getPermissions().can("void_item"), getPermissions().role]).toEqual([
      true,
      false,
      "MANAGER",
    ]),
  );
});

it("shows within a second what another till does", async () => {
  const send = await otherClient();
  const { order } = (await (
    await send("POST", "/api/orders", {
      restaurantId: RESTAURANT,
      items: [],
      customItems: [{ name: "Crêpe", price: 6, quantity: 1 }],
    })
  ).json()) as { order: { id: string } };

  await vi.waitFor(() => expect(shown()).toEqual(["Crêpe PENDING"]), 1000);
  await send("PUT", `/api/admin/kds/${order.id}/status`, { status: "PREPARING" });
  await vi.waitFor(() => expect(shown()).toEqual(["Crêpe PREPARING"]), 1000);
  await send("PUT", `/api/admin/kds/${order.id}/status`, { status: "CANCELLED" });
  await vi.waitFor(() => expect(shown()).toEqual([]), 1000);
});

it("frees a table that another till has collected while this one was asleep", async () => {
  const { order } = await newOrder("Curry");
  const { openSession, markSentToKitchen } = tableStore.getState();
  openSession("default-t2", 2);
  markSentToKitchen("default-t2", "unreadable", []);
  openSession("default-t1", 2);
  markSentToKitchen("default-t1", order.id, []);
  channel.close();
  const send = await otherClient();
  await send("POST", "/api/payments/counter", { orderId: order.id });
  await send("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  await send("PUT", `/api/admin/kds/${order.id}/status`, { status: "COMPLETED" });
  await open();
  await vi.waitFor(() => expect(Object.keys(tableStore.getState().sessions)).toEqual(["default-t2"]));
  tableStore.getState().closeSession("default-t2");
});

it("says that the server is gone, comes back by itself and catches up", async () => {
  const { menuRefreshTick } = ConnectionStore.getState();
  await backEnd.stop();
  await vi.waitFor(() => expect(ConnectionStore.getState().isServerReachable).toBe(false), 1000);
  ConnectionStore.getState().addToOfflineQueue(
    { restaurantId: RESTAURANT, items: [{ menuItemId: "custom-2", name: "Gaufre", price: 4, quantity: 1 }] },
    "CASH",
  );
  await backEnd.restart();
  await vi.waitFor(() => expect(channel.socket.connected).toBe(true), 8000);
  await vi.waitFor(
    () =>
      expect(ConnectionStore.getState()).toMatchObject({
        isServerReachable: true,
        offlineQueue: [],
        menuRefreshTick: menuRefreshTick + 1,
      }),
    5000,
  );
  await vi.waitFor(() => expect(shown()).toEqual(["Gaufre PAID"]), 2000);
});

it("reads what it missed once after an outage", async () => {
  const stops = [startNetworkRecovery(), startFormulasPolling()];
  onTestFinished(() => stops.forEach((stop) => stop()));
  await backEnd.stop();
  await vi.waitFor(() => expect(channel.socket.connected).toBe(false));
  const reads: string[] = [];

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (method === "GET" && /formulas|orders/.test(url)) reads.push(url.split("?")[0] ?? "");
    return false;
  };

  await backEnd.restart();
  await vi.waitFor(() => expect(channel.socket.connected).toBe(true));
  await wait(1000);
  expect(reads.sort()).toEqual(["/api/admin/formulas", "/api/admin/orders"]);
});

it("asks again for the orders that did not come although the channel is open", async () => {
  channel.close();
  ordersStore.setState({ orders: [] });
  const { order } = await newOrder("Tian");
  const { setInterval: every } = globalThis;
  const hurried = vi
    .spyOn(globalThis, "setInterval")
    .mockImplementation(((work: () => void, ms = 0) => every(work, ms / 100)) as typeof setInterval);

  onTestFinished(watchOpenWork());
  hurried.mockRestore();
  const reading = vi.spyOn(getClient(), "get").mockRejectedValueOnce(new Error("Bad gateway"));
  await open();
  await vi.waitFor(() => expect(ordersStore.getState().orders.map(({ id }) => id)).toContain(order.id));
  expect(reading).toHaveBeenCalled();
  reading.mockRestore();
});

it("stays closed when the session is refused, until somebody looks at the till with a fresh one", async () => {
  channel.close();
  const { token } = authStore.getState();
  channel = openRealtimeChannel("no such token", "");
  await vi.waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
      "Temps reel indisponible, mode hors ligne conserve",
    ]),
  );
  expect(channel.socket.active).toBe(false);
  expect(authStore.getState().token).toBe(token);
  globalThis.dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(channel.socket.connected).toBe(true));
});

it("reads the menu at once, and only once more for all that changes within a second", async () => {
  const ticks = () => ConnectionStore.getState().menuRefreshTick;
  const before = ticks();

  for (let product = 0; product < 5; product += 1) {
    emit("menu:updated", {});
    await new Promise((resolve) => setTimeout(resolve, 10));
  }

  await vi.waitFor(() => expect(ticks()).toBe(before + 1));
  await vi.waitFor(() => expect(ticks()).toBe(before + 2), 3000);
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(ticks()).toBe(before + 2);
});

it("announces the orders that customers place by themselves", async () => {
  const before = shown().length;
  // This till leaves the kitchen's tickets to another one.
  deviceSettingsStore.setState({ autoPrintKitchen: false });
  tableStore.setState({ tables: [{ id: "t-1", name: " 1 " }] as never });
  const order = {
    ...(await newOrder("Burger")).order,
    id: "qr-1",
    source: "TABLE_QR",
    kitchenNote: "Table 1 — sans sel",
  };

  emit("order:created", order);
  emit("order:created", { ...order, id: "pos-1", source: "POS" });
  emit("order:created", "noise");
  await vi.waitFor(() => expect(shown()).toHaveLength(before + 3));
  const [notif, ...others] = notifStore.getState().notifs;
  expect(notif?.message).toBe("Nouvelle commande QR Table");
  expect(notif?.link).toBe("/tables/t-1");
  expect(others).toEqual([]);
});

it("has the assistant there or gone at once, and asks again when told to", async () => {
  backEnd.knowAdditions();
  const isOn = () => assistantSwitch.getState().isEnabled;
  await getClient().put("/api/admin/settings/ai-assistant", { aiAssistantEnabled: false });
  await vi.waitFor(() => expect(isOn()).toBe(false));
  assistantSwitch.getState().receive(true);
  await assistantSwitch.getState().load();
  expect(isOn()).toBe(false);
  await getClient().put("/api/admin/settings/ai-assistant", { aiAssistantEnabled: true });
  await vi.waitFor(() => expect(isOn()).toBe(true));
});

it("wears the colours that another till chose at once, and those of an hour without the channel afterwards", async () => {
  backEnd.knowAdditions();
  const accent = () => brandThemeStore.getState().theme.accent;
  const other = await otherClient();
  await other("PUT", "/api/admin/brand-theme", { accent: "#E04848" });
  await vi.waitFor(() => expect(accent()).toBe("#E04848"));
  channel.socket.disconnect();
  await other("PUT", "/api/admin/brand-theme", { accent: null });
  channel.socket.connect();
  await vi.waitFor(() => expect(accent()).toBeNull());
});

it("goes by a setting that was saved before the channel of this session was open", async () => {
  channel.close();
  await businessStore.getState().loadConfig();
  saveBusinessSettings(backEnd.context.store, RESTAURANT, { timeZone: "Europe/Lisbon" });
  await open();
  await vi.waitFor(() => expect(businessStore.getState().timeZone).toBe("Europe/Lisbon"));
});

describe("kitchen tickets of waiters", () => {
  const ticket = {
    label: "Table 4",
    covers: 2,
    kind: "ANNULATION",
    lines: [{ categoryId: "c1", name: "Soupe", quantity: 1, options: [{ name: "Sans sel", groupName: "Options" }] }],
  };

  let shell: ReturnType<typeof openInShell>;
  const printed = () => shell.tickets(KITCHEN).map((paper) => paper.replaceAll(/\s+/g, " "));
  const claims = () =>
    backEnd.context.store
      .kind<{ id: string; claimedBy: string | null }>("waiter-ticket")
      .list(RESTAURANT)
      .map(({ claimedBy }) => claimedBy !== null);

  const clear = () => {
    const kind = backEnd.context.store.kind("waiter-ticket");
    for (const { id } of kind.list(RESTAURANT)) kind.remove(RESTAURANT, id);
  };

  const zone = (more: Partial<KitchenPrinterRoute>): KitchenPrinterRoute => ({
    id: "1",
    name: "Bar",
    printerPath: COUNTER,
    categoryIds: ["c1"],
    productIds: [],
    copies: 1,
    enabled: true,
    ...more,
  });
  const setZones = (...kitchenPrinterRoutes: KitchenPrinterRoute[]) =>
    deviceSettingsStore.setState({ printerKitchen: null, kitchenPrinterRoutes });
  const breakPlan = () => setZones({ ...zone({}), categoryIds: null as never });

  beforeEach(() => {
    // The tests before these changed orders that the kitchen had.
    clear();
    shell = openInShell();
    deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN, kitchenPrinterRoutes: [] });
  });
  afterEach(() => {
    shell.close();
    deviceSettingsStore.setState({ autoPrintKitchen: false, printerKitchen: null, kitchenPrinterRoutes: [] });
    clear();
  });

  it("prints each once, and catches up with those that nobody took", async () => {
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    emit("table-bill:kitchen-ticket", { eventId: id });
    await vi.waitFor(() => expect(printed()).toHaveLength(1));
    expect(printed()[0]).toMatch(/ANNULATION .*TABLE 4 .*2 couverts .*-1x Soupe .*Sans sel/);
    channel.close();
    announceWaiterTicket(backEnd.context, RESTAURANT, { ...ticket, label: "Table 5" });
    await open();
    await vi.waitFor(() =>
      expect(printed().map((paper) => /TABLE \d/.exec(paper)?.[0])).toEqual(["TABLE 4", "TABLE 5"]),
    );
    expect(claims()).toEqual([true, true]);
  });

  it("prints what customers and waiters order while the till is locked, and announces nothing", async () => {
    channel.close();
    channel = openRealtimeChannel(authStore.getState().token ?? "", "", true);
    await vi.waitFor(() => expect(channel.socket.connected).toBe(true), 5000);
    const { order } = await newOrder("Burger");
    emit("order:created", { ...order, source: "TABLE_QR", customerName: "Marie" });
    announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    await vi.waitFor(() =>
      expect(
        printed()
          .map((paper) => /Burger|Soupe/.exec(paper)?.[0])
          .sort(),
      ).toEqual(["Burger", "Soupe"]),
    );
    expect(notifStore.getState().notifs).toEqual([]);
  });

  it.each([
    ["print", () => shell.setState(KITCHEN, "off")],
    ["plan", breakPlan],
    [
      "no printer for it",
      () => setZones(...[COUNTER, KITCHEN].map((printerPath) => zone({ printerPath, serviceModes: ["TAKEAWAY"] }))),
    ],
  ])("gives a ticket back after a failure: %s", async (_failure, fail) => {
    fail();
    let released = 0;

    backEnd.faults.dropAnswer = ({ method }) => {
      if (method === "DELETE") released += 1;
      return false;
    };

    announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    await vi.waitFor(() => expect(released).toBe(1), 5000);
    expect([claims(), printed()]).toEqual([[false], []]);
  });

  it("gives a ticket back later when the server could not be told, and prints it then", async () => {
    breakPlan();
    const telling = vi.spyOn(getClient(), "delete").mockRejectedValueOnce(new Error("Network Error"));
    announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    await vi.waitFor(() => expect(telling).toHaveBeenCalled());
    telling.mockRestore();
    deviceSettingsStore.setState({ printerKitchen: KITCHEN, kitchenPrinterRoutes: [] });
    channel.close();
    await open();
    await vi.waitFor(() => expect(printed()).toHaveLength(1));
  });

  it("leaves a ticket that is being printed where the next page finds it", async () => {
    if (shell.shell.printer) shell.shell.printer.print = () => new Promise(() => undefined);
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    await vi.waitFor(() =>
      expect(readKitchenRetryQueue()).toMatchObject([{ orderId: `waiter-${id}`, state: { token: id } }]),
    );
    removeKitchenRetry(`waiter-${id}`);
  });

  it("brings out the waiting ticket of a counter order when another till changes that order", async () => {
    const dish = { menuItemId: "custom-1", price: 5, quantity: 1 };
    const items = [
      { ...dish, name: "Gratin" },
      { ...dish, name: "Moules" },
    ];
    const { order } = await createOrder({ restaurantId: RESTAURANT, items });
    shell.setState(KITCHEN, "off");
    await expect(printOwnTicket(order)).rejects.toThrow("Imprimante non connectee");
    shell.setState(KITCHEN, "ok");
    const other = await otherClient();
    const { ok } = await other("PATCH", `/api/orders/${order.id}/items`, { remove: [order.items[1]?.id] });
    expect(ok).toBe(true);
    await vi.waitFor(() => expect(printed()).toEqual([expect.stringContaining("Gratin")]));
    expect(readKitchenRetryQueue()).toEqual([]);
  });

  it("tells the cooks once when a delivery is cancelled at whatever place, until it is handed over", async () => {
    const other = await otherClient();
    const move = async (id: string, status: string) =>
      expect(await other("PUT", `/api/admin/kds/${id}/status`, { status })).toMatchObject({ ok: true });
    const comesOut = (line: string) =>
      vi.waitFor(() => expect(printed()).toContainEqual(expect.stringContaining(`1x ${line} `)));

    const cook = async (name: string, source = "DELIVERY") => {
      const { order } = await newOrder(name);
      emit("order:created", { ...order, source });
      await comesOut(name);
      return order.id;
    };

    await ordersStore.getState().cancelOrder(await cook("Gratin"));
    await comesOut("RETIRE: Gratin");
    const salad = await cook("Salade");
    await move(salad, "PREPARING");
    await vi.waitFor(() => expect(shown()).toContain("Salade PREPARING"));
    const put = getClient().put.bind(getClient());
    // Its event comes long before the answer.
    const answering = vi
      .spyOn(getClient(), "put")
      .mockImplementationOnce((...request) => put(...request).finally(() => wait(200)) as never);

    await ordersStore.getState().cancelOrder(salad);
    answering.mockRestore();
    const served = await cook("Soupe");
    await move(served, "COMPLETED");
    await vi.waitFor(() => expect(awaitedOrders()).toEqual([]));
    emit("order:updated", { ...(await fetchOrder(served)), status: "CANCELLED" });
    // At a table: its dish may have gone to another one.
    await move(await cook("Tarte", "TABLE_QR"), "CANCELLED");
    // It was late here, and came out at another till.
    const { order: elsewhere } = await newOrder("Tian");
    noteAwaited(elsewhere.id);
    await move(elsewhere.id, "CANCELLED");
    // Somebody has pressed "Prêt" too early.
    const early = await cook("Moules");
    await move(early, "READY");
    await move(early, "PREPARING");
    await move(early, "CANCELLED");
    await comesOut("RETIRE: Moules");
    const unheard = await cook("Daube");
    channel.close();
    await move(unheard, "CANCELLED");
    await open();
    await comesOut("RETIRE: Daube");
    expect(printed()).toHaveLength(10);
  });

  it("keeps a ticket of which some copies are out, and prints the others itself", async () => {
    setZones(zone({}), zone({ id: "2", name: "Pass", printerPath: KITCHEN }));
    shell.setState(KITCHEN, "off");
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, ticket);
    await vi.waitFor(
      () =>
        expect(readKitchenRetryQueue()).toMatchObject([
          { orderId: `waiter-${id}`, label: "Table 4", printedRoutes: [`Bar|${COUNTER}|0`], owned: true },
        ]),
      5000,
    );
    expect(claims()).toEqual([true]);
    shell.setState(KITCHEN, "ok");
    await processKitchenRetryQueue(Date.now() + 30_000);
    expect([printed().length, shell.tickets(COUNTER).length, readKitchenRetryQueue()]).toEqual([1, 1, []]);
  });
});
