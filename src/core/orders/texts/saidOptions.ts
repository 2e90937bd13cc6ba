import type { OrderItemOption } from "../order";

/** "Cuisson :" as owners may write it, without its end. */
export const optionGroupName = (groupName: string | null | undefined): string =>
  (groupName ?? "").trim().replace(/[:\s]+$/, "");

type SaidOption = Pick<OrderItemOption, "name" | "groupName" | "isDefault" | "removed" | "productId">;

/**
 * What has to be said of a dish. A choice that it is made with anyway goes without saying, but not one that is a dish
 * itself, which another cook may make, nor what was taken twice. "Normal" of the sugar and of the ice are two choices.
 */
export function optionsToSay<T extends SaidOption>(options: readonly T[]): T[] {
  const isTakenTwice = ({ name, groupName }: T) =>
    options.filter((other) => other.name === name && other.groupName === groupName).length > 1;

  return options.filter((option) => !option.isDefault || option.removed || option.productId || isTakenTwice(option));
}
