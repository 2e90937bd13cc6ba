import { useEffect, useEffectEvent, useRef, useState } from "react";
import { guardedNavigate, STILL_SAVING, unsavedChangesStore, useUnsavedGuard } from "@/ui/unsaved";

interface ClosingSave {
  isDirty: boolean;
  /** Saves the editor's own fields. False when they were not saved: the editor stays. */
  write: () => Promise<boolean>;
  /** Brings what was loaded up to date, so that the fields no longer count as edited. */
  onSaved: () => void;
  onClose: () => void;
}

/**
 * The save of an editor that closes afterwards, also when somebody leaves with edits. What is written by itself there,
 * such as a stock, is saved with it: whoever presses the editor's button means that too. Refused, it keeps them there.
 */
export function useClosingSave({ isDirty, write, onSaved, onClose }: ClosingSave): () => Promise<void> {
  const [savedBy, setSavedBy] = useState<"button" | "leaving">();
  /** How many saves are under way: pressed twice, the second one ends at once. */
  const writing = useRef(0);

  const save = async (by: "button" | "leaving"): Promise<boolean> => {
    writing.current += 1;

    try {
      // Whoever leaves has every form saved by its own guard.
      const others = by === "button" && unsavedChangesStore.getState().guard;
      if (others && (await others.onSave()) === false) return false;
      if (!(await write())) return false;
    } finally {
      writing.current -= 1;
    }

    onSaved();
    setSavedBy(by);
    return true;
  };

  useUnsavedGuard(isDirty, async () => (writing.current > 0 ? STILL_SAVING : save("leaving")));
  const close = useEffectEvent(() => {
    if (!unsavedChangesStore.getState().guard) onClose();
    // Whoever leaves has been asked already. What is still to be saved by then may be refused, and is kept for that.
    else if (savedBy === "button") guardedNavigate(onClose);
  });

  useEffect(() => {
    if (!savedBy) return;
    close();
    // oxlint-disable-next-line react/set-state-in-effect -- the panel may stay, and be saved again
    setSavedBy(undefined);
  }, [savedBy]);
  return async () => void (writing.current > 0 || (await save("button")));
}
