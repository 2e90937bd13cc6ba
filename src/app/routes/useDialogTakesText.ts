import { useEffect, useState } from "react";

const FIELDS = "[data-dialog-layer] :is(input, textarea)";

/** Whether an open dialog has a field. Nothing is watched while there is no dialog. */
export function useDialogTakesText(isDialogOpen: boolean): boolean {
  const [takesText, setTakesText] = useState(false);
  useEffect(() => {
    if (!isDialogOpen) return;
    const look = () => setTakesText(document.querySelector(FIELDS) !== null);
    const changes = new MutationObserver(look);
    changes.observe(document.body, { childList: true, subtree: true });
    look();
    return () => {
      changes.disconnect();
      setTakesText(false);
    };
  }, [isDialogOpen]);
  return takesText;
}
