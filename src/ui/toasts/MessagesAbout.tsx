import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { Notif } from "@/core/notify/notif";
import { notifStore } from "@/core/notify/notifStore";
import { keepAim } from "../keyboard";
import { Message } from "./ToastItem";

const waitingFor = (notifs: readonly Notif[], ids: readonly string[]): Notif[] =>
  notifs.filter(({ isWaiting, concerns = "" }) => isWaiting && ids.includes(concerns));

/**
 * What waits to be seen to of these orders or tables, for a dialog that takes their money: it lies over the header,
 * where all such messages are. It stands at the dialog's head.
 */
export function MessagesAbout({ ids }: { ids: readonly string[] }) {
  const notifs = useStore(
    notifStore,
    useShallow((state) => waitingFor(state.notifs, ids)),
  );
  const place = useRef<HTMLDivElement>(null);
  const key = ids.join();
  // A message that comes or goes moves the ways to pay.
  useEffect(() => {
    const countOf = (all: readonly Notif[]) => waitingFor(all, key.split(",")).length;

    return notifStore.subscribe((now, before) => {
      if (countOf(now.notifs) !== countOf(before.notifs)) keepAim(place.current?.parentElement);
    });
  }, [key]);

  return (
    // What scrolls has room under it for the till's floating buttons: without a message that would be all there is.
    <div ref={place} className="max-h-[40%] shrink-0 overflow-y-auto overscroll-contain empty:hidden">
      {notifs.map((notif) => (
        <div key={notif.id} className="px-4 pt-3">
          <Message notif={notif} isLinked={false} />
        </div>
      ))}
    </div>
  );
}
