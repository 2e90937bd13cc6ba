import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { Order } from "@/core/orders/order";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { openWindow, ordersOf, saleOf } from "@/core/testing/tillWindow";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ additions: true, demo: "none" });
  backEnd.addMember(RESTAURANT, "ana@example.com");
});
afterAll(() => backEnd.dispose());

async function openPage() {
  const page = await openWindow();
  await page.signIn("ana@example.com");
  const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
  const { setPrinters, setAutoPrintKitchen, setAutoPrintMode } = deviceSettingsStore.getState();
  setPrinters(null, KITCHEN);
  setAutoPrintKitchen(true);
  setAutoPrintMode("none");
  const { createOrder } = await import("@/core/orders/service/orderService");
  const { startCounterPayment } = await import("@/core/payments/counterPayments");
  const { collectOrder } = await import("./collectOrder");
  const { resumeBookings } = await import("@/payments/collect/resumeCollections");
  return { ...page, createOrder, startCounterPayment, collectOrder, resumeBookings };
}

it.each([false, true])(
  "an order of a list that was paid while the page was loaded anew gets its kitchen ticket once; its notes came from a copy: %s",
  async (isFromCopy) => {
    const shell = openInShell();

    try {
      const before = await openPage();
      const { order } = await before.createOrder(saleOf(RESTAURANT, "Galette"));
      const opened = await before.startCounterPayment(order.id);
      backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/confirm");
      void before.collectOrder({ order: opened.order, method: "CASH" });
      await vi.waitFor(async () =>
        expect((await ordersOf(backEnd, RESTAURANT)).find(({ id }) => id === order.id)?.paymentStatus).toBe(
          "SUCCEEDED",
        ),
      );
      before.close();
      backEnd.faults.dropAnswer = () => false;
      if (isFromCopy) localStorage.setItem("caisse_restored_copies", JSON.stringify(["caisse_open_collections"]));

      const page = await openPage();
      await page.resumeBookings();
      await page.resumeBookings();
      expect(page.toasts()).toEqual([
        expect.stringContaining(isFromCopy ? "Verifiez que ses tickets sont sortis" : "Paiement confirme"),
      ]);
      const tickets = () => shell.tickets(KITCHEN).filter((ticket) => ticket.includes("Galette"));
      await vi.waitFor(() => expect(tickets()).toHaveLength(isFromCopy ? 0 : 1));
      page.close();
    } finally {
      shell.close();
    }
  },
);

it("does not say what the guest before gets back while the next one's payment is booked", async () => {
  const page = await openPage();
  const change = () => page.toasts().filter((message) => message.includes("à rendre"));

  for (const said of [0, 1]) {
    const created = await page.createOrder(saleOf(RESTAURANT, "Galette"));
    const { order } = await page.startCounterPayment(created.order.id);
    expect(change()).toHaveLength(said);
    const booking = page.collectOrder({ order, method: "CASH", details: { cashAmount: 50 } });
    expect(change()).toEqual([]);
    await booking;
    expect(change()).toHaveLength(1);
  }

  page.close();
});

it.each([
  ["some of its orders", (call: number) => call > 1 && call < 5],
  ["all of them", () => true],
])("says the change of a whole table once, though the answers for %s were lost", async (_which, isLost) => {
  const page = await openPage();
  const orders: Order[] = [];

  for (const dish of ["Galette", "Crêpe", "Cidre"]) {
    const { order } = await page.createOrder(saleOf(RESTAURANT, dish));
    orders.push((await page.startCounterPayment(order.id)).order);
  }

  const [order = expect.unreachable(), ...others] = orders;
  let calls = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/confirm") && isLost((calls += 1));
  await page.collectOrder({ order, others, method: "CASH", details: { cashAmount: 20 } });
  backEnd.faults.dropAnswer = () => false;
  await page.resumeBookings();
  expect(page.toasts().filter((message) => message.includes("à rendre"))).toEqual([
    expect.stringMatching(/^6,50\s€ à rendre/),
  ]);
  page.close();
});

it("lets nobody wait for a printer that does not answer", async () => {
  const shell = openInShell();
  const { printer } = shell.shell;
  const asked: unknown[] = [];
  shell.shell.printer = { ...printer!, print: (payload) => new Promise(() => void asked.push(payload)) };

  try {
    const page = await openPage();
    const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
    deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
    deviceSettingsStore.getState().setAutoPrintMode("both");
    const { order } = await page.createOrder(saleOf(RESTAURANT, "Galette"));
    await page.collectOrder({ order: (await page.startCounterPayment(order.id)).order, method: "CASH" });
    await vi.waitFor(() => expect(asked).toHaveLength(3));
    page.close();
  } finally {
    shell.close();
  }
});
