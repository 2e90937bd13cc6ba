import { sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import type { ReadNow } from "@/core/http/overColleagues";
import type { Edit } from "@/core/lib/edits";
import { asRecord, type JsonRecord } from "@/core/lib/json";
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
import { type AdminOptionGroup, type AdminProduct, normalizeAdminProduct } from "./records";
import { buildTempProduct, type ProductInput } from "./tempRecords";

const KEY = ADMIN_CACHES.products;
const PATH = "/api/admin/products";

interface ProductFields extends Omit<Partial<ProductInput>, "active"> {
  active?: boolean;
  additionalCategoryIds?: string[];
  visibleOnKiosk?: boolean;
  visibleOnline?: boolean;
  /** A second product of the same name is wanted. */
  force?: boolean;
}
/** What a save sends; fields that are left out stay as they are. */
export type ProductChanges = Edit<ProductFields>;
export type NewProduct = ProductFields & Pick<ProductInput, "name" | "categoryId">;

const change = (edit: (products: AdminProduct[]) => AdminProduct[]) => updateAdminCache<AdminProduct[]>(KEY, [], edit);

/** The products as the server has them now, or a failure. */
export const readAdminProducts = async (): Promise<AdminProduct[]> =>
  (await readList(PATH, "products")).map(normalizeAdminProduct);

/** The products; as last seen here when the server cannot be read, in the same order. */
export async function fetchAdminProducts(options: { includeSystem?: boolean } = {}): Promise<AdminProduct[]> {
  if (options.includeSystem) {
    const everything = await readList(`${PATH}?includeSystem=true`, "products").catch(() => undefined);
    if (everything) return everything.map(normalizeAdminProduct);
  }

  const products = await readListOrCache(KEY, readAdminProducts);
  return [...products].sort((a, b) => a.order - b.order);
}

/** A save names option groups and further categories by their ids: this is how the record will show them. */
function asRecordFields(
  { optionGroupIds, additionalCategoryIds, force: _force, ours: _ours, ...fields }: ProductChanges,
  before?: AdminProduct,
): JsonRecord {
  const groups = readAdminCache<AdminOptionGroup[]>(ADMIN_CACHES.options, []);
  const nameOf = (id: string) =>
    groups.find((group) => group.id === id)?.name ?? before?.optionGroups.find((group) => group.id === id)?.name ?? "";

  return {
    ...fields,
    ...(optionGroupIds ? { optionGroups: optionGroupIds.map((id) => ({ id, name: nameOf(id) })) } : {}),
    ...(additionalCategoryIds
      ? {
          categoryLinks: additionalCategoryIds.map(
            (categoryId) => before?.categoryLinks.find((link) => link.categoryId === categoryId) ?? { categoryId },
          ),
        }
      : {}),
  };
}

/** What was made on the server, or waits for it, is listed from now on. */
export const listCreated = (created: readonly AdminProduct[]): void =>
  change((products) => created.reduce(appended, products));

/**
 * Makes a product that is not listed yet: whoever makes thousands lists them together, for each time the whole menu is
 * written anew.
 */
export async function createUnlisted(payload: NewProduct): Promise<AdminProduct> {
  const { tempId, product } = buildTempProduct(payload);
  const optimistic = { product: { ...product, ...asRecordFields(payload) } };
  const answer = await sendOrQueueAdminMutation<unknown>("post", PATH, payload, optimistic, {
    entityKind: "product",
    tempId,
    responseKey: "product",
  });

  return normalizeAdminProduct(asRecord(asRecord(answer).product));
}

export async function createProduct(payload: NewProduct): Promise<AdminProduct> {
  const created = await createUnlisted(payload);
  listCreated([created]);
  return created;
}

export async function updateProduct(id: string, changes: ProductChanges, readNow?: ReadNow): Promise<AdminProduct> {
  const known = readAdminCache<AdminProduct[]>(KEY, []).find((product) => product.id === id);
  const fields = asRecordFields(changes, known);
  const before = known ?? {
    id,
    name: "Article",
    description: null,
    price: 0,
    categoryId: "",
    image: null,
    active: true,
  };
  const answer = await sendOrQueueAdminMutation<unknown>(
    "put",
    `${PATH}/${id}`,
    changes,
    { product: { ...before, ...fields } },
    readNow && { readNow },
  );
  const saved = normalizeAdminProduct(asRecord(asRecord(answer).product));
  if (saved.id && saved.categoryId) change((products) => appended(products, saved));
  else
    change((products) =>
      patched(products, id, fields).map((product) =>
        product.id === id ? normalizeAdminProduct(product as unknown as JsonRecord) : product,
      ),
    );
  return saved;
}

export async function deleteProduct(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((products) => withoutId(products, id));
}

export interface BulkUpdate {
  action: "toggle" | "delete" | "move";
  productIds: string[];
  active?: boolean;
  categoryId?: string;
}

export async function bulkUpdateProducts(update: BulkUpdate): Promise<{ success: boolean; affected: number }> {
  const { action, productIds, active, categoryId } = update;
  const answer = await sendOrQueueAdminMutation("post", `${PATH}/bulk`, update, {
    success: true,
    affected: productIds.length,
  });
  const ids = new Set(productIds);
  const changes = action === "toggle" ? { active } : { categoryId };
  if (action === "delete") change((products) => products.filter(({ id }) => !ids.has(id)));
  else
    change(
      (products) =>
        products.map((product) => (ids.has(product.id) ? { ...product, ...changes } : product)) as AdminProduct[],
    );
  return { success: answer.success, affected: answer.affected };
}

export async function reorderCategoryProducts(categoryId: string, productIds: string[]): Promise<void> {
  await sendOrQueueAdminMutation("put", `/api/admin/categories/${categoryId}/products/reorder`, { productIds });
  const places = new Map(productIds.map((id, order) => [id, order]));
  change((products) =>
    products.map((product) =>
      product.categoryId === categoryId ? { ...product, order: places.get(product.id) ?? product.order } : product,
    ),
  );
}
