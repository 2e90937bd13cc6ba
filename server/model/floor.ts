export interface RoomRecord {
  id: string;
  name: string;
  order: number;
  createdAt: string;
  /** Background, canvas size and zones, as the floor plan keeps them. */
  [field: string]: unknown;
}

export interface TableRecord {
  id: string;
  name: string;
  seats: number;
  roomId: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation: number;
  shape: string;
  version: number;
  createdAt: string;
  [field: string]: unknown;
}

/** Walls, plants and the like. */
export interface DecorRecord {
  id: string;
  roomId: string;
  kind: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation: number | null;
  label: string | null;
  points: Array<{ x: number; y: number } | number> | null;
  createdAt: string;
}
