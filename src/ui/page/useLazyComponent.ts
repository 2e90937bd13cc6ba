import { useEffect, useSyncExternalStore } from "react";
import type { LazyComponent } from "./lazyComponent";

/** What is known of the component now; asks for its code. */
export function useLazyComponent<Props>(component: LazyComponent<Props>) {
  useEffect(() => void component.load(), [component]);
  return useSyncExternalStore(component.subscribe, component.getState);
}
