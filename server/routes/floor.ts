import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Call, RouteFamily } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import { image } from "../menu/fields";
import { type DecorRecord, kinds, type RoomRecord, type TableRecord } from "../model";
import { tableBills } from "../orders/tables/tableBills";

const name = z.string().trim().max(200);
const length = z.number().min(-100_000).max(100_000);
const size = length.min(1);
const box = { x: length, y: length, width: size, height: size };

const zone = z.object({ id: z.string().min(1).max(200), name, x: length, y: length, width: length, height: length });
const newRoom = z.object({ name, order: z.int().default(0) });
const roomChanges = z
  .object({ name, order: z.int(), backgroundImage: image, canvasWidth: size, zones: z.array(zone).max(200) })
  .partial();

const tableFields = z.object({
  name,
  seats: z.int().min(0).max(1000),
  ...box,
  rotation: length,
  shape: z.enum(["rect", "round"]),
});
/** With `replaces`, the table that was removed and comes back as this one. */
const newTable = tableFields.extend({ replaces: z.string().max(200).optional() });
const decorFields = z.object({
  ...box,
  rotation: length.nullable(),
  label: name.nullable(),
  // A till of an earlier version writes them as one row of numbers.
  points: z
    .array(z.object({ x: length, y: length }).or(length))
    .max(2000)
    .nullable(),
});
const newDecor = decorFields
  .extend({ kind: z.enum(["wall", "bar", "door", "window", "plant", "text", "polywall"]) })
  .partial({ rotation: true, label: true, points: true });

const tableStatus = z.object({
  status: z.string().max(50),
  openedAt: z.string().max(50),
  covers: z.number(),
  total: z.number(),
  deviceId: z.string().max(200),
});

const OVERVIEW = "floor-overview";
/** Whoever serves or collects says how the tables stand. */
const SERVES = { permission: ["manage_tables", "process_payment", "defer_payment"] } as const;
const EDITS = { permission: "edit_floor_plan" } as const;

