import { tr } from "@/i18n";
import type { OrderItemOption, SelectedOption } from "../order";
import { leftOutName } from "./leftOutName";

/** What a chosen option is called. */
export const optionText = ({ name, removed }: Pick<SelectedOption, "name" | "removed">): string =>
  removed ? tr("Sans {{p0}}", { p0: leftOutName(name) }) : name;

export const optionSummaryText = (
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined,
): string => (options ?? []).map(optionText).join(", ");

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
