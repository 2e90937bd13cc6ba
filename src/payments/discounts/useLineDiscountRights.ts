import { useMemo } from "react";
import { useStore } from "zustand";
import { isGivenAway } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import { getPermissions, type Permissions, usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { type DiscountRoles, isDiscountRoleAllowed } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";

export interface LineDiscountRights {
  /** May take a percentage or an amount off. */
  discount: boolean;
  /** May give an item for free. */
  offer: boolean;
  anyLine: boolean;
}

function rightsOf({ can, role }: Pick<Permissions, "can" | "role">, discountRoles: DiscountRoles): LineDiscountRights {
  const allowed = isDiscountRoleAllowed(role, discountRoles);
  const discount = allowed && can("apply_discount");
  const offer = allowed && can("offer_item");
  return { discount, offer, anyLine: discount || offer };
}

/** What the signed-in member may take off a line or an order, for code outside the screens. */
const getLineDiscountRights = (): LineDiscountRights =>
  rightsOf(getPermissions(), salesRulesStore.getState().rules.discountRoles);

/** Whether the signed-in member may give this on a dish of that price. */
export function mayGive(discount: LineDiscount, price: number): boolean {
  const rights = getLineDiscountRights();
  return isGivenAway(price, discount) ? rights.offer : rights.discount;
}

/**
 * Whether somebody else has given this on a dish of that price: one more of the dish is not theirs. Of a dish that was
 * ordered before, no server says who did.
 */
export function isOfColleague(discount: LineDiscount | null | undefined, price: number): boolean {
  if (!discount) return false;
  return discount.grantedBy ? discount.grantedBy !== authStore.getState().user?.id : !mayGive(discount, price);
}

/** What the signed-in member may take off a line or an order. */
export function useLineDiscountRights(): LineDiscountRights {
  const { can, role } = usePermissions();
  const discountRoles = useStore(salesRulesStore, (state) => state.rules.discountRoles);
  return useMemo(() => rightsOf({ can, role }, discountRoles), [can, role, discountRoles]);
}
