import { type RefObject, useCallback, useEffect, useState } from "react";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { keepAim } from "@/ui/keyboard";

/** So long after the last one was taken out no finger is on its way to the next. */
const GAP_MS = 3000;

export interface Gap {
  line: TableLine;
  /** Its place among the lines and the gaps before it. */
  at: number;
}

export function withGaps(lines: readonly TableLine[], gaps: readonly Gap[]): readonly TableLine[] {
  if (gaps.length === 0) return lines;

  const ids = new Set(lines.map(({ id }) => id));
  const drawn = [...lines];
  // One that was on its way to the kitchen comes back: it is to be cancelled there.
  for (const { line, at } of gaps) if (!ids.has(line.id)) drawn.splice(at, 0, line);
  return drawn;
}

/**
 * A line that is taken out leaves its place empty for a moment. Else the next one moves up, and whoever takes that out
 * as well hits the one after it.
 */
export function useGaps(tableId: string, place: RefObject<HTMLElement | null>) {
  const [gaps, setGaps] = useState<readonly Gap[]>([]);

  useEffect(() => {
    if (gaps.length === 0) return undefined;

    const timer = setTimeout(() => {
      keepAim(place.current?.closest("section"));
      setGaps([]);
    }, GAP_MS);

    return () => clearTimeout(timer);
  }, [gaps, place]);

  const takeOut = useCallback(
    (line: TableLine) => {
      const { sessions, removeItem } = tableStore.getState();
      const lines = sessions[tableId]?.items ?? [];

      setGaps((known) => {
        const at = withGaps(lines, known).findIndex(({ id }) => id === line.id);
        return [...known, { line, at }].sort((one, other) => one.at - other.at);
      });
      removeItem(tableId, line.id);
    },
    [tableId],
  );

  return { gaps, takeOut };
}
