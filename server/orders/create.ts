import { randomUUID } from "node:crypto";
import { isUnpaid } from "@/core/orders/orderActs";
import { definedOnly } from "../kernel/definedOnly";
import { ApiError, keyAlreadyUsed } from "../kernel/errors";
import { shownMoment } from "../menu/formerPrices";
import { type OrderLine, type OrderRecord, optionNames } from "../model";
import { redeemLoyalty } from "./money/loyalty";
import { nextOrderNumber } from "./numbers";
import { isDatedTooFarBack, requireOfflineSale, reviewOfflineSale } from "./offline";
import { withDiscount } from "./prices/orderDiscount";
import { LinePricer, type Prices } from "./prices/priceLines";
import { applyCartFormulas, formulasAt, requireOneDiscount, requireShownTotal, totalOrder } from "./prices/totals";
import type { NewOrderRequest, OrderEditRequest } from "./requests";
import type { Desk } from "./rights/desk";
import { withGrantors } from "./rights/grantors";
import { requireRights, rightsForLines, rightsForOrderDiscount } from "./rights/rights";
import { saveOrder } from "./saveOrder";
import { requireStock } from "./stock";
import { attachToBill } from "./tables/tableBills";

export const deliveryFields = (from: OrderEditRequest | OrderRecord): Partial<OrderRecord> => {
  const {
    deliveryZoneId,
    deliveryAddress,
    deliveryAddressComplement,
    deliveryPostalCode,
    deliveryCity,
    deliveryInstructions,
  } = from;

  return definedOnly({
    deliveryZoneId,
    deliveryAddress,
    deliveryAddressComplement,
    deliveryPostalCode,
    deliveryCity,
    deliveryInstructions,
  });
};

export const deliveryFeeOf = (
  desk: Desk,
  serviceMode: OrderRecord["serviceMode"],
  zoneId: string | undefined,
): number =>
  serviceMode === "DELIVERY" && zoneId ? (desk.kinds.deliveryZones.find(desk.restaurantId, zoneId)?.fee ?? 0) : 0;

export function priceRequest(
  desk: Desk,
  request: OrderEditRequest,
  at: Date,
  serviceMode: OrderRecord["serviceMode"],
  prices: Prices = "menu",
  shownAt = at,
): OrderLine[] {
  const pricer = new LinePricer(desk, { at, serviceMode, prices, shownAt });
  const lines = [
    ...request.items.map((line) => pricer.product(line)),
    ...(request.customItems ?? []).map((line) => pricer.custom(line)),
  ];

  if (lines.length === 0) throw new ApiError(400, "ORDER_EMPTY", "La commande ne contient aucun article.");
  return lines;
}

/**
 * The moment at which the till made the order. A till's clock that runs ahead must not date an order tomorrow, and one
 * that was reset must not date it years back.
 */
function madeAt(desk: Desk, offlineCreatedAt: string | undefined): Date {
  const at = offlineCreatedAt && !isDatedTooFarBack(desk, offlineCreatedAt) ? new Date(offlineCreatedAt) : desk.now;
  return at.getTime() < desk.now.getTime() ? at : desk.now;
}

function customerFields(desk: Desk, request: NewOrderRequest): Partial<OrderRecord> {
  const { customerId, customerName, customerPhone, customerEmail } = request;
  const known = customerId ? desk.kinds.customers.find(desk.restaurantId, customerId) : undefined;
  // A cart may have been filled before the customer was forgotten.
  if (known?.anonymizedAt) return { customerId: known.id, customerName: known.name };

  return definedOnly({
    customerId: known?.id,
    customerName: customerName || known?.name,
    customerPhone: customerPhone || known?.phone || undefined,
    customerEmail: customerEmail || known?.email || undefined,
  });
}

/** What is sold, and how much of it. A repeat may come with a note or a price of another moment. */
const contentsOf = ({ items, customItems = [] }: NewOrderRequest): string =>
  [
    ...items.map(({ productId, quantity }) => `${quantity} ${productId}`),
    ...customItems.map(({ name, price, quantity }) => `${quantity} ${price} ${name}`),
  ]
    .sort()
    .join("\n");

