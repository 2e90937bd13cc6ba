import type { SelectedOption } from "./order";

/**
 * The same for the same options, in whatever order they were chosen. One that is a dish itself counts with what was
 * chosen of it: the burger of a menu without onions is not the one with them.
 */
export const optionsKey = (options: readonly SelectedOption[] = []): string => options.map(optionKey).sort().join(",");

export const optionKey = ({ id, subOptions }: SelectedOption): string =>
  subOptions?.length ? `${id}(${optionsKey(subOptions)})` : id;
