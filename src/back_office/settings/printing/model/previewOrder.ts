/*
 * Makes a sample order and turns it into the payloads for a receipt, a table's bill and a kitchen
 * ticket. Receipt and kitchen go through the shared payload builders, so the samples follow their
 * rules, while the bill is put together here from its lines. The caller passes in the order
 * number, the time, the restaurant and the layouts.
 */
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import type { Order, OrderItem } from "@/core/orders/order";
import type { RestaurantInfo } from "@/core/session/user";
import { getCurrency } from "@/i18n";
import { buildKitchenPayload } from "@/kitchen/tickets/kitchenPayload";
import { itemBasePrice } from "@/printing/model/itemBasePrice";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import type { PrintPayload } from "@/printing/model/printPayload";
import type { BillLine } from "@/printing/model/printPayload";
import { billVatSummary, buildReceiptPayload, restaurantField } from "@/printing/service/receiptPayload";
import type { KitchenReceiptCustomization, ReceiptCustomization } from "@/settings/receipts/layouts";

/**
 * The bill's heading and the kitchen ticket both use it, so they name the same table.
 */
const TABLE = "12";

/**
 * The total is price times quantity, without the options: two burgers at 9.9 give 19.8, even with
 * bacon at 1.5. The four lines add up to 19.8 + 4.5 + 7 + 4 = 35.3, which the fixture states as
 * its totalAmount, so a changed price or quantity has to be carried over there.
 */
const line = (
  id: string,
  menuItemId: string,
  name: string,
  quantity: number,
  unitPrice: number,
  taxRate: number,
  options: Array<[string, number]> = [],
  note?: string,
): OrderItem => ({
  id,
  menuItemId,
  name,
  quantity,
  unitPrice,
  totalPrice: round2(unitPrice * quantity),
  taxRate,
  options: options.map(([option, price]) => ({ name: option, price })),
  isHeld: false,
  firedAt: null,
  courseNumber: null,
  ...(note ? { note } : {}),
});

/** An order with something of everything that a ticket can show. */
export const previewOrderFixture = (displayOrderNumber: string | null, now: string): ReceiptOrder => ({
  id: "preview",
  orderNumber: "20260404-0042",
  displayOrderNumber,
  status: "COMPLETED",
  totalAmount: 35.3,
  paymentMethod: "CASH",
  paymentStatus: "SUCCEEDED",
  kioskId: null,
  kioskName: null,
  isFinalized: true,
  customerName: null,
  customerPhone: null,
  customerEmail: null,
  fiscalNumber: 42,
  source: "POS",
  serviceMode: "TAKEAWAY",
  kitchenNote: "Allergie : arachides",
  covers: 2,
  createdAt: now,
  updatedAt: now,
  items: [
    line(
      "1",
      "p1",
      "Burger Classic",
      2,
      9.9,
      10,
      [
        ["Cheddar", 0],
        ["Bacon", 1.5],
      ],
      "Bien cuit",
    ),
    line("2", "p2", "Frites maison", 1, 4.5, 10),
    line("3", "p3", "Coca-Cola 33cl", 2, 3.5, 5.5),
    line("4", "p4", "Cafe expresso", 2, 2, 5.5),
  ],
});

/** The order's lines as a table's bill prints them. */
export const previewBillLines = ({ items }: Pick<Order, "items">): BillLine[] =>
  items.map(({ name, quantity, unitPrice, totalPrice, taxRate, options, note }) => ({
    name,
    quantity,
    taxRate,
    price: quantity > 0 ? totalPrice / quantity : unitPrice,
    options: (options ?? [])
      .filter(({ isDefault }) => !isDefault)
      .map((option) => ({ name: option.name, price: option.price ?? 0, groupName: option.groupName ?? null })),
    ...(note ? { note } : {}),
  }));

export function billPreviewPayload(
  order: ReceiptOrder,
  restaurant: RestaurantInfo,
  receiptCustomization: ReceiptCustomization,
): PrintPayload {
  // Worked out once, because the items and the VAT summary must rest on the same lines.
  const lines = previewBillLines(order);

  // The table stands in for the order number, and the order's own number goes into orderNumbers.
  // The restaurant's details are added only when billShowHeader is on.
  return {
    orderNumber: `Table ${TABLE}`,
    orderNumbers: [getDisplayOrderNumber(order)],
    items: lines.map((item) => ({ ...item, basePrice: itemBasePrice(item.price, item.options) })),
    total: order.totalAmount,
    ...billVatSummary(lines, order.totalAmount),
    covers: PREVIEW_COVERS,
    date: order.createdAt,
    isBill: true,
    currency: getCurrency(),
    receiptCustomization,
    ...(receiptCustomization.billShowHeader ? restaurantField(restaurant) : {}),
  };
}

/**
 * The currency comes after the spread, so it wins over one that the builder may have set.
 */
export const receiptPreviewPayload = (
  order: ReceiptOrder,
  restaurant: RestaurantInfo,
  receiptCustomization: ReceiptCustomization,
): PrintPayload => ({
  ...buildReceiptPayload(order, { receiptCustomization, restaurantInfo: restaurant, tip: 0 }),
  currency: getCurrency(),
});

/**
 * The sample is a takeaway order, so a copy is made into one eaten at a table; the order passed in
 * stays as it was.
 */
export const kitchenPreviewPayload = (
  order: ReceiptOrder,
  receiptCustomization: ReceiptCustomization,
  kitchenReceiptCustomization: KitchenReceiptCustomization,
  labelPerItem: boolean,
): PrintPayload => ({
  ...buildKitchenPayload(
    { ...order, serviceMode: "DINE_IN", kitchenTableName: TABLE },
    { receiptCustomization, kitchenReceiptCustomization, labelPerItem, printerPath: "" },
  ),
  currency: getCurrency(),
});

/**
 * Read only when billPreviewPayload is called, by which time the module has finished loading, so
 * it may stand below. The fixture has its own 2 for covers, which should be kept equal.
 */
export const PREVIEW_COVERS = 2;
export const PREVIEW_TABLE = TABLE;
