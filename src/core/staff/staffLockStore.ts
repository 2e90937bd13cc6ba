import { createStore } from "zustand/vanilla";
import { closeOwnerAccess } from "@/core/access/ownerAccess";
import { keptKey, storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";

const KEY = keptKey("caisse_staff_locked");
const UNKNOWN_KEY = keptKey("caisse_staff_unknown");

interface StaffLockState {
  /** The till asks who is there before it shows anything else. Survives a restart. */
  locked: boolean;
  /**
   * The session may be somebody else's than whoever was there last: the till does not open by itself, as it does where
   * nobody has a PIN.
   */
  isUnknown: boolean;
  lock: () => void;
  unlock: () => void;
}

const lockOfMember = (): string => `by ${authStore.getState().user?.id}`;

export const staffLockStore = createStore<StaffLockState>()((set) => ({
  locked: storage.get(KEY) === "1",
  isUnknown: storage.get(UNKNOWN_KEY) === "1",
  lock: () => {
    // The other windows hear of each write by itself: first whose lock it is, then what the next page goes by.
    storage.set(KEY, lockOfMember());
    storage.set(KEY, "1");
    closeOwnerAccess();
    set({ locked: true });
  },
  unlock: () => {
    storage.remove(KEY);
    storage.remove(UNKNOWN_KEY);
    set({ locked: false, isUnknown: false });
  },
}));

/** For the page that comes after this one. */
export function lockAsUnknown(): void {
  storage.set(KEY, "1");
  storage.set(UNKNOWN_KEY, "1");
}

/** Calls back when whoever works in this window has locked the till in another one. A colleague's lock is their own. */
export const onLockElsewhere = (callback: () => void): void =>
  globalThis.addEventListener?.("storage", ({ key, newValue }) => {
    if (key === KEY && newValue === lockOfMember()) callback();
  });
