import { asList, asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { normalizeTableData } from "./defaultFloor";
import type { FloorRoom } from "./floorData";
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

/**
 * These are tables that still have to pay: what cannot be read is kept for whoever can, before anything is written over
 * it.
 */
function setAside(text: string, error: unknown) {
  console.error("[TableStore]", error);
  const asideKey = `${DATA_KEY}_unreadable`;
  if (storage.set(asideKey, text)) return;

  // A nearly full storage has no room for the text twice.
  storage.remove(DATA_KEY);
  storage.set(asideKey, text);
}

const isListOfRecords = (value: unknown): value is JsonRecord[] => Array.isArray(value) && value.every(isRecord);

/** All screens reckon with every open table: with another one among them, none would open. */
const isSession = (value: unknown): boolean =>
  isRecord(value) &&
  typeof value.openedAt === "string" &&
  [value.items, value.orders, value.payments].every(isListOfRecords) &&
  asList(value.payments).every((payment) => isListOfRecords(asRecord(payment).legs));

function readRecord(): unknown {
  seen = storage.get(DATA_KEY);
  if (seen === null) return undefined;

  try {
    const record: unknown = JSON.parse(seen);
    if (!isRecord(record) || (record.sessions && !isRecord(record.sessions)))
      throw new Error("This is no record of tables");

    const sessions = Object.entries(asRecord(record.sessions));
    const known = sessions.filter(([, session]) => isSession(session));
    if (known.length < sessions.length) setAside(seen, new Error("Not every open table can be read"));
    return { ...record, sessions: Object.fromEntries(known) };
  } catch (error) {
    setAside(seen, error);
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
