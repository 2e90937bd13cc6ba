import { NO_DELIVERY } from "../delivery/deliveryDraft";
import { serviceModeStore } from "../serviceModeStore";
import { type WholeSale, wholeCartOf } from "./cartDraft";
import { CartStore } from "./CartStore";

export const wholeSale = (): WholeSale => ({
  sale: wholeCartOf(CartStore.getState()),
  mode: serviceModeStore.getState().mode,
});

/** A sale that was set aside goes on in place of what the register holds or, with `bringBack`, together with that. */
export function putSale({ sale, mode }: WholeSale, put = CartStore.getState().replace): void {
  // The address first: a delivery without one asks for it. The lines last: their prices are those of their mode.
  CartStore.getState().setDelivery(sale.delivery ?? NO_DELIVERY);
  serviceModeStore.getState().setMode(mode);
  put(sale);
}
