import { useLayoutEffect } from "react";
import { createStore } from "zustand/vanilla";

/** Room that a screen needs for itself where the till's own buttons float, as CSS lengths. */
export interface FloatingPlace {
  /** At the end side, such as a column of its own. */
  end?: string;
  bottom?: string;
  /** What is shown lies over the whole page, navigation included. */
  coversPage?: boolean;
  /** What is shown at the end side leaves the page's navigation no room beside it. */
  coversNavigation?: boolean;
  /** Wherever the buttons went, they would lie on others. */
  isFull?: boolean;
}

interface FloatingPlaces {
  /** The page's first, then those of the dialogs that cover it. */
  places: readonly FloatingPlace[];
}

export const floatingPlaceStore = createStore<FloatingPlaces>()(() => ({ places: [] }));

/** Keeps the floating buttons off a part of the screen while the component is shown. The latest one shown decides. */
export function useFloatingPlace({
  end = "0px",
  bottom = "0px",
  coversPage = false,
  coversNavigation = false,
  isFull = false,
}: FloatingPlace = {}): void {
  useLayoutEffect(() => {
    const place = { end, bottom, coversPage, coversNavigation, isFull };
    floatingPlaceStore.setState(({ places }) => ({ places: [...places, place] }));
    return () => floatingPlaceStore.setState(({ places }) => ({ places: places.filter((other) => other !== place) }));
  }, [end, bottom, coversPage, coversNavigation, isFull]);
}
