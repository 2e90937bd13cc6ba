import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { withTipApart } from "./orderAmounts";
import { unsoldTip } from "./unsoldTip";

const tipOf = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) && value > 0 ? round2(value) : 0;

/** The order's tip; a sale that has just ended may still have it in the cart only. */
export const resolveReceiptTip = (order: Order, fallBackToCart = true): number =>
  tipOf(withTipApart(order).tip) || (fallBackToCart ? tipOf(unsoldTip()) : 0);
