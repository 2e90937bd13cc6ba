import { createStore } from "zustand/vanilla";
import { storage } from "@/core/lib/storage";

const KEY = "caisse_staff_locked";

interface StaffLockState {
  /** The till asks who is there before it shows anything else. Survives a restart. */
  locked: boolean;
  lock: () => void;
  unlock: () => void;
}

export const staffLockStore = createStore<StaffLockState>()((set) => ({
  locked: storage.get(KEY) === "1",
  lock: () => {
    storage.set(KEY, "1");
    set({ locked: true });
  },
  unlock: () => {
    storage.remove(KEY);
    set({ locked: false });
  },
}));
