import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { COMPTOIR } from "../../../server/demo/signIn";
import { announceWaiterTicket } from "../../../server/routes/orders/waiterTickets";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("a page that is closed while it asks for a ticket, with %s,", (_name, plain) => {
  let backEnd: BackEnd;
  let otherTill: DemoClient;
  let shell: ReturnType<typeof openInShell>;
  let holdAnswer = (_url: string): Promise<unknown> => Promise.resolve();
  let hurry: ReturnType<typeof setInterval>;
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: async (app) => void app.addHook("onSend", async ({ url }) => void (await holdAnswer(url))),
    });
    otherTill = demoClient(backEnd, "lea", "till-b");
    shell = openInShell();
    // Waiting goes a hundred times as fast.
    hurry = setInterval(() => void vi.advanceTimersByTime(1000), 10);
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  });
  afterAll(async () => {
    vi.useRealTimers();
    clearInterval(hurry);
    shell.close();
    await backEnd.dispose();
  });

  /** The till as a page loads it: modules of its own, over what the device has kept. */
  async function openPage() {
    vi.resetModules();
    const { authStore } = await import("@/core/session/authStore");
    const { sessions } = backEnd.context;
    const { id, email } = sessions.accounts.get(COMPTOIR.id, "claire");
    authStore.setState({
      token: sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id)),
      user: { id, email, role: "ADMIN", restaurantId: COMPTOIR.id } as never,
      apiUrl: "",
    });
    (await import("@/core/http/additions")).noteAdditions("", { additions: !plain });
    const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
    deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
    const { leaveSharedStorage } = await import("@/core/lib/storage");

    return {
      ...(await import("./waiterKitchenTickets")),
      ...(await import("./externalOrderPrinting")),
      ...(await import("@/core/orders/service/orderService")),
      /** From now on it reaches nobody, and hears no answer. */
      close: ({ isCut = false } = {}) => {
        if (!isCut) globalThis.dispatchEvent(new Event("pagehide"));
        leaveSharedStorage();
        authStore.setState({ apiUrl: "http://127.0.0.1:9" });
      },
    };
  }

  /** Closes a page once the server has granted what it asks for. */
  async function closeWhileAsking(
    ask: (page: Awaited<ReturnType<typeof openPage>>) => Promise<unknown>,
    how?: { isCut: boolean },
  ) {
    const page = await openPage();
    await new Promise<void>((granted) => {
      holdAnswer = (url) => {
        if (!url.endsWith("-claim")) return Promise.resolve();
        granted();
        return new Promise(() => undefined);
      };

      void ask(page);
    });

    holdAnswer = () => Promise.resolve();
    page.close(how);
    return openPage();
  }

  it("leaves a waiter's ticket to the next one, which prints it once", async () => {
    const { id } = announceWaiterTicket(backEnd.context, COMPTOIR.id, {
      label: "5",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Daube", quantity: 1 }],
    });
    const next = await closeWhileAsking((page) => page.claimWaiterKitchenTicket(id));
    await next.catchUpWaiterKitchenTickets();
    await next.catchUpWaiterKitchenTickets();
    const { granted } = (await otherTill("POST", `/api/admin/table-bill-events/${id}/kitchen-claim`)).body.data;
    expect([shell.tickets(KITCHEN), granted]).toEqual([[expect.stringContaining("Daube")], false]);
  });

  it("leaves it to the next one after a power cut too, a moment later", async ({ onTestFinished }) => {
    shell.clear(KITCHEN);
    const { id } = announceWaiterTicket(backEnd.context, COMPTOIR.id, {
      label: "6",
      kind: "COMMANDE",
      lines: [{ categoryId: null, name: "Gratin", quantity: 1 }],
    });
    const next = await closeWhileAsking((page) => page.claimWaiterKitchenTicket(id), { isCut: true });
    const { now } = Date;
    const later = vi.spyOn(Date, "now").mockImplementation(() => now() + 11_000);
    onTestFinished(() => later.mockRestore());
    await next.catchUpWaiterKitchenTickets();
    await next.catchUpWaiterKitchenTickets();
    expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("Gratin")]);
  });

  // Our back end gives it to any till after two minutes.
  it.runIf(plain)("leaves a customer's order to the next one, which prints it once", async () => {
    shell.clear(KITCHEN);
    const { order } = (
      await otherTill("POST", "/api/outside/orders", {
        source: "TABLE_QR",
        idempotencyKey: "qr-1",
        items: [{ productId: "frites", quantity: 1 }],
      })
    ).body;
    const next = await closeWhileAsking(async (page) =>
      page.printExternalOrderKitchenTicket(await page.fetchOrder(order.id)),
    );

    await next.sweepRecentExternalOrders([await next.fetchOrder(order.id)]);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("Frites")]), {
      timeout: 15_000,
      interval: 200,
    });
    expect((await otherTill("POST", `/api/orders/${order.id}/kitchen-print-claim`)).body.data.granted).toBe(false);
  });
});
