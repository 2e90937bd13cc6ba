import type { FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import { decorFromWire, roomFromWire, tableFromWire } from "./floorFromServer";
import type { FloorItems, FloorKind } from "./unsent";

type Body = Record<string, unknown>;

interface KindOnServer<T> {
  /** What the queue of edits made offline calls a record of this kind. */
  entityKind: string;
  /** The names under which its failures are reported. */
  reports: { readonly create: string; readonly update: string; readonly delete: string };
  pathOf: (id: string) => string;
  createdUnder: (item: T) => string;
  newBody: (item: T) => Body;
  /** The values of an item's fields, by the names that they have here. */
  toWire: (fields: Body) => Body;
  read: (value: unknown) => T;
}

const FLOOR_API_BASE = "/api/admin/floor";
const orNull = (fields: Body): Body =>
  Object.fromEntries(Object.entries(fields).map(([field, value]) => [field, value ?? null]));

const decorToWire = ({ type, x, y, width, height, rotation, label, points }: FloorDecor): Body => ({
  kind: type,
  x,
  y,
  width,
  height,
  ...orNull({ rotation, label, points }),
});

const roomToWire = (
  { backgroundUrl, zones, ...same }: Body & Partial<Pick<FloorRoom, "backgroundUrl" | "zones">>,
  names: readonly string[],
): Body => ({
  ...same,
  ...(names.includes("backgroundUrl") ? { backgroundImage: backgroundUrl ?? null } : {}),
  ...(names.includes("zones") ? { zones: zones ?? [] } : {}),
});

/** How the server speaks of each kind of thing on the plan. */
export const ON_SERVER: { readonly [K in FloorKind]: KindOnServer<FloorItems[K]> } = {
  rooms: {
    entityKind: "floorRoom",
    reports: {
      create: "tableStore:syncRoomCreate",
      update: "tableStore:syncRoomUpdate",
      delete: "tableStore:syncRoomDelete",
    },
    pathOf: (id) => `${FLOOR_API_BASE}/rooms/${id}`,
    createdUnder: () => `${FLOOR_API_BASE}/rooms`,
    newBody: ({ name, order }) => ({ name, order }),
    toWire: (fields) => roomToWire(fields, Object.keys(fields)),
    read: roomFromWire,
  },
  tables: {
    entityKind: "floorTable",
    reports: {
      create: "tableStore:syncTableCreate",
      update: "tableStore:syncTableUpdate",
      delete: "tableStore:syncTableDelete",
    },
    pathOf: (id) => `${FLOOR_API_BASE}/tables/${id}`,
    createdUnder: ({ roomId }) => `${FLOOR_API_BASE}/rooms/${roomId}/tables`,
    newBody: ({ name, seats, x, y, width, height, rotation, shape }: FloorTable) => ({
      name,
      seats,
      x,
      y,
      width,
      height,
      rotation: rotation ?? 0,
      shape,
    }),
    toWire: (fields) => ("rotation" in fields ? { ...fields, rotation: fields.rotation ?? 0 } : fields),
    read: tableFromWire,
  },
  decor: {
    entityKind: "floorDecor",
    reports: {
      create: "tableStore:syncDecorCreate",
      update: "tableStore:syncDecorUpdate",
      delete: "tableStore:syncDecorDelete",
    },
    pathOf: (id) => `${FLOOR_API_BASE}/decor/${id}`,
    createdUnder: ({ roomId }) => `${FLOOR_API_BASE}/rooms/${roomId}/decor`,
    newBody: decorToWire,
    toWire: orNull,
    read: decorFromWire,
  },
};
