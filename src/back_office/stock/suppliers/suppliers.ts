import { readList } from "@/back_office/shared/catalogue/adminCache";
import { stockPath } from "@/back_office/shared/stock/products";
import { makeOfflineTempId, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { type Edit, withoutStart } from "@/core/lib/edits";

/** Whom products are reordered from. */
export interface Supplier {
  id: string;
  name: string;
  contactName: string | null;
  email: string | null;
  phone: string | null;
  notes: string | null;
  productCount: number;
}
export type SupplierFields = Pick<Supplier, "name" | "contactName" | "email" | "phone" | "notes">;

const PATH = "/api/admin/stock/suppliers";

export const fetchSuppliers = async (): Promise<Supplier[]> => (await readList(PATH, "data")) as unknown as Supplier[];

export async function createSupplier(fields: SupplierFields): Promise<Supplier> {
  const tempId = makeOfflineTempId("supplier");
  const optimistic: Supplier = { ...fields, id: tempId, productCount: 0 };

  return (
    await sendOrQueueAdminMutation(
      "post",
      PATH,
      fields,
      { data: optimistic },
      { entityKind: "supplier", tempId, responseKey: "data" },
    )
  ).data;
}

export const updateSupplier = async (id: string, current: Supplier, changes: Edit<SupplierFields>): Promise<Supplier> =>
  (
    await sendOrQueueAdminMutation(
      "put",
      `${PATH}/${id}`,
      changes,
      { data: { ...current, ...withoutStart(changes) } },
      { entityKind: "supplier", readNow: async () => (await fetchSuppliers()).find((supplier) => supplier.id === id) },
    )
  ).data;

export async function deleteSupplier(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`, undefined, undefined, { entityKind: "supplier" });
}

/** Says from whom a product is ordered; null: from nobody. */
export async function assignStockSupplier(productId: string, supplierId: string | null): Promise<void> {
  await sendOrQueueAdminMutation(
    "put",
    `${stockPath(productId)}/supplier`,
    { supplierId },
    { data: null },
    { entityKind: "stock" },
  );
}
