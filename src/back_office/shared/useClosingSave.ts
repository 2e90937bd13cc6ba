import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { guardedNavigate, STILL_SAVING, unsavedChangesStore, useUnsavedGuard } from "@/ui/unsaved";

interface ClosingSave {
  isDirty: boolean;
  /** Saves the editor's own fields. False when they were not saved: the editor stays. */
  write: () => Promise<boolean>;
  /** Saves what is written by itself there, such as a stock: the editor's button is meant for that too. */
  writeRest?: RefObject<(() => Promise<unknown>) | null>;
  /** Brings what was loaded up to date, so that the fields no longer count as edited. */
  onSaved: () => void;
  onClose: () => void;
}

/**
 * The save of an editor that closes afterwards, also when somebody leaves with edits. What is written by itself there
 * may still have edits, as after a refusal: the editor would close over them, so that is asked first.
 */
export function useClosingSave({ isDirty, write, writeRest, onSaved, onClose }: ClosingSave): () => Promise<void> {
  const [savedBy, setSavedBy] = useState<"button" | "leaving">();
  /** How many saves are under way: pressed twice, the second one ends at once. */
  const writing = useRef(0);

  const writeAll = async (by: "button" | "leaving"): Promise<boolean> => {
    // Whoever leaves has it saved by its own guard.
    if (by === "button" && writeRest?.current) await writeRest.current();
    return write();
  };

  const save = async (by: "button" | "leaving"): Promise<boolean> => {
    writing.current += 1;
    const isWritten = await writeAll(by).finally(() => (writing.current -= 1));
    if (!isWritten) return false;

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
