import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";

export type NotifKind = "info" | "success" | "warning" | "error";

export interface Notif {
  id: string;
  message: string;
  type: NotifKind;
  /** A path of the application that the toast opens when pressed. */
  link?: string;
  /**
   * What must not be forgotten, such as the order whose money is in doubt: once it has been shown, it waits in the
   * page's header until somebody notes it there, or it is settled.
   */
  about?: string;
  /** It has been shown: the header counts it. */
  isWaiting?: boolean;
  /** When it was said: it may wait for hours. */
  at: number;
  /** What it says is overtaken by the next word on this, and gone when that is settled. It leaves by itself too. */
  topic?: string;
  /** What a person can do about it at once. */
  action?: { label: string; run: () => void };
  /** A person has noted it, or pressed its action. */
  onClosed?: () => void;
}

interface NotifState {
  notifs: Notif[];
  addNotif: (
    message: string,
    type?: NotifKind,
    options?: Pick<Notif, "link" | "about" | "topic" | "action" | "onClosed">,
  ) => void;
  /** Its time is over, or somebody has closed it: what must not be forgotten waits from now on. */
  leaveNotif: (id: string) => void;
  removeNotif: (id: string) => void;
  /** Closes what was said about something that is settled now. */
  settleNotif: (subject: string) => void;
}

const TOAST_MS = 3500;
const LINKED_TOAST_MS = 7000;
/** A confirmation that was there long enough: its link alone keeps it up, and the next message takes its place. */
let readConfirmation: string | undefined;
/** Slow enough to read while a customer talks: a long error says what to do next, and is shown only once. */
const READING_MS_PER_CHARACTER = 50;

const asWaiting = (notif: Notif): Notif => (notif.about ? { ...notif, isWaiting: true } : notif);

/** The short messages that any code may post; the frame of the application shows them. */
export const notifStore = createStore<NotifState>()((set, get) => ({
  notifs: [],
  addNotif: (message, type = "info", options) => {
    const id = uuid();
    const { link, about, topic, action, onClosed } = options ?? {};
    const subject = about ?? topic;
    if (subject) get().settleNotif(subject);
    set((state) => ({
      notifs: [
        // Of what waits anyway, only the latest lies over the page.
        ...state.notifs
          .filter((notif) => notif.id !== readConfirmation)
          .map((notif) => (about ? asWaiting(notif) : notif)),
        {
          id,
          message,
          type,
          at: Date.now(),
          ...(link ? { link } : {}),
          ...(about ? { about } : {}),
          ...(topic ? { topic } : {}),
          ...(action ? { action } : {}),
          ...(onClosed ? { onClosed } : {}),
        },
      ],
    }));
    const shownMs = Math.max(
      link || action || about ? LINKED_TOAST_MS : TOAST_MS,
      type === "error" || type === "warning" ? message.length * READING_MS_PER_CHARACTER : 0,
    );

    setTimeout(() => get().leaveNotif(id), shownMs);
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
  settleNotif: (subject) =>
    set((state) => ({ notifs: state.notifs.filter(({ about, topic }) => about !== subject && topic !== subject) })),
}));

export const toast: NotifState["addNotif"] = (message, type, options) =>
  notifStore.getState().addNotif(message, type, options);
