import { makeOfflineTempId, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { bookOnce, endEntry } from "@/core/http/writeOnce";
import { type Edit, withoutStart } from "@/core/lib/edits";
import { asList, asRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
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
import type { AdminOptionGroup, AdminOptionItem } from "./records";

const KEY = ADMIN_CACHES.options;
const PATH = "/api/admin/options";

type GroupFields = Partial<Omit<AdminOptionGroup, "id" | "items" | "categories" | "products">>;
type ItemFields = Partial<Omit<AdminOptionItem, "id" | "order">>;

const priced = <T extends { price?: unknown }>(item: T): T & { price: number } => ({
  ...item,
  price: toNumber(item.price),
});
const withPrices = (group: AdminOptionGroup): AdminOptionGroup => ({
  ...group,
  items: (group.items ?? []).map(priced),
});

/** One item can be listed twice: the later entry completes the first, which keeps its place. */
function itemsOf(items: unknown): AdminOptionItem[] {
  const byId = new Map<unknown, JsonRecord>();
  for (const item of asList(items).map(asRecord)) byId.set(item.id, { ...byId.get(item.id), ...item });

  return [...byId.values()].map((item) => ({
    ...(item as unknown as AdminOptionItem),
    price: toNumber(item.price),
    image: resolveApiImageUrl(item.image as string | null),
  }));
}

const normalizeGroup = (group: JsonRecord): AdminOptionGroup => ({
  ...(group as unknown as AdminOptionGroup),
  items: itemsOf(group.items),
});

const change = (edit: (groups: AdminOptionGroup[]) => AdminOptionGroup[]) =>
  updateAdminCache<AdminOptionGroup[]>(KEY, [], edit);
const changeItems = (edit: (items: AdminOptionItem[]) => AdminOptionItem[], groupId?: string) =>
  change((groups) =>
    groups.map((group) =>
      groupId === undefined || group.id === groupId ? { ...group, items: edit(group.items) } : group,
    ),
  );
const cached = () => readAdminCache<AdminOptionGroup[]>(KEY, []);

/** What a copy whose answer was lost is kept under. */
const COPY = "option-group-copy";

export const fetchOptionGroups = (): Promise<AdminOptionGroup[]> =>
  readListOrCache(KEY, async () => {
    const groups = (await readList(PATH, "groups")).map(normalizeGroup);
    // Whoever sees the list knows whether the copy is in it.
    endEntry(COPY, groups.length);
    return groups;
  });

const EMPTY_GROUP = {
  description: null,
  minSelect: 0,
  maxSelect: null,
  freeCount: 0,
  maxQtyPerItem: null,
  translations: null,
  items: [],
};

export async function createOptionGroup(
  input: GroupFields & Pick<AdminOptionGroup, "name" | "type">,
): Promise<AdminOptionGroup> {
  const tempId = makeOfflineTempId("option-group");
  const optimistic: AdminOptionGroup = { id: tempId, ...EMPTY_GROUP, ...input };
  const answer = await sendOrQueueAdminMutation(
    "post",
    PATH,
    input,
    { group: optimistic },
    { entityKind: "option-group", tempId, responseKey: "group" },
  );
  const group = withPrices(answer.group);
  change((groups) => appended(groups, group));
  return group;
}

export async function updateOptionGroup(id: string, changes: Edit<GroupFields>): Promise<AdminOptionGroup> {
  const known = cached().find((group) => group.id === id) ?? {
    id,
    name: "Groupe option",
    notes: null,
    type: "SINGLE" as const,
    ...EMPTY_GROUP,
  };
  const answer = await sendOrQueueAdminMutation(
    "put",
    `${PATH}/${id}`,
    changes,
    {
      group: { ...known, ...withoutStart(changes) },
    },
    { readNow: async () => (await readList(PATH, "groups")).find((group) => group.id === id) },
  );
  const group = withPrices(answer.group);
  change((groups) => patched(groups, id, group));
  return group;
}

interface Assignments {
  categoryIds: string[];
  productIds: string[];
}

export async function setOptionGroupAssignments(id: string, assignments: Edit<Assignments>): Promise<void> {
  await sendOrQueueAdminMutation("put", `${PATH}/${id}`, assignments);
  const { categoryIds, productIds } = assignments;
  change((groups) =>
    patched(groups, id, {
      categories: categoryIds.map((categoryId) => ({ categoryId })),
      products: productIds.map((productId) => ({ productId })),
    }),
  );
}

export async function deleteOptionGroup(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((groups) => withoutId(groups, id));
}

/**
 * Needs the server: only it knows all that is to be copied. `listed` is how many groups the screen shows: until it
 * shows another number, the same again is the same copy.
 */
export async function duplicateOptionGroup(
  id: string,
  copyAssignments: boolean,
  listed: number,
): Promise<AdminOptionGroup> {
  const before = async () => (await readList(PATH, "groups")).map((group) => group.id);

  const read = async (known: unknown[]) => {
    const groups = await readList(PATH, "groups");
    const name = String(groups.find((group) => group.id === id)?.name);
    const made = groups.filter((group) => !known.includes(group.id));
    // The server names the copy.
    const group = made.find((each) => String(each.name).includes(name));
    if (!group && made.length > 0) throw new OutcomeUnknown();
    return group && { group };
  };

  return asRecord(
    await bookOnce(`${PATH}/${id}/duplicate`, { copyAssignments }, { about: COPY, shown: listed }, { before, read }),
  ).group as AdminOptionGroup;
}

export async function createOptionItem(
  groupId: string,
  input: ItemFields & { name: string; force?: boolean },
): Promise<AdminOptionItem> {
  const tempId = makeOfflineTempId("option-item");
  const { force: _force, ...fields } = input;
  const optimistic = priced({
    id: tempId,
    image: null,
    isDefault: false,
    active: true,
    order: 0,
    productId: null,
    maxQuantity: null,
    catalogId: null,
    ...fields,
  });
  const answer = await sendOrQueueAdminMutation(
    "post",
    `${PATH}/${groupId}/items`,
    input,
    { item: optimistic as AdminOptionItem },
    { entityKind: "option-item", tempId, responseKey: "item" },
  );
  const item = priced(answer.item);
  changeItems((items) => appended(items, item), groupId);
  return item;
}

export async function updateOptionItem(id: string, changes: ItemFields): Promise<AdminOptionItem> {
  const known = cached()
    .flatMap((group) => group.items)
    .find((item) => item.id === id);
  const before = known ?? {
    id,
    name: "Option",
    price: 0,
    image: null,
    isDefault: false,
    active: true,
    order: 0,
    productId: null,
    maxQuantity: null,
    catalogId: null,
  };
  const answer = await sendOrQueueAdminMutation("put", `${PATH}/items/${id}`, changes, {
    item: priced({ ...before, ...changes }),
  });
  const item = priced(answer.item);
  changeItems((items) => patched(items, id, item));
  return item;
}

export async function deleteOptionItem(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/items/${id}`);
  changeItems((items) => withoutId(items, id));
}

export async function reorderOptionItems(groupId: string, itemIds: string[]): Promise<void> {
  await sendOrQueueAdminMutation("put", `${PATH}/${groupId}/items/reorder`, { itemIds });
  const places = new Map(itemIds.map((id, place) => [id, place]));
  changeItems((items) => items.map((item) => ({ ...item, order: places.get(item.id) ?? item.order })), groupId);
}
