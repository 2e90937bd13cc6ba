import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { shortagesOf, unitsOf } from "../catalog/shortages";
import { editingOrderStore } from "../editing/editingOrderStore";

/**
 * Says it when more of a dish is rung up than is left: the server may refuse the order once the customer has paid. It
 * holds nothing up, for the count on the shelf may be wrong, and a colleague may bring more.
 */
export const warnOfStock = (): (() => void) =>
  CartStore.subscribe(({ items }, before) => {
    if (items === before.items) return;
    const ordered = editingOrderStore.getState().editingOrder?.items ?? [];
    const [had, has] = [unitsOf(before.items), unitsOf(items)];

    for (const [id, { name, most }] of shortagesOf(items, ordered, catalogStore.getState().menuItemById))
      if ((has.get(id) ?? 0) > (had.get(id) ?? 0))
        toast(tr("{{p0}} : il n'en reste que {{p1}}.", { p0: name, p1: most }), "warning", { topic: `stock:${id}` });
  });
