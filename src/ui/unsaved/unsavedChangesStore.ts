import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";

export interface UnsavedGuard {
  /** Read at the moment the question is asked. */
  readonly message: string;
  onSave: () => Promise<void>;
  onDiscard: () => void;
}

export type UnsavedAnswer = "save" | "discard" | null;

interface PendingConfirmation {
  message: string;
  answer: (answer: UnsavedAnswer) => void;
}

interface UnsavedChangesState {
  guard: UnsavedGuard | null;
  pendingConfirmation: PendingConfirmation | null;
  setGuard: (guard: UnsavedGuard | null) => void;
  guardedNavigate: (navigate: () => void) => Promise<void>;
  resolvePendingConfirmation: (answer: UnsavedAnswer) => void;
}

/** The form with pending edits, if there is one, and the question that leaving it asks. */
export const unsavedChangesStore = createStore<UnsavedChangesState>()((set, get) => ({
  guard: null,
  pendingConfirmation: null,
  setGuard: (guard) => set({ guard }),
  guardedNavigate: async (navigate) => {
    const { guard, resolvePendingConfirmation } = get();
    if (!guard) {
      navigate();
      return;
    }
    resolvePendingConfirmation(null);
    const answer = await new Promise<UnsavedAnswer>((resolve) => {
      set({ pendingConfirmation: { message: guard.message, answer: resolve } });
    });
    if (!answer) return;
    if (answer === "save") await guard.onSave();
    else guard.onDiscard();
    navigate();
  },
  resolvePendingConfirmation: (answer) => {
    const pending = get().pendingConfirmation;
    if (!pending) return;
    set({ pendingConfirmation: null });
    pending.answer(answer);
  },
}));

/** Leaves the screen now, or after the person has said what becomes of the pending edits. */
export function guardedNavigate(navigate: () => void): void {
  unsavedChangesStore
    .getState()
    .guardedNavigate(navigate)
    .catch((error: unknown) => reportError("unsavedChanges:navigate", error));
}
