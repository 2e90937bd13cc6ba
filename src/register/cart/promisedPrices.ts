import { createStore } from "zustand/vanilla";
import { currentTime } from "@/core/time/clock";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { formulasStore } from "@/pricing/formulasStore";

export interface Prices {
  at: Date;
  formulas: ReturnType<typeof formulasStore.getState>["formulas"];
  indexes: ReturnType<typeof catalogIndexes.getState>;
}

/**
 * From the opening of a payment to its end, the cart costs what the customer was told: happy hour may end meanwhile, or
 * a deal.
 */
export const promisedPricesStore = createStore<{ promised: Prices | null }>()(() => ({ promised: null }));

export const pricesOfNow = (at = currentTime()): Prices => ({
  at,
  formulas: formulasStore.getState().formulas,
  indexes: catalogIndexes.getState(),
});

/** Asking once more for the payment that is open changes nothing of what was told. */
export const promisePrices = (): void => {
  if (!promisedPricesStore.getState().promised) promisedPricesStore.setState({ promised: pricesOfNow() });
};

export const endPromisedPrices = (): void => promisedPricesStore.setState({ promised: null });

/** What the cart is priced by now. */
export const currentPrices = (): Prices => promisedPricesStore.getState().promised ?? pricesOfNow();
