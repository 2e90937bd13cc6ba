import { useEffect, useEffectEvent, useState } from "react";
import { guardedNavigate, useUnsavedGuard } from "@/ui/unsaved";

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
 * such as a stock, may still have edits: the editor would close over them, so that is asked first.
 */
export function useClosingSave({ isDirty, write, onSaved, onClose }: ClosingSave): () => Promise<void> {
  useUnsavedGuard(isDirty, async () => {
    const isSaved = await write();
    if (isSaved) onClose();
    return isSaved;
  });
  const [isDone, setDone] = useState(false);
  const close = useEffectEvent(() => guardedNavigate(onClose));
  useEffect(() => {
    if (!isDone) return;
    close();
    // oxlint-disable-next-line react/set-state-in-effect -- the panel may stay, and be saved again
    setDone(false);
  }, [isDone]);
  return async () => {
    if (!(await write())) return;
    onSaved();
    setDone(true);
  };
}
