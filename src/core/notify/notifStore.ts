import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";

export type NotifKind = "info" | "success" | "warning" | "error";

export interface Notif {
  id: string;
  message: string;
  type: NotifKind;
  /** A path of the application that the toast opens when pressed. */
  link?: string;
}

interface NotifState {
  notifs: Notif[];
  addNotif: (message: string, type?: NotifKind, options?: { link?: string }) => void;
  removeNotif: (id: string) => void;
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
    const link = options?.link;
    set((state) => ({ notifs: [...state.notifs, { id, message, type, ...(link ? { link } : {}) }] }));
    const shownMs = Math.max(link ? LINKED_TOAST_MS : TOAST_MS, type === "error" ? message.length * READING_MS_PER_CHARACTER : 0);
    setTimeout(() => get().removeNotif(id), shownMs);
  },
  removeNotif: (id) => set((state) => ({ notifs: state.notifs.filter((notif) => notif.id !== id) })),
}));
