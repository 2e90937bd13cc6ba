import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { PrintPayload } from "@/printing/model/printPayload";
import { paidSale } from "@/printing/testing/sale";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { finishConfirmedOrder } from "./confirmedOrder";

let shell: ReturnType<typeof openInShell>;
beforeEach(() => {
  shell = openInShell();
  const { setPrinters, setAutoPrintKitchen, setAutoPrintMode } = deviceSettingsStore.getState();
  setPrinters(COUNTER, KITCHEN);
  setAutoPrintKitchen(true);
  setAutoPrintMode("detailed");
});
afterEach(() => shell.close());

it("keeps neither the kitchen nor the cashier waiting for a receipt printer without paper, and lists how the receipt was paid", async () => {
  const { printer } = shell.shell;
  if (!printer) throw new Error("The shell has no printers");

  let end: () => void = () => undefined;
  const paper = new Promise<void>((resolve) => (end = resolve));
  shell.shell.printer = {
    ...printer,
    print: async (payload) => {
      if ((payload as PrintPayload).printerPath === COUNTER) await paper;
      return printer.print(payload);
    },
  };
  const { paymentLines: _legs, ...order } = paidSale;
  await finishConfirmedOrder(order, "MIXED", {
    payments: [
      { method: "CARD", amount: 67.22 },
      { method: "MEAL_VOUCHER", amount: 20 },
    ],
  });

  expect([shell.tickets(KITCHEN).length, shell.tickets(COUNTER)]).toEqual([1, []]);
  end();
  await vi.waitFor(() =>
    expect(shell.tickets(COUNTER)[0]).toMatch(/Carte Bancaire +67\.22[\s\S]*Ticket restaurant +20\.00/),
  );
});

it("ends the sale and tells the cashier when the code that prints receipts cannot be fetched", async () => {
  // As after an update of the program, while the network is away.
  vi.doMock("@/printing/service/receipts", () => {
    throw new Error("Failed to fetch dynamically imported module");
  });
  notifStore.setState({ notifs: [] });
  await finishConfirmedOrder(paidSale, "CARD");
  vi.doUnmock("@/printing/service/receipts");
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Ticket non imprime/),
  ]);
  expect(shell.tickets(KITCHEN)).toHaveLength(1);
});

it("reports no receipt where none is to be printed", async () => {
  const { setPrinters, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  setPrinters(null, KITCHEN);
  // A till with one printer alone prints everything there.
  const bar = { id: "bar", name: "Bar", printerPath: "virtual://bar", categoryIds: ["bar"], productIds: [] };
  setKitchenPrinterRoutes([{ ...bar, copies: 1, enabled: true }]);
  notifStore.setState({ notifs: [] });
  await finishConfirmedOrder(paidSale, "CARD");
  setKitchenPrinterRoutes([]);
  expect([shell.tickets(KITCHEN).length, notifStore.getState().notifs]).toEqual([1, []]);
});
