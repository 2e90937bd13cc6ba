import { serviceModeStore } from "../serviceModeStore";
import { type WholeSale, wholeCartOf } from "./cartDraft";
import { CartStore } from "./CartStore";

export const wholeSale = (): WholeSale => ({
  sale: wholeCartOf(CartStore.getState()),
  mode: serviceModeStore.getState().mode,
});

/** A sale that was set aside goes on in place of what the register holds or, with `bringBack`, together with that. */
export function putSale({ sale, mode }: WholeSale, put = CartStore.getState().replace): void {
  // First: the prices of its lines are those of its mode.
  serviceModeStore.getState().setMode(mode);
  put(sale);
}
