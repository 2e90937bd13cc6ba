import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { Combo } from "@/core/menu/menu";
import { readCombosCache } from "@/core/menu/menuCaches";
import type { OfflinePriceLines } from "@/core/payments/offlineSaleRules";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { currentTime } from "@/core/time/clock";
import type { Order, OrderItem, OrderItemOption, SelectedOption } from "./order";
import type { RegisterOrderInput, RequestLine } from "./service/orderRequest";

/** A sale made offline, as lists and receipts show it until the server has taken it. */
export type OfflineOrder = Order & { paymentStatus: "OFFLINE_PENDING_SYNC" };

const optionOf = ({ name, price, groupName, removed, isDefault, productId }: SelectedOption): OrderItemOption => ({
  name,
  price: toNumber(price),
  groupName: groupName ?? null,
  removed: removed ?? null,
  isDefault: isDefault ?? null,
  productId: productId ?? null,
});

/**
 * A combo line names its choices by id. The kitchen needs their names, and no server will send them before the meal is
 * over.
 */
function comboChoices(
  { comboMenuId, comboSelections }: RequestLine,
  combos: readonly Combo[],
): OrderItemOption[] | undefined {
  const steps = combos.find((combo) => combo.id === comboMenuId)?.steps;

  return comboSelections?.flatMap(({ stepId, productId, selectedOptions }) => {
    const step = steps?.find(({ id }) => id === stepId);
    const choice = step?.products.find((entry) => entry.productId === productId);
    const common = { productId, ...(step ? { groupName: step.name } : {}) };

    return [
      ...(choice ? [{ name: choice.product.name, price: choice.extraPrice, ...common }] : []),
      ...(selectedOptions ?? []).map((option) => ({ ...optionOf(option), ...common })),
    ];
  });
}

/** Without priced lines: the till's own prices, less the order's discount. */
function plainTotal({ items, discount }: RegisterOrderInput): number {
  const subtotal = items.reduce((sum, line) => sum + toNumber(line.price) * line.quantity, 0);
  if (!discount) return subtotal;
  return subtotal - (discount.type === "percent" ? (subtotal * discount.value) / 100 : discount.value);
}

export const offlineLineId = (entryId: string, index: number): string => `${entryId}-item-${index}`;

export const offlineOrderNumber = (entryId: string): string => `OFF-${entryId.slice(-6).toUpperCase()}`;

export function buildOfflineOrder(
  entryId: string,
  request: RegisterOrderInput,
  paymentMethod: string,
  _paymentDetails?: PaymentDetails,
  priceLines?: OfflinePriceLines,
): OfflineOrder {
  const now = currentTime().toISOString();
  const combos = request.items.some((line) => line.comboMenuId) ? (readCombosCache(request.restaurantId) ?? []) : [];
  const items = request.items.map((line, index): OrderItem => {
    const priced = priceLines?.lines[index];
    const options = line.comboMenuId ? comboChoices(line, combos) : line.selectedOptions?.map(optionOf);
    const unitPrice = priced?.unitPrice ?? toNumber(line.price);

    return {
      id: offlineLineId(entryId, index),
      menuItemId: line.menuItemId,
      name: line.name ?? "Article",
      quantity: line.quantity,
      unitPrice,
      totalPrice: priced?.totalPrice ?? round2(unitPrice * line.quantity),
      ...(priced?.taxRate === undefined ? {} : { taxRate: priced.taxRate }),
      ...(priced?.taxParts ? { taxParts: priced.taxParts } : {}),
      ...(priced?.lineDiscount ? { lineDiscount: priced.lineDiscount } : {}),
      ...(priced?.formula ? { formula: priced.formula } : {}),
      ...(options ? { options } : {}),
      ...(line.comboMenuId ? { comboMenuId: line.comboMenuId } : {}),
      isHeld: line.isHeld ?? false,
      firedAt: line.isHeld ? null : now,
      courseNumber: line.courseNumber ?? null,
      ...(line.note?.trim() ? { note: line.note } : {}),
    };
  });

  return {
    id: entryId,
    orderNumber: offlineOrderNumber(entryId),
    status: "PAID",
    totalAmount: Math.max(0, round2((priceLines?.total ?? plainTotal(request)) + toNumber(request.tip))),
    paymentMethod: paymentMethod === "CASH" || paymentMethod === "MEAL_VOUCHER" ? paymentMethod : "COUNTER",
    paymentStatus: "OFFLINE_PENDING_SYNC",
    kioskId: null,
    kioskName: null,
    fiscalNumber: null,
    isFinalized: false,
    source: "POS",
    ...(request.serviceMode ? { serviceMode: request.serviceMode } : {}),
    kitchenNote: request.kitchenNote ?? null,
    customerName: request.customerName ?? null,
    customerPhone: request.customerPhone ?? null,
    customerEmail: request.customerEmail ?? null,
    createdAt: now,
    updatedAt: now,
    ...(priceLines && priceLines.discountAmount > 0 ? { discountAmount: priceLines.discountAmount } : {}),
    items,
  };
}
