import { useLayoutEffect, useRef } from "react";
import { useLocation } from "react-router";
import { pressEscape, wayBack } from "@/ui/dialogs/wayBack";
import { pageNumber } from "@/ui/page/useBack";
import { guardedNavigate, mayLeave, noteFreeWay } from "@/ui/unsaved/unsavedChangesStore";

const stay = () => {};

/**
 * "Back" of the browser or of the phone closes what is open before it leaves the page. It asks about pending edits too,
 * as does every change of the address past the router. The browser has gone by then: it is brought back first, and goes
 * again once the person has agreed.
 *
 * The till's own ways back come by here as well: who goes one of them has closed what was open.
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
    let onReturn: (() => void) | undefined;

    const onPopState = (event: PopStateEvent) => {
      const next = pageNumber();
      const steps = next === null ? 1 : next - current.current;

      if (onReturn && steps === 0) {
        event.stopImmediatePropagation();
        const goOn = onReturn;
        onReturn = undefined;
        return goOn();
      }

      // The copy of a field would lie over the next page, or over the question. Leaving it may save what was typed.
      const isTyping = document.querySelector("[data-keyboard-editor]") !== null;
      if (isTyping) pressEscape();
      const close = steps < 0 ? (isTyping ? stay : wayBack()) : undefined;
      if (!close && mayLeave()) return noteFreeWay();

      event.stopImmediatePropagation();
      const { hash } = window.location;

      const ask = () =>
        guardedNavigate(() => {
          if (next === null) window.location.hash = hash;
          else window.history.go(steps);
        });

      onReturn = close ?? ask;
      window.history.go(-steps);
    };

    window.addEventListener("popstate", onPopState, true);
    return () => window.removeEventListener("popstate", onPopState, true);
  }, []);
}
