import { tr } from "@/i18n";
import type { OrderItemOption, SelectedOption } from "../order";
import { leftOutName } from "./leftOutName";

/** What a chosen option is called. */
export const optionText = ({ name, removed }: Pick<SelectedOption, "name" | "removed">): string =>
  removed ? tr("Sans {{p0}}", { p0: leftOutName(name) }) : name;

export const optionSummaryText = (
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined,
): string => (options ?? []).map(optionText).join(", ");

/**
 * What has to be said of a dish. A choice that it is made with anyway goes without saying, but not one that is a dish
 * itself, which another cook may make, nor what was taken twice.
 */
export const optionsToSay = <T extends Pick<OrderItemOption, "name" | "isDefault" | "removed" | "productId">>(
  options: readonly T[],
): T[] =>
  options.filter(
    ({ name, isDefault, removed, productId }) =>
      !isDefault || removed || productId || options.filter((other) => other.name === name).length > 1,
  );
