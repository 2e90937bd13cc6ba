import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { watchOpenWork } from "@/core/connection/networkRecovery";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { printExternalOrderKitchenTicket, sweepRecentExternalOrders } from "@/kitchen/outside/externalOrderPrinting";
import { shouldPrintOutsideOrder, tableTicketFromOutsideOrder, ticketToReprint } from "@/kitchen/outside/outsideOrders";
import { claimWaiterKitchenTicket } from "@/kitchen/outside/waiterKitchenTickets";
import { printKitchenBacklog } from "@/kitchen/queue/kitchenBacklog";
import { readDonePending } from "@/kitchen/queue/kitchenPrintClaims";
import { processKitchenRetryQueue } from "@/kitchen/queue/kitchenRetries";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { readTicketsToCheck } from "@/kitchen/queue/ticketsToCheck";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { tableStore } from "@/tables/store/tableStore";
import { announceWaiterTicket } from "../../server/routes/orders/waiterTickets";
import { collectUnpaidOrder } from "./money/takePayment";
import { ordersStore } from "./ordersStore";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
/** How much later it is for the server: a till's claim on an order does not last for ever. */
let laterMs = 0;
let shell: ReturnType<typeof openInShell>;
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

it("prints what the kitchen may begin with", () => {
  const cases: Array<[string, string, string?]> = [
    ["KIOSK", "PAID", "PENDING"],
    ["KIOSK", "PAID", "SUCCEEDED"],
    ["KIOSK", "PENDING"],
    ["TABLE_QR", "PENDING"],
    ["DELIVERY", "READY"],
    ["POS", "PAID"],
  ];

  expect(
    cases.map(([source, status, paymentStatus]) => shouldPrintOutsideOrder({ source, status, paymentStatus } as never)),
  ).toEqual([false, true, false, true, false, false]);
});

it("prints an order placed at a table under the table's name", () => {
  const ticket = (kitchenNote: string, bill?: object) => {
    const {
      kitchenTableName,
      kitchenNote: note,
      source,
    } = tableTicketFromOutsideOrder({ source: "TABLE_QR", kitchenNote } as Order, bill);

    return [kitchenTableName, note, source];
  };

  expect([
    ticket("Table 12 — sans oignons"),
    ticket("Table Terrasse 4"),
    ticket("Table 5 - allergie"),
    ticket("sans sel"),
    ticket("sans sel", { tableName: " 7 " }),
  ]).toEqual([
    ["12", "sans oignons", "POS"],
    ["Terrasse 4", null, "POS"],
    ["5 - allergie", null, "POS"],
    [undefined, "sans sel", "TABLE_QR"],
    ["7", "sans sel", "POS"],
  ]);
});

it("prints a table's ticket again under the table's name, with its covers", () => {
  const before = tableStore.getState();
  tableStore.setState({
    tables: [{ id: "t7", name: "7" }],
    sessions: { t7: { tableId: "t7", couverts: 3, orders: [{ id: "order-7" }] } },
  } as never);
  const { kitchenTableName, covers } = ticketToReprint({ id: "order-7", source: "POS", kitchenNote: null } as Order);
  expect([kitchenTableName, covers]).toEqual(["7", 3]);
  expect(
    ticketToReprint({ id: "order-8", source: "POS", kitchenNote: "sans sel", tableName: "Terrasse 2" } as Order),
  ).toMatchObject({ kitchenTableName: "Terrasse 2", kitchenNote: "sans sel" });
  tableStore.setState(before, true);
});

