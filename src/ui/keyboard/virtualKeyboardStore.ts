import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";

const KEY = "caisse_virtual_keyboard";

interface VirtualKeyboardState {
  /** What somebody chose for this device. */
  visible: boolean;
  /** Whether what lies on top has a field to type into: on a pad of digits the keyboard would only cover the pad. */
  hasField: boolean;
  toggle: () => void;
  setVisible: (visible: boolean) => void;
}

function read(): boolean {
  try {
    // oxlint-disable-next-line no-restricted-globals -- a storage that cannot be read is reported here, not passed over
    return localStorage.getItem(KEY) === "true";
  } catch (error) {
    reportError("virtualKeyboardStore:read", error);
    return false;
  }
}

function persist(visible: boolean) {
  try {
    // oxlint-disable-next-line no-restricted-globals -- the same for a refused write
    localStorage.setItem(KEY, String(visible));
  } catch (error) {
    reportError("virtualKeyboardStore:persist", error);
  }
}

/** The keyboard drawn by the till. */
export const virtualKeyboardStore = createStore<VirtualKeyboardState>()((set, get) => ({
  visible: read(),
  hasField: true,
  toggle: () => get().setVisible(!get().visible),
  setVisible: (visible) => {
    persist(visible);
    set({ visible });
  },
}));

/** Whether it is on the screen. */
export const isKeyboardShown = ({ visible, hasField }: VirtualKeyboardState): boolean => visible && hasField;
