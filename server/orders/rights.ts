import type { PermissionKey } from "@/core/permissions/catalogue";
import { isDiscountRoleAllowed, readSalesRules } from "@/pricing/salesRules/salesRules";
import { ApiError } from "../kernel/errors";
import type { Desk } from "./desk";
import type { OrderEditRequest } from "./requests";

/** Which rights the discounts and free prices of a request need. */
export function rightsFor({ items, customItems, discount }: Pick<OrderEditRequest, "items" | "customItems" | "discount">): PermissionKey[] {
  const rights = new Set<PermissionKey>();
  if (customItems?.length) rights.add("open_item");
  if (discount && discount.value > 0) rights.add("apply_discount");
  for (const { lineDiscount } of items) {
    if (lineDiscount) rights.add(lineDiscount.type === "free" || (lineDiscount.type === "percent" && lineDiscount.value >= 100) ? "offer_item" : "apply_discount");
  }
  return [...rights];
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
