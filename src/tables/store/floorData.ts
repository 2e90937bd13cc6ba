/** The floor plan as the till keeps it: rooms with their tables and what else stands in them. */

export interface FloorZone {
  id: string;
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Positions and sizes are in pixels of the room's plan. */
export interface FloorRoom {
  id: string;
  name: string;
  order: number;
  backgroundUrl?: string;
  canvasWidth?: number;
  canvasHeight?: number;
  zones?: FloorZone[];
}

export interface FloorTable {
  id: string;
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

export interface FloorDecor {
  id: string;
  roomId: string;
  type: DecorType;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation?: number;
  label?: string;
  /** The corners of a drawn wall, as x, y pairs from the item's own corner. */
  points?: number[];
}
