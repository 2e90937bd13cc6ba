/*
 * Manages the suppliers of a restaurant and says which product is reordered from which of them.
 * The link lives on the product, as supplierId inside its stock, so the number of products per
 * supplier is counted from the products and not stored. Deleting a supplier therefore has to clear
 * that link on its products as well.
 */
import { z } from "zod";
import { isValidCustomerEmail } from "@/core/lib/emailAddress";
import type { RouteFamily } from "../../kernel/api";
import { id, text } from "../../menu/fields";
import { kinds, type SupplierRecord } from "../../model";

/**
 * An empty email is let through beside null, so a form can send its blank field as it is. Any
 * other text must be a valid address.
 */
const supplierFields = z.object({
  name: text(200).min(1),
  contactName: text(200).nullable(),
  email: text(200)
    .refine((value) => value === "" || isValidCustomerEmail(value), "Adresse e-mail invalide")
    .nullable(),
  phone: text(50).nullable(),
  notes: text(2000).nullable(),
});

const COUNTS = { permission: ["manage_menu", "manage_stock"] } as const;

/** Whom the products are reordered from. */
export const supplierRoutes: RouteFamily = (api, { store }) => {
  const { products, suppliers } = kinds(store);

  // Goes through all products of the restaurant. One without stock has no supplier and never
  // matches.
  const supplied = (restaurantId: string, supplierId: string) =>
    products.list(restaurantId).filter(({ stock }) => stock?.supplierId === supplierId);
  const answer = (restaurantId: string, supplier: SupplierRecord) => ({
    data: { ...supplier, productCount: supplied(restaurantId, supplier.id).length },
  });

  api.get("/api/admin/stock/suppliers", COUNTS, ({ restaurantId }) => {
    // Counted in a single pass, since calling supplied for each supplier would go through all
    // products again every time. Two products with supplier s1 and one without any give s1 a count
    // of 2, and a supplier missing from the map shows 0.
    const counts = new Map<string, number>();
    for (const { stock } of products.list(restaurantId))
      if (stock?.supplierId) counts.set(stock.supplierId, (counts.get(stock.supplierId) ?? 0) + 1);
    // Sorted by French rules, which put "Épicerie" among the names in E; a plain comparison would
    // place it after Z.
    const byName = (a: SupplierRecord, b: SupplierRecord) => a.name.localeCompare(b.name, "fr");

    return {
      data: suppliers
        .list(restaurantId)
        .sort(byName)
        .map((supplier) => ({ ...supplier, productCount: counts.get(supplier.id) ?? 0 })),
    };
  });

  api.post(
    "/api/admin/stock/suppliers",
    { ...COUNTS, body: supplierFields.partial().required({ name: true }) },
    ({ restaurantId, body, now }) =>
      answer(
        restaurantId,
        suppliers.create(restaurantId, {
          contactName: null,
          email: null,
          phone: null,
          notes: null,
          ...body,
          createdAt: now.toISOString(),
        }),
      ),
  );

  api.put(
    "/api/admin/stock/suppliers/:id",
    { ...COUNTS, body: supplierFields.partial() },
    ({ restaurantId, params, body }) => answer(restaurantId, suppliers.patch(restaurantId, params.id ?? "", body)),
  );

  // Deleting twice is fine: a till may repeat what it queued offline.
  api.delete("/api/admin/stock/suppliers/:id", COUNTS, ({ restaurantId, params }) => {
    const supplierId = params.id ?? "";
    // The products let go of the supplier before it is removed, so a failure in between leaves no
    // product pointing at a supplier that is gone. The rest of the stock, quantity included, stays
    // as it was.
    for (const product of supplied(restaurantId, supplierId))
      if (product.stock) products.put(restaurantId, { ...product, stock: { ...product.stock, supplierId: null } });
    suppliers.remove(restaurantId, supplierId);
    return { success: true };
  });

  api.put(
    "/api/admin/stock/:id/supplier",
    { ...COUNTS, body: z.object({ supplierId: id.nullable() }) },
    ({ restaurantId, params, body }) => {
      const product = products.get(restaurantId, params.id ?? "");
      // Null detaches the supplier and needs no lookup. An id has to lead to a supplier of this
      // restaurant before it is stored.
      if (body.supplierId !== null) suppliers.get(restaurantId, body.supplierId);
      // The product's own stock covers the defaults, and the new supplier comes last so that it
      // beats the old one. A product without stock gets a supplier this way and still has no
      // counted quantity.
      const stock = {
        quantity: null,
        isAvailable: true,
        temporaryUnavailableUntil: null,
        ...product.stock,
        supplierId: body.supplierId,
      };

      products.put(restaurantId, { ...product, stock });
      return { stock };
    },
  );
};
