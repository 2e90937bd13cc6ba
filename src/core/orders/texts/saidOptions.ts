import type { OrderItemOption } from "../order";

/** "Cuisson :" as owners may write it, without its end. */
export const optionGroupName = (groupName: string | null | undefined): string =>
  (groupName ?? "").trim().replace(/[:\s]+$/, "");

type SaidOption = Pick<OrderItemOption, "name" | "groupName" | "isDefault" | "removed" | "productId">;

/**
 * What has to be said of a dish. What it is made with anyway goes without saying, unless something else of its group
 * was chosen beside it: who reads one sauce alone puts no other one on the kebab. A choice that is a dish itself is
 * said too, for another cook may make it, and one that was taken twice. "Normal" of the sugar and of the ice are two
 * choices.
 */
export function optionsToSay<T extends SaidOption>(options: readonly T[]): T[] {
  const isSaid = ({ name, groupName, isDefault, removed, productId }: T) => {
    if (!isDefault || removed || productId) return true;
    const group = options.filter((other) => other.groupName === groupName);
    const hasOther = groupName && group.some((other) => !other.isDefault && !other.removed);
    return hasOther || group.filter((other) => other.name === name).length > 1;
  };

  return options.filter(isSaid);
}
