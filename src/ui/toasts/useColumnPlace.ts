import { type RefObject, useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";
import { floatingPlaceStore } from "../page/floatingPlace";

const GAP = 8;
/** The first line of an order, and a message below it. */
const CART_ROOM = 170;

interface Box {
  top: number;
  left: number;
  right: number;
}

interface Room {
  at: number;
  height: number;
}

/**
 * How far from the column's beginning the next message finds room: what has left may have been between two others. What
 * lies there by now is left free.
 */
export function freeRoom(taken: readonly Room[], height: number, covered = 0): number {
  let from = covered;

  for (const room of taken.toSorted((a, b) => a.at - b.at)) {
    if (room.at - from >= height + GAP) break;
    from = Math.max(from, room.at + room.height + GAP);
  }

  return from;
}

/** Where the dialog stands once it has come in: it grows a little on its way. */
function boxOf(dialog: HTMLElement): Box {
  const { top, left } = dialog.offsetParent?.getBoundingClientRect() ?? { top: 0, left: 0 };
  const start = left + dialog.offsetLeft;

  return {
    top: top + dialog.offsetTop - (dialog.offsetParent?.scrollTop ?? 0),
    left: start,
    right: start + dialog.offsetWidth,
  };
}

/** How far from the column's beginning a message stands. */
const ROOM = "--toast-at";
/** Where the column begins. */
const TOP = "--toasts-top";
/** How far from the page's end it stands beside the cross of a dialog. */
const END = "--toasts-end";
/** The cross, and some room around it. */
const CROSS = 64;

const messagesIn = (column: HTMLElement) => [...column.children].filter((child) => child instanceof HTMLElement);

const isWide = () => window.matchMedia("(width >= 48rem)").matches;

/** What the messages lie over: the dialog on top, else the cart beside the catalogue, else the page. */
const surfaceNow = (): HTMLElement =>
  topDialog() ?? (isWide() ? document.querySelector<HTMLElement>("[data-toasts=cart]") : null) ?? document.body;

/** Where the cart's buttons begin: under its lines, or over those of a long order. */
const cartFoot = ({ children: [, ...blocks] }: HTMLElement): number =>
  Math.min(...blocks.map((block) => block.getBoundingClientRect().top));

/** A new message finds a room, and keeps it: nobody presses the cross of the next one because one has left. */
function placeMessages(column: HTMLElement, surface: HTMLElement): void {
  const messages = messagesIn(column);

  const roomOf = (message: HTMLElement): Room[] => {
    const at = message.style.getPropertyValue(ROOM);
    return at ? [{ at: Number.parseFloat(at), height: message.offsetHeight }] : [];
  };

  const rooms = messages.flatMap(roomOf);
  // A sale that waits to be taken up again makes the cart's foot higher, and the messages there keep their room.
  const isInCart = column.dataset.at === "cart";
  const grown = isInCart ? Number.parseFloat(column.style.getPropertyValue(TOP)) + GAP - cartFoot(surface) : 0;

  for (const message of messages) {
    if (roomOf(message).length > 0) continue;
    message.style.setProperty(ROOM, `${freeRoom(rooms, message.offsetHeight, Math.max(0, grown))}px`);
    rooms.push(...roomOf(message));
  }
}

/** Tells the style sheet where the column is. */
function placeColumn(column: HTMLElement, surface: HTMLElement): void {
  const { toasts = "" } = surface.dataset;
  const foot = toasts === "cart" ? cartFoot(surface) : 0;
  // On a low screen the first line has no room above them.
  const isLow = toasts === "cart" && foot - surface.getBoundingClientRect().top < CART_ROOM;
  const isTitle = surface !== document.body && (toasts === "" || (toasts === "foot" && !isWide()));
  column.dataset.at = isLow ? "cart-head" : isTitle ? "title" : toasts;
  if (toasts) column.style.setProperty(TOP, `${isLow ? GAP : Math.max(GAP, foot - GAP)}px`);
  else column.style.removeProperty(TOP);

  if (column.dataset.at === "title") {
    const { top, right } = boxOf(surface);
    column.style.setProperty(TOP, `${Math.max(GAP, top - GAP)}px`);
    column.style.setProperty(END, `${window.innerWidth - right + CROSS}px`);
  }

  // As wide as it is here, they may have other heights.
  for (const message of messagesIn(column)) message.style.removeProperty(ROOM);
  placeMessages(column, surface);
}

/** Places the column of messages, and each message in it. None moves while it stands, unless a dialog comes or goes. */
export function useColumnPlace(column: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = column.current;
    if (!element) return;

    let surface: HTMLElement | undefined;
    const place = () => surface && placeColumn(element, surface);
    const sizes = new ResizeObserver(place);

    const look = () => {
      const before = surface;
      surface = element.firstChild ? surfaceNow() : undefined;
      if (surface && surface === before) return placeMessages(element, surface);

      if (before) sizes.unobserve(before);
      if (surface) sizes.observe(surface);
      place();
    };

    const messages = new MutationObserver(look);
    messages.observe(element, { childList: true });
    // So dialogs and pages say that they have come or are about to go.
    const unsubscribe = floatingPlaceStore.subscribe(() => queueMicrotask(look));
    window.addEventListener("resize", place);

    return () => {
      messages.disconnect();
      sizes.disconnect();
      unsubscribe();
      window.removeEventListener("resize", place);
    };
  }, [column]);
}
