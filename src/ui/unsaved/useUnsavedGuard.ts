import { useEffect, useRef } from "react";
import { tr } from "@/i18n";
import { unsavedChangesStore } from "./unsavedChangesStore";

/**
 * While `active`, leaving the screen asks first; a `save` that gives false keeps the person there, and without one they
 * can only stay or drop what they typed. The save, discard and message of the latest render are the ones used.
 */
export function useUnsavedGuard(
  active: boolean,
  save: (() => Promise<unknown>) | null,
  discard?: () => void,
  message?: string,
): void {
  const latest = useRef({ save, discard, message });
  useEffect(() => {
    latest.current = { save, discard, message };
  });
  useEffect(() => {
    if (!active) return;

    return unsavedChangesStore.getState().joinGuard({
      get message() {
        return latest.current.message ?? tr("Tu as des modifications non enregistrées. Que veux-tu faire ?");
      },
      get canSave() {
        return latest.current.save !== null;
      },
      onSave: async () => latest.current.save?.(),
      onDiscard: () => latest.current.discard?.(),
    });
  }, [active]);
}
