import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";

/** The form is being saved already, by its own button. */
export const STILL_SAVING = "still saving";
/** What a guard saves with meanwhile. */
export const stillSaving = async () => STILL_SAVING;

export interface UnsavedGuard {
  /** Read at the moment the question is asked. */
  readonly message: string;
  /** False: it can only be gone on with, or dropped. */
  readonly canSave?: boolean;
  /**
   * False, or a failure: something could not be saved, and nobody leaves. `STILL_SAVING`: they leave once that is done.
   */
  onSave: () => Promise<unknown>;
  onDiscard: () => void;
}

export type UnsavedAnswer = "save" | "discard" | null;

interface PendingConfirmation {
  message: string;
  canSave: boolean;
  answer: (answer: UnsavedAnswer) => void;
}

interface UnsavedChangesState {
  guard: UnsavedGuard | null;
  pendingConfirmation: PendingConfirmation | null;
  setGuard: (guard: UnsavedGuard | null) => void;
  /** For one of several forms on a screen: they are saved or dropped together. Gives back what takes it out again. */
  joinGuard: (guard: UnsavedGuard) => () => void;
  guardedNavigate: (navigate: () => void) => Promise<void>;
  resolvePendingConfirmation: (answer: UnsavedAnswer) => void;
}

/** A navigation that was agreed to is through by then, also one that the browser does in its own time. */
const LEAVING_MS = 500;
let leavingUntil = 0;

/** Whether the address may change now without a question: nothing is edited, or the person has answered it. */
export const mayLeave = (): boolean => unsavedChangesStore.getState().guard === null || Date.now() < leavingUntil;

/** Counts the ways that the person chose: during a slow save, they may choose another one. */
let latestWay = 0;
/** The person goes elsewhere, and is asked nothing: no way that still waits for its save is taken any more. */
export const noteFreeWay = (): void => void (latestWay += 1);

/** All forms with pending edits as one. The latest one asks the question. */
const together = (guards: readonly UnsavedGuard[]): UnsavedGuard | null =>
  guards.length < 2
    ? (guards[0] ?? null)
    : {
        get message() {
          return guards.at(-1)?.message ?? "";
        },
        get canSave() {
          return guards.every((guard) => guard.canSave !== false);
        },
        onSave: async () => {
          const answers = await Promise.all(guards.map((guard) => guard.onSave()));
          return !answers.includes(false) && (answers.includes(STILL_SAVING) ? STILL_SAVING : true);
        },
        onDiscard: () => guards.forEach((guard) => guard.onDiscard()),
      };

/** The form with pending edits, if there is one, and the question that leaving it asks. */
export const unsavedChangesStore = createStore<UnsavedChangesState>()((set, get) => {
  let joined: readonly UnsavedGuard[] = [];
  let shared: UnsavedGuard | null = null;

  /** Who left while edits were being saved, also by the form's own button, is not asked about them afterwards. */
  const endNeedlessQuestion = () => {
    if (!get().guard) get().resolvePendingConfirmation("discard");
  };

  const share = (guards: readonly UnsavedGuard[]) => {
    joined = guards;
    shared = together(guards);
    set({ guard: shared });
  };

  return {
    guard: null,
    pendingConfirmation: null,
    setGuard: (guard) => set({ guard }),
    joinGuard: (guard) => {
      share([...joined, guard]);

      return () => {
        const left = joined.filter((other) => other !== guard);
        // Another form may have taken over meanwhile: its edits stay protected.
        if (get().guard === shared) share(left);
        else joined = left;
        endNeedlessQuestion();
      };
    },
    guardedNavigate: async (navigate) => {
      const { guard, resolvePendingConfirmation } = get();

      if (!guard) {
        noteFreeWay();
        navigate();
        return;
      }

      resolvePendingConfirmation(null);
      latestWay += 1;
      const way = latestWay;
      const answer = await new Promise<UnsavedAnswer>((resolve) => {
        const { message, canSave = true } = guard;
        set({ pendingConfirmation: { message, canSave, answer: resolve } });
      });

      if (!answer) return;

      const saved = answer === "save" ? await guard.onSave() : guard.onDiscard();
      if (saved === false) return;

      if (way !== latestWay) {
        endNeedlessQuestion();
        return;
      }

      // The question stays until the edits are saved, or for what was not.
      if (saved === STILL_SAVING) return get().guardedNavigate(navigate);

      leavingUntil = Date.now() + LEAVING_MS;
      navigate();
    },
    resolvePendingConfirmation: (answer) => {
      const pending = get().pendingConfirmation;
      if (!pending) return;
      set({ pendingConfirmation: null });
      pending.answer(answer);
    },
  };
});

/**
 * Leaves the screen now, or after the person has said what becomes of the pending edits. Only for what somebody
 * presses: a form that closed by itself through here would call off the way for which it was saved.
 */
export function guardedNavigate(navigate: () => void): void {
  unsavedChangesStore
    .getState()
    .guardedNavigate(navigate)
    .catch((error: unknown) => reportError("unsavedChanges:navigate", error));
}
