import { type RefObject, useLayoutEffect } from "react";
import { shownElements, topDialog } from "../dialogs/topDialog";
import { floatingPlaceStore } from "../page/floatingPlace";

/** Where the cart's buttons begin: under its lines, or over those of a long order. */
const footOf = ({ children: [, ...blocks] }: HTMLElement): number =>
  Math.min(...blocks.map((block) => block.getBoundingClientRect().top));

/** Tells the style sheet what the messages lie over: the dialog on top, else the cart or an order, else the page. */
function placeColumn(column: HTMLElement): void {
  const surface = topDialog() ?? shownElements("[data-toasts]").at(-1);
  const at = surface ? (surface.dataset.toasts ?? "dialog") : "page";
  column.dataset.at = at;
  if (surface && at === "cart") column.style.setProperty("--cart-foot", `${footOf(surface)}px`);
}

/** Places the column anew with each message that comes or goes, and each dialog. */
export function useColumnPlace(column: RefObject<HTMLElement | null>, count: number): void {
  useLayoutEffect(() => {
    if (count === 0) return;

    const place = () => column.current && placeColumn(column.current);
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
