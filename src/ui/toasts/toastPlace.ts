import { useLayoutEffect } from "react";
import { createStore } from "zustand/vanilla";

interface ToastPlace {
  /** How many screens are shown whose upper end corner holds what must always be seen, such as an amount to collect. */
  screensWithCorner: number;
  /** How many dialogs are shown that take the whole page. */
  fullPageDialogs: number;
}

export const toastPlaceStore = createStore<ToastPlace>()(() => ({ screensWithCorner: 0, fullPageDialogs: 0 }));

function useCounted(name: keyof ToastPlace, isCounted: boolean): void {
  useLayoutEffect(() => {
    if (!isCounted) return;
    const add = (step: number) => toastPlaceStore.setState((state) => ({ ...state, [name]: state[name] + step }));
    add(1);
    return () => add(-1);
  }, [name, isCounted]);
}

/** Shows the messages at the foot of the page, on its start side, while the component is there. */
export const useToastsAtFoot = (): void => useCounted("screensWithCorner", true);

/**
 * Hides the messages that stay until they are settled: on a dialog that takes the whole page they would cover what is
 * to be touched. They are there again afterwards.
 */
export const useStayingToastsWait = (isFullPage: boolean): void => useCounted("fullPageDialogs", isFullPage);
