import { createStore } from "zustand/vanilla";
import { keptKey, storage } from "@/core/lib/storage";
import type { ServiceMode } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";

interface ServiceModeState {
  /** How new orders are taken. */
  mode: ServiceMode;
  setMode: (mode: ServiceMode) => void;
}

/** The prices and the taxes of the cart go by it. */
const KEY = keptKey("caisse_service_mode");

/** Two of the modes may stand there in small letters. */
const STORED_MODES: Readonly<Record<string, ServiceMode>> = {
  DINE_IN: "DINE_IN",
  TAKEAWAY: "TAKEAWAY",
  DELIVERY: "DELIVERY",
  dine_in: "DINE_IN",
  takeaway: "TAKEAWAY",
};

function storedMode(): ServiceMode {
  const stored = storage.get(KEY) ?? "";
  return (Object.hasOwn(STORED_MODES, stored) ? STORED_MODES[stored] : undefined) ?? "DINE_IN";
}

export const serviceModeStore = createStore<ServiceModeState>()((set) => ({
  mode: storedMode(),
  setMode: (mode) => {
    storage.set(KEY, mode);
    set({ mode });
  },
}));

onLogout(() => serviceModeStore.setState({ mode: "DINE_IN" }));
