import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import type { NotifKind } from "@/core/notify/notifStore";

interface AdminNotif {
  id: string;
  message: string;
  type: NotifKind;
}

interface AdminNotifState {
  notifs: AdminNotif[];
  addNotif: (message: string, type?: NotifKind) => void;
  removeNotif: (id: string) => void;
}

const TOAST_MS = 3500;

/** The short messages of the menu administration, for whatever application it stands in. */
export const adminNotifStore = createStore<AdminNotifState>()((set, get) => ({
  notifs: [],
  addNotif: (message, type = "info") => {
    const id = uuid();
    set((state) => ({ notifs: [...state.notifs, { id, message, type }] }));
    setTimeout(() => get().removeNotif(id), TOAST_MS);
  },
  removeNotif: (id) => set((state) => ({ notifs: state.notifs.filter((notif) => notif.id !== id) })),
}));
