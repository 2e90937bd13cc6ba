import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { wait } from "@/core/lib/wait";
import { fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { dismissLateTicket } from "@/kitchen/queue/kitchenBacklog";
import { readDonePending } from "@/kitchen/queue/kitchenPrintClaims";
import { processKitchenRetryQueue } from "@/kitchen/queue/kitchenRetries";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { NO_PRINTER } from "@/settings/printers/printerRoles";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { announceWaiterTicket } from "../../../server/routes/orders/waiterTickets";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";
import { printExternalOrderKitchenTicket } from "./externalOrderPrinting";
import { catchUpWaiterKitchenTickets, claimWaiterKitchenTicket } from "./waiterKitchenTickets";

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  let backEnd: BackEnd;
  let otherTill: DemoClient;
  let shell: ReturnType<typeof openInShell>;
  let hurry: ReturnType<typeof setInterval>;
  /** How long a ticket that is given back is on its way. */
  let returnWay = async () => {};
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: (app) =>
        void app.addHook("onRequest", async ({ method }) => (method === "DELETE" ? returnWay() : undefined)),
    });
    otherTill = demoClient(backEnd, "lea", "till-b");
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
  });
  afterAll(() => backEnd.dispose());
  beforeEach(() => {
    // Waiting goes ten times as fast.
    hurry = setInterval(() => void vi.advanceTimersByTime(100), 10);
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    shell = openInShell();
    deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  });
  afterEach(() => {
    shell.close();
    vi.useRealTimers();
    clearInterval(hurry);
  });

  const loseClaims = (times: number) => {
    let lost = 0;
    backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.endsWith("-claim") && lost++ < times;
  };

  const ofWaiter = () =>
    announceWaiterTicket(backEnd.context, COMPTOIR.id, {
      label: "5",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Daube", quantity: 1 }],
    }).id;
  const claimAtOtherTill = async (eventId: string) =>
    (await otherTill("POST", `/api/admin/table-bill-events/${eventId}/kitchen-claim`)).body.data.granted;
  const isAllTold = () => expect([readKitchenRetryQueue(), readDonePending()]).toEqual([[], []]);

  it.each([1, 3])("prints a waiter's ticket once when the answer to its claim is lost %i time(s)", async (times) => {
    const eventId = ofWaiter();
    loseClaims(times);
    await claimWaiterKitchenTicket(eventId);
    expect(shell.tickets(KITCHEN)).toHaveLength(times === 1 ? 1 : 0);
    await catchUpWaiterKitchenTickets();
    expect([shell.tickets(KITCHEN), await claimAtOtherTill(eventId)]).toEqual([
      [expect.stringContaining("Daube")],
      false,
    ]);
  });

  it.runIf(plain)("keeps a ticket that it got again while it was still giving it back", async () => {
    const eventId = ofWaiter();
    loseClaims(1);
    let returns = 0;
    let isGranted = false;

    returnWay = async () => {
      returns += 1;
      if (returns === 1) await wait(300);
      else while (!isGranted) await wait(50);
    };

    const claiming = claimWaiterKitchenTicket(eventId);
    await vi.waitFor(() => expect(returns).toBe(1));
    // The line is back: the till looks what it has left open.
    const pass = catchUpWaiterKitchenTickets();
    await claiming;
    isGranted = true;
    await pass;
    returnWay = async () => {};
    expect([shell.tickets(KITCHEN).length, await claimAtOtherTill(eventId)]).toEqual([1, false]);
  });

  it.each(["another till has printed", "somebody has told the kitchen of"])(
    "waits no longer for a waiter's ticket that %s",
    async (how) => {
      const eventId = ofWaiter();
      shell.setState(KITCHEN, "off");
      await claimWaiterKitchenTicket(eventId);
      shell.setState(KITCHEN, "ok");

      if (how.startsWith("somebody")) readKitchenRetryQueue().forEach(dismissLateTicket);
      else {
        expect(await claimAtOtherTill(eventId)).toBe(true);
        if (!plain) await otherTill("POST", `/api/admin/table-bill-events/${eventId}/kitchen-done`);
        await processKitchenRetryQueue(Date.now() + 61_000);
      }

      await vi.waitFor(isAllTold, 5000);
      await catchUpWaiterKitchenTickets();
      expect(shell.tickets(KITCHEN)).toEqual([]);
    },
  );

  it("prints what a waiter orders and takes back, each once", async () => {
    const { bill } = (await otherTill("POST", "/api/waiter/bills", { tableName: "21" })).body.data;
    const orders = `/api/waiter/bills/${bill.id}/orders`;
    const { order } = (
      await otherTill("POST", orders, { idempotencyKey: "waiter-1", items: [{ productId: "frites", quantity: 2 }] })
    ).body;

    await demoClient(backEnd)("POST", `${orders}/${order.id}/items/${order.items[0].id}/cancel`, {
      quantity: 1,
      reason: "Froides",
    });
    loseClaims(1);
    await catchUpWaiterKitchenTickets();
    expect(shell.tickets(KITCHEN)).toEqual([
      expect.stringMatching(/2x\s+Frites/),
      expect.stringMatching(/ANNULATION.*Froides/s),
    ]);
  });

  describe("where only the bar has papers here", () => {
    const { setPrinters, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
    const bar = { id: "bar", name: "Bar", printerPath: KITCHEN, categoryIds: ["boissons"], productIds: [] };
    beforeEach(() => {
      setPrinters(COUNTER, NO_PRINTER);
      setKitchenPrinterRoutes([{ ...bar, copies: 1, enabled: true, allMenu: false }]);
    });
    afterEach(() => setKitchenPrinterRoutes([]));

    it("leaves what a waiter orders to the cooks' till", async () => {
      const { id } = announceWaiterTicket(backEnd.context, COMPTOIR.id, {
        label: "5",
        kind: "COMMANDE",
        lines: [{ productId: "frites", categoryId: null, name: "Frites", quantity: 1 }],
      });
      const calls: string[] = [];
      backEnd.faults.dropAnswer = ({ url }) => url.includes(id) && calls.push(url) < 0;
      await claimWaiterKitchenTicket(id);
      await catchUpWaiterKitchenTickets();
      // Once asked for, and given back.
      expect([calls.length, await claimAtOtherTill(id)]).toEqual([2, true]);
    });

    it("leaves a customer's order to the cooks' till", async () => {
      const { order } = (
        await otherTill("POST", "/api/outside/orders", {
          source: "TABLE_QR",
          idempotencyKey: "qr-food",
          items: [{ productId: "frites", quantity: 1 }],
        })
      ).body;

      await printExternalOrderKitchenTicket(await fetchOrder(order.id));
      expect((await otherTill("POST", `/api/orders/${order.id}/kitchen-print-claim`)).body.data.granted).toBe(true);
    });
  });

  it("prints a customer's order once when the answer to its claim is lost", async () => {
    const { order } = (
      await otherTill("POST", "/api/outside/orders", {
        source: "TABLE_QR",
        idempotencyKey: "qr-1",
        items: [{ productId: "frites", quantity: 1 }],
      })
    ).body;

    loseClaims(1);
    await printExternalOrderKitchenTicket(await fetchOrder(order.id));
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("Frites")]), {
      timeout: 15_000,
      interval: 200,
    });
    await vi.waitFor(isAllTold, 5000);
    expect((await otherTill("POST", `/api/orders/${order.id}/kitchen-print-claim`)).body.data.alreadyPrinted).toBe(
      true,
    );
  });
});
