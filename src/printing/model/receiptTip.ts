import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { CartStore } from "@/register/cart/CartStore";
import { withTipApart } from "./orderAmounts";

const tipOf = (value: unknown): number => (typeof value === "number" && Number.isFinite(value) && value > 0 ? round2(value) : 0);

/** The order's tip; a sale that has just ended may still have it in the cart only. */
export const resolveReceiptTip = (order: Order, fallBackToCart = true): number => tipOf(withTipApart(order).tip) || (fallBackToCart ? tipOf(CartStore.getState().tip) : 0);
