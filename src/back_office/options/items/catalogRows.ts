import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { type AvailabilityStatus, getAvailabilityStatus } from "@/core/menu/availability";
import { currentTime } from "@/core/time/clock";

export type CatalogSortKey = "photo" | "name" | "groups" | "price";
/** None: as the server lists them. */
export type CatalogSortState = { key: CatalogSortKey; direction: "asc" | "desc" } | undefined;

const inFrench = new Intl.Collator("fr", { sensitivity: "base" });
const groupNames = ({ usedInGroups }: FlatOptionItem) => usedInGroups.map(({ name }) => name).join(", ");

const COMPARISONS: Record<CatalogSortKey, (a: FlatOptionItem, b: FlatOptionItem) => number> = {
  photo: (a, b) => Number(Boolean(b.image)) - Number(Boolean(a.image)),
  name: (a, b) => inFrench.compare(a.name, b.name),
  groups: (a, b) => inFrench.compare(groupNames(a), groupNames(b)),
  price: (a, b) => a.price - b.price,
};

export function sortCatalogItems(items: readonly FlatOptionItem[], sort: CatalogSortState): FlatOptionItem[] {
  if (!sort) return [...items];
  const turn = sort.direction === "asc" ? 1 : -1;
  return [...items].sort((a, b) => turn * COMPARISONS[sort.key](a, b));
}

/** Up, down, and back to no order. */
export function nextSortState(sort: CatalogSortState, key: CatalogSortKey): CatalogSortState {
  if (sort?.key !== key) return { key, direction: "asc" };
  return sort.direction === "asc" ? { key, direction: "desc" } : undefined;
}

export interface GroupFilterChip {
  id: string;
  name: string;
  count: number;
}

export function buildGroupFilterChips(items: readonly FlatOptionItem[]): GroupFilterChip[] {
  const chips = new Map<string, GroupFilterChip>();
  for (const { id, name } of items.flatMap(({ usedInGroups }) => usedInGroups))
    chips.set(id, { id, name: chips.get(id)?.name ?? name, count: (chips.get(id)?.count ?? 0) + 1 });
  return [...chips.values()].sort((a, b) => inFrench.compare(a.name, b.name));
}

export const catalogItemStatus = (
  { isAvailable = true, temporaryUnavailableUntil = null }: FlatOptionItem,
  entry: OptionCatalogEntry | undefined,
  now = currentTime(),
): AvailabilityStatus =>
  getAvailabilityStatus(
    { active: true, stock: { quantity: entry?.stock ?? null, isAvailable, temporaryUnavailableUntil } },
    now,
  );

const entryKey = ({ name, price }: { name: string; price: number }) => `${name}:${price.toFixed(2)}`;

/** The entry of a row: its own, else the one of the same name and price, to which it is not linked yet. */
export const resolveCatalogEntryId = (
  row: FlatOptionItem,
  entries: readonly OptionCatalogEntry[],
): string | undefined => row.catalogId ?? entries.findLast((entry) => entryKey(entry) === entryKey(row))?.id;

/** Each item once: an entry that no option is linked to is not listed beside the options that already stand for it. */
export function listedItems(
  items: readonly FlatOptionItem[],
  entries: readonly OptionCatalogEntry[],
): FlatOptionItem[] {
  const stoodFor = new Set(
    items.filter(({ catalogId }) => !catalogId).map((item) => resolveCatalogEntryId(item, entries)),
  );

  return items.filter(
    ({ catalogId, optionItemIds }) => optionItemIds.length > 0 || !stoodFor.has(catalogId ?? undefined),
  );
}

/**
 * The item of that name; where several have it, the one with an entry, which can be changed in place of making another.
 */
export function findItemByName(items: readonly FlatOptionItem[], name: string): FlatOptionItem | undefined {
  const wanted = name.trim().toLowerCase();
  const found = wanted === "" ? [] : items.filter((item) => item.name.trim().toLowerCase() === wanted);
  return found.find(({ catalogId }) => catalogId) ?? found[0];
}