/** The order of a request, added up and not written down yet. */
function draftOrder(desk: Desk, request: NewOrderRequest, at: Date, prices: Prices = "menu"): OrderRecord {
  const { kinds, restaurantId, now } = desk;
  const serviceMode = request.serviceMode ?? "DINE_IN";
  const group = request.customerGroupId ? kinds.customerGroups.find(restaurantId, request.customerGroupId) : undefined;
  const pricedAt = prices === "menu-shown" ? shownMoment(at, request.pricedAt) : at;
  const undiscounted: OrderRecord = {
    id: randomUUID(),
    orderNumber: "",
    displayOrderNumber: "",
    status: "PENDING",
    paymentStatus: "PENDING",
    source: "POS",
    serviceMode,
    items: priceRequest(desk, request, at, serviceMode, prices, pricedAt),
    total: 0,
    tip: request.tip ?? 0,
    deliveryFee: deliveryFeeOf(desk, serviceMode, request.deliveryZoneId),
    discountAmount: 0,
    applyFormulas: request.applyFormulas === true,
    ...(group?.active
      ? { customerGroupId: group.id, customerGroupName: group.name, groupDiscountPercent: group.discountPercent }
      : {}),
    groupDiscountAmount: 0,
    loyaltyDiscountAmount: 0,
    promoDiscountAmount: 0,
    ...definedOnly({
      kitchenNote: request.kitchenNote,
      posId: request.posId,
      tableName: request.tableName || undefined,
      externalTableBillId: request.externalTableBillId,
      idempotencyKey: request.idempotencyKey,
    }),
    ...(request.table ? { table: { id: request.table.id, ...definedOnly(request.table) } } : {}),
    ...(request.paymentDeferred ? { paymentDeferred: true, ...definedOnly({ deferReason: request.deferReason }) } : {}),
    ...customerFields(desk, request),
    ...deliveryFields(request),
    ...(request.idempotencyKey ? { askedFor: contentsOf(request) } : {}),
    isFinalized: false,
    userId: desk.actor?.id ?? "",
    user: { id: desk.actor?.id ?? "", name: desk.actor?.name ?? "" },
    createdAt: at.toISOString(),
    ...(pricedAt === at ? {} : { pricedAt: pricedAt.toISOString() }),
    updatedAt: now.toISOString(),
    receivedAt: now.toISOString(),
  };
  const order = withDiscount(undiscounted, request.discount);
  const withDeals = () =>
    prices === "paid"
      ? withPaidFormulas(order, request)
      : applyCartFormulas(desk, order, { formulas: formulasAt(desk, pricedAt) });

  return totalOrder(desk, order.applyFormulas ? withDeals() : order);
}

/** The deals as the customer had them: they may have ended meanwhile. */
const withPaidFormulas = (order: OrderRecord, { items }: NewOrderRequest): OrderRecord => ({
  ...order,
  items: order.items.map((line, index) => {
    const formula = items[index]?.offline?.formula;
    return formula ? { ...line, formulaAmount: formula.amount, formulaName: formula.name } : line;
  }),
});

interface Origin extends Pick<OrderRecord, "kioskId" | "kioskName"> {
  /** The customer has paid already, elsewhere: the order is taken even when something has run out since. */
  isPaidFor?: boolean;
}

