import { useEffect, useEffectEvent, useState } from "react";
import { guardedNavigate } from "@/ui/unsaved";

/**
 * Closes an editor whose own fields have just been saved. What is written by itself there, such as a stock, may still
 * have edits: the editor would close over them, so that is asked first. Call it with what was loaded brought up to date.
 */
export function useClosingSave(onClose: () => void): () => void {
  const [isDone, setDone] = useState(false);
  const close = useEffectEvent(() => guardedNavigate(onClose));
  useEffect(() => {
    if (!isDone) return;
    close();
    // oxlint-disable-next-line react/set-state-in-effect -- the panel may stay, and be saved again
    setDone(false);
  }, [isDone]);
  return () => setDone(true);
}
