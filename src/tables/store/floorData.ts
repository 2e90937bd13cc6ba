/** The floor plan as the till keeps it: rooms with their tables and what else stands in them. */

export interface FloorZone {
  id: string;
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * What was changed here and the server does not know yet, by field. For a table: the values that it may hold without
 * anybody else having changed it.
 */
export type UnsentChanges = Readonly<Record<string, readonly unknown[]>>;

interface FloorItem {
  id: string;
  unsent?: UnsentChanges;
  /** Deleted on another device while guests sit there: it goes when they do. */
  isGone?: boolean;
}

/** Positions and sizes are in pixels of the room's plan. */
export interface FloorRoom extends FloorItem {
  name: string;
  order: number;
  backgroundUrl?: string;
  canvasWidth?: number;
  canvasHeight?: number;
  zones?: FloorZone[];
}

export interface FloorTable extends FloorItem {
  name: string;
  seats: number;
  roomId: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation?: number;
  shape: "rect" | "round";
  /** The server's revision of the table. */
  version?: number;
  /** The server may not know the table as it stands here. */
  pendingSync?: boolean;
}

export type DecorType = "wall" | "bar" | "door" | "window" | "plant" | "text" | "polywall";

export interface FloorDecor extends FloorItem {
  roomId: string;
  type: DecorType;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation?: number;
  label?: string;
  /** The corners of a drawn wall, from the item's own corner. */
  points?: Array<{ x: number; y: number }>;
}
