import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { asList, asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import type { StateAccess } from "@/tables/store/stateAccess";
import {
  applyDecorEvent,
  applyRoomEvent,
  applyTableEvent,
  type FloorChange,
  floorFromRooms,
  mergedPlan,
  overviewBackgroundOf,
  tableChangesOf,
} from "./floorFromServer";
import { FloorSync } from "./floorSync";
import { isSharedFloorPlan } from "./isSharedFloorPlan";
import { withServedTables } from "./itemIds";
import { createdAs, type Floor, type FloorKind } from "./unsent";

/** The plan that this till had of its own before the restaurant shared one. */
const OWN_PLAN_KEY = keptKey("caisse_floor_own_plan");
const MAX_READS = 3;

const EVENTS = {
  rooms: { idField: "roomId", apply: applyRoomEvent },
  tables: { idField: "tableId", apply: applyTableEvent },
  decor: { idField: "decorId", apply: applyDecorEvent },
} as const;

const floorOf = ({ rooms, tables, decor, currentRoomId }: Floor): Floor => ({ rooms, tables, decor, currentRoomId });

const readOverview = () =>
  getClient()
    .get<unknown>("/api/admin/floor/overview")
    .then(
      ({ data }) => ({ url: overviewBackgroundOf(asRecord(data).data) }),
      // Only a 404 says that there is no image. After any other failure the one on this till stays.
      (error: unknown) => (readFailure(error).status === 404 ? { url: undefined } : null),
    );

/** The plan that all tills of the restaurant share, as this till has it. */
export class SharedPlan {
  readonly sync: FloorSync;
  /** News of creations that may be this till's own: its records do not know their ids yet. */
  private postponed: Array<[kind: FloorKind, payload: JsonRecord]> = [];
  private latestLoad = 0;

  constructor(
    private readonly access: Pick<StateAccess, "latest" | "change">,
    private readonly setOverview: (url: string | undefined) => void,
  ) {
    this.sync = new FloorSync(
      access,
      isSharedFloorPlan,
      () => this.hearPostponed(),
      () => void this.load(),
    );
  }

  /** A change that another till has made. */
  hear(kind: FloorKind, what: FloorChange, payload: JsonRecord): void {
    if (!isSharedFloorPlan()) return;

    const { idField, apply } = EVENTS[kind];
    const id = payload[idField];
    if (typeof id !== "string") return;

    if (what === "created" && this.isMaybeOwn(kind, payload)) {
      this.postponed.push([kind, payload]);
      return;
    }

    if (what === "updated" && kind === "tables" && !this.sync.isNews(id, tableChangesOf(payload))) return;

    this.sync.changes += 1;
    const data = this.access.latest();
    const changes = apply(data, what, payload);
    if (changes)
      this.access.change(what === "deleted" ? withServedTables(data, { ...floorOf(data), ...changes }) : changes);
  }

  private hearPostponed(): void {
    const events = this.postponed;
    this.postponed = [];
    for (const [kind, payload] of events) this.hear(kind, "created", payload);
  }

  private isMaybeOwn(kind: FloorKind, payload: JsonRecord): boolean {
    return this.sync.madeHere().some((item) => createdAs(kind, item, payload));
  }

  async load(): Promise<void> {
    if (!isSharedFloorPlan()) {
      this.takeOwnPlanBack();
      return;
    }

    const load = ++this.latestLoad;
    const isOurs = sameRestaurant();

    try {
      await this.sync.catchUp();
      const { plan, overview, waitingIds } = await this.readPlan();
      // One restaurant's floor must not replace another's.
      if (load !== this.latestLoad || !isOurs() || !isSharedFloorPlan()) return;

      if (overview) this.setOverview(overview.url);
      this.keepOwnPlan(plan);
      const data = this.access.latest();
      this.access.change(withServedTables(data, mergedPlan(data, plan, waitingIds)));
    } catch (error) {
      reportError("tableStore:loadFloorPlanFromBackend", error);
    }
  }

  /** The server's plan, read again when something changed while it was on its way. */
  private async readPlan() {
    for (let read = 1; ; read += 1) {
      const { changes } = this.sync;
      const [rooms, overview] = await Promise.all([getClient().get<unknown>("/api/admin/floor/rooms"), readOverview()]);
      const waitingIds = await this.sync.waitingIds();
      if (changes === this.sync.changes || read === MAX_READS)
        return {
          plan: floorFromRooms(asList(asRecord(rooms.data).data), this.access.latest().currentRoomId),
          overview,
          waitingIds,
        };
    }
  }

  private keepOwnPlan(server: Floor): void {
    const own = floorOf(this.access.latest());
    const isOwn =
      own.tables.every(({ version }) => version === undefined) &&
      !own.rooms.some(({ id }) => server.rooms.some((room) => room.id === id));

    if (!isOwn || storage.get(OWN_PLAN_KEY) !== null || this.sync.madeHere().length > 0) return;
    if (!storage.setJson(OWN_PLAN_KEY, own))
      storage.setJson(OWN_PLAN_KEY, { ...own, rooms: own.rooms.map(({ backgroundUrl: _photo, ...room }) => room) });
  }

  /** The restaurant no longer shares its plan: this till has its own again. */
  private takeOwnPlanBack(): void {
    const own = storage.getJson(OWN_PLAN_KEY);
    if (!businessStore.getState().isLoaded || !isRecord(own)) return;
    this.access.change(withServedTables(this.access.latest(), own as unknown as Floor));
    storage.remove(OWN_PLAN_KEY);
  }
}
