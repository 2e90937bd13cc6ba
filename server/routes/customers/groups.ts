import { z } from "zod";
import { round2 } from "@/core/lib/money";
import { foldText } from "@/core/lib/text";
import type { RouteFamily } from "../../kernel/api";
import { editOf, patchOver } from "../../kernel/edits";
import { ApiError } from "../../kernel/errors";
import { ids } from "../../menu/fields";
import { type CustomerGroupRecord, kinds } from "../../model";

const group = z.object({
  name: z.string().trim().min(1).max(100),
  discountPercent: z.number().positive().max(100).transform(round2),
  scope: z.enum(["ALL", "SELECTION"]),
  categoryIds: ids,
  productIds: ids,
  stackable: z.boolean(),
  active: z.boolean(),
});
const newGroup = group.extend({ categoryIds: ids.default([]), productIds: ids.default([]) });

/**
 * Groups of customers with a discount of their own. Everybody who sells reads them, and hears of a change as of one of
 * the menu's prices: a cart carries one.
 */
export const customerGroupRoutes: RouteFamily = (api, { store }) => {
  const { customers, customerGroups } = kinds(store);
  const shown = (restaurantId: string, record: CustomerGroupRecord) => ({
    ...record,
    customerCount: customers.count(restaurantId, { state: record.id }),
  });

  const refuseTwin = (restaurantId: string, name: string, id?: string) => {
    if (customerGroups.list(restaurantId).some((other) => other.id !== id && foldText(other.name) === foldText(name)))
      throw new ApiError(409, "GROUP_EXISTS", "Un groupe porte deja ce nom");
  };

  api.get("/api/admin/customer-groups", { permission: "anybody" }, ({ restaurantId }) => ({
    data: customerGroups
      .list(restaurantId)
      .sort((a, b) => a.name.localeCompare(b.name, "fr"))
      .map((record) => shown(restaurantId, record)),
  }));

  api.post(
    "/api/admin/customer-groups",
    { permission: "manage_customer_groups", body: newGroup },
    ({ restaurantId, body, now, emit }) => {
      refuseTwin(restaurantId, body.name);
      emit("menu:updated", {});

      return {
        data: shown(restaurantId, customerGroups.create(restaurantId, { ...body, createdAt: now.toISOString() })),
      };
    },
  );

  api.put(
    "/api/admin/customer-groups/:id",
    { permission: "manage_customer_groups", body: editOf(group) },
    ({ restaurantId, params, body, emit }) => {
      if (body.name !== undefined) refuseTwin(restaurantId, body.name, params.id);
      emit("menu:updated", {});
      return { data: shown(restaurantId, patchOver(customerGroups, restaurantId, params.id, body)) };
    },
  );

  api.delete(
    "/api/admin/customer-groups/:id",
    { permission: "manage_customer_groups" },
    ({ restaurantId, params, emit }) => {
      const { id } = customerGroups.get(restaurantId, params.id ?? "");
      emit("menu:updated", {});
      for (const member of customers.list(restaurantId, { state: id }))
        customers.put(restaurantId, { ...member, customerGroupId: null });
      customerGroups.remove(restaurantId, id);
      return { ok: true };
    },
  );
};
