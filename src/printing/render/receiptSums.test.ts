import { afterAll, beforeAll, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import { RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import { COMPTOIR } from "../../../server/demo/signIn";
import { demoClient } from "../../../server/testing/demoClient";
import { startTestServer, type TestServer } from "../../../server/testing/testServer";
import type { ReceiptOrder } from "../model/orderAmounts";
import { resolveReceiptTip } from "../model/receiptTip";
import { buildReceiptPayload } from "../service/receiptPayload";
import { printedText } from "../testing/printed";
import { expectToAddUp, receiptSums } from "../testing/receiptSums";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

const burger = (quantity: number) => ({
  productId: "burger-comptoir",
  quantity,
  selectedOptions: ["a-point", "x-bacon", "x-cheddar", "s-mayo", "s-poivre"].map((id) => ({ id })),
});
const pint = { productId: "blonde", quantity: 3, selectedOptions: [{ id: "b-pinte" }] };
const kids = ["steak-enfant", "sirop-enfant", "glace-enfant"].map((productId) => ({ productId, quantity: 1 }));

it.each<[string, object]>([
  ["options counted for each article", { items: [burger(3), { productId: "expresso", quantity: 1 }] }],
  [
    "discounts on lines",
    {
      items: [
        { ...burger(2), lineDiscount: { type: "percent", value: 15 } },
        { ...pint, lineDiscount: { type: "amount", value: 1.25 } },
        { productId: "spritz", quantity: 1, lineDiscount: { type: "free" } },
      ],
    },
  ],
  ["formulas", { applyFormulas: true, items: [...kids, { ...pint, quantity: 4 }] }],
  [
    "a customer group and an order discount",
    {
      customerGroupId: "voisins",
      discount: { type: "percent", value: 7 },
      items: [burger(1), pint, { productId: "oeuf-parfait", quantity: 1 }],
    },
  ],
  ["a tip", { tip: 4.5, discount: { type: "amount", value: 3.33 }, items: [burger(1), pint] }],
  [
    "a combo",
    {
      items: [
        {
          productId: "formule-dejeuner",
          comboMenuId: "formule-dejeuner",
          quantity: 2,
          comboSelections: [
            { stepId: "dej-plat", productId: "bavette" },
            { stepId: "dej-dessert", productId: "cafe-gourmand" },
            { stepId: "dej-cafe", productId: "the" },
          ],
        },
      ],
    },
  ],
  [
    "a customer group beside a combo",
    {
      customerGroupId: "voisins",
      items: [
        pint,
        {
          productId: "formule-dejeuner",
          comboMenuId: "formule-dejeuner",
          quantity: 2,
          comboSelections: [
            { stepId: "dej-plat", productId: "bavette" },
            { stepId: "dej-dessert", productId: "cafe-gourmand" },
            { stepId: "dej-cafe", productId: "the" },
          ],
        },
      ],
    },
  ],
  [
    "a delivery",
    {
      serviceMode: "DELIVERY",
      deliveryZoneId: "centre",
      deliveryAddress: "1 rue de la République",
      discount: { type: "amount", value: 2 },
      items: [burger(1), pint],
    },
  ],
  ["only offered articles", { items: [{ productId: "expresso", quantity: 2, lineDiscount: { type: "free" } }] }],
])("every amount adds up with %s", async (_name, request) => {
  const { status, body } = await demoClient(server)("POST", "/api/orders", { restaurantId: COMPTOIR.id, ...request });
  expect(status, JSON.stringify(body)).toBe(200);
  const sold: ReceiptOrder = normalizeOrder(body.order);
  const tip = resolveReceiptTip(sold, false);
  const paid = round2(sold.totalAmount + tip);
  const legs = [round2(paid / 3), round2(paid - round2(paid / 3))] as const;
  const order: ReceiptOrder = {
    ...sold,
    paymentLines: [
      { method: "CASH", amount: legs[0] },
      { method: "CARD", amount: legs[1] },
    ],
  };

  await expectToAddUp(order);
});

it("shows the tip of an offline sale apart, whose total holds it", async () => {
  const line = {
    id: "a",
    menuItemId: "a",
    name: "Plat",
    quantity: 2,
    unitPrice: 12,
    totalPrice: 24,
    taxRate: 10,
    isHeld: false,
    firedAt: null,
    courseNumber: null,
  };
  const offline = {
    ...normalizeOrder({
      id: "offline-1",
      orderNumber: "OFF-1",
      total: 26,
      paymentStatus: "OFFLINE_PENDING_SYNC",
      createdAt: "2026-03-14T12:00:00",
    }),
    items: [line],
  };
  const tip = resolveReceiptTip(offline, false);
  const receipt = receiptSums(
    await printedText(buildReceiptPayload(offline, { receiptCustomization: RECEIPT_LAYOUT_DEFAULTS, tip })),
  );

  expect(receipt).toMatchObject({ total: 24, tip: 2 });
});
