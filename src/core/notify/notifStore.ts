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
   * What must not be forgotten, such as the order whose money is in doubt: the toast stays until it is closed or
   * settled.
   */
  about?: string;
  /** What a person can do about it at once. */
  action?: { label: string; run: () => void };
  /** A person has closed it, or pressed its action. */
  onClosed?: () => void;
}

interface NotifState {
  notifs: Notif[];
  addNotif: (
    message: string,
    type?: NotifKind,
    options?: Pick<Notif, "link" | "about" | "action" | "onClosed">,
  ) => void;
  removeNotif: (id: string) => void;
  /** Closes what was said about something that is settled now. */
  settleNotif: (about: string) => void;
}

const TOAST_MS = 3500;
const LINKED_TOAST_MS = 7000;
/** Slow enough to read while a customer talks: a long error says what to do next, and is shown only once. */
const READING_MS_PER_CHARACTER = 50;

/** The short messages that any code may post; the frame of the application shows them. */
export const notifStore = createStore<NotifState>()((set, get) => ({
  notifs: [],
  addNotif: (message, type = "info", options) => {
    const id = uuid();
    const { link, about, action, onClosed } = options ?? {};
    if (about) get().settleNotif(about);
    set((state) => ({
      notifs: [
        ...state.notifs,
        {
          id,
          message,
          type,
          ...(link ? { link } : {}),
          ...(about ? { about } : {}),
          ...(action ? { action } : {}),
          ...(onClosed ? { onClosed } : {}),
        },
      ],
    }));
    if (about) return;
    const shownMs = Math.max(
      link ? LINKED_TOAST_MS : TOAST_MS,
      type === "error" ? message.length * READING_MS_PER_CHARACTER : 0,
    );

    setTimeout(() => get().removeNotif(id), shownMs);
  },
  removeNotif: (id) => {
    get()
      .notifs.find((notif) => notif.id === id)
      ?.onClosed?.();
    set((state) => ({ notifs: state.notifs.filter((notif) => notif.id !== id) }));
  },
  settleNotif: (about) => set((state) => ({ notifs: state.notifs.filter((notif) => notif.about !== about) })),
}));

export const toast: NotifState["addNotif"] = (message, type, options) =>
  notifStore.getState().addNotif(message, type, options);
