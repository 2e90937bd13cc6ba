import type { OrderItemOption } from "../order";

/** "Cuisson :" as owners may write it, without its end. */
export const optionGroupName = (groupName: string | null | undefined): string =>
  (groupName ?? "").trim().replace(/[:\s]+$/, "");

type SaidOption = Pick<OrderItemOption, "name" | "groupName" | "isDefault" | "removed" | "productId">;

/**
 * What has to be said of a dish. A choice that it is made with anyway goes without saying, but not one that is a dish
 * itself, which another cook may make, nor what was taken twice. "Normal" of the sugar and of the ice are two choices.
 * Where strawberry has taken the place of vanilla, the chocolate that stays is said too.
 */
export function optionsToSay<T extends SaidOption>(options: readonly T[]): T[] {
  const isSaid = ({ name, groupName, isDefault, removed, productId }: T) => {
    if (!isDefault || removed || productId) return true;
    const group = options.filter((other) => other.groupName === groupName);
    const isExchanged =
      group.some((other) => other.removed) && group.some((other) => !other.isDefault && !other.removed);
    return (groupName && isExchanged) || group.filter((other) => other.name === name).length > 1;
  };

  return options.filter(isSaid);
}
