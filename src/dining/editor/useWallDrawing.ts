import { useEffect, useState } from "react";
import type { Point } from "@/tables/floor/geometry";
import { isBusyElsewhere } from "./keyboard";
import { useIsNewRoom } from "./useSelection";

export interface WallDrawing {
  /** The corners placed so far; null while no wall is drawn. */
  wallDrawingPoints: readonly Point[] | null;
  handleStartWallDrawing: () => void;
  handleWallDrawingPointAdd: (point: Point) => void;
  handleCancelWallDrawing: () => void;
  handleFinishWallDrawing: () => void;
}

/** A wall drawn corner by corner. Fewer than two make none. */
export function useWallDrawing(roomId: string | undefined, onDrawn: (points: readonly Point[]) => void): WallDrawing {
  const [points, setPoints] = useState<readonly Point[] | null>(null);
  // Its corners are places in the room that it was begun in.
  if (useIsNewRoom(roomId) && points) setPoints(null);

  const finish = () => {
    if (points && points.length >= 2) onDrawn(points);
    setPoints(null);
  };

  const isDrawing = points !== null;
  useEffect(() => {
    if (!isDrawing) return;

    const onKeyDown = (event: KeyboardEvent) => {
      if (isBusyElsewhere()) return;
      if (event.key === "Enter") finish();
      else if (event.key === "Escape") setPoints(null);
      else if (event.key === "Backspace") setPoints((current) => current && current.slice(0, -1));
      else return;
      event.preventDefault();
    };

    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  });

  return {
    wallDrawingPoints: points,
    handleStartWallDrawing: () => setPoints([]),
    handleWallDrawingPointAdd: (point) => setPoints((current) => current && [...current, point]),
    handleCancelWallDrawing: () => setPoints(null),
    handleFinishWallDrawing: finish,
  };
}
