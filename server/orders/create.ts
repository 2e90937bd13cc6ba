import { randomUUID } from "node:crypto";
import { definedOnly } from "../kernel/definedOnly";
import { ApiError, keyAlreadyUsed } from "../kernel/errors";
import { type OrderLine, type OrderRecord, optionNames } from "../model";
import type { Desk } from "./desk";
import { redeemLoyalty } from "./money/loyalty";
import { nextOrderNumber } from "./numbers";
import { LinePricer } from "./priceLines";
import type { NewOrderRequest, OrderEditRequest } from "./requests";
import { requireRights, rightsForLines, rightsForOrderDiscount } from "./rights";
import { applyCartFormulas, totalOrder } from "./totals";

export const deliveryFields = (request: OrderEditRequest): Partial<OrderRecord> => {
  const { deliveryZoneId, deliveryAddress, deliveryAddressComplement, deliveryPostalCode, deliveryCity, deliveryInstructions } = request;
  return definedOnly({ deliveryZoneId, deliveryAddress, deliveryAddressComplement, deliveryPostalCode, deliveryCity, deliveryInstructions });
};

export const deliveryFeeOf = (desk: Desk, serviceMode: OrderRecord["serviceMode"], zoneId: string | undefined): number =>
  serviceMode === "DELIVERY" && zoneId ? (desk.kinds.deliveryZones.find(desk.restaurantId, zoneId)?.fee ?? 0) : 0;

export function priceRequest(desk: Desk, request: OrderEditRequest, at: Date, serviceMode: OrderRecord["serviceMode"]): OrderLine[] {
  const pricer = new LinePricer(desk, { at, serviceMode });
  const lines = [...request.items.map((line) => pricer.product(line)), ...(request.customItems ?? []).map((line) => pricer.custom(line))];
  if (lines.length === 0) throw new ApiError(400, "ORDER_EMPTY", "La commande ne contient aucun article.");
  return lines;
}

/** The moment at which the till made the order. A clock that runs ahead must not date an order tomorrow. */
function madeAt(desk: Desk, offlineCreatedAt: string | undefined): Date {
  const at = offlineCreatedAt ? new Date(offlineCreatedAt) : desk.now;
  return at.getTime() < desk.now.getTime() ? at : desk.now;
}

function customerFields(desk: Desk, request: NewOrderRequest): Partial<OrderRecord> {
  const { customerId, customerName, customerPhone, customerEmail } = request;
  const known = customerId ? desk.kinds.customers.find(desk.restaurantId, customerId) : undefined;
  return definedOnly({
    customerId: known?.id,
    customerName: customerName || known?.name,
    customerPhone: customerPhone || known?.phone || undefined,
    customerEmail: customerEmail || known?.email || undefined,
  });
}

/** What is sold, and how much of it. A repeat may come with a note or a price of another moment. */
const contentsOf = ({ items, customItems = [] }: NewOrderRequest): string =>
  [...items.map(({ productId, quantity }) => `${quantity} ${productId}`), ...customItems.map(({ name, price, quantity }) => `${quantity} ${price} ${name}`)].sort().join("\n");

