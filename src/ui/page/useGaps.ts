import { type RefObject, useEffect, useReducer, useState } from "react";
import { closeUpAtRest } from "./closeUp";

/** A record of a list, or the empty place that it has left. */
export type Placed<T> = T & { isGone?: true };

interface Shown<T> {
  records: readonly T[];
  /** The same records, with the gaps among them. */
  places: ReadonlyArray<Placed<T>>;
}

/** What has gone since keeps its place, unless something new has come there. */
function withGaps<T extends { id: string }>(
  places: ReadonlyArray<Placed<T>>,
  records: readonly T[],
): ReadonlyArray<Placed<T>> {
  // Nothing has gone. A tap at a table of sixty lines pays for no more than this.
  if (places.every(({ id }, at) => id === records[at]?.id)) return records;

  const known = new Set(places.map(({ id }) => id));
  const left = new Set(records.map(({ id }) => id));
  const filled: Array<Placed<T>> = [...records];

  for (const [at, place] of places.entries()) {
    const next = filled[at];
    if (left.has(place.id) || (next && !known.has(next.id))) continue;
    filled.splice(at, 0, place.isGone ? place : { ...place, isGone: true });
  }

  return filled.length > records.length ? filled : records;
}

function show<T extends { id: string }>(shown: Shown<T>, records: readonly T[]): void {
  if (records === shown.records) return;
  shown.places = withGaps(shown.places, records);
  shown.records = records;
}

/**
 * What has gone from a list leaves its place empty for a moment. Else the next one moves up, and whoever goes on to
 * that one, to take it out or to have it paid as well, hits the one after it.
 */
export function useGaps<T extends { id: string }>(
  records: readonly T[],
  list: RefObject<HTMLElement | null>,
): ReadonlyArray<Placed<T>> {
  // Changed as it is: a state that is set at each tap would have the whole list drawn twice.
  const [shown] = useState((): Shown<T> => ({ records, places: records }));
  const [, redraw] = useReducer((times: number) => times + 1, 0);
  show(shown, records);
  const gaps = shown.places.length - records.length;

  useEffect(() => {
    if (gaps === 0) return undefined;

    return closeUpAtRest(list.current, () => {
      shown.places = shown.records;
      redraw();
    });
  }, [gaps, list, shown]);

  return shown.places;
}
