import { type RefObject, useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";
import { floatingPlaceStore } from "../page/floatingPlace";

/** Where the cart's buttons begin: under its lines, or over those of a long order. */
const footOf = ({ children: [, ...blocks] }: HTMLElement): number =>
  Math.min(...blocks.map((block) => block.getBoundingClientRect().top));

/** Tells the style sheet what the messages lie over: the dialog on top, else the cart, else the page. */
export function useColumnPlace(column: RefObject<HTMLElement | null>, count: number): void {
  useLayoutEffect(() => {
    if (count === 0) return;

    const place = () => {
      const dialog = topDialog();
      const cart = document.querySelector<HTMLElement>("[data-toasts=cart]");
      if (!column.current) return;

      column.current.dataset.at = dialog ? (dialog.dataset.toasts ?? "dialog") : cart ? "cart" : "page";
      if (cart) column.current.style.setProperty("--cart-foot", `${footOf(cart)}px`);
    };

    place();
    // So dialogs and pages say that they have come or are about to go.
    const unsubscribe = floatingPlaceStore.subscribe(() => queueMicrotask(place));
    window.addEventListener("resize", place);

    return () => {
      unsubscribe();
      window.removeEventListener("resize", place);
    };
  }, [column, count]);
}
