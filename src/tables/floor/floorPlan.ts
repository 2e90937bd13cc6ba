import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { StateAccess } from "@/tables/store/stateAccess";
import { type FloorEditActions, floorEditActions } from "./editActions";
import { type FloorChange, overviewBackgroundOf } from "./floorFromServer";
import { isSharedFloorPlan, SharedPlan } from "./sharedPlan";

const OVERVIEW_KEY = "caisse_floor_overview_background";

export interface FloorActions extends FloorEditActions {
  setOverviewBackground: (url: string | undefined) => void;
  loadFloorPlanFromBackend: () => Promise<void>;
  applyFloorRoomEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorTableEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorDecorEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorOverviewEvent: (payload: unknown) => void;
}

/** The image behind the plan of all rooms, which has a place of its own in the storage. */
export interface OverviewState {
  overviewBackgroundUrl?: string;
}

export const loadOverview = (): OverviewState => ({ overviewBackgroundUrl: storage.get(OVERVIEW_KEY) ?? undefined });

export function floorActions(
  { latest, change }: StateAccess,
  publish: (overview: OverviewState) => void,
): FloorActions {
  const setOverview = (url: string | undefined) => {
    if (!url) storage.remove(OVERVIEW_KEY);
    else if (!storage.set(OVERVIEW_KEY, url))
      reportError("tableStore:writeOverviewBackground", new Error("The overview image could not be stored"));
    publish({ overviewBackgroundUrl: url });
  };

  const plan = new SharedPlan({ latest, change }, setOverview);

  return {
    ...floorEditActions({ latest, change }, plan.sync, isSharedFloorPlan),

    setOverviewBackground: (url) => {
      setOverview(url);
      if (!isSharedFloorPlan()) return;
      void getClient()
        .put("/api/admin/floor/overview", { backgroundImage: url ?? null })
        .catch((error: unknown) => {
          reportError("tableStore:setOverviewBackground", error);
          toast(apiErrorMessage(error, tr("Le plan de salle n'a pas été enregistré sur le serveur.")), "error");
        });
    },

    loadFloorPlanFromBackend: () => plan.load(),

    applyFloorRoomEvent: (kind, payload) => plan.hear("rooms", kind, asRecord(payload)),
    applyFloorTableEvent: (kind, payload) => plan.hear("tables", kind, asRecord(payload)),
    applyFloorDecorEvent: (kind, payload) => plan.hear("decor", kind, asRecord(payload)),
    applyFloorOverviewEvent: (payload) => {
      if (isSharedFloorPlan()) setOverview(overviewBackgroundOf(payload));
    },
  };
}
