import { useLayoutEffect, useRef } from "react";
import { useLocation } from "react-router";
import { pageNumber } from "@/ui/page/useBack";
import { guardedNavigate, mayLeave, noteFreeWay } from "@/ui/unsaved/unsavedChangesStore";

/**
 * "Back" of the browser or of the phone, and every change of the address past the router, asks about pending edits
 * too. The browser has gone by then: it is brought back, and goes again once the person has agreed.
 */
export function useGuardedBack(): void {
  const location = useLocation();
  const current = useRef(0);
  useLayoutEffect(() => {
    const number = pageNumber() ?? current.current + 1;
    if (pageNumber() === null) window.history.replaceState({ ...window.history.state, idx: number }, "");
    current.current = number;
  }, [location]);
  // Before the router listens: effects of its content run first.
  useLayoutEffect(() => {
    let isReturning = false;

    const onPopState = (event: PopStateEvent) => {
      if (isReturning) {
        isReturning = false;
        event.stopImmediatePropagation();
        return;
      }

      if (mayLeave()) return noteFreeWay();

      const next = pageNumber();
      const steps = next === null ? 1 : next - current.current;
      if (steps === 0) return;

      event.stopImmediatePropagation();
      const { hash } = window.location;
      isReturning = true;
      window.history.go(-steps);
      guardedNavigate(() => {
        if (next === null) window.location.hash = hash;
        else window.history.go(steps);
      });
    };

    window.addEventListener("popstate", onPopState, true);
    return () => window.removeEventListener("popstate", onPopState, true);
  }, []);
}