/** Takes an order. The same key again gives the first order back, whatever became of it since. */
export function createOrder(desk: Desk, request: NewOrderRequest): OrderRecord {
  const { kinds, restaurantId, now } = desk;
  if (request.restaurantId !== restaurantId) throw new ApiError(403, "WRONG_RESTAURANT", "Cette commande appartient à un autre restaurant.");
  const known = request.idempotencyKey ? kinds.orders.findByRef(request.idempotencyKey, restaurantId) : undefined;
  const contents = contentsOf(request);
  if (known) {
    // Somebody would be asked to pay for what others ordered.
    if (known.record.askedFor !== undefined && known.record.askedFor !== contents) throw keyAlreadyUsed();
    return known.record;
  }

  // An offline sale is already in the customer's hands, often under another member: refusing it would only lose it.
  const isOffline = request.offlineCreatedAt !== undefined;
  if (request.paymentDeferred) desk.require("defer_payment");

  const at = madeAt(desk, request.offlineCreatedAt);
  const serviceMode = request.serviceMode ?? "DINE_IN";
  const group = request.customerGroupId ? kinds.customerGroups.find(restaurantId, request.customerGroupId) : undefined;
  const discount = request.discount && request.discount.value > 0 ? request.discount : undefined;
  let order: OrderRecord = {
    id: randomUUID(),
    ...nextOrderNumber(desk, at, request.posId),
    status: "PENDING",
    paymentStatus: "PENDING",
    source: "POS",
    serviceMode,
    items: priceRequest(desk, request, at, serviceMode),
    total: 0,
    tip: request.tip ?? 0,
    deliveryFee: deliveryFeeOf(desk, serviceMode, request.deliveryZoneId),
    ...(discount ? { discountType: discount.type, discountValue: discount.value } : {}),
    discountAmount: 0,
    applyFormulas: request.applyFormulas === true,
    ...(group?.active ? { customerGroupId: group.id, customerGroupName: group.name, groupDiscountPercent: group.discountPercent } : {}),
    groupDiscountAmount: 0,
    loyaltyDiscountAmount: 0,
    promoDiscountAmount: 0,
    ...definedOnly({ kitchenNote: request.kitchenNote, posId: request.posId, externalTableBillId: request.externalTableBillId, idempotencyKey: request.idempotencyKey }),
    ...(request.table ? { table: { id: request.table.id, ...definedOnly(request.table) } } : {}),
    ...(request.paymentDeferred ? { paymentDeferred: true, ...definedOnly({ deferReason: request.deferReason }) } : {}),
    ...customerFields(desk, request),
    ...deliveryFields(request),
    ...(request.idempotencyKey ? { askedFor: contents } : {}),
    isFinalized: false,
    userId: desk.actor?.id ?? "",
    user: { id: desk.actor?.id ?? "", name: desk.actor?.name ?? "" },
    createdAt: at.toISOString(),
    updatedAt: now.toISOString(),
    receivedAt: now.toISOString(),
  };
  if (order.applyFormulas) order = applyCartFormulas(desk, order);
  order = totalOrder(desk, order);
  if (!isOffline) requireRights(desk, [...rightsForLines(order.items), ...rightsForOrderDiscount(order)]);
  if (request.loyaltyRedeem) order = totalOrder(desk, redeemLoyalty(desk, order, request.loyaltyRedeem));
  const saved = desk.save(null, order);
  traceCreation(desk, saved, isOffline);
  return saved;
}

function traceCreation(desk: Desk, order: OrderRecord, isOffline: boolean): void {
  desk.trace("ORDER_CREATED", order, {
    label: `#${order.displayOrderNumber}`,
    detail: {
      source: order.source,
      amount: order.total,
      lines: order.items.map((line) => ({ name: line.productName, quantity: line.quantity, options: optionNames(line) })),
      ...(isOffline ? { offline: true } : {}),
    },
  });
  if (order.discountAmount > 0) desk.trace("DISCOUNT_APPLIED", order, { detail: { discountType: order.discountType, discountValue: order.discountValue, discountAmount: order.discountAmount } });
  for (const line of order.items) {
    const { lineDiscount: discount } = line;
    if (discount) {
      desk.trace("DISCOUNT_APPLIED", order, {
        label: line.productName,
        detail: { scope: "line", discountType: discount.type, discountValue: discount.value, discountAmount: line.discountAmount, productName: line.productName },
      });
    }
  }
  if (order.groupDiscountAmount > 0) desk.trace("GROUP_DISCOUNT_APPLIED", order, { label: order.customerGroupName ?? "", detail: { discountAmount: order.groupDiscountAmount } });
  if (order.loyaltyDiscountAmount > 0) desk.trace("LOYALTY_REDEEMED", order, { detail: { discountAmount: order.loyaltyDiscountAmount } });
}
