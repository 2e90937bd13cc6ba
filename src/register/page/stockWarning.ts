import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { editingOrderStore } from "../editing/editingOrderStore";

interface Taken {
  menuItemId: string;
  quantity: number;
  /** What was chosen in it. */
  parts?: ReadonlyArray<{ productId?: string | null | undefined }> | undefined;
}

function unitsOf(lines: readonly Taken[]): ReadonlyMap<string, number> {
  const units = new Map<string, number>();

  for (const { menuItemId, quantity, parts = [] } of lines)
    for (const id of [menuItemId, ...parts.map(({ productId }) => productId)])
      if (id) units.set(id, (units.get(id) ?? 0) + quantity);

  return units;
}

const unitsInCart = (cart = CartStore.getState()) =>
  unitsOf(cart.items.map((line) => ({ ...line, parts: line.comboSelections })));

/** What the order that is being changed has taken out of the stock already. */
const unitsInOrder = () =>
  unitsOf(
    (editingOrderStore.getState().editingOrder?.items ?? []).map((line) => ({
      ...line,
      parts: line.comboMenuId ? line.options : [],
    })),
  );

/**
 * Says it when more of a dish is rung up than is left: the server may refuse the order once the customer has paid. It
 * holds nothing up, for the count on the shelf may be wrong, and a colleague may bring more.
 */
export const warnOfStock = (): (() => void) =>
  CartStore.subscribe((cart, before) => {
    if (cart.items === before.items) return;
    const [had, inOrder] = [unitsInCart(before), unitsInOrder()];

    for (const [id, units] of unitsInCart(cart)) {
      const product = catalogStore.getState().menuItemById.get(id);
      const left = product?.stock?.quantity;
      if (!product || typeof left !== "number" || units <= (had.get(id) ?? 0)) continue;
      const most = Math.max(0, left) + (inOrder.get(id) ?? 0);
      if (units > most)
        toast(tr("{{p0}} : il n'en reste que {{p1}}.", { p0: product.name, p1: most }), "warning", {
          topic: `stock:${id}`,
        });
    }
  });
