import { useEffect, useSyncExternalStore } from "react";
import type { LazyComponent } from "./lazyComponent";

/** What is known of the component now; asks for its code. A new `attempt` asks again after a failure. */
export function useLazyComponent<Props>(component: LazyComponent<Props>, attempt = 0) {
  useEffect(() => void component.load(), [component, attempt]);
  return useSyncExternalStore(component.subscribe, component.getState);
}
