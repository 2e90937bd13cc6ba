import { serviceModeStore } from "../serviceModeStore";
import { EMPTY_CART, type WholeSale, wholeCartOf } from "./cartDraft";
import { CartStore } from "./CartStore";

export const wholeSale = (): WholeSale => ({
  sale: wholeCartOf(CartStore.getState()),
  mode: serviceModeStore.getState().mode,
});

/** A sale that was set aside goes on in place of what the register holds or, with `bringBack`, together with that. */
export function putSale({ sale, mode }: WholeSale, put = CartStore.getState().replace): void {
  // First: the prices of its lines are those of its mode.
  serviceModeStore.getState().setMode(mode);
  // One that an earlier version of the till has kept may lack a field: it would take that of whoever was served since.
  put({ ...EMPTY_CART, ...sale });
}
