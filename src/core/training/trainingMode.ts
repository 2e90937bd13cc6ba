import { createStore } from "zustand/vanilla";
import { keptKey, storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import { onLogout } from "@/core/session/restaurantSession";
import { tr } from "@/i18n";

/** Were it forgotten, practice would be sold for real; were its end forgotten, real sales would be practice. */
const KEY = keptKey("caisse_training_mode");

interface TrainingModeState {
  isTraining: boolean;
  toggle: () => void;
}

/** Training mode: staff may try everything, and nothing becomes a real sale. */
export const trainingModeStore = createStore<TrainingModeState>()((set, get) => ({
  isTraining: storage.get(KEY) === "true",
  toggle: () => {
    const isTraining = !get().isTraining;
    storage.set(KEY, String(isTraining));
    set({ isTraining });
  },
}));

// All windows of the till train, or none: what one of them keeps to itself the others would take for sold.
globalThis.addEventListener?.("storage", ({ key, newValue }) => {
  if (key === KEY) trainingModeStore.setState({ isTraining: newValue === "true" });
});

onLogout(() => {
  trainingModeStore.setState({ isTraining: false });
});

/** True, with the reason on screen, when the action would record a real sale during training: the caller stops. */
export function trainingGuard(): boolean {
  if (!trainingModeStore.getState().isTraining) return false;
  notifStore
    .getState()
    .addNotif(
      tr(
        "Mode formation : cette action enregistrerait une vraie vente (table, encaissement d'une commande). Quitte la formation pour l'utiliser.",
      ),
      "error",
    );
  return true;
}
