import { fields, type Known } from "./known";

const DISCOUNT = fields("type value");
const CHOSEN_OPTION = fields("id name removed", { subOptions: fields("id name") });
/** Where lines are added to an order that exists, options come as the picker made them. */
const PICKED_OPTION = fields("id name price groupId groupName productId isDefault removed");

const OF_EVERY_LINE = "quantity isHeld holdDelayMinutes courseNumber note";
const LINES: Known = {
  items: fields(`productId comboMenuId ${OF_EVERY_LINE}`, {
    selectedOptions: CHOSEN_OPTION,
    comboSelections: fields("stepId productId", { selectedOptions: CHOSEN_OPTION }),
    lineDiscount: DISCOUNT,
  }),
  customItems: fields(`name price ${OF_EVERY_LINE}`),
};
const DELIVERY =
  "deliveryZoneId deliveryAddress deliveryAddressComplement deliveryPostalCode deliveryCity deliveryInstructions";

const CHANGED_LINES = fields("remove", {
  add: fields("productId quantity", {
    selectedOptions: { ...PICKED_OPTION, subOptions: PICKED_OPTION },
    lineDiscount: DISCOUNT,
  }),
});

export const ORDERS: Known = {
  "POST /api/orders": fields(
    `restaurantId kitchenNote applyFormulas externalTableBillId tip posId serviceMode idempotencyKey offlineCreatedAt
    customerId customerGroupId customerName customerPhone customerEmail paymentDeferred deferReason ${DELIVERY}`,
    {
      ...LINES,
      discount: DISCOUNT,
      table: fields("id openedAt deviceId covers"),
      loyaltyRedeem: fields(
        "mode phone accountId points redemptionEuros eurosPer100 rewardId rewardProductId rewardProductName",
      ),
    },
  ),
  "PATCH /api/orders/:id/full-edit": fields(`tip applyFormulas serviceMode ${DELIVERY}`, {
    ...LINES,
    discount: DISCOUNT,
  }),
  "PATCH /api/orders/:id/items": CHANGED_LINES,
  "PATCH /api/orders/:id/adjust": CHANGED_LINES,
  "POST /api/orders/:id/adjust/collect": fields("method amount", {
    paymentDetails: fields("tpeTransactionId providerPaymentId"),
  }),

  "PATCH /api/orders/:id/items/:itemId/fire": fields(""),
  "POST /api/orders/:id/items/:itemId/cancel": fields("quantity reason"),
  "POST /api/orders/:id/items/:itemId/split": fields("quantity toTable toTableId"),
  "PATCH /api/orders/:id/items/:itemId/discount": fields("quantity", { discount: DISCOUNT }),

  "PATCH /api/orders/:id/discount": { discount: DISCOUNT },
  "PATCH /api/orders/:id/tip": fields("tip tipUserId"),
  "POST /api/orders/:id/defer": fields("reason customerName"),
  "POST /api/orders/formulas/reapply": fields("orderIds orderLevelDiscount"),

  "GET /api/admin/orders": fields(
    "page limit search status origin from to paymentMethod serviceMode userId minTotal maxTotal",
  ),
  "GET /api/admin/orders/export": fields("search"),
  "GET /api/admin/orders/:id": fields(""),
  "GET /api/admin/orders/:id/trace": fields(""),
  "PATCH /api/admin/orders/:id/customer": fields("customerId"),
  "POST /api/admin/orders/:id/refund": fields("reason itemIds deviceId"),
  "POST /api/admin/orders/:id/send-receipt": fields("email"),
  "POST /api/admin/orders/:id/receipt-print": fields("kind printerPath"),
  "POST /api/admin/orders/handoffs": fields("orderIds type fromName toName at tableName"),

  "POST /api/orders/:id/kitchen-print-claim": fields(""),
  "DELETE /api/orders/:id/kitchen-print-claim": fields("token"),
  "POST /api/orders/:id/kitchen-print-done": fields(""),
  "GET /api/admin/kds/active": fields(""),
  "PUT /api/admin/kds/:id/status": fields("status"),
};
