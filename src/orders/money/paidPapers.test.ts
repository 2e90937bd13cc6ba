import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { PaidBooking } from "@/payments/collect/collection";
import { paidSale } from "@/printing/testing/sale";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { printForCustomer } from "./paidPapers";

let shell: ReturnType<typeof openInShell>;
beforeEach(() => {
  shell = openInShell();
  const { setPrinters, setAutoPrintKitchen, setAutoPrintMode } = deviceSettingsStore.getState();
  setPrinters(COUNTER, KITCHEN);
  setAutoPrintKitchen(true);
  setAutoPrintMode("detailed");
});
afterEach(() => shell.close());

const { paymentLines: _legs, ...order } = paidSale;
const booking: PaidBooking = { state: "paid", order, paid: order, method: "CARD", taken: "here" };

it("lists how the receipt was paid", async () => {
  const payments = [
    { method: "CARD" as const, amount: 67.22 },
    { method: "MEAL_VOUCHER" as const, amount: 20 },
  ];

  await printForCustomer({ ...booking, method: "MIXED", details: { payments } });
  expect(shell.tickets(COUNTER)[0]).toMatch(/Carte Bancaire +67\.22[\s\S]*Ticket restaurant +20\.00/);
});

it("tells the cashier when the code that prints receipts cannot be fetched", async () => {
  // As after an update of the program, while the network is away.
  vi.doMock("@/printing/service/receipts", () => {
    throw new Error("Failed to fetch dynamically imported module");
  });
  notifStore.setState({ notifs: [] });
  await printForCustomer(booking);
  vi.doUnmock("@/printing/service/receipts");
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Ticket non imprime/),
  ]);
});

it("reports no receipt where none is to be printed", async () => {
  const { setPrinters, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  setPrinters(null, KITCHEN);
  // A till with one printer alone prints everything there.
  const bar = { id: "bar", name: "Bar", printerPath: "virtual://bar", categoryIds: ["bar"], productIds: [] };
  setKitchenPrinterRoutes([{ ...bar, copies: 1, enabled: true }]);
  notifStore.setState({ notifs: [] });
  await printForCustomer(booking);
  setKitchenPrinterRoutes([]);
  expect(notifStore.getState().notifs).toEqual([]);
});
