import { createStore } from "zustand/vanilla";
import { currentTime } from "@/core/time/clock";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogIndexes } from "../formulas/catalogIndexes";

interface HeldPrices {
  at: Date;
  formulas: ReturnType<typeof formulasStore.getState>["formulas"];
  indexes: ReturnType<typeof catalogIndexes.getState>;
}

/** From the opening of a payment to its end, the cart costs what the customer was told: a deal may end meanwhile. */
export const heldPricesStore = createStore<{ held: HeldPrices | null }>()(() => ({ held: null }));

export const holdPrices = (): void => heldPricesStore.setState({ held: { at: currentTime(), formulas: formulasStore.getState().formulas, indexes: catalogIndexes.getState() } });
export const releasePrices = (): void => heldPricesStore.setState({ held: null });

/** What the cart is priced by now. */
export const currentPrices = (): HeldPrices => heldPricesStore.getState().held ?? { at: currentTime(), formulas: formulasStore.getState().formulas, indexes: catalogIndexes.getState() };
