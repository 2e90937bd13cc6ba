import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import type { Notif } from "@/core/notify/notif";
import { notifStore } from "@/core/notify/notifStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { keepAim } from "../keyboard";
import { ToastItem } from "./ToastItem";
import { useColumnPlace } from "./useColumnPlace";
import "./toasts.css";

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
      !notifs
        .slice(index + 1)
        .some(({ message, type, link }) => message === notif.message && type === notif.type && link === notif.link),
  );

/** The short messages, oldest first. The page between and beside them stays usable. */
export function ToastContainer({ canOpen = () => true }: ToastContainerProps) {
  // What waits names orders, and what it offers is for whoever signs in.
  const isLocked = useStore(staffLockStore, ({ locked }) => locked);
  const notifs = useStore(notifStore, (state) => state.notifs).filter(
    ({ about, isWaiting }) => !isWaiting && !(about && isLocked),
  );
  const column = useRef<HTMLDivElement>(null);
  useColumnPlace(column, notifs.length);
  // Under the cross of a message that has just left lies a button of the cart.
  useEffect(() => notifStore.subscribe(() => keepAim(column.current)), []);

  return (
    <div ref={column} className="toasts z-90">
      {withoutRepeats(notifs).map((notif) => (
        <ToastItem key={notif.id} notif={notif} isLinked={notif.link !== undefined && canOpen(notif.link)} />
      ))}
    </div>
  );
}
