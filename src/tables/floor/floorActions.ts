import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asList, asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { toast } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import type { StateAccess } from "@/tables/store/stateAccess";
import { type FloorEditActions, floorEditActions } from "./editActions";
import { applyDecorEvent, applyRoomEvent, applyTableEvent, type FloorChange, floorFromRooms, mergedPlan, overviewBackgroundOf, tableChangesOf } from "./floorFromServer";
import { FloorSync } from "./floorSync";
import { withServedTables } from "./itemIds";
import { createdAs, type Floor, type FloorKind } from "./unsent";

const OVERVIEW_KEY = "caisse_floor_overview_background";
/** The plan that this till had of its own before the restaurant shared one. */
const OWN_PLAN_KEY = keptKey("caisse_floor_own_plan");
const MAX_READS = 3;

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

const isSharedFloorPlan = () => businessStore.getState().features.sharedFloorPlan;

const EVENTS = {
  rooms: { idField: "roomId", apply: applyRoomEvent },
  tables: { idField: "tableId", apply: applyTableEvent },
  decor: { idField: "decorId", apply: applyDecorEvent },
} as const;

export function floorActions({ latest, change }: StateAccess, publish: (overview: OverviewState) => void): FloorActions {
  const setOverview = (url: string | undefined) => {
    if (!url) storage.remove(OVERVIEW_KEY);
    else if (!storage.set(OVERVIEW_KEY, url)) reportError("tableStore:writeOverviewBackground", new Error("The overview image could not be stored"));
    publish({ overviewBackgroundUrl: url });
  };

  /** News of creations that may be this till's own: its records do not know their ids yet. */
  let heldBack: Array<[kind: FloorKind, payload: JsonRecord]> = [];
  const sync = new FloorSync({ latest, change }, isSharedFloorPlan, () => {
    const events = heldBack;
    heldBack = [];
    for (const [kind, payload] of events) hear(kind, "created", payload);
  }, () => void loadFloorPlanFromBackend());

  const isMaybeOwn = (kind: FloorKind, payload: JsonRecord) => sync.madeHere().some((item) => createdAs(kind, item, payload));

  const hear = (kind: FloorKind, what: FloorChange, payload: JsonRecord) => {
    if (!isSharedFloorPlan()) return;
    const { idField, apply } = EVENTS[kind];
    const id = payload[idField];
    if (typeof id !== "string") return;
    if (what === "created" && isMaybeOwn(kind, payload)) {
      heldBack.push([kind, payload]);
      return;
    }
    if (what === "updated" && kind === "tables" && !sync.isNews(id, tableChangesOf(payload))) return;
    sync.changes += 1;
    const data = latest();
    const changes = apply(data, what, payload);
    if (changes) change(what === "deleted" ? withServedTables(data, { ...floorOf(data), ...changes }) : changes);
  };

  const keepOwnPlan = (server: Floor) => {
    const own = floorOf(latest());
    const isOwn = own.tables.every(({ version }) => version === undefined) && !own.rooms.some(({ id }) => server.rooms.some((room) => room.id === id));
    if (!isOwn || storage.get(OWN_PLAN_KEY) !== null || sync.madeHere().length > 0) return;
    if (!storage.setJson(OWN_PLAN_KEY, own)) storage.setJson(OWN_PLAN_KEY, { ...own, rooms: own.rooms.map(({ backgroundUrl: _photo, ...room }) => room) });
  };

  /** The restaurant no longer shares its plan: this till has its own again. */
  const takeOwnPlanBack = () => {
    const own = storage.getJson(OWN_PLAN_KEY);
    if (!businessStore.getState().isLoaded || !isRecord(own)) return;
    change(withServedTables(latest(), own as unknown as Floor));
    storage.remove(OWN_PLAN_KEY);
  };

  /** The server's plan, read again when something changed while it was on its way. */
  const readPlan = async () => {
    for (let read = 1; ; read += 1) {
      const { changes } = sync;
      const client = getClient();
      const [rooms, overview] = await Promise.all([
        client.get<unknown>("/api/admin/floor/rooms"),
        client.get<unknown>("/api/admin/floor/overview").then(
          ({ data }) => ({ url: overviewBackgroundOf(asRecord(data).data) }),
          // Only a 404 says that there is no image. After any other failure the one on this till stays.
          (error: unknown) => (readFailure(error).status === 404 ? { url: undefined } : null),
        ),
      ]);
      const waitingIds = await sync.waitingIds();
      if (changes === sync.changes || read === MAX_READS) return { plan: floorFromRooms(asList(asRecord(rooms.data).data), latest().currentRoomId), overview, waitingIds };
    }
  };

  let latestLoad = 0;
  const loadFloorPlanFromBackend = async () => {
    if (!isSharedFloorPlan()) {
      takeOwnPlanBack();
      return;
    }
    const load = ++latestLoad;
    const restaurantId = authStore.getState().user?.restaurantId;
    try {
      await sync.catchUp();
      const { plan, overview, waitingIds } = await readPlan();
      // One restaurant's floor must not replace another's.
      if (load !== latestLoad || authStore.getState().user?.restaurantId !== restaurantId || !isSharedFloorPlan()) return;
      if (overview) setOverview(overview.url);
      keepOwnPlan(plan);
      const data = latest();
      change(withServedTables(data, mergedPlan(data, plan, waitingIds)));
    } catch (error) {
      reportError("tableStore:loadFloorPlanFromBackend", error);
    }
  };

  return {
    ...floorEditActions({ latest, change }, sync, isSharedFloorPlan),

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

    loadFloorPlanFromBackend,

    applyFloorRoomEvent: (kind, payload) => hear("rooms", kind, asRecord(payload)),
    applyFloorTableEvent: (kind, payload) => hear("tables", kind, asRecord(payload)),
    applyFloorDecorEvent: (kind, payload) => hear("decor", kind, asRecord(payload)),
    applyFloorOverviewEvent: (payload) => {
      if (isSharedFloorPlan()) setOverview(overviewBackgroundOf(payload));
    },
  };
}

const floorOf = ({ rooms, tables, decor, currentRoomId }: Floor): Floor => ({ rooms, tables, decor, currentRoomId });
