import type { OrderItem, SelectedOption } from "../orders/order";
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

/**
 * An ordered dish with its options as they were chosen here. A plain server may name half a pizza by its menu, and
 * "Reine · Olives" would bring the guest what was left out.
 */
export function asChosen<T extends Pick<OrderItem, "options">>(dish: T, chosen: readonly SelectedOption[] = []): T {
  const left = [...chosen];

  const options = dish.options?.map((option) => {
    const index = left.findIndex(({ id }) => id === option.id);
    const [known] = index < 0 ? [] : left.splice(index, 1);
    return known?.subOptions?.length ? { ...option, name: known.name } : option;
  });

  return options ? { ...dish, options } : dish;
}
