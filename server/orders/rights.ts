import type { PermissionKey } from "@/core/permissions/catalogue";
import { isGivenAway } from "@/core/orders/discount";
import { isDiscountRoleAllowed, readSalesRules } from "@/pricing/salesRules/salesRules";
import { ApiError } from "../kernel/errors";
import type { OrderLine, OrderRecord } from "../model";
import type { Desk } from "./desk";

type PricedLine = Pick<OrderLine, "productId" | "grossUnitPrice" | "lineDiscount">;

/** Which rights free prices and discounts of lines need, by what they take off. */
export function rightsForLines(lines: readonly PricedLine[]): PermissionKey[] {
  const rights = new Set<PermissionKey>();
  for (const { productId, grossUnitPrice, lineDiscount } of lines) {
    if (productId === null) rights.add("open_item");
    if (lineDiscount) rights.add(isGivenAway(grossUnitPrice, lineDiscount) ? "offer_item" : "apply_discount");
  }
  return [...rights];
}

/** What the discount of the whole order needs. One that leaves nothing to pay offers every item. */
export function rightsForOrderDiscount({ items, discountType, discountValue = 0, discountAmount }: OrderRecord): PermissionKey[] {
  if (!discountType || discountValue <= 0) return [];
  const takesAll = isGivenAway(items.reduce((sum, line) => sum + line.subtotal, 0), { type: "amount", value: discountAmount });
  return takesAll ? ["apply_discount", "offer_item"] : ["apply_discount"];
}

/** A discount needs the right, and the restaurant's own rule about who may grant one. */
export function requireRights(desk: Desk, rights: readonly PermissionKey[]): void {
  for (const right of rights) desk.require(right);
  const { discountRoles } = readSalesRules(desk.store.setting(desk.restaurantId, "sales-rules", {}));
  const isAllowed = !desk.actor || isDiscountRoleAllowed(desk.actor.role, discountRoles);
  if (!isAllowed && rights.some((right) => right === "apply_discount" || right === "offer_item")) {
    throw new ApiError(403, "FORBIDDEN", "Les remises sont réservées au patron ou au manager.");
  }
}
