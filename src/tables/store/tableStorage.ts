import { asRecord, isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { normalizeTableData } from "./defaultFloor";
import type { FloorRoom } from "./floorData";
import { readSession } from "./storedSession";
import type { TableData } from "./tableData";

export const DATA_KEY = keptKey("caisse_table_data");
/** The rooms' background pictures, by room. A photo is a hundred times the size of what a table ordered. */
export const PHOTOS_KEY = keptKey("caisse_floor_room_photos");
const OVERVIEW_KEY = "caisse_floor_overview_background";

/** What this window last read or wrote: any other text comes from another window of the till. */
let seen: string | null = null;
let seenPhotos: Record<string, string> = {};

export const isDataFromElsewhere = (): boolean => {
  const text = storage.get(DATA_KEY);
  return text !== null && text !== seen;
};

function readPhotos(): Record<string, string> {
  const photos = storage.getJson(PHOTOS_KEY);
  return isRecord(photos) ? (photos as Record<string, string>) : {};
}

/** These are tables that still have to pay. */
function setAside(error: unknown) {
  console.error("[TableStore]", error);
  storage.setAside(DATA_KEY);
}

function readRecord(): unknown {
  seen = storage.get(DATA_KEY);
  if (seen === null) return undefined;

  try {
    const record: unknown = JSON.parse(seen);
    if (!isRecord(record) || (record.sessions && !isRecord(record.sessions)))
      throw new Error("This is no record of tables");

    const sessions = Object.entries(asRecord(record.sessions)).flatMap(([tableId, session]) => {
      try {
        return [[tableId, readSession(tableId, session)]];
      } catch (error) {
        setAside(error);
        return [];
      }
    });

    return { ...record, sessions: Object.fromEntries(sessions) };
  } catch (error) {
    setAside(error);
    return undefined;
  }
}

export function loadTableData(): TableData {
  const record = readRecord();
  seenPhotos = readPhotos();
  const data = normalizeTableData(record);

  return {
    ...data,
    rooms: data.rooms.map((room) => (seenPhotos[room.id] ? { ...room, backgroundUrl: seenPhotos[room.id] } : room)),
  };
}

function persistPhotos(rooms: readonly FloorRoom[]) {
  const photos = Object.fromEntries(
    rooms.flatMap(({ id, backgroundUrl }) => (backgroundUrl ? [[id, backgroundUrl]] : [])),
  );
  const ids = Object.keys(photos);
  if (ids.length === Object.keys(seenPhotos).length && ids.every((id) => photos[id] === seenPhotos[id])) return;
  if (storage.setJson(PHOTOS_KEY, photos)) seenPhotos = photos;
  else console.error("[TableStore] The pictures of the rooms could not be stored");
}

export const isPhotoStored = (roomId: string, url: string): boolean => readPhotos()[roomId] === url;

export function persistTableData({ rooms, tables, decor, sessions, currentRoomId, history }: TableData): void {
  persistPhotos(rooms);
  const text = JSON.stringify({
    rooms: rooms.map(({ backgroundUrl: _photo, ...room }) => room),
    tables,
    decor,
    sessions,
    currentRoomId,
    history,
  });

  if (storage.set(DATA_KEY, text)) seen = text;
  // The change stays in memory and is written again with the next one.
  else console.error("[TableStore] The tables could not be stored");
}

/** The image behind the plan of all rooms. */
export interface OverviewState {
  overviewBackgroundUrl?: string;
}

export const loadOverview = (): OverviewState => ({ overviewBackgroundUrl: storage.get(OVERVIEW_KEY) ?? undefined });

/** False when the device has no room for it. */
export function persistOverview(url: string | undefined): boolean {
  if (url) return storage.set(OVERVIEW_KEY, url);
  storage.remove(OVERVIEW_KEY);
  return true;
}
