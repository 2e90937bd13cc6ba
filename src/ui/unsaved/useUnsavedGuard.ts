import { useEffect, useRef } from "react";
import { tr } from "@/i18n";
import { type UnsavedGuard, unsavedChangesStore } from "./unsavedChangesStore";

/** While `active`, leaving the screen asks first. The save, discard and message of the latest render are the ones used. */
export function useUnsavedGuard(active: boolean, save: () => Promise<unknown>, discard?: () => void, message?: string): void {
  const latest = useRef({ save, discard, message });
  useEffect(() => {
    latest.current = { save, discard, message };
  });
  useEffect(() => {
    if (!active) return;
    const guard: UnsavedGuard = {
      get message() {
        return latest.current.message ?? tr("Tu as des modifications non enregistrées. Que veux-tu faire ?");
      },
      onSave: async () => {
        await latest.current.save();
      },
      onDiscard: () => latest.current.discard?.(),
    };
    const { setGuard } = unsavedChangesStore.getState();
    setGuard(guard);
    return () => {
      // Another form may have taken over meanwhile: its edits stay protected.
      if (unsavedChangesStore.getState().guard === guard) setGuard(null);
    };
  }, [active]);
}
