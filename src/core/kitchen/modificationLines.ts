import {
  ADDED_LINE_PREFIX,
  beyond,
  expandKitchenUnits,
  type KitchenLine,
  type KitchenUnit,
  kitchenOptionLines,
  madeWith,
  mergeTicketEntries,
  REMOVED_LINE_PREFIX,
  takeUnitByKey,
  type TicketEntry,
  type TicketLine,
  type TicketOption,
} from "./ticketDiff";

const noteOf = ({ note }: KitchenLine): string => note?.trim() ?? "";

/**
 * What differs between two preparations of the same dish, the usual choices included: who has put one sauce on a kebab
 * must hear which one comes in its place.
 */
function changedOptions(before: KitchenLine, after: KitchenLine): TicketOption[] {
  const [had, has] = [madeWith(before), madeWith(after)];
  const marked = (mark: string, options: readonly TicketOption[]) =>
    options.map((option) => ({ ...option, name: mark + option.name }));
  const changes = [...marked("- ", beyond(has, had)), ...marked("+ ", beyond(had, has))];
  const note = noteOf(after);
  if (note !== noteOf(before)) return note ? [...changes, { name: `NOTE: ${note}`, price: 0 }] : changes;
  // In a menu with two burgers, the other one is without onions now.
  return changes.length > 0 ? changes : kitchenOptionLines(after);
}

/** With its note: no other ticket tells the cook how a dish that comes later is wanted, nor which of two to leave. */
function wholeDish(prefix: string, { line }: KitchenUnit): TicketLine {
  const note = noteOf(line);

  return {
    name: prefix + line.name,
    quantity: 1,
    options: [...kitchenOptionLines(line), ...(note ? [{ name: `NOTE: ${note}`, price: 0 as const }] : [])],
  };
}

/**
 * What the kitchen must hear after lines that it knows have changed: changes first, then what goes and what comes.
 * `onLine` learns which dish each is about, and what a changed one was before.
 */
export function buildKitchenModificationLines<T extends KitchenLine>(
  before: readonly T[],
  after: readonly T[],
  onLine?: (line: TicketLine, dish: T, former?: T) => void,
): TicketLine[] {
  const entryOf = (
    key: string,
    { line: dish }: KitchenUnit<T>,
    build: () => TicketLine,
    former?: KitchenUnit<T>,
  ): TicketEntry => ({
    key,
    build: () => {
      const line = build();
      onLine?.(line, dish, former?.line);
      return line;
    },
  });
  const gone = expandKitchenUnits(before);
  const fresh = expandKitchenUnits(after).filter(({ key }) => !takeUnitByKey(gone, key));
  const changes: TicketEntry[] = [];
  const added: TicketEntry[] = [];

  for (const unit of fresh) {
    const index = gone.findIndex(({ line }) => line.menuItemId === unit.line.menuItemId);
    const [former] = index < 0 ? [] : gone.splice(index, 1);
    if (former)
      changes.push(
        entryOf(
          `mod|${former.key}>${unit.key}`,
          unit,
          () => ({ name: unit.line.name, quantity: 1, options: changedOptions(former.line, unit.line) }),
          former,
        ),
      );
    else added.push(entryOf(`add|${unit.key}`, unit, () => wholeDish(ADDED_LINE_PREFIX, unit)));
  }

  const removed = gone.map((unit) => entryOf(`del|${unit.key}`, unit, () => wholeDish(REMOVED_LINE_PREFIX, unit)));
  return mergeTicketEntries([...changes, ...removed, ...added]);
}
