import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { keptMutationsStore } from "@/core/adminQueue/keptMutations";
import type { Notif } from "@/core/notify/notif";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn } from "@/ui/kit";
import { useGaps } from "@/ui/page/useGaps";
import { Message } from "@/ui/toasts";
import { useOfferedFeatures } from "../../layout/offeredFeatures";
import { canOpen } from "../../layout/pages";
import { KitchenTickets, useKitchenTickets } from "./KitchenTickets";
import { RefusedEdits } from "./RefusedEdits";

function Messages({ messages, onOpened }: { messages: readonly Notif[]; onOpened: () => void }) {
  const features = useOfferedFeatures();
  const list = useRef<HTMLUListElement>(null);
  const places = useGaps(messages, list);

  return (
    <ul ref={list} className="flex flex-col gap-2">
      {places.map(({ isGone, ...notif }) => (
        <li key={notif.id} className={cn(isGone && "invisible")}>
          <Message
            notif={notif}
            isLinked={notif.link !== undefined && canOpen(notif.link, features)}
            onOpened={onOpened}
          />
        </li>
      ))}
    </ul>
  );
}

/** What must not be forgotten, such as money to give back: counted here until it is noted or settled. */
export function ToSeeTo() {
  const [isOpen, setOpen] = useState(false);
  const messages = useStore(notifStore, (state) => state.notifs).filter(({ isWaiting }) => isWaiting);
  const tickets = useKitchenTickets();
  const edits = useStore(keptMutationsStore, (state) => state.kept);
  useEffect(() => void keptMutationsStore.getState().reload(), []);
  const count = messages.length + tickets.rows.length + edits.length;

  if (count === 0) {
    // Left open, it would come up by itself over a sale, with the next message.
    if (isOpen) setOpen(false);
    return null;
  }

  const isUrgent = tickets.rows.length > 0 || messages.some(({ type }) => type === "error");
  const text = tr("{{p0}} à voir", { p0: count });
  const close = () => setOpen(false);

  return (
    <>
      <button
        type="button"
        title={text}
        aria-label={text}
        onClick={() => setOpen(true)}
        className={cn(
          "focus-halo h-11 w-11 shrink-0 rounded-md text-center text-xs leading-4 font-bold transition-colors active:brightness-95",
          // Nothing moves when it comes: it stands where the app's icon is. A phone has none, and room in the strip.
          "sm:absolute sm:start-1.25 md:start-2.25 lg:start-3.25",
          isUrgent ? "bg-error-solid text-white" : "bg-warning-solid text-varno-green-900",
        )}
      >
        <span className="block text-base leading-4.5 tabular-nums">{count}</span>
        {tr("à voir")}
      </button>
      {isOpen && (
        <ModalShell title={tr("À voir")} onClose={close}>
          <div className="flex flex-col gap-6">
            {messages.length > 0 && <Messages messages={messages} onOpened={close} />}
            {tickets.rows.length > 0 && <KitchenTickets {...tickets} />}
            {edits.length > 0 && <RefusedEdits kept={edits} />}
          </div>
        </ModalShell>
      )}
    </>
  );
}
