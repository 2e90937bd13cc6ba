import { isGivenAway } from "@/core/orders/discount";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { isDiscountRoleAllowed, readSalesRules } from "@/pricing/salesRules/salesRules";
import { ApiError } from "../../kernel/errors";
import type { OrderLine, OrderRecord } from "../../model";
import { hasGrantedAtTable, seatedSince } from "../tables/openTables";
import type { Actor, Desk } from "./desk";

type PricedLine = Pick<OrderLine, "productId" | "grossUnitPrice" | "lineDiscount">;

/** A right that an order needs. A discount is the affair of whoever granted it, not of whoever collects the money. */
export interface NeededRight {
  right: PermissionKey;
  grantedBy?: string | undefined;
}

/** Which rights free prices and discounts of lines need, by what they take off. */
export const rightsForLines = (lines: readonly PricedLine[]): NeededRight[] =>
  lines.flatMap(({ productId, grossUnitPrice, lineDiscount }): NeededRight[] => {
    const forPrice: NeededRight[] = productId === null ? [{ right: "open_item" }] : [];
    if (!lineDiscount) return forPrice;

    return [
      ...forPrice,
      {
        right: isGivenAway(grossUnitPrice, lineDiscount) ? "offer_item" : "apply_discount",
        grantedBy: lineDiscount.grantedBy,
      },
    ];
  });

const linesTotal = ({ items }: Pick<OrderRecord, "items">): number =>
  items.reduce((sum, line) => sum + line.subtotal, 0);

const leavesNothing = (order: OrderRecord): boolean =>
  order.discountType !== undefined && isGivenAway(linesTotal(order), { type: "amount", value: order.discountAmount });

/** What the discount of the whole order needs. One that leaves nothing to pay offers every item. */
export function rightsForOrderDiscount(order: OrderRecord): NeededRight[] {
  const { discountType, discountValue = 0, discountGrantedBy: grantedBy } = order;
  if (!discountType || discountValue <= 0) return [];

  return [
    { right: "apply_discount", grantedBy },
    ...(leavesNothing(order) ? [{ right: "offer_item", grantedBy } as const] : []),
  ];
}

/**
 * A discount on a table's bill. A percentage holds for what comes, too, whatever was ordered there so far: one that
 * leaves nothing of a euro gives the bill away.
 */
export function rightsForBillDiscount(
  discount: { type: "percent" | "amount"; value: number },
  unpaid: readonly OrderRecord[],
): NeededRight[] {
  const ordered = unpaid.reduce((sum, order) => sum + linesTotal(order), 0);
  const isGift = isGivenAway(discount.type === "percent" ? 1 : ordered, discount);
  return [{ right: "apply_discount" }, ...(isGift ? [{ right: "offer_item" } as const] : [])];
}

/** An amount that was a discount on three dishes may be a gift once two of them are gone. */
export const rightsForRest = (before: OrderRecord, after: OrderRecord): NeededRight[] =>
  leavesNothing(after) && !leavesNothing(before) ? [{ right: "offer_item", grantedBy: after.discountGrantedBy }] : [];

/** Tills know 100 % as an offered line. */
const termsOf = ({ lineDiscount: discount }: OrderLine): string | undefined =>
  discount &&
  (discount.type === "free" || (discount.type === "percent" && discount.value >= 100)
    ? "free"
    : `${discount.value} ${discount.type}`);

/** Whether the line has the discount that it had, on no more units. */
export const isGrantedOn = (old: OrderLine, line: OrderLine): boolean =>
  termsOf(old) === termsOf(line) && (!line.lineDiscount || line.quantity <= old.quantity);

/** What a rewritten order needs beyond what it was granted before: another coffee gives nothing away. */
export function rightsForEdit(before: OrderRecord, after: OrderRecord): NeededRight[] {
  const lines = after.items.filter((line) => !before.items.some((old) => old.id === line.id && isGrantedOn(old, line)));
  const shareOf = (order: OrderRecord) => (linesTotal(order) > 0 ? order.discountAmount / linesTotal(order) : 0);
  // The register sends a percentage as the amount that it comes to, rounded.
  const isGranted = after.discountAmount <= before.discountAmount || shareOf(after) <= shareOf(before) + 0.001;
  return [...rightsForLines(lines), ...(isGranted ? [] : rightsForOrderDiscount(after))];
}

/** Whether one of them may: the member at the desk, or whoever granted the discount. */
export function holdsRight(
  desk: Desk,
  { right, grantedBy }: NeededRight,
  grantorFor: (id: string) => Actor | undefined,
): boolean {
  const { discountRoles } = readSalesRules(desk.store.setting(desk.restaurantId, "sales-rules", {}));
  const isDiscount = right === "apply_discount" || right === "offer_item";
  const may = (actor: Actor) => actor.can(right) && (!isDiscount || isDiscountRoleAllowed(actor.role, discountRoles));
  if (!desk.actor || may(desk.actor)) return true;

  const grantor = grantedBy ? grantorFor(grantedBy) : undefined;
  return grantor !== undefined && may(grantor);
}

/**
 * Who granted a discount of this order: at this till since the order came, or at a till that had its table. No time
 * that a call names counts.
 */
export function grantorOf(desk: Desk, order: OrderRecord | undefined): (id: string) => Actor | undefined {
  const since = seatedSince(desk, order?.receivedAt);

  return (id) =>
    desk.grantorHere(id, since) ?? (order && hasGrantedAtTable(desk, order, id) ? desk.colleague(id) : undefined);
}

/** `order` is the one that they are needed for: whoever granted a discount has been at this till since it was begun. */
export function requireRights(desk: Desk, needed: readonly NeededRight[], order?: OrderRecord): void {
  const grantor = grantorOf(desk, order);
  const missing = needed.find((each) => !holdsRight(desk, each, grantor));
  if (!missing) return;

  if (missing.right !== "apply_discount" && missing.right !== "offer_item") desk.require(missing.right);
  if (desk.actor && !desk.actor.can(missing.right))
    throw new ApiError(403, "DISCOUNT_REFUSED", "Remise refusée : vous n'avez pas le droit de l'accorder.");
  throw new ApiError(403, "FORBIDDEN", "Les remises sont réservées au patron ou au manager.");
}
