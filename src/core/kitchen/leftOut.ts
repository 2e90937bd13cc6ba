import type { OrderItem } from "../orders/order";
import { leftOutName } from "../orders/texts/leftOutName";

/**
 * A dish whose cook reads what it is made without. No server marks that in a combo: the option's name alone says so,
 * "Sans tomate". The first entry of each choice is the dish itself, which may be called "Sans alcool".
 */
export function withLeftOut<T extends Pick<OrderItem, "options" | "comboMenuId">>(dish: T): T {
  const { options, comboMenuId } = dish;
  if (!comboMenuId || !options) return dish;

  const isLeftOut = ({ name, groupName, productId }: (typeof options)[number], index: number) => {
    const before = options[index - 1];
    const isOfDish = before && before.groupName === groupName && before.productId === productId;
    return isOfDish && leftOutName(name) !== name.trim();
  };

  return {
    ...dish,
    options: options.map((option, index) => (isLeftOut(option, index) ? { ...option, removed: true } : option)),
  };
}
