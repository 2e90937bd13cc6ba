import { makeOfflineTempId, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { editOnce } from "@/core/http/writeOnce";
import { type Edit, withoutStart } from "@/core/lib/edits";
import { asRecord, toNumber, withNumbers } from "@/core/lib/json";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { saleAfter } from "@/core/menu/stockRules";
import { type MovementPage, type MovementQuery, readMovementPage } from "../stock/movementPages";
import type { StockMovement } from "../stock/records";
import {
  ADMIN_CACHES,
  appended,
  patched,
  readAdminCache,
  readList,
  readListOrCache,
  updateAdminCache,
  withoutId,
} from "./adminCache";
import { type FlatOptionItem, mergeFlatOptionItems } from "./flatOptionItems";

/** An ingredient that several option groups share, with its own stock. */
export interface OptionCatalogEntry {
  id: string;
  name: string;
  price: number;
  image: string | null;
  /** Null: not followed. */
  stock: number | null;
  lowStockThreshold: number | null;
  isAvailable: boolean;
  temporaryUnavailableUntil: string | null;
  temporaryUnavailableReason: string | null;
  active: boolean;
  createdAt: string;
  updatedAt: string;
}
/** What an ingredient costs in a group that offers it. */
export interface GroupAssignment {
  groupId: string;
  price: number;
}

/** What happened to its stock. */
export interface CatalogMovement extends Omit<StockMovement, "productId" | "productName"> {
  itemName: string;
}
type EntryFields = Partial<Omit<OptionCatalogEntry, "id" | "createdAt" | "updatedAt">>;
type EntryInput = EntryFields & { groupAssignments?: GroupAssignment[] };

const KEY = ADMIN_CACHES.optionCatalog;
const PATH = "/api/admin/option-catalog";

const priced = (entry: OptionCatalogEntry): OptionCatalogEntry => ({
  ...entry,
  price: toNumber(entry.price),
  stock: entry.stock ?? null,
});

const readItem = (item: FlatOptionItem): FlatOptionItem => ({
  ...withNumbers(item, "price"),
  image: resolveApiImageUrl(item.image),
  usedInGroups: item.usedInGroups.map((group) => withNumbers(group, "price")),
});
const change = (edit: (entries: OptionCatalogEntry[]) => OptionCatalogEntry[]) =>
  updateAdminCache<OptionCatalogEntry[]>(KEY, [], edit);

const emptyEntry = (id: string, now: string): OptionCatalogEntry => ({
  id,
  name: "Item",
  price: 0,
  image: null,
  stock: null,
  lowStockThreshold: null,
  isAvailable: true,
  temporaryUnavailableUntil: null,
  temporaryUnavailableReason: null,
  active: true,
  createdAt: now,
  updatedAt: now,
});

const readEntries = async () => ((await readList(PATH, "entries")) as unknown as OptionCatalogEntry[]).map(priced);

export const fetchOptionCatalog = (): Promise<OptionCatalogEntry[]> => readListOrCache(KEY, readEntries);

export async function createCatalogEntry(input: EntryInput & { name: string }): Promise<OptionCatalogEntry> {
  const { groupAssignments: _groups, ...fields } = input;
  const tempId = makeOfflineTempId("catalog-entry");
  const optimistic = { ...emptyEntry(tempId, new Date().toISOString()), ...fields };
  const answer = await sendOrQueueAdminMutation(
    "post",
    PATH,
    input,
    { entry: optimistic },
    { entityKind: "catalog-entry", tempId, responseKey: "entry" },
  );
  const entry = priced(answer.entry);
  change((entries) => appended(entries, entry));
  return entry;
}

/**
 * A stock is named only where it was edited: sales made meanwhile stay counted. With `groupAssignments`, the groups
 * that are not among them lose the ingredient, and the others take its price there.
 */
export async function updateCatalogEntry(id: string, edit: Edit<EntryInput>): Promise<OptionCatalogEntry> {
  const { groupAssignments: _groups, ...changes } = withoutStart(edit);
  const now = new Date().toISOString();
  const known = readAdminCache<OptionCatalogEntry[]>(KEY, []).find((entry) => entry.id === id) ?? emptyEntry(id, now);
  const optimistic = {
    ...known,
    ...changes,
    ...saleAfter({ quantity: changes.stock, isAvailable: changes.isAvailable }),
    updatedAt: now,
  };
  const readNow = async () => (await readEntries()).find((entry) => entry.id === id);
  const answer = await sendOrQueueAdminMutation("put", `${PATH}/${id}`, edit, { entry: optimistic }, { readNow });
  const entry = priced(answer.entry);
  change((entries) => patched(entries, id, entry));
  return entry;
}

/** Makes one shared ingredient out of options that stand for it. Needs the server. */
export async function promoteToCatalog(input: {
  name: string;
  price: number;
  image: string | null;
  optionItemIds: string[];
  productId: string | null;
}): Promise<OptionCatalogEntry> {
  const find = async () => {
    const row = (await fetchAllOptionItemsFlat()).find(({ optionItemIds }) =>
      optionItemIds.some((id) => input.optionItemIds.includes(id)),
    );

    return row?.catalogId
      ? { entry: (await readList(PATH, "entries")).find(({ id }) => id === row.catalogId) }
      : undefined;
  };

  const plan = {
    before: async () => (await find()) !== undefined,
    read: async (wasPromoted: boolean) => (wasPromoted ? undefined : find()),
  };
  const entry = priced(asRecord(await editOnce(`${PATH}/promote`, input, plan)).entry as OptionCatalogEntry);
  change((entries) => appended(entries, entry));
  return entry;
}

export async function deleteCatalogEntry(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((entries) => withoutId(entries, id));
}

/** The server lists only what a group offers. */
const unusedItem = ({
  id,
  name,
  price,
  image,
  isAvailable,
  temporaryUnavailableUntil,
}: OptionCatalogEntry): FlatOptionItem => ({
  sampleId: id,
  name,
  price,
  image,
  catalogId: id,
  productId: null,
  optionItemIds: [],
  usedInGroups: [],
  isAvailable,
  temporaryUnavailableUntil,
});

/** Every option in use and every ingredient, once. */
export async function fetchAllOptionItemsFlat(): Promise<FlatOptionItem[]> {
  const [rows, entries] = await Promise.all([readList(`${PATH}/items-flat`, "items"), fetchOptionCatalog()]);
  const used = rows as unknown as FlatOptionItem[];
  const unused = entries.filter(({ id }) => !used.some(({ catalogId }) => catalogId === id)).map(unusedItem);
  return mergeFlatOptionItems([...used, ...unused].map(readItem));
}

/** A page of what happened to the stock of shared ingredients. */
export const fetchCatalogMovements = (query: MovementQuery = {}): Promise<MovementPage<CatalogMovement>> =>
  readMovementPage(`${PATH}/movements`, query);
