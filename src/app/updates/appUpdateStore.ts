import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { storage } from "@/core/lib/storage";
import {
  type AppUpdateCheckResult,
  hiddenUntil,
  LATER_MS,
  nextMorning,
  offersVersion,
  parseTracking,
  type UpdateTracking,
} from "./updateOffer";
import { canDownload } from "./updateService";

const KEY = "caisse_update_tracking";

interface AppUpdateState {
  /** The version on offer. Not kept over a restart: the first check brings it back. */
  update: AppUpdateCheckResult | null;
  tracking: UpdateTracking | null;
  /** The moment by which the views decide. */
  now: number;
  applyCheck: (result: AppUpdateCheckResult) => void;
  tick: () => void;
  later: () => void;
  tomorrow: () => void;
  reopen: () => void;
}

/** The newer version that the server offers, and when to speak of it again. */
export const appUpdateStore = createStore<AppUpdateState>()((set, get) => {
  const track = (change: (tracking: UpdateTracking, now: number) => UpdateTracking) => {
    const { tracking } = get();
    if (!tracking) return;

    const now = Date.now();
    const next = change(tracking, now);
    storage.setJson(KEY, next);
    set({ tracking: next, now });
  };

  return {
    update: null,
    tracking: parseTracking(storage.getJson(KEY)),
    now: Date.now(),

    applyCheck: (result) => {
      const now = Date.now();
      // Nobody could install it, and a mandatory one would lock the till for want of it.
      const isRefused = offersVersion(result) && !canDownload(result);
      if (isRefused)
        reportError("appUpdate:untrustedUrl", new Error(`Lien de mise a jour refuse : ${result.downloadUrl}`));

      if (!offersVersion(result) || isRefused) {
        storage.remove(KEY);
        set({ update: null, tracking: null, now });
        return;
      }

      const mandatory = result.mandatory === true;
      const known = get().tracking;
      const tracking =
        known?.version === result.version
          ? { ...known, mandatory }
          : { version: result.version, mandatory, firstSeenAt: now, hiddenUntil: 0 };

      storage.setJson(KEY, tracking);
      set({ update: result, tracking, now });
    },

    tick: () => set({ now: Date.now() }),
    later: () => track((tracking, now) => hiddenUntil(tracking, now + LATER_MS)),
    tomorrow: () => track((tracking, now) => hiddenUntil(tracking, nextMorning(now))),
    reopen: () => track((tracking) => ({ ...tracking, hiddenUntil: 0 })),
  };
});
