import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { type Notif, notifStore } from "@/core/notify/notifStore";
import { keepAim } from "../keyboard";
import { cn } from "../kit/cn";
import { ToastItem } from "./ToastItem";
import { toastPlaceStore } from "./toastPlace";
import { useColumnTop } from "./useColumnTop";

interface ToastContainerProps {
  /** Whether a message's link leads to a screen that is there. */
  canOpen?: (link: string) => boolean;
}

/**
 * What is said again while it still stands is shown once, at its newest place: a pile of one error would cover the
 * page.
 */
const withoutRepeats = (notifs: readonly Notif[]): Notif[] =>
  notifs.filter(
    (notif, index) =>
      notif.about !== undefined ||
      !notifs
        .slice(index + 1)
        .some(({ message, type, link }) => message === notif.message && type === notif.type && link === notif.link),
  );

/** The short messages, oldest first. The page between and beside them stays usable. */
export function ToastContainer({ canOpen = () => true }: ToastContainerProps) {
  const doStayingWait = useStore(toastPlaceStore, ({ fullPageDialogs }) => fullPageDialogs > 0);
  const notifs = useStore(notifStore, (state) => state.notifs).filter(
    ({ about }) => about === undefined || !doStayingWait,
  );
  const isAtFoot = useStore(toastPlaceStore, ({ screensWithCorner }) => screensWithCorner > 0);
  const column = useRef<HTMLDivElement>(null);
  useColumnTop(column, notifs.length > 0);
  // The cross of a message that has just left lies over what empties the cart.
  useEffect(() => notifStore.subscribe(() => keepAim(column.current)), []);

  return (
    <div
      ref={column}
      className={cn(
        "pointer-events-none fixed top-(--toasts-top) end-4 z-90 flex w-[min(340px,calc(100vw-32px))] flex-col gap-2",
        isAtFoot && "md:start-8 md:end-auto md:top-auto md:bottom-[calc(var(--covered-bottom,0px)+32px)]",
      )}
    >
      {withoutRepeats(notifs).map((notif) => (
        <ToastItem key={notif.id} notif={notif} isLinked={notif.link !== undefined && canOpen(notif.link)} />
      ))}
    </div>
  );
}
