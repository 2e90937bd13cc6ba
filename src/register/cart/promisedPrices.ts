import { createStore } from "zustand/vanilla";
import { currentTime } from "@/core/time/clock";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogIndexes } from "../formulas/catalogIndexes";

interface Prices {
  at: Date;
  formulas: ReturnType<typeof formulasStore.getState>["formulas"];
  indexes: ReturnType<typeof catalogIndexes.getState>;
}

/** From the opening of a payment to its end, the cart costs what the customer was told: a deal may end meanwhile. */
export const promisedPricesStore = createStore<{ promised: Prices | null }>()(() => ({ promised: null }));

export const promisePrices = (): void =>
  promisedPricesStore.setState({
    promised: { at: currentTime(), formulas: formulasStore.getState().formulas, indexes: catalogIndexes.getState() },
  });
export const endPromisedPrices = (): void => promisedPricesStore.setState({ promised: null });

/** What the cart is priced by now. */
export const currentPrices = (): Prices =>
  promisedPricesStore.getState().promised ?? {
    at: currentTime(),
    formulas: formulasStore.getState().formulas,
    indexes: catalogIndexes.getState(),
  };
