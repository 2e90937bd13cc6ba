import { useLayoutEffect } from "react";
import { createStore } from "zustand/vanilla";

/** How many screens are shown whose upper end corner says what must always be seen. */
export const toastPlaceStore = createStore<{ atFoot: number }>()(() => ({ atFoot: 0 }));

/** Shows the messages at the foot of the start side while the component is there: an amount to collect is never covered. */
export function useToastsAtFoot(): void {
  useLayoutEffect(() => {
    toastPlaceStore.setState(({ atFoot }) => ({ atFoot: atFoot + 1 }));
    return () => toastPlaceStore.setState(({ atFoot }) => ({ atFoot: atFoot - 1 }));
  }, []);
}
