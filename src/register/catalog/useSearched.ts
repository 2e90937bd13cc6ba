import { useDeferredValue } from "react";

/**
 * The word whose finds the tiles show. They may follow a moment after the field, which shows each key at once; but what
 * was emptied is gone at once, or the next customer's first touch meets a find where a category belongs.
 */
export function useSearched(search: string): string {
  const followed = useDeferredValue(search).trim();
  return search && followed;
}
