import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { keepNotifs } from "./keptNotifs";
import type { Notif, NotifKind, NotifOptions, NotifState } from "./notif";

const TOAST_MS = 3500;
const LINKED_TOAST_MS = 7000;
/** By then nobody reads it any more, though nobody has pressed anything either. */
const UNPRESSED_MS = 20_000;
/** A confirmation that was there long enough: its link alone keeps it up, and the next message takes its place. */
let readConfirmation: string | undefined;
/** Slow enough to read while a customer talks: a long error says what to do next, and is shown only once. */
const READING_MS_PER_CHARACTER = 50;

/** Who stands at the table sees its dishes turn to "Envoyé": words about it would only lie over the next ones. */
const isSeenThere = (type: NotifKind, { link, about }: NotifOptions): boolean =>
  type === "success" && !about && link !== undefined && globalThis.location.hash === `#${link}`;

const asWaiting = (notif: Notif): Notif => (notif.about ? { ...notif, isWaiting: true } : notif);

/** After the press has done its work: it may have been meant for what the message covers. */
function atNextPressAfter(ms: number, run: () => void): void {
  const heard = new AbortController();
  const from = performance.now() + ms;

  const end = () => {
    if (performance.now() < from) return;
    heard.abort();
    setTimeout(run);
  };

  for (const type of ["click", "keydown"] as const)
    globalThis.addEventListener(type, end, { capture: true, signal: heard.signal });
}

/** The short messages that any code may post; the frame of the application shows them. */
export const notifStore = createStore<NotifState>()((set, get) => ({
  notifs: [],
  addNotif: (message, type = "info", options = {}) => {
    const id = uuid();
    const { link, about, topic, action, untilPressed = false } = options;
    const subject = about ?? topic;
    if (subject) get().settleNotif(subject);
    if (isSeenThere(type, options)) return;

    set((state) => ({
      notifs: [
        // Of what waits anyway, only the latest lies over the page, and what a hand counts by.
        ...state.notifs
          .filter((notif) => notif.id !== readConfirmation)
          .map((notif) => (about && !notif.untilPressed ? asWaiting(notif) : notif)),
        { id, message, type, at: Date.now(), ...options },
      ],
    }));
    const shownMs = Math.max(
      link || action || about ? LINKED_TOAST_MS : TOAST_MS,
      type === "error" || type === "warning" ? message.length * READING_MS_PER_CHARACTER : 0,
      untilPressed ? UNPRESSED_MS : 0,
    );
    const leave = () => get().leaveNotif(id);

    setTimeout(leave, shownMs);
    if (untilPressed) atNextPressAfter(TOAST_MS, leave);
    if (about || type !== "success" || !link) return;

    setTimeout(() => {
      if (get().notifs.at(-1)?.id === id) readConfirmation = id;
      else get().removeNotif(id);
    }, TOAST_MS);
  },
  leaveNotif: (id) => {
    if (get().notifs.some((notif) => notif.id === id && notif.about))
      set((state) => ({ notifs: state.notifs.map((notif) => (notif.id === id ? asWaiting(notif) : notif)) }));
    else get().removeNotif(id);
  },
  removeNotif: (id) => {
    get()
      .notifs.find((notif) => notif.id === id)
      ?.onClosed?.();
    set((state) => ({ notifs: state.notifs.filter((notif) => notif.id !== id) }));
  },
  settleNotif: (subject) => {
    const left = get().notifs.filter(({ about, topic }) => about !== subject && topic !== subject);
    if (left.length < get().notifs.length) set({ notifs: left });
  },
}));

keepNotifs(notifStore);

export const toast: NotifState["addNotif"] = (message, type, options) =>
  notifStore.getState().addNotif(message, type, options);

/**
 * Whether this waits to be seen to already, in these words where they matter. What the till finds again at every look
 * comes over the page once.
 */
export const isTold = (subject: string, words?: string): boolean =>
  notifStore.getState().notifs.some(({ about, message }) => about === subject && message === (words ?? message));

/**
 * Says in one message what happens many times in a row, as after an outage: with what it lists already, as long as it
 * has not been noted.
 */
export function toastAll(
  items: readonly string[],
  say: (items: string[]) => string,
  type: NotifKind,
  options: NotifOptions,
): void {
  const subject = options.about ?? options.topic;
  const known = notifStore.getState().notifs.find(({ about, topic }) => (about ?? topic) === subject);
  const all = [...new Set([...(known?.items ?? []), ...items])];
  toast(say(all), type, { ...options, items: all });
}
