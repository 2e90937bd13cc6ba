import fc from "fast-check";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { startTestServer, type TestServer } from "../../../server/testing/testServer";
import { receiptHtmlBody, summaryReceiptHtml } from "../render/html/customerReceipt";
import { printedText } from "../testing/printed";
import { expectToAddUp } from "../testing/receiptSums";
import { paidSale } from "../testing/sale";
import { COUNTER, openInShell } from "../testing/shell";
import { buildReceiptPayload } from "./receiptPayload";
import { mergeTableOrders, printTableReceipt } from "./tableReceipt";

it("makes one receipt of the orders of a table", () => {
  const order = (id: string, totalAmount: number, paymentMethod: string, fiscalNumber: number) =>
    ({ id, totalAmount, paymentMethod, fiscalNumber, tip: 1, items: [{ id }] }) as unknown as Order;
  const orders = [order("a", 10.1, "CASH", 7), order("b", 20.2, "COUNTER", 8)];
  expect(mergeTableOrders(orders, "T4", { covers: 3 })).toMatchObject({
    id: "a",
    displayOrderNumber: "T4",
    totalAmount: 30.3,
    tip: 2,
    paymentMethod: null,
    fiscalNumber: null,
    covers: 3,
    items: [{ id: "a" }, { id: "b" }],
  });
  expect(
    mergeTableOrders(orders, "T4", {
      legs: [
        { method: "CASH", amount: 12.5 },
        { method: "COUNTER", amount: 0 },
      ],
    }),
  ).toMatchObject({ paymentMethod: "CASH", paymentLines: [{ method: "CASH", amount: 12.5 }] });
  expect(mergeTableOrders(orders.slice(0, 1), "T4")?.fiscalNumber).toBe(7);
  expect(mergeTableOrders([], "T4")).toBeNull();
});

it("says that it is a table's, and which orders it is about: the number of a table is another party's order", async () => {
  const coffee: Order = { ...paidSale, id: "coffee", displayOrderNumber: "45" };
  const table = mergeTableOrders([paidSale, coffee], "10") ?? expect.fail();
  const receiptCustomization = RECEIPT_LAYOUT_DEFAULTS;
  const payload = buildReceiptPayload(table, { receiptCustomization });
  const papers = [
    await printedText(payload),
    await printedText({ ...payload, isSimplified: true }),
    receiptHtmlBody(table, null, receiptCustomization),
    summaryReceiptHtml(table, null, receiptCustomization, {}),
  ];

  for (const paper of papers) {
    expect(paper).toMatch(/Table 10\b[^]*Commandes : 42, 45\b/);
    expect(paper).not.toMatch(/N° (10|42)\b/);
  }
});

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("the receipt of a table that ordered several times, at %s,", (_name, plain) => {
  let server: TestServer;
  beforeAll(async () => {
    server = await startTestServer({ plain });
    // Some seeds order more than the 48 that there are.
    const stock = { quantity: null, isAvailable: true, temporaryUnavailableUntil: null };
    kinds(server.context.store).products.patch(COMPTOIR.id, "cola", { stock });
  });
  afterAll(() => server.dispose());

  const DISHES = ["frites", "cola", "mojito", "the", "expresso", "blonde", "nicoise"];
  const paid = fc.array(fc.array(fc.constantFrom(...DISHES), { minLength: 1, maxLength: 4 }), {
    minLength: 2,
    maxLength: 3,
  });

  it("adds up, and has the VAT that the books have at each rate", async () => {
    let tills = 0;
    await fc.assert(
      fc.asyncProperty(paid, fc.constantFrom(0, 7, 12.5), async (sends, percent) => {
        const deviceId = `till-${tills++}`;
        const till = demoClient(server, "claire", deviceId);
        const { openedAt } = (await till("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId })).body;
        const orders: Order[] = [];

        for (const [index, dishes] of sends.entries()) {
          const { order } = (
            await till("POST", "/api/orders", {
              restaurantId: COMPTOIR.id,
              items: dishes.map((productId) => ({ productId, quantity: 1 })),
              // Only its last order may have one.
              ...(percent && index > 0
                ? { customerGroupId: "voisins", discount: { type: "percent", value: percent } }
                : {}),
            })
          ).body;

          await till("POST", "/api/payments/counter", { orderId: order.id });
          await till("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH", deviceId });
          orders.push(normalizeOrder((await till("GET", `/api/admin/orders/${order.id}`)).body.order));
        }

        const receipt = mergeTableOrders(orders, "T4") ?? expect.fail();
        await expectToAddUp(receipt);
        const { vat, totalTVA } = (await till("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).body.xReport
          .sales;
        const { tvaBreakdown, tax } = buildReceiptPayload(receipt, { receiptCustomization: RECEIPT_LAYOUT_DEFAULTS });
        const books = vat.map(({ rate, ht, tva }: Record<string, unknown>) => [Number(rate), Number(ht), Number(tva)]);
        expect(Object.entries(tvaBreakdown ?? {}).map(([rate, { ht, tva }]) => [Number(rate), ht, tva])).toEqual(
          books.toSorted(([a]: number[], [b]: number[]) => (a ?? 0) - (b ?? 0)),
        );
        expect(tax).toBe(Number(totalTVA));
      }),
      { numRuns: 40 },
    );
  }, 60_000);
});

it("hands both receipts of a table over at once: the page may be gone before the first is out", () => {
  const { shell, close } = openInShell();
  const handedOver: unknown[] = [];
  globalThis.varnoShell = {
    ...shell,
    printer: {
      ...shell.printer,
      print: (payload: { isSimplified?: boolean }) =>
        new Promise(() => void handedOver.push(payload.isSimplified === true)),
    } as never,
  };
  deviceSettingsStore.setState({ printerCaisse: COUNTER, autoPrintMode: "both" });
  void printTableReceipt([paidSale], "T4");
  expect(handedOver).toEqual([false, true]);
  close();
});

it("prints from its message what did not come out", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ printerCaisse: COUNTER, autoPrintMode: "both" });
  shell.setState(COUNTER, "off");
  await printTableReceipt([paidSale], "T4");
  const [told, ...others] = notifStore.getState().notifs;
  expect([told?.message, others]).toEqual([expect.stringMatching(/^Ticket de caisse non imprimé pour T4 : /), []]);
  shell.setState(COUNTER, "ok");
  told?.action?.run();
  await vi.waitFor(() => expect(shell.tickets(COUNTER)).toHaveLength(2));
  shell.close();
});