describe("on a till with printers", () => {
  let hurry: ReturnType<typeof setInterval>;
  let stopLooking: () => void;
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({ demo: "none", now: () => new Date(Date.now() + laterMs) });
    backEnd.addMember(RESTAURANT, "ana@example.com");
  });
  afterAll(() => backEnd.dispose());
  beforeEach(async () => {
    // Waiting goes ten times as fast.
    hurry = setInterval(() => void vi.advanceTimersByTime(100), 10);
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
    stopLooking = watchOpenWork();
    notifStore.setState({ notifs: [] });
    shell = openInShell();
    const { token, user } = await loginWithPassword("", "ana@example.com", PASSWORD);
    authStore.getState().setAuth(token, user, "");
    const { setPrinters, setAutoPrintKitchen, setKitchenPrinterRoutes, setAutoPrintMode } =
      deviceSettingsStore.getState();

    setPrinters(null, KITCHEN);
    setAutoPrintKitchen(true);
    setAutoPrintMode("none");
    setKitchenPrinterRoutes([]);
  });
  afterEach(() => {
    authStore.getState().logout();
    shell.close();
    stopLooking();
    vi.useRealTimers();
    clearInterval(hurry);
  });

  const orderFrom = async (source: string, name: string): Promise<Order> => {
    const { order } = await createOrder({
      restaurantId: RESTAURANT,
      items: [{ menuItemId: "custom-1", name, price: 5, quantity: 1 }],
    });

    return { ...order, source };
  };

  const serverPrints = () =>
    backEnd.context.store.kind<{ id: string; printedAt?: string }>("kitchen-print").list(RESTAURANT);
  const isPrintedFor = (order: Order) => Boolean(serverPrints().find(({ id }) => id === order.id)?.printedAt);

  it("prints an order once, however often it is announced", async () => {
    const order = await orderFrom("TABLE_QR", "Gratin");
    await Promise.all([printExternalOrderKitchenTicket(order), printExternalOrderKitchenTicket(order)]);
    await sweepRecentExternalOrders([
      order,
      { ...order, id: "old", createdAt: new Date(Date.now() - 7_260_000).toISOString() },
    ]);
    expect([shell.tickets(KITCHEN).length, isPrintedFor(order), readDonePending()]).toEqual([1, true, []]);
  });

  it("tells once of an order that came long before the till was there, and prints it for whoever asks", async () => {
    const missed = {
      ...(await orderFrom("TABLE_QR", "Cassoulet")),
      createdAt: new Date(Date.now() - 7_260_000).toISOString(),
    };

    await sweepRecentExternalOrders([missed]);
    await sweepRecentExternalOrders([missed]);
    expect([shell.tickets(KITCHEN), isPrintedFor(missed), readTicketsToCheck().map(({ id }) => id)]).toEqual([
      [],
      true,
      [missed.id],
    ]);
    await printKitchenBacklog();
    expect([shell.tickets(KITCHEN), readTicketsToCheck()]).toEqual([[expect.stringContaining("Cassoulet")], []]);
  });

  it.each([
    ["once", 1],
    ["until the cashier presses again", 3],
  ])("does what follows the money once for an order whose payment's answer was lost %s", async (_name, times) => {
    // Elsewhere it may be a colleague who took the money in the meantime.
    if (times > 1) backEnd.knowAdditions();
    const order = await orderFrom("POS", `Blanquette ${times}`);
    let lost = 0;
    backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/counter/confirm") && lost++ < times;
    const pay = () => collectUnpaidOrder(order, "CASH");
    await pay().catch(() => undefined);

    if (times > 1) {
      expect(shell.tickets(KITCHEN)).toEqual([]);
      await pay();
    }

    backEnd.faults.dropAnswer = () => false;
    await vi.waitFor(() =>
      expect(shell.tickets(KITCHEN)).toEqual([
        expect.stringContaining("tiroir"),
        expect.stringContaining("Blanquette"),
      ]),
    );
    expect(toasts().at(-1)).toBe("Paiement confirme");
  });

  it("leaves an order to other tills while its own printer is off, and prints it when it answers again", async () => {
    const order = await orderFrom("TABLE_QR", "Quenelles");
    shell.setState(KITCHEN, "off");
    await printExternalOrderKitchenTicket(order);
    expect(isPrintedFor(order)).toBe(false);
    laterMs += 130_000;
    expect(readKitchenRetryQueue()).toMatchObject([{ orderId: order.id, printedRoutes: [], attempts: 0 }]);
    const now = Date.now();
    await processKitchenRetryQueue(now + 21_000);
    expect(readKitchenRetryQueue()).toMatchObject([{ attempts: 1 }]);
    shell.setState(KITCHEN, "ok");
    laterMs += 130_000;
    await processKitchenRetryQueue(now + 25_000);
    expect(shell.tickets(KITCHEN)).toEqual([]);
    await processKitchenRetryQueue(now + 60_000);
    expect([shell.tickets(KITCHEN).length, isPrintedFor(order), readKitchenRetryQueue()]).toEqual([1, true, []]);
    expect(toasts()).toEqual([
      expect.stringContaining("le bon sortira automatiquement"),
      expect.stringContaining("imprimante de nouveau joignable"),
    ]);
  });

  it("finishes by itself a ticket of which some copies are out, and gives up after a while", async () => {
    deviceSettingsStore.getState().setPrinters(null, null);
    const zone = { id: "1", name: "Bar", categoryIds: [], productIds: ["custom-none"], copies: 1, enabled: true };
    const order = await orderFrom("TABLE_QR", "Salade");
    const [dish] = order.items;
    if (!dish) throw new Error("The order is empty");

    deviceSettingsStore.getState().setKitchenPrinterRoutes([
      { ...zone, printerPath: COUNTER, productIds: [dish.menuItemId] },
      { ...zone, id: "2", name: "Pass", printerPath: KITCHEN, productIds: [dish.menuItemId] },
    ]);
    shell.setState(KITCHEN, "off");
    await printExternalOrderKitchenTicket(order);
    expect([isPrintedFor(order), readKitchenRetryQueue()]).toMatchObject([
      true,
      [{ owned: true, printedRoutes: [`Bar|${COUNTER}|0`] }],
    ]);
    shell.setState(KITCHEN, "ok");
    await processKitchenRetryQueue(Date.now() + 21_000);
    expect([shell.tickets(COUNTER).length, shell.tickets(KITCHEN).length, readKitchenRetryQueue()]).toEqual([1, 1, []]);

    const late = await orderFrom("TABLE_QR", "Tarte");
    shell.setState(KITCHEN, "off");
    shell.setState(COUNTER, "off");
    await printExternalOrderKitchenTicket({ ...late, items: [dish] });
    await processKitchenRetryQueue(Date.now() + 46 * 60_000);
    expect([readKitchenRetryQueue(), toasts().at(-1)]).toEqual([[], expect.stringContaining("toujours pas imprimé")]);
  });

  it("prints what another till took and never printed", async () => {
    const order = await orderFrom("TABLE_QR", "Blanquette");
    backEnd.context.store.kind<{ id: string; token: string; claimedAt: string }>("kitchen-print").put(RESTAURANT, {
      id: order.id,
      token: "of a till without power",
      claimedAt: new Date(Date.now() + laterMs).toISOString(),
    });
    backEnd.context.store
      .kind<{ id: string; source: string }>("order")
      .patch(RESTAURANT, order.id, { source: "TABLE_QR" });
    await printExternalOrderKitchenTicket(order);
    expect(shell.tickets(KITCHEN)).toEqual([]);
    laterMs += 130_000;
    vi.advanceTimersByTime(130_000);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  });

  it("prints what a paid order asks for, and the payment stands whatever the printers do", async () => {
    const { setPrinters, setAutoPrintMode } = deviceSettingsStore.getState();
    setPrinters(COUNTER, KITCHEN);
    setAutoPrintMode("both");
    const { confirmOrder } = ordersStore.getState();

    const pay = async (name: string, prints?: Parameters<typeof confirmOrder>[3]) => {
      const { order } = await startCounterPayment((await orderFrom("POS", name)).id);
      await confirmOrder(order, "CASH", undefined, prints);
    };

    await pay("Soupe");
    await vi.waitFor(() => expect([COUNTER, KITCHEN].map((path) => shell.tickets(path).length)).toEqual([3, 1]));
    expect(shell.tickets(COUNTER).join()).toContain("[tiroir-caisse ouvert]");
    shell.clear(COUNTER);
    await pay("Soupe", { printReceipt: false, printKitchen: false });
    await vi.waitFor(() => expect(shell.tickets(COUNTER)).toEqual(["[tiroir-caisse ouvert]\n"]));
    expect(shell.tickets(KITCHEN)).toHaveLength(1);

    notifStore.setState({ notifs: [] });
    setAutoPrintMode("detailed");
    shell.setState(COUNTER, "off");
    await pay("Soupe");
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(2));
    await vi.waitFor(() =>
      expect(toasts()).toEqual(
        expect.arrayContaining([
          "Paiement confirme",
          "Ticket non imprime — Imprimante non connectee (comptoir)",
          "Tiroir caisse : ouverture echouee, ouvrir manuellement",
        ]),
      ),
    );
  });

  it("calls a waiter's ticket by its table: an order of that number is somebody else's", async () => {
    shell.setState(KITCHEN, "maybe-sent");
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, {
      label: "5",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Daube", quantity: 1 }],
    });

    await claimWaiterKitchenTicket(id);
    expect(toasts()).toEqual([
      expect.stringMatching(/sans confirmation pour : .* le bon de la commande Table 5 est sorti/),
    ]);
  });

  it.each(["a customer", "a waiter"])(
    "leaves the ticket of %s to no other till while it waits behind others for paper",
    async (who) => {
      backEnd.knowAdditions();
      const { sessions } = backEnd.context;
      const [account] = sessions.accounts.list(RESTAURANT);
      if (!account) throw new Error("Nobody works here");

      const headers = {
        authorization: `Bearer ${sessions.open(RESTAURANT, account, "the bar's till")}`,
        "x-kitchen-changes": "1",
      };
      const order = await orderFrom("TABLE_QR", "Daube");
      const eventId =
        who === "a waiter"
          ? announceWaiterTicket(backEnd.context, RESTAURANT, {
              label: "5",
              kind: "COMMANDE",
              lines: [{ categoryId: null, name: "Daube", quantity: 1 }],
            }).id
          : undefined;
      const path = eventId
        ? `/api/admin/table-bill-events/${eventId}/kitchen-claim`
        : `/api/orders/${order.id}/kitchen-print-claim`;
      const askAtTheBar = async () =>
        (await (await fetch(backEnd.url + path, { method: "POST", headers })).json()).data;

      const { printer } = shell.shell;
      if (!printer) throw new Error("The shell has no printer");

      let bringPaper = () => undefined as void;
      const paper = new Promise<void>((resolve) => {
        bringPaper = resolve;
      });
      const sent = vi.fn((payload: Parameters<typeof printer.print>[0]) => paper.then(() => printer.print(payload)));
      shell.shell.printer = { ...printer, print: sent };
      const printing = eventId ? claimWaiterKitchenTicket(eventId) : printExternalOrderKitchenTicket(order);
      await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());

      for (let waited = 0; waited < 180_000; waited += 30_000) {
        laterMs += 30_000;
        vi.advanceTimersByTime(30_000);
        expect(await askAtTheBar()).toMatchObject({ granted: false, alreadyPrinted: false });
      }

      bringPaper();
      await printing;
      expect([await askAtTheBar(), shell.tickets(KITCHEN).length]).toMatchObject([
        { granted: false, alreadyPrinted: true },
        1,
      ]);
    },
  );

  it("prints a waiter's ticket that it could not ask for, although its channel to the server never closed", async () => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, {
      label: "6",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Daube", quantity: 1 }],
    });

    backEnd.faults.dropAnswer = ({ url }) => url.includes("kitchen-claim");
    await claimWaiterKitchenTicket(id);
    expect(shell.tickets(KITCHEN)).toEqual([]);
    backEnd.faults.dropAnswer = () => false;
    ConnectionStore.getState().markServerReachable();
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("Daube")]), 10_000);
  });

  it("prints a ticket that another till took before it was switched off", async () => {
    backEnd.knowAdditions();
    const { id } = announceWaiterTicket(backEnd.context, RESTAURANT, {
      label: "7",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Tripes", quantity: 1 }],
    });
    const { sessions } = backEnd.context;
    const [account] = sessions.accounts.list(RESTAURANT);
    if (!account) throw new Error("Nobody works here");

    const headers = {
      authorization: `Bearer ${sessions.open(RESTAURANT, account, "till without power")}`,
      "x-kitchen-changes": "1",
    };

    expect(
      (await fetch(`${backEnd.url}/api/admin/table-bill-events/${id}/kitchen-claim`, { method: "POST", headers }))
        .status,
    ).toBe(200);
    await claimWaiterKitchenTicket(id);
    expect(shell.tickets(KITCHEN)).toEqual([]);
    laterMs += 130_000;
    vi.advanceTimersByTime(20_000);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("Tripes")]));
  });

  // Last: what is loaded on demand belongs to the new page from here on.
  it("goes on with the ticket of a page that went away while printing, and asks for a look at what it had sent", async () => {
    const zone = { categoryIds: [], copies: 1, enabled: true };
    const order = await orderFrom("TABLE_QR", "Daube");
    const productIds = order.items.map(({ menuItemId }) => menuItemId);
    deviceSettingsStore.getState().setKitchenPrinterRoutes([
      { ...zone, id: "1", name: "Bar", printerPath: COUNTER, productIds },
      { ...zone, id: "2", name: "Pass", printerPath: KITCHEN, productIds },
    ]);
    const { printer } = shell.shell;
    const sent = vi.fn(() => new Promise<never>(() => undefined));
    if (printer) shell.shell.printer = { ...printer, print: sent };
    void printExternalOrderKitchenTicket(order);
    await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());
    globalThis.dispatchEvent(new Event("pagehide"));
    if (printer) shell.shell.printer = printer;

    laterMs += 130_000;
    vi.resetModules();
    const page = await import("@/kitchen/queue/kitchenRetries");
    const { notifStore: shown } = await import("@/core/notify/notifStore");
    await page.processKitchenRetryQueue();
    expect([
      shell.tickets(COUNTER).length,
      shell.tickets(KITCHEN).length,
      isPrintedFor(order),
      readKitchenRetryQueue(),
    ]).toEqual([0, 1, true, []]);
    expect(shown.getState().notifs.map(({ message }) => message)).toEqual([
      expect.stringMatching(/sans confirmation pour : Bar\./),
    ]);
  });
});
