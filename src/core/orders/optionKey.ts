import type { SelectedOption } from "./order";

/**
 * The same for the same options, in whatever order they were chosen. What is left out counts too: a kebab is made with
 * the onions that it usually has, or without them. So does what was chosen of an option that is a dish itself.
 */
export const optionsKey = (options: readonly SelectedOption[] = []): string => options.map(optionKey).sort().join(",");

function optionKey({ id, removed, subOptions }: SelectedOption): string {
  const choice = removed ? `-${id}` : id;
  return subOptions?.length ? `${choice}(${optionsKey(subOptions)})` : choice;
}

export const sameOptions = (some?: readonly SelectedOption[], others?: readonly SelectedOption[]): boolean =>
  optionsKey(some) === optionsKey(others);
