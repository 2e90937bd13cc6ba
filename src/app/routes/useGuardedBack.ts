import { useLayoutEffect, useRef } from "react";
import { useLocation } from "react-router";
import { pressEscape, wayBack } from "@/ui/dialogs/wayBack";
import { pageNumber } from "@/ui/page/useBack";
import { guardedNavigate, mayLeave, noteFreeWay } from "@/ui/unsaved/unsavedChangesStore";

/** A table's own page, which looks like the register. */
const TABLE = /^#\/tables\/(?!bills\b)/;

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

  // From the first page of a window "Back" leaves the till, and nothing here would hear of it: before anything can be
  // open there, the page comes a second time. At a touch, for a browser passes by what came without one.
  useLayoutEffect(() => {
    const repeatFirstPage = () => {
      if (pageNumber() !== 0) return;
      current.current = 1;
      window.history.pushState({ ...window.history.state, idx: 1 }, "");
    };

    window.addEventListener("pointerup", repeatFirstPage, true);
    return () => window.removeEventListener("pointerup", repeatFirstPage, true);
  }, []);

  // Before the router listens: effects of its content run first.
  useLayoutEffect(() => {
    let onReturn: (() => void) | undefined;

    /** What is done instead of leaving, once the browser is back; undefined where it may leave. */
    const insteadOf = (next: number | null, steps: number): (() => void) | undefined => {
      const close = steps < 0 ? wayBack() : undefined;
      if (close) return close;

      // The copy of a field would lie over the next page, or over the question. Leaving it may save what was typed.
      if (document.querySelector("[data-keyboard-editor]")) pressEscape();
      if (mayLeave()) return undefined;

      const { hash } = window.location;

      return () =>
        guardedNavigate(() => {
          if (next === null) window.location.hash = hash;
          else window.history.go(steps);
        });
    };

    const onPopState = (event: PopStateEvent) => {
      const next = pageNumber();
      const steps = next === null ? 1 : next - current.current;
      if (!onReturn && steps !== 0) onReturn = insteadOf(next, steps);

      if (!onReturn) {
        if (steps >= 0 || next === 0 || !TABLE.test(window.location.hash)) return noteFreeWay();
        // Whoever presses once too often would ring up the next dish on the bill of a table that they have left.
        event.stopImmediatePropagation();
        return window.history.back();
      }

      event.stopImmediatePropagation();
      // Again after a quick second press: the browser forgets then that it was on its way.
      if (steps !== 0) return window.history.go(-steps);

      const goOn = onReturn;
      onReturn = undefined;
      goOn();
    };

    window.addEventListener("popstate", onPopState, true);
    return () => window.removeEventListener("popstate", onPopState, true);
  }, []);
}