/** The floor plan that all tills and the waiters' devices share: rooms with their tables and decor. */
export const floorRoutes: RouteFamily = (api, { store }) => {
  const { rooms, tables, decor, reservations } = kinds(store);
  /** How the tables stand, as the till that serves them says. */
  const statuses = store.kind<z.infer<typeof tableStatus> & { id: string }>("table-status", {
    state: (status) => status.deviceId,
  });

  /**
   * Guests who have ordered, at another till or through the waiters' app: what they owe would be nowhere. The till that
   * asks knows its own tables.
   */
  const requireFree = ({ restaurantId, session }: Call, ids: readonly string[]): void => {
    const isServed = ids.some((id) => {
      const status = statuses.find(restaurantId, id);
      return status !== undefined && (session.deviceId === undefined || status.deviceId !== session.deviceId);
    });
    const hasBill = () =>
      tableBills(store)
        .list(restaurantId, { state: ["OPEN", "BILL_REQUESTED"] })
        .some(
          ({ tableId, orderIds, draft }) =>
            tableId !== null && ids.includes(tableId) && orderIds.length + draft.length > 0,
        );

    if (isServed || hasBill())
      throw new ApiError(
        409,
        "TABLE_IN_USE",
        "Cette table a une addition ouverte : encaisse-la avant de la supprimer.",
      );
  };

  const tableAnswer = ({ createdAt: _at, ...table }: TableRecord) => table;
  const decorAnswer = ({ createdAt: _at, ...item }: DecorRecord) => item;
  const roomAnswer = (restaurantId: string, { createdAt: _at, ...room }: RoomRecord) => ({
    ...room,
    tables: tables.list(restaurantId, { state: room.id }).map(tableAnswer),
    decor: decor.list(restaurantId, { state: room.id }).map(decorAnswer),
  });

  // ── Rooms ──

  api.get("/api/admin/floor/rooms", { permission: "anybody" }, ({ restaurantId }) => ({
    data: rooms
      .list(restaurantId)
      .sort((a, b) => a.order - b.order)
      .map((room) => roomAnswer(restaurantId, room)),
  }));

  api.post("/api/admin/floor/rooms", { ...EDITS, body: newRoom }, ({ restaurantId, body, now, emit }) => {
    const room = rooms.create(restaurantId, {
      backgroundImage: null,
      zones: [],
      ...body,
      createdAt: now.toISOString(),
    });

    emit("floor:room:created", { roomId: room.id, ...body });
    return { data: roomAnswer(restaurantId, room) };
  });

  api.patch("/api/admin/floor/rooms/:id", { ...EDITS, body: roomChanges }, ({ restaurantId, params, body, emit }) => {
    const room = rooms.patch(restaurantId, params.id ?? "", body);
    emit("floor:room:updated", { roomId: room.id, ...body });
    return { data: roomAnswer(restaurantId, room) };
  });

  // Tills repeat what they could not send: what is gone already was deleted.
  api.delete("/api/admin/floor/rooms/:id", EDITS, (call) => {
    const { restaurantId, params, emit } = call;
    const roomId = params.id ?? "";
    requireFree(
      call,
      tables.list(restaurantId, { state: roomId }).map(({ id }) => id),
    );
    for (const kind of [tables, decor])
      for (const { id } of kind.list(restaurantId, { state: roomId })) kind.remove(restaurantId, id);
    if (rooms.remove(restaurantId, roomId)) emit("floor:room:deleted", { roomId });
    return { message: "ok" };
  });

  api.get("/api/admin/floor/overview", { permission: "anybody" }, ({ restaurantId }) => ({
    data: store.setting(restaurantId, OVERVIEW, { backgroundImage: null }),
  }));

  api.put(
    "/api/admin/floor/overview",
    { ...EDITS, body: z.object({ backgroundImage: image }) },
    ({ restaurantId, body, emit }) => {
      emit("floor:overview:updated", body);
      return { data: store.saveSetting(restaurantId, OVERVIEW, body) };
    },
  );

  // ── Tables ──

  api.post(
    "/api/admin/floor/rooms/:id/tables",
    { ...EDITS, body: newTable },
    ({ restaurantId, params, body: { replaces, ...body }, now, emit }) => {
      const { id: roomId } = rooms.get(restaurantId, params.id ?? "");
      const table = tableAnswer(
        tables.put(restaurantId, { id: randomUUID(), roomId, ...body, version: 1, createdAt: now.toISOString() }),
      );

      if (replaces && !tables.find(restaurantId, replaces)) {
        for (const { id, tableId } of reservations.list(restaurantId))
          if (tableId === replaces) reservations.patch(restaurantId, id, { tableId: table.id });
      }

      emit("floor:table:created", { tableId: table.id, ...table });
      return { data: table };
    },
  );

  api.patch(
    "/api/admin/floor/tables/:id",
    { ...EDITS, body: tableFields.partial().extend({ version: z.int() }) },
    ({ restaurantId, params, body, emit }) => {
      const before = tables.get(restaurantId, params.id ?? "");
      // Somebody else moved it meanwhile. Two people who pull at one table would otherwise never see the same plan.
      if (body.version !== before.version)
        throw new ApiError(409, "TABLE_CHANGED", "Cette table a été modifiée sur un autre appareil.", {
          data: tableAnswer(before),
        });

      const table = tableAnswer(tables.put(restaurantId, { ...before, ...body, version: before.version + 1 }));
      emit("floor:table:updated", { tableId: table.id, ...table });
      return { data: table };
    },
  );

  api.delete("/api/admin/floor/tables/:id", EDITS, (call) => {
    const { restaurantId, params, emit } = call;
    const tableId = params.id ?? "";
    requireFree(call, [tableId]);
    if (tables.remove(restaurantId, tableId)) emit("floor:table:deleted", { tableId });
    statuses.remove(restaurantId, tableId);
    return { message: "ok" };
  });

  // ── Decor ──

  api.post(
    "/api/admin/floor/rooms/:id/decor",
    { ...EDITS, body: newDecor },
    ({ restaurantId, params, body, now, emit }) => {
      const { id: roomId } = rooms.get(restaurantId, params.id ?? "");
      const item = decorAnswer(
        decor.put(restaurantId, {
          id: randomUUID(),
          roomId,
          rotation: null,
          label: null,
          points: null,
          ...body,
          createdAt: now.toISOString(),
        }),
      );

      emit("floor:decor:created", { decorId: item.id, ...item });
      return { data: item };
    },
  );

  api.patch(
    "/api/admin/floor/decor/:id",
    { ...EDITS, body: decorFields.partial() },
    ({ restaurantId, params, body, emit }) => {
      const item = decorAnswer(decor.patch(restaurantId, params.id ?? "", body));
      // The whole item: a till takes a field that is missing for its default.
      emit("floor:decor:updated", { decorId: item.id, ...item });
      return { data: item };
    },
  );

  api.delete("/api/admin/floor/decor/:id", EDITS, ({ restaurantId, params, emit }) => {
    const decorId = params.id ?? "";
    if (decor.remove(restaurantId, decorId)) emit("floor:decor:deleted", { decorId });
    return { message: "ok" };
  });

  // ── How the tables stand ──

  /** A till that starts says which of its tables are open; whatever else it had said before is over. */
  api.post(
    "/api/admin/floor/status/sync",
    { ...SERVES, body: z.object({ deviceId: z.string().min(1).max(200), tableIds: z.array(z.string()).max(1000) }) },
    ({ restaurantId, body }) => {
      for (const { id } of statuses.list(restaurantId, { state: body.deviceId }))
        if (!body.tableIds.includes(id)) statuses.remove(restaurantId, id);
      return { ok: true };
    },
  );

  api.put("/api/admin/floor/tables/:id/status", { ...SERVES, body: tableStatus }, ({ restaurantId, params, body }) => {
    const { id } = tables.get(restaurantId, params.id ?? "");
    return { data: statuses.put(restaurantId, { id, ...body }) };
  });

  api.delete("/api/admin/floor/tables/:id/status", SERVES, ({ restaurantId, params }) => {
    statuses.remove(restaurantId, params.id ?? "");
    return { message: "ok" };
  });
};
