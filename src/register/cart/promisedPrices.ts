import { createStore } from "zustand/vanilla";
import { knowsAdditions } from "@/core/http/additions";
import { currentTime } from "@/core/time/clock";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { formulasStore } from "@/pricing/formulasStore";

interface Prices {
  at: Date;
  formulas: ReturnType<typeof formulasStore.getState>["formulas"];
  indexes: ReturnType<typeof catalogIndexes.getState>;
}

/** From the opening of a payment to its end, the cart costs what the customer was told: a deal may end meanwhile. */
export const promisedPricesStore = createStore<{ promised: Prices | null }>()(() => ({ promised: null }));

const pricesOfNow = (): Prices => ({
  at: currentTime(),
  formulas: formulasStore.getState().formulas,
  indexes: catalogIndexes.getState(),
});

/**
 * A plain server sells at the prices of the moment at which it hears of the order: the dialogs say a new sum before
 * they take money for it.
 */
export const promisePrices = (): void => {
  if (knowsAdditions()) promisedPricesStore.setState({ promised: pricesOfNow() });
};

export const endPromisedPrices = (): void => promisedPricesStore.setState({ promised: null });

/** What the cart is priced by now. */
export const currentPrices = (): Prices => promisedPricesStore.getState().promised ?? pricesOfNow();
