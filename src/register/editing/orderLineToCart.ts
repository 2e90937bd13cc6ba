import type { Product } from "@/core/menu/menu";
import type { OrderItem, OrderItemOption, SelectedOption } from "@/core/orders/order";
import type { CartLine } from "@/pricing/cartLine";
import { findOption } from "../options/optionChoices";

export interface LineOptionResolution {
  options?: SelectedOption[];
  /** Some option is no longer in the menu: the options then stay as the order has them, and cannot be chosen anew. */
  unresolved: boolean;
}

/** The option as the order has it. The kitchen must still read it, and the back end still knows what it cost. */
const asOrdered = ({
  id,
  name,
  price,
  groupName,
  removed,
  productId,
  isDefault,
  subOptions,
}: OrderItemOption): SelectedOption => ({
  id: id ?? name,
  name,
  price,
  groupName: groupName ?? null,
  ...(removed ? { removed: true } : {}),
  ...(productId ? { productId } : {}),
  ...(isDefault ? { isDefault } : {}),
  ...(Array.isArray(subOptions) ? { subOptions: subOptions as SelectedOption[] } : {}),
});

function resolveOption(option: OrderItemOption, { optionGroups }: Product): SelectedOption | null {
  const found = findOption(option, optionGroups);
  if (!found) return null;

  const { group, item, isLeftOut } = found;

  return {
    ...asOrdered({ ...option, removed: isLeftOut }),
    id: item.id,
    groupId: group.id,
    groupName: group.name,
  };
}

/** Finds the options of an order's line in the menu as it is now. */
export function resolveOrderLineOptions(
  line: Pick<OrderItem, "options">,
  product: Product | null | undefined,
): LineOptionResolution {
  const ordered = line.options ?? [];
  if (ordered.length === 0) return { unresolved: false };

  const options = product ? ordered.map((option) => resolveOption(option, product)) : [null];
  if (options.every((option) => option !== null)) return { options, unresolved: false };
  return { options: ordered.map(asOrdered), unresolved: true };
}

/** The line of an existing order as a line of the register's cart, at the price before its own discount. */
export const orderLineToCartItem = (line: OrderItem, { options }: LineOptionResolution): CartLine => ({
  cartId: line.id,
  menuItemId: line.menuItemId,
  name: line.name,
  price: line.lineDiscount?.originalUnitPrice ?? line.unitPrice,
  quantity: line.quantity,
  image: null,
  ...(options ? { selectedOptions: options } : {}),
  ...(line.lineDiscount ? { lineDiscount: { type: line.lineDiscount.type, value: line.lineDiscount.value } } : {}),
  ...(line.note ? { note: line.note } : {}),
  isHeld: line.isHeld,
  courseNumber: line.courseNumber ?? null,
});
