/*
 * Folds rows that stand for the same option into one entry, and searches the result. Two rows
 * belong together when they share the key from `optionItemKey` or any option item id.
 */
import { optionItemKey } from "@/core/menu/optionItemKey";
import { matchesSearch } from "./search";

/** One thing that customers can choose, with every option item that stands for it. */
export interface FlatOptionItem {
  sampleId: string;
  name: string;
  price: number;
  image: string | null;
  catalogId: string | null;
  productId: string | null;
  optionItemIds: string[];
  usedInGroups: Array<{ id: string; name: string; price: number }>;
  productInOptionsCategory?: boolean;
  isAvailable?: boolean;
  temporaryUnavailableUntil?: string | null;
}

/** The server may list one ingredient several times: once a group, or once for each time it was typed. */
export function mergeFlatOptionItems(rows: readonly FlatOptionItem[]): FlatOptionItem[] {
  const kept: FlatOptionItem[] = [];
  const known = new Map<string, FlatOptionItem>();

  for (const row of rows) {
    // The prefix keeps item ids apart from the other keys in the same map.
    const keys = [optionItemKey(row), ...row.optionItemIds.map((id) => `item:${id}`)];
    let found = keys.map((key) => known.get(key)).find((entry) => entry !== undefined);

    if (found) {
      const { optionItemIds, usedInGroups } = found;
      optionItemIds.push(...row.optionItemIds.filter((id) => !optionItemIds.includes(id)));
      usedInGroups.push(...row.usedInGroups.filter(({ id }) => !usedInGroups.some((group) => group.id === id)));
      // The first row wins; later ones only fill what is still empty.
      found.image ||= row.image;
      found.catalogId ||= row.catalogId;
      found.productId ||= row.productId;
      found.productInOptionsCategory ||= row.productInOptionsCategory;
    } else {
      // Copies both arrays, because later rows are pushed into them and the caller's rows must not
      // change.
      found = { ...row, optionItemIds: [...row.optionItemIds], usedInGroups: [...row.usedInGroups] };
      kept.push(found);
    }

    // Also registers the keys that a joining row brings, so a later row can match through them.
    for (const key of keys) known.set(key, found);
  }

  return kept;
}

export function searchOptionItems(rows: readonly FlatOptionItem[], query: string, limit?: number): FlatOptionItem[] {
  // Merged before the cut, so that `limit` counts entries and not repeated rows.
  const merged = mergeFlatOptionItems(rows);
  const found = query.trim() === "" ? merged : merged.filter(({ name }) => matchesSearch([name], query));
  return limit === undefined ? found : found.slice(0, limit);
}
