import { asList, asRecord, asText, asTexts, isMissing, isRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import {
  type AppliedLineDiscount,
  CUSTOM_ITEM_PREFIX,
  type Order,
  type OrderItem,
  type OrderItemOption,
} from "../order";
import type { OrderCharge, OrderDue } from "../orderActs";

const textOrNull = (value: unknown): string | null => (isMissing(value) ? null : (value as string));
const numberOrNull = (value: unknown): number | null => (isMissing(value) ? null : toNumber(value));
/** The field with its number, or no field at all. */
const numberField = <K extends string>(name: K, value: unknown): Partial<Record<K, number>> =>
  isMissing(value) ? {} : ({ [name]: toNumber(value) } as Record<K, number>);

/**
 * A combo's choices become option entries, so that receipts and screens know only one form. Each keeps its product, by
 * which its ticket finds the kitchen zone that prepares it.
 */
function comboOptions(selections: unknown[]): JsonRecord[] {
  return selections.map(asRecord).flatMap(({ productId, productName, extraPrice, stepName, options }) => {
    const common = { groupName: stepName, ...(productId ? { productId } : {}) };

    return [
      { name: productName, price: extraPrice, ...common },
      ...asList(options).map((option) => ({ name: asRecord(option).name, price: asRecord(option).price, ...common })),
    ];
  });
}

function optionsOf(line: JsonRecord): { options?: OrderItemOption[] } {
  if (isMissing(line.selectedOptions)) return {};

  const entries = asList(line.selectedOptions);
  const first = entries[0];
  const isCombo = Boolean(line.comboMenuId) && isRecord(first) && "stepName" in first && "productName" in first;
  const options = isCombo ? comboOptions(entries) : entries.map(asRecord);
  return { options: options.map((option) => ({ ...option, price: toNumber(option.price) }) as OrderItemOption) };
}

function lineDiscountOf(line: JsonRecord): AppliedLineDiscount | null {
  const type = line.lineDiscountType;
  if (type !== "percent" && type !== "amount" && type !== "free") return null;
  const value = toNumber(line.lineDiscountValue);

  return {
    // The server knows no "free": an offered line comes back as 100 %.
    type: type === "percent" && value >= 100 ? "free" : type,
    value,
    amount: toNumber(line.lineDiscountAmount),
    originalUnitPrice: toNumber(line.originalUnitPrice ?? line.unitPrice),
  };
}

function menuItemIdOf(line: JsonRecord): string {
  const product = line.productId === undefined ? line.menuItemId : line.productId;
  return isMissing(product) || product === "custom" ? `${CUSTOM_ITEM_PREFIX}${String(line.id)}` : (product as string);
}

function normalizeItem(line: JsonRecord): OrderItem {
  const note = asText(line.note);

  return {
    id: line.id as string,
    menuItemId: menuItemIdOf(line),
    categoryId: textOrNull(line.categoryId),
    name: (line.productName ?? line.name ?? "") as string,
    quantity: toNumber(line.quantity),
    unitPrice: toNumber(line.unitPrice),
    totalPrice: toNumber(line.subtotal ?? line.totalPrice),
    ...numberField("taxRate", line.taxRate),
    ...(asList(line.taxParts).length > 0 ? { taxParts: line.taxParts as NonNullable<OrderItem["taxParts"]> } : {}),
    ...numberField("rewardAmount", line.rewardAmount),
    ...optionsOf(line),
    isHeld: (line.isHeld ?? false) as boolean,
    ...(note?.trim() ? { note } : {}),
    firedAt: textOrNull(line.firedAt),
    courseNumber: numberOrNull(line.courseNumber),
    comboMenuId: textOrNull(line.comboMenuId),
    lineDiscount: lineDiscountOf(line),
    formula:
      line.lineDiscountType === "formula"
        ? { name: String(line.formulaName ?? ""), amount: toNumber(line.lineDiscountAmount) }
        : null,
  };
}

function dueOf({ due: value }: JsonRecord): Pick<Order, "due"> {
  if (!isRecord(value)) return {};

  const amount = (name: keyof OrderDue) => toNumber(value[name]);
  const { payAt } = value;
  const place = isRecord(payAt)
    ? {
        payAt: {
          tableId: String(payAt.tableId),
          tableName: asText(payAt.tableName) ?? "",
          deviceId: asText(payAt.deviceId) ?? null,
        },
      }
    : {};

  return {
    due: {
      total: amount("total"),
      tip: amount("tip"),
      deposit: amount("deposit"),
      takenAtTable: amount("takenAtTable"),
      left: amount("left"),
      toReturn: amount("toReturn"),
      ...place,
    },
  };
}

/**
 * The till's order out of the server's, whichever call or event brought it. Missing amounts are 0 or null, never an
 * error.
 */
export function normalizeOrder(serverOrder: object): Order {
  const order = asRecord(serverOrder);

  return {
    id: order.id as string,
    orderNumber: order.orderNumber as string,
    displayOrderNumber: textOrNull(order.displayOrderNumber),
    status: (order.status ?? "PENDING") as Order["status"],
    totalAmount: toNumber(order.total ?? order.totalAmount),
    ...numberField("tip", order.tip),
    ...numberField("deliveryFee", order.deliveryFee),
    discountType: textOrNull(order.discountType),
    discountValue: numberOrNull(order.discountValue),
    discountAmount: numberOrNull(order.discountAmount),
    customerGroupId: asText(order.customerGroupId) ?? null,
    customerGroupName: asText(order.customerGroupName) ?? null,
    groupDiscountPercent: numberOrNull(order.groupDiscountPercent),
    groupDiscountAmount: numberOrNull(order.groupDiscountAmount),
    loyaltyDiscountAmount: numberOrNull(order.loyaltyDiscountAmount),
    promoCode: asText(order.promoCode) ?? null,
    promoDiscountAmount: numberOrNull(order.promoDiscountAmount),
    loyaltyPointsRedeemed: numberOrNull(order.loyaltyPointsRedeemed),
    loyaltyRewardName: asText(order.loyaltyRewardName) || null,
    ...(asList(order.paymentLines).length > 0 ? { paymentLines: order.paymentLines as PaymentLine[] } : {}),
    cashReceived: numberOrNull(order.cashReceived),
    cashChange: numberOrNull(order.cashChange),
    paymentMethod: textOrNull(order.paymentMethod),
    ...(isMissing(order.paymentStatus) ? {} : { paymentStatus: order.paymentStatus as string }),
    kioskId: textOrNull(order.kioskId),
    kioskName: textOrNull(order.kioskName),
    kitchenNote: textOrNull(order.kitchenNote),
    paymentDeferred: order.paymentDeferred === true,
    deferReason: textOrNull(order.deferReason),
    fiscalNumber: (order.fiscalNumber ?? null) as number | null,
    isFinalized: (order.isFinalized ?? false) as boolean,
    ...(isMissing(order.source) ? {} : { source: order.source as string }),
    externalDeliveryOrder: (order.externalDeliveryOrder ?? null) as JsonRecord | null,
    ...(asText(order.externalTableBillId) ? { externalTableBillId: order.externalTableBillId as string } : {}),
    ...(asText(order.tableName) ? { tableName: order.tableName as string } : {}),
    ...(order.movedTo ? { movedTo: asTexts(order.movedTo) } : {}),
    serviceMode: textOrNull(order.serviceMode) as Order["serviceMode"],
    deliveryZoneId: textOrNull(order.deliveryZoneId),
    deliveryAddress: textOrNull(order.deliveryAddress),
    deliveryAddressComplement: textOrNull(order.deliveryAddressComplement),
    deliveryPostalCode: textOrNull(order.deliveryPostalCode),
    deliveryCity: textOrNull(order.deliveryCity),
    deliveryInstructions: textOrNull(order.deliveryInstructions),
    customerId: textOrNull(order.customerId),
    customerName: textOrNull(order.customerName),
    customerPhone: textOrNull(order.customerPhone),
    customerEmail: textOrNull(order.customerEmail),
    autoClosedAt: textOrNull(order.autoClosedAt),
    createdAt: order.createdAt as string,
    ...(asText(order.pricedAt) ? { pricedAt: order.pricedAt as string } : {}),
    updatedAt: order.updatedAt as string,
    ...(asText(asRecord(order.user).name) ? { userName: asRecord(order.user).name as string } : {}),
    ...numberField("refundedAmount", order.refundedAmount),
    ...(asList(order.refundedItemIds).length > 0 ? { refundedItemIds: order.refundedItemIds as string[] } : {}),
    ...(isRecord(order.loyaltyLeft) ? { loyaltyLeft: order.loyaltyLeft as Order["loyaltyLeft"] } : {}),
    ...dueOf(order),
    ...numberField("edition", order.edition),
    ...(isRecord(order.charging) ? { charging: order.charging as unknown as OrderCharge } : {}),
    items: asList(order.items).map((line) => normalizeItem(asRecord(line))),
  };
}
