import { round2 } from "@/core/lib/money";
import { permissionLabel } from "@/core/permissions/labels";
import { ApiError } from "../kernel/errors";
import type { OrderRecord } from "../model";
import type { NewOrderRequest } from "./requests";
import type { Desk } from "./rights/desk";
import { holdsRight, type NeededRight, rightsForLines, rightsForOrderDiscount } from "./rights/rights";

/** No till is away for longer than this: its clock was reset, or nobody knows any more whose evening it was. */
const MAX_AGE_DAYS = 31;

export const isDatedTooFarBack = (desk: Pick<Desk, "now">, offlineCreatedAt: string | undefined): boolean =>
  offlineCreatedAt !== undefined && desk.now.getTime() - Date.parse(offlineCreatedAt) > MAX_AGE_DAYS * 86_400_000;

/**
 * Something about a sale made offline that the back end would not have let pass. The customer has gone: the manager
 * sees it instead.
 */
export interface OfflineRemark {
  text: string;
  about?: string;
  /** By how much the sale was cheaper than on the menu. */
  amount: number;
}

/** The trace that holds the remarks; the controls read it. */
export const OFFLINE_REVIEW = "OFFLINE_SALE_REVIEW";

/** Only what a till does by itself while the server is away: everything else had to be asked for. */
export function requireOfflineSale(request: NewOrderRequest): void {
  const { loyaltyRedeem, customerGroupId, table, externalTableBillId, paymentDeferred, serviceMode } = request;
  const askedFor = [loyaltyRedeem, customerGroupId, table, externalTableBillId, paymentDeferred];

  if (askedFor.some(Boolean) || serviceMode === "DELIVERY") {
    throw new ApiError(400, "NOT_AN_OFFLINE_SALE", "Cette vente ne peut pas avoir été faite hors-ligne.");
  }
}

/** What the member who made the sale lacked for it. Who stood at the till while it was away, nobody here knows. */
function missingRights(desk: Desk, order: OrderRecord): string[] {
  const needed: NeededRight[] = [
    { right: "process_payment" },
    ...rightsForLines(order.items),
    ...rightsForOrderDiscount(order),
  ];

  return [
    ...new Set(
      needed
        .filter((each) => !holdsRight(desk, each, (id) => desk.grantorHere(id)))
        .map(({ right }) => permissionLabel(right)),
    ),
  ];
}

/** Compares the sale with what the menu makes of the same lines, and writes down for the manager what differs. */
export function reviewOfflineSale(
  desk: Desk,
  sender: Desk,
  order: OrderRecord,
  byMenu: OrderRecord,
  offlineCreatedAt?: string,
): void {
  const remarks: OfflineRemark[] = missingRights(desk, order).map((about) => ({
    text: "Vente hors-ligne sans le droit",
    about,
    amount: 0,
  }));

  // The money is in the drawer, so it is booked. Somebody has to find out on which day it came.
  if (isDatedTooFarBack(desk, offlineCreatedAt))
    remarks.push({
      text: "Vente hors-ligne datée trop loin en arrière, enregistrée aujourd'hui",
      about: offlineCreatedAt?.slice(0, 10) ?? "",
      amount: 0,
    });
  const difference = round2(byMenu.total - order.total);

  if (difference !== 0) {
    const changed = order.items.filter((line, index) => line.subtotal !== byMenu.items[index]?.subtotal);
    remarks.push({
      text: "Prix hors-ligne différent de la carte",
      about: changed.map(({ productName }) => productName).join(", "),
      amount: difference,
    });
  }

  const label = `#${order.displayOrderNumber}`;
  if (remarks.length > 0) desk.trace(OFFLINE_REVIEW, order, { label, detail: { remarks } });

  // Who sold is only what the till says. If the sender may not do what was done in the colleague's name, the manager
  // hears of it.
  if (desk !== sender && missingRights(sender, order).length > 0) {
    sender.trace(OFFLINE_REVIEW, order, {
      label,
      detail: { remarks: [{ text: "Vente hors-ligne envoyée pour un collègue", about: desk.actor?.name, amount: 0 }] },
    });
  }
}
