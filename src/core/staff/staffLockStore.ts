import { createStore } from "zustand/vanilla";
import { closeOwnerAccess } from "@/core/access/ownerAccess";
import { keptKey, storage } from "@/core/lib/storage";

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
  /** Somebody was typing here when another window was locked: it waits under the lock for them. */
  hasEdits: boolean;
  lock: () => void;
  unlock: () => void;
}

/** Asks the page that comes after this one who is there. This one stays open: a last report is still read there. */
export function lockNextStart(): void {
  storage.set(KEY, "1");
  closeOwnerAccess();
}

export const staffLockStore = createStore<StaffLockState>()((set) => ({
  locked: storage.get(KEY) === "1",
  isUnknown: storage.get(UNKNOWN_KEY) === "1",
  hasEdits: false,
  lock: () => {
    lockNextStart();
    set({ locked: true });
  },
  unlock: () => {
    storage.remove(KEY);
    storage.remove(UNKNOWN_KEY);
    set({ locked: false, isUnknown: false, hasEdits: false });
  },
}));

/** As `lockNextStart`, and the till does not open by itself. */
export function lockAsUnknown(): void {
  lockNextStart();
  storage.set(UNKNOWN_KEY, "1");
}

/** Calls back when the till is locked in another window: its screen has one person before it, whatever is open. */
export const onLockElsewhere = (callback: () => void): void =>
  globalThis.addEventListener?.("storage", ({ key, newValue }) => {
    if (key === KEY && newValue === "1") callback();
  });