/** Takes an order. The same key again gives the first order back, whatever became of it since. */
export function createOrder(
  desk: Desk,
  request: NewOrderRequest,
  source = "POS",
  { isPaidFor = false, ...origin }: Origin = {},
): OrderRecord {
  const { kinds, restaurantId } = desk;
  if (request.restaurantId !== restaurantId)
    throw new ApiError(403, "WRONG_RESTAURANT", "Cette commande appartient à un autre restaurant.");

  const known = request.idempotencyKey
    ? kinds.orders.findByRef(request.idempotencyKey, restaurantId)?.record
    : undefined;

  // Another sale under the same key: with the first order as the answer, this customer would pay for what others
  // ordered.
  if (known?.askedFor !== undefined && known.askedFor !== contentsOf(request)) throw keyAlreadyUsed();
  if (request.offlineCreatedAt !== undefined)
    return takeOfflineSale(desk.as(request.offlineUserId), desk, request, known);
  if (known) return known;

  if (request.paymentDeferred) desk.require("defer_payment");
  let order: OrderRecord = withGrantors(desk, null, draftOrder(desk, request, desk.now, "menu-shown"));
  requireRights(desk, [...rightsForLines(order.items), ...rightsForOrderDiscount(order)], order);
  if (request.loyaltyRedeem) order = totalOrder(desk, redeemLoyalty(desk, order, request.loyaltyRedeem));
  requireOneDiscount(desk, order);
  requireShownTotal(order, request);
  if (!isPaidFor) requireStock(desk, null, order);
  const saved = saveOrder(desk, null, {
    ...order,
    ...origin,
    source,
    ...nextOrderNumber(desk, desk.now, request.posId),
  });

  attachToBill(desk, saved);
  traceCreation(desk, saved, false);
  return saved;
}

/**
 * A sale that was made while the server was away, by the member whose desk this is. It is booked at what the customer
 * paid; what the back end would not have let pass is put before the manager. An attempt of before the till went
 * offline may have made the order already, at another price.
 */
function takeOfflineSale(
  desk: Desk,
  sender: Desk,
  request: NewOrderRequest,
  known: OrderRecord | undefined,
): OrderRecord {
  if (known && (known.offlineBy !== undefined || !isUnpaid(known))) return known;

  requireOfflineSale(request);
  const at = madeAt(desk, request.offlineCreatedAt);
  const byMenu = draftOrder(desk, request, at, "menu-offline");
  // A till that does not say what was paid gets the prices of the hour.
  const sold = request.items.some(({ offline }) => offline !== undefined)
    ? draftOrder(desk, request, at, "paid")
    : byMenu;
  const { id, orderNumber, displayOrderNumber, status, createdAt, receivedAt } = known ?? {
    ...sold,
    ...nextOrderNumber(desk, at, request.posId),
  };
  const saved = saveOrder(desk, known ?? null, {
    ...sold,
    id,
    orderNumber,
    displayOrderNumber,
    status,
    createdAt,
    receivedAt,
    offlineBy: desk.actor?.id ?? "",
  });

  if (!known) traceCreation(desk, saved, true);
  reviewOfflineSale(desk, sender, saved, byMenu, request.offlineCreatedAt);
  return saved;
}

function traceCreation(desk: Desk, order: OrderRecord, isOffline: boolean): void {
  desk.trace("ORDER_CREATED", order, {
    label: `#${order.displayOrderNumber}`,
    detail: {
      source: order.source,
      amount: order.total,
      lines: order.items.map((line) => ({
        name: line.productName,
        quantity: line.quantity,
        options: optionNames(line),
      })),
      ...(isOffline ? { offline: true } : {}),
    },
  });
  if (order.discountAmount > 0)
    desk.trace("DISCOUNT_APPLIED", order, {
      detail: {
        discountType: order.discountType,
        discountValue: order.discountValue,
        discountAmount: order.discountAmount,
      },
    });

  for (const line of order.items) {
    const { lineDiscount: discount } = line;

    if (discount) {
      desk.trace("DISCOUNT_APPLIED", order, {
        label: line.productName,
        detail: {
          scope: "line",
          discountType: discount.type,
          discountValue: discount.value,
          discountAmount: line.discountAmount,
          productName: line.productName,
        },
      });
    }
  }

  if (order.groupDiscountAmount > 0)
    desk.trace("GROUP_DISCOUNT_APPLIED", order, {
      label: order.customerGroupName ?? "",
      detail: { discountAmount: order.groupDiscountAmount },
    });
  if (order.loyaltyDiscountAmount > 0)
    desk.trace("LOYALTY_REDEEMED", order, { detail: { discountAmount: order.loyaltyDiscountAmount } });
}
