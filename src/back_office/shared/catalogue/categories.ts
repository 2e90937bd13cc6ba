/*
 * Reads and changes the categories, on the server and in the admin cache. A change is first sent
 * or queued, and the cache is edited only after that has succeeded, with the server's answer or,
 * for a queued change, the record built here. The cached list holds subcategories both as entries
 * of their own and among their parent's `children`, so the tree helpers have to edit both places.
 * They return new arrays and leave the given ones alone.
 */
import { sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import type { ReadNow } from "@/core/http/overColleagues";
import { type Edit, withoutStart } from "@/core/lib/edits";
import {
  ADMIN_CACHES,
  appended,
  readAdminCache,
  readList,
  readListOrCache,
  updateAdminCache,
  withoutId,
} from "./adminCache";
import { type AdminCategory, type AdminProduct, normalizeAdminCategory, type Translations } from "./records";
import { buildTempCategory, type CategoryInput } from "./tempRecords";

const KEY = ADMIN_CACHES.categories;
const PATH = "/api/admin/categories";

interface CategoryFields extends Partial<CategoryInput> {
  translations?: Translations | null;
  active?: boolean;
}
export type CategoryChanges = Edit<CategoryFields>;

/** Entries in order, each followed by what is below it: the first with the id. */
export function findCategoryInTree(categories: readonly AdminCategory[], id: string): AdminCategory | undefined {
  for (const category of categories) {
    const found = category.id === id ? category : findCategoryInTree(category.children ?? [], id);
    if (found) return found;
  }

  return undefined;
}

/**
 * Works from the bottom up: `edit` gets a category whose children have been edited already. One
 * without `children` stays without.
 */
const mapChildren = (
  categories: readonly AdminCategory[],
  edit: (category: AdminCategory) => AdminCategory,
): AdminCategory[] =>
  categories.map((category) =>
    edit(category.children ? { ...category, children: mapChildren(category.children, edit) } : category),
  );

/**
 * Adds the category below its parent and to the list itself. With no parent, no entry matches and
 * only the list grows.
 */
export function upsertCategoryInTree(categories: readonly AdminCategory[], category: AdminCategory): AdminCategory[] {
  const below = mapChildren(categories, (entry) =>
    entry.id === category.parentId ? { ...entry, children: appended(entry.children ?? [], category) } : entry,
  );

  return appended(below, category);
}

export const patchCategoryInTree = (
  categories: readonly AdminCategory[],
  id: string,
  values: object,
): AdminCategory[] => mapChildren(categories, (entry) => (entry.id === id ? { ...entry, ...values } : entry));

export const removeCategoryFromTree = (categories: readonly AdminCategory[], id: string): AdminCategory[] =>
  mapChildren(withoutId(categories, id), (entry) =>
    entry.children ? { ...entry, children: withoutId(entry.children, id) } : entry,
  );

const change = (edit: (categories: AdminCategory[]) => AdminCategory[]) =>
  updateAdminCache<AdminCategory[]>(KEY, [], edit);

/**
 * Has no fallback of its own; `fetchCategories` adds that.
 */
export const readCategories = async (): Promise<AdminCategory[]> =>
  (await readList(PATH, "categories")).map(normalizeAdminCategory);

/** Every category; as last seen here when the server cannot be read. */
export const fetchCategories = (): Promise<AdminCategory[]> => readListOrCache(KEY, readCategories);

export async function createCategory(input: CategoryInput): Promise<AdminCategory> {
  // The temporary id goes along with the request, because changes queued later may name it, such
  // as a product created in this category.
  const { tempId, category: optimistic } = buildTempCategory(input);
  const answer = await sendOrQueueAdminMutation(
    "post",
    PATH,
    input,
    { category: optimistic as AdminCategory },
    { entityKind: "category", tempId, responseKey: "category" },
  );

  change((categories) => upsertCategoryInTree(categories, answer.category));
  return answer.category;
}

export async function updateCategory(id: string, changes: CategoryChanges, readNow?: ReadNow): Promise<AdminCategory> {
  const known = findCategoryInTree(readAdminCache<AdminCategory[]>(KEY, []), id);
  const empty = {
    id,
    name: "Categorie",
    description: null,
    image: null,
    order: 0,
    active: true,
    parentId: null,
    availableFrom: null,
    availableTo: null,
    availableDays: [],
  };
  // The name is settled last: an edit with `name: undefined` would otherwise blank it through the
  // spread. For a known "Vins" it stays "Vins".
  const optimistic = {
    ...(known ?? empty),
    ...withoutStart(changes),
    name: changes.name ?? known?.name ?? "Categorie",
  } as AdminCategory;
  // The request carries `changes` whole, including what the edit started from; only the record
  // built here goes without that.
  const { category } = await sendOrQueueAdminMutation(
    "put",
    `${PATH}/${id}`,
    changes,
    { category: optimistic },
    readNow && { readNow },
  );

  change((categories) => patchCategoryInTree(categories, id, category));
  return category;
}

export async function deleteCategory(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((categories) => removeCategoryFromTree(categories, id));
  // The server takes its products off the menu with it: they must not come back while it is away.
  updateAdminCache<AdminProduct[]>(ADMIN_CACHES.products, [], (products) =>
    products.filter((product) => product.categoryId !== id),
  );
}

export async function reorderCategories(categoryIds: string[]): Promise<void> {
  await sendOrQueueAdminMutation("put", `${PATH}/reorder`, { categoryIds });
  const places = new Map(categoryIds.map((id, place) => [id, place]));
  // A category that was not named keeps its own `order` as its place. For [b, a], b gets 0 and a
  // gets 1, and an unnamed one with order 5 comes after both.
  const placeOf = (category: AdminCategory) => places.get(category.id) ?? category.order;
  // Sorts a copy, since `sort` would reorder the given array itself.
  change((categories) => [...categories].sort((a, b) => placeOf(a) - placeOf(b)));
}
