import { useCallback, useEffect, useRef, useState } from "react";
import { toggled } from "@/core/lib/toggled";
import { floorPlan } from "@/tables/floor/floorPlan";

export interface Selection {
  tableIds: readonly string[];
  decorIds: readonly string[];
}

export const NOTHING: Selection = { tableIds: [], decorIds: [] };
const HIGHLIGHT_MS = 2500;

/** What a tap makes of the selection: alone, or added to it and taken from it. */
export function afterTap(selection: Selection, kind: keyof Selection, id: string, isAdditive: boolean): Selection {
  return isAdditive ? { ...selection, [kind]: toggled(selection[kind], id) } : { ...NOTHING, [kind]: [id] };
}

/** Whether another room is shown than at the last render. A room that gets its id from the server stays the same. */
export function useIsNewRoom(roomId: string | undefined): boolean {
  const [shown, setShown] = useState(roomId);
  if (shown === roomId) return false;
  setShown(roomId);
  return shown === undefined || floorPlan.currentFloorId(shown) !== roomId;
}

/** The item that was just added or found, with a ring around it for a moment. */
export function useHighlight(): [id: string | null, highlight: (id: string) => void] {
  const [id, setId] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const highlight = useCallback((next: string) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setId(null), HIGHLIGHT_MS);
    setId(next);
  }, []);

  return [id, highlight];
}
