import type { OptionGroup, OptionItem } from "@/core/menu/menu";
import { toOptionSelection, usualItems, withRemovedOptions } from "@/pricing/options";

/** The options of a dish as a till writes them. A group of which nothing is wanted has its usual ones. */
export const orderedOptions = <Group extends OptionGroup>(
  groups: readonly Group[],
  wantedOf: (group: Group) => readonly OptionItem[],
) =>
  groups.flatMap((group) => {
    const wanted = wantedOf(group);

    return withRemovedOptions(
      group,
      (wanted.length > 0 ? wanted : usualItems(group)).map((item) => toOptionSelection(group, item)),
    );
  });
