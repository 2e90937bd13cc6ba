import { describe, expect, it, vi } from "vitest";
import type { Order, OrderItem } from "@/core/orders/order";
import { i18n } from "@/i18n";
import type { CartLine } from "@/pricing/cartLine";
import {
  autoPrintConfigDiagnostic,
  buildAutoPrintPlan,
  clampRouteCopies,
  paymentLinesFromDetails,
} from "./autoPrintPlan";
import { buildPrintTraceIds, tracedPrintAction, traceSlug } from "./printDiagnostics";
import { classifyPrintError } from "./printErrors";
import { buildKitchenOrder } from "./saleOrders";

const settings = {
  autoPrintMode: "both",
  autoPrintKitchen: true,
  printerCaisse: "tcp://1",
  printerKitchen: "",
  kitchenPrinterRoutes: [{ enabled: true, printerPath: "tcp://2", copies: 1 }],
};

describe("what a sale prints", () => {
  it("follows the till's settings", () => {
    expect(buildAutoPrintPlan({ ...settings, shouldAutoPrint: true })).toEqual([
      "client-detailed",
      "client-simplified",
      "kitchen",
    ]);
    expect(buildAutoPrintPlan({ ...settings, shouldAutoPrint: false })).toEqual([]);
    const idle = [
      { enabled: false, printerPath: "tcp://2", copies: 1 },
      { enabled: true, printerPath: "", copies: 1 },
    ];

    expect(
      buildAutoPrintPlan({ ...settings, autoPrintMode: "none", kitchenPrinterRoutes: idle, shouldAutoPrint: true }),
    ).toEqual([]);
    expect(autoPrintConfigDiagnostic(settings).possibleMultiTicketReasons).toEqual([
      "client-mode-both",
      "client-and-kitchen",
    ]);
  });

  it("counts the tickets that the kitchen may get", () => {
    const routes = [1, 3].map((copies) => ({ enabled: true, printerPath: "tcp://2", copies }));
    expect(
      autoPrintConfigDiagnostic({
        ...settings,
        autoPrintMode: "none",
        printerKitchen: "tcp://3",
        kitchenPrinterRoutes: routes,
      }),
    ).toMatchObject({
      possibleKitchenTicketsFromSettings: 5,
      possibleMultiTicketReasons: ["multiple-kitchen-routes", "kitchen-route-copies", "kitchen-fallback-with-routes"],
    });
    expect([7, 0, 2.4, undefined, Number.NaN].map(clampRouteCopies)).toEqual([5, 1, 2, 1, 1]);
  });

  it("lists the legs of a mixed payment", () => {
    expect(paymentLinesFromDetails("MIXED", { voucherAmount: 10, cashAmount: 0, cardAmount: 5.5 })).toEqual([
      { method: "MEAL_VOUCHER", amount: 10 },
      { method: "CARD", amount: 5.5 },
    ]);
    expect(paymentLinesFromDetails("CASH", { cashAmount: 10 })).toEqual([]);
  });
});

it("gives each kitchen line the note of its own cart line", async () => {
  const cart = [
    { menuItemId: "custom-1", note: " libre " },
    { menuItemId: "a", note: "cuit" },
    { menuItemId: "b" },
  ] as CartLine[];
  const lines = (...ids: string[]) =>
    ids.map((menuItemId) => ({ menuItemId, note: menuItemId === "b" ? "du serveur" : undefined }) as OrderItem);
  const notes = (id: string, items: OrderItem[]) =>
    buildKitchenOrder({ id, items, kitchenNote: " " } as Order, cart, " vite ").items.map(({ note }) => note);

  expect(notes("server", lines("a", "b", "x"))).toEqual(["cuit", "du serveur", "libre"]);
  expect(notes("offline-1", lines("x", "a", "b"))).toEqual(["libre", "cuit", "du serveur"]);
  expect(
    buildKitchenOrder(
      { id: "o", items: [], kitchenNote: " " } as Pick<Order, "id" | "items" | "kitchenNote">,
      cart,
      " vite ",
    ).kitchenNote,
  ).toBe("vite");
  const waiting = [
    { menuItemId: "a", note: "cuit", isHeld: true, holdDelayMinutes: 20 },
    { menuItemId: "b", isHeld: true, holdDelayMinutes: null },
  ] as CartLine[];

  // The cooks have a ticket in one language, also while somebody sells in another.
  for (const language of ["en", "fr"]) {
    await i18n.changeLanguage(language);
    expect(
      buildKitchenOrder({ id: "o", items: lines("a", "x"), kitchenNote: null }, waiting).items.map(
        ({ wanted, note }) => [wanted, note],
      ),
    ).toEqual([
      ["Dans 20 min", "cuit"],
      ["Plus tard", undefined],
    ]);
  }
});

it.each([
  ["Aucune imprimante configuree (timeout)", "missing-printer", false],
  ["Impression materielle indisponible sur cette plateforme", "hardware-unavailable", false],
  ["connect ECONNREFUSED", "hardware-failure", true],
  ["boum", "unknown", true],
  ["", "unknown", true],
])("a print error %j is %s", (message, category, retryMayDuplicatePhysicalTicket) => {
  expect(classifyPrintError(new Error(message))).toMatchObject({ category, retryMayDuplicatePhysicalTicket });
});

it("traces every attempt, and a failing trace stops no print", async () => {
  const traces: unknown[] = [];
  const print = vi.fn().mockRejectedValueOnce(new Error("papier")).mockResolvedValue(undefined);
  const run = tracedPrintAction({
    orderId: "o",
    action: "kitchen",
    print,
    onTrace: ({ details }) => {
      traces.push(`${details.attempt} ${details.status}`);
      throw new Error("log");
    },
  });

  await expect(run()).rejects.toThrow("papier");
  await run();
  expect(traces).toEqual(["1 started", "1 failed", "2 started", "2 succeeded"]);
  expect([traceSlug(" Né à  Lyon! ", "x"), traceSlug("", "x")]).toEqual(["ne-a-lyon", "x"]);
  expect(buildPrintTraceIds({ printingPlan: ["kitchen"] }).actionPrintTraceIds[0]?.actionPrintTraceId).toBe(
    "manual-order-print:no-visible-number:missing-order-id:action-1:kitchen",
  );
});
