import { useLayoutEffect } from "react";
import { createStore } from "zustand/vanilla";

interface ToastPlace {
  /** How many screens are shown whose upper end corner says what must always be seen. */
  atFoot: number;
  /** How many dialogs take the whole page. */
  choosing: number;
}

export const toastPlaceStore = createStore<ToastPlace>()(() => ({ atFoot: 0, choosing: 0 }));

function useCounted(name: keyof ToastPlace, isCounted: boolean): void {
  useLayoutEffect(() => {
    if (!isCounted) return;
    const add = (step: number) => toastPlaceStore.setState((state) => ({ ...state, [name]: state[name] + step }));
    add(1);
    return () => add(-1);
  }, [name, isCounted]);
}

/** Shows the messages at the foot of the start side while the component is there: an amount to collect is never covered. */
export const useToastsAtFoot = (): void => useCounted("atFoot", true);

/** Messages that stay until they are settled wait while this is so: there is nowhere to choose but under them. They are there again afterwards. */
export const useStayingToastsWait = (isChoosing: boolean): void => useCounted("choosing", isChoosing);
