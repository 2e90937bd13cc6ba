import { round2 } from "@/core/lib/money";
import type { Order, ServiceMode } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { authStore, signedInRestaurant } from "@/core/session/authStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import type { CartState } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { totalsOf } from "../cart/cartTotals";
import { groupConflictText } from "../cart/groupConflict";
import { currentPrices } from "../cart/promisedPrices";
import { deliveryDraftError } from "../delivery/deliveryDraft";
import { type CheckoutAmounts, currentAmounts } from "./checkoutAmounts";
import { buildOrderInput } from "./orderInput";

/** What is being sold, as it stood when the payment was chosen: the cart may go on changing meanwhile. */
export interface Sale {
  restaurantId: string;
  method: CheckoutMethod;
  details?: PaymentDetails;
  cart: CartState;
  amounts: CheckoutAmounts;
  /** When the customer was told what it costs. */
  pricedAt: string;
  serviceMode: ServiceMode;
  /** The order that this sale rewrites. */
  editedOrder: Order | null;
}

/** With the words in which it goes to the server: in others it would be a second order there. */
export interface SentSale extends Sale {
  request: RegisterOrderInput;
}

export const takeSale = (method: CheckoutMethod, details?: PaymentDetails): Sale => ({
  restaurantId: signedInRestaurant() ?? "",
  method,
  ...(details ? { details } : {}),
  cart: CartStore.getState(),
  amounts: currentAmounts(),
  pricedAt: currentPrices().at.toISOString(),
  serviceMode: serviceModeStore.getState().mode,
  editedOrder: editingOrderStore.getState().editingOrder,
});

/** What the customer was told that the order costs: a server has the tip beside it. */
export const toldPriceOf = ({ amounts, cart }: Sale): number => round2(amounts.grandTotal - cart.tip);

/** What goes back of the cash that was handed over. */
export const changeOf = ({ method, details, amounts }: Pick<Sale, "method" | "details" | "amounts">): number =>
  method === "CASH" ? Math.max(0, round2((details?.cashAmount ?? 0) - amounts.restToPay)) : 0;

type SoldCart = Pick<Sale, "restaurantId" | "cart" | "serviceMode">;

/** The order request of a sale, or why there can be none yet. */
export function buildRegisterOrderPayload(
  { restaurantId, cart, serviceMode }: SoldCart = takeSale("COUNTER"),
): { orderPayload: RegisterOrderInput } | { error: string } {
  const isDelivery = serviceMode === "DELIVERY";
  const error = (isDelivery ? deliveryDraftError(cart.delivery) : null) ?? groupConflictText(cart);
  if (error) return { error };

  const { lines, hasGroup, discountAmount } = totalsOf(cart);

  return {
    orderPayload: buildOrderInput({
      items: lines,
      restaurantId,
      kitchenNote: cart.kitchenNote,
      discountAmount,
      discountPercent: cart.discount?.type === "percent" ? cart.discount.value : undefined,
      discountGrantedBy: cart.discount?.grantedBy,
      loyalty: cart.loyalty,
      tip: cart.tip,
      posId: authStore.getState().posId,
      customer: cart.customer,
      customerGroupId: hasGroup ? (cart.customerGroup?.id ?? null) : null,
      guestName: cart.guestName,
      serviceMode,
      delivery: isDelivery ? cart.delivery : null,
    }),
  };
}
