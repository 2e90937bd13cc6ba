import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asList, asRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { applyDecorEvent, applyRoomEvent, applyTableEvent, type Floor, type FloorChange, floorFromRooms, overviewBackgroundOf } from "./floorFromServer";
import type { StateAccess } from "./stateAccess";

const OVERVIEW_KEY = "caisse_floor_overview_background";

export interface FloorActions {
  setCurrentRoom: (roomId: string) => void;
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

const isSharedFloorPlan = () => businessStore.getState().features.sharedFloorPlan;

export function floorActions({ latest, change }: StateAccess, publish: (overview: OverviewState) => void): FloorActions {
  const setOverview = (url: string | undefined) => {
    if (!url) storage.remove(OVERVIEW_KEY);
    else if (!storage.set(OVERVIEW_KEY, url)) reportError("tableStore:writeOverviewBackground", new Error("The overview image could not be stored"));
    publish({ overviewBackgroundUrl: url });
  };

  const applyEvent = (apply: (floor: Floor, kind: FloorChange, payload: Record<string, unknown>) => Partial<Floor> | null) => (kind: FloorChange, payload: unknown) => {
    if (!isSharedFloorPlan()) return;
    const changes = apply(latest(), kind, asRecord(payload));
    if (changes) change(changes);
  };

  return {
    setCurrentRoom: (roomId) => change({ currentRoomId: roomId }),

    loadFloorPlanFromBackend: async () => {
      if (!isSharedFloorPlan()) return;
      const restaurantId = authStore.getState().user?.restaurantId;
      try {
        const client = getClient();
        const [rooms, overview] = await Promise.all([
          client.get("/api/admin/floor/rooms"),
          client.get("/api/admin/floor/overview").catch(() => undefined),
        ]);
        // One restaurant's floor must not replace another's.
        if (authStore.getState().user?.restaurantId !== restaurantId) return;
        setOverview(overviewBackgroundOf(asRecord(overview?.data).data));
        change(floorFromRooms(asList(asRecord(rooms.data).data), latest().currentRoomId));
      } catch (error) {
        reportError("tableStore:loadFloorPlanFromBackend", error);
      }
    },

    applyFloorRoomEvent: applyEvent(applyRoomEvent),
    applyFloorTableEvent: applyEvent(applyTableEvent),
    applyFloorDecorEvent: applyEvent(applyDecorEvent),
    applyFloorOverviewEvent: (payload) => {
      if (isSharedFloorPlan()) setOverview(overviewBackgroundOf(payload));
    },
  };
}
