import { type RefObject, useEffect, useRef } from "react";

/** Whether the component is still on the screen: for whoever gets an answer after it may have been closed. */
export function useIsShown(): Readonly<RefObject<boolean>> {
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;

    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
