import { createStore } from "zustand/vanilla";

interface FloatQuestion {
  /** The drawer is closed, and whoever is there could open it now. */
  isPossible: boolean;
  /** What somebody has pressed, and what waits for the float. */
  payment?: (() => void) | undefined;
}

export const floatQuestionStore = createStore<FloatQuestion>()(() => ({ isPossible: false }));

/**
 * Moves money once this till's drawer is open: before, it would be in no closing. For the lists of orders, which people
 * also look through after the closing: the screens that sell ask for the float as they open.
 */
export function openDrawerFirst(payment: () => void): void {
  if (floatQuestionStore.getState().isPossible) floatQuestionStore.setState({ payment });
  else payment();
}
