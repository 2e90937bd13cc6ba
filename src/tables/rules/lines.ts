import { isSameAmount, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import { sameOptions } from "@/core/orders/optionKey";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { withPartsJoined } from "@/pricing/partsJoined";
import type { PaymentSelectionEntry, TableLine, TableSession } from "@/tables/store/tableData";

/** A line as the register hands it to a table. `price` is the unit price before the line discount. */
export interface NewTableLine {
  menuItemId: string;
  name: string;
  price: number;
  quantity: number;
  selectedOptions?: SelectedOption[];
  note?: string;
  isHeld?: boolean;
  wantedIn?: number;
  wanted?: string;
  lineDiscount?: LineDiscount | null;
  tierDelta?: number | undefined;
}

export type NewTableItem = Pick<NewTableLine, "menuItemId" | "name" | "price" | "selectedOptions" | "lineDiscount">;

/** The menu item of a line taken over from the waiter app is this and the id of its order. */
export const EXTERNAL_ITEM_PREFIX = "external:";
export const isExternalLine = ({ menuItemId }: Pick<TableLine, "menuItemId">): boolean =>
  menuItemId.startsWith(EXTERNAL_ITEM_PREFIX);

export const unpaidQuantity = ({ quantity, paidQuantity }: Pick<TableLine, "quantity" | "paidQuantity">): number =>
  quantity - paidQuantity;

/** All that is still to be paid. */
export const wholeRest = ({ items }: Pick<TableSession, "items">): PaymentSelectionEntry[] =>
  items.filter((line) => unpaidQuantity(line) > 0).map((line) => ({ itemId: line.id, quantity: unpaidQuantity(line) }));

const NOTES = " · ";

/** What was said of an order at several moments, each thing once. */
export const joinOrderNotes = (notes: ReadonlyArray<string | null | undefined>): string =>
  [...new Set(notes.flatMap((note) => (note ?? "").split(NOTES)).map((note) => note.trim()))]
    .filter(Boolean)
    .join(NOTES);

/** What one of them alone would cost, before the line's discount. */
const priceOfOne = ({ originalPrice, price, tierDelta = 0 }: TableLine) => (originalPrice ?? price) - tierDelta;

/** The line at this price before its discount. */
function atPrice(line: TableLine, price: number): TableLine {
  const { lineDiscount } = line;

  return lineDiscount
    ? { ...line, originalPrice: price, price: applyDiscount(price, lineDiscount) }
    : { ...line, price };
}

export const withTierDelta = (line: TableLine, tierDelta: number): TableLine =>
  isSameAmount(tierDelta, line.tierDelta ?? 0)
    ? line
    : atPrice({ ...line, tierDelta }, round2(Math.max(0, priceOfOne(line) + tierDelta)));

const isOpenForMore = (line: Pick<TableLine, "sent" | "isHeld" | "wantedIn" | "note">) =>
  !line.sent && !line.isHeld && !line.wantedIn && !line.note?.trim();

const isSameProduct = (
  line: Pick<TableLine, "menuItemId" | "selectedOptions">,
  other: Pick<TableLine, "menuItemId" | "selectedOptions">,
) => line.menuItemId === other.menuItemId && sameOptions(line.selectedOptions, other.selectedOptions);

/** Whether two lines can be one without the kitchen or the guest seeing a difference. */
export const isMergeableLine = (line: TableLine, other: TableLine): boolean =>
  isSameProduct(line, other) &&
  isSameAmount(priceOfOne(line), priceOfOne(other)) &&
  isOpenForMore(line) &&
  isOpenForMore(other) &&
  !line.lineDiscount &&
  !other.lineDiscount;

const replaceAt = <T>(items: readonly T[], index: number, ...replacement: T[]): T[] => [
  ...items.slice(0, index),
  ...replacement,
  ...items.slice(index + 1),
];

/** The lines of two tables together. */
export function mergeLineLists(first: readonly TableLine[], second: readonly TableLine[]): TableLine[] {
  return second.reduce<TableLine[]>(
    (lines, line) => {
      const index = lines.findIndex((known) => isMergeableLine(known, line));
      const known = lines[index];
      if (!known) return [...lines, line];

      const orderNote = joinOrderNotes([known.orderNote, line.orderNote]);

      return replaceAt(lines, index, {
        ...known,
        ...(orderNote ? { orderNote } : {}),
        quantity: known.quantity + line.quantity,
      });
    },
    [...first],
  );
}

export function newTableLine(line: NewTableLine, id: string): TableLine {
  const { lineDiscount } = line;

  return {
    id,
    menuItemId: line.menuItemId,
    name: line.name,
    price: applyDiscount(line.price, lineDiscount),
    quantity: line.quantity,
    paidQuantity: 0,
    sent: false,
    ...(lineDiscount ? { lineDiscount, originalPrice: line.price } : {}),
    ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
    ...(line.tierDelta ? { tierDelta: line.tierDelta } : {}),
    ...(line.note ? { note: line.note } : {}),
    ...(line.isHeld ? { isHeld: true } : {}),
    ...(line.wantedIn ? { wantedIn: line.wantedIn, wanted: line.wanted } : {}),
  };
}

/** One more of a product: on the line that already says the same, else on a new one. */
export function withOneMore(lines: readonly TableLine[], item: NewTableItem, newId: string): TableLine[] {
  const added = newTableLine({ ...item, quantity: 1 }, newId);
  const { lineDiscount } = added;

  const isTarget = (line: TableLine) => {
    if (!lineDiscount) return isMergeableLine(line, added);
    // Given by somebody else, it stands in their name.
    const isSameDiscount =
      line.lineDiscount?.type === lineDiscount.type &&
      line.lineDiscount.value === lineDiscount.value &&
      line.lineDiscount.grantedBy === lineDiscount.grantedBy;

    return (
      isSameDiscount && isOpenForMore(line) && isSameProduct(line, added) && isSameAmount(priceOfOne(line), item.price)
    );
  };

  const index = lines.findIndex(isTarget);
  const line = lines[index];
  return line ? replaceAt(lines, index, { ...line, quantity: line.quantity + 1 }) : [...lines, added];
}

/** A line after its options changed, its discount kept. This price is that of one: its quantity is not in it yet. */
export function withOptions(
  { tierDelta: _tier, ...line }: TableLine,
  selectedOptions: SelectedOption[],
  price: number,
): TableLine {
  return { ...atPrice(line, price), selectedOptions, pendingOptions: null };
}

function withDiscount({ originalPrice, ...line }: TableLine, lineDiscount: LineDiscount | null): TableLine {
  const price = originalPrice ?? line.price;

  return lineDiscount
    ? { ...line, lineDiscount, originalPrice: price, price: applyDiscount(price, lineDiscount) }
    : { ...line, lineDiscount: null, price };
}

/** For how many units a discount is: nobody gets back what they have paid. Undefined: for the whole line. */
export function discountedUnits(line: TableLine, quantity = unpaidQuantity(line)): number | undefined {
  const units = Math.min(quantity, unpaidQuantity(line));
  return units > 0 && units < line.quantity ? units : undefined;
}

/** What is the same of two parts of one line. */
function sameOfParts(line: TableLine) {
  const { id: _id, quantity: _quantity, price: _price, originalPrice: _original, tierDelta: _tier, ...others } = line;
  const { lineDiscount = null, ...same } = others;
  return { ...same, lineDiscount, price: round2(priceOfOne(line)) };
}

/** Until the server has their price. */
const joinParts = (lines: readonly TableLine[]): TableLine[] =>
  withPartsJoined(lines, ({ sent, tierDelta }) => !sent && tierDelta !== undefined, sameOfParts);

/** Discounts a line, or so many of its unpaid units, which become a line of their own. */
export function withLineDiscount(
  lines: readonly TableLine[],
  lineId: string,
  discount: LineDiscount | null,
  part: { quantity?: number; newId: string; backendLineId?: string },
): TableLine[] {
  const index = lines.findIndex(({ id }) => id === lineId);
  const line = lines[index];
  if (!line) return [...lines];

  const { newId, backendLineId } = part;
  const quantity = discountedUnits(line, part.quantity);
  if (quantity === undefined) return joinParts(replaceAt(lines, index, withDiscount(line, discount)));

  const left = line.quantity - quantity;
  // Of what is staged to be cancelled, each part takes as many units as it has.
  const { pendingCancel } = line;
  const staged = pendingCancel?.quantity ?? 0;
  const stagedLeft = Math.min(staged, left - line.paidQuantity);

  const staging = (units: number): Pick<TableLine, "pendingCancel"> => {
    if (!pendingCancel) return {};
    return { pendingCancel: units > 0 ? { ...pendingCancel, quantity: units } : null };
  };

  const split: TableLine = {
    ...line,
    id: newId,
    quantity,
    paidQuantity: 0,
    ...(backendLineId ? { backendLineId } : {}),
    ...staging(staged - stagedLeft),
  };

  return joinParts(
    replaceAt(lines, index, { ...line, quantity: left, ...staging(stagedLeft) }, withDiscount(split, discount)),
  );
}

/** A line with some of its units gone: cancelled or moved. Nothing of it is left once all are. */
export function withoutUnits(lines: readonly TableLine[], lineId: string, quantity: number): TableLine[] {
  return lines.flatMap((line) => {
    if (line.id !== lineId) return [line];

    const left = line.quantity - quantity;
    if (left <= 0) return [];

    const { pendingCancel } = line;

    return [
      {
        ...line,
        quantity: left,
        ...(pendingCancel
          ? { pendingCancel: { ...pendingCancel, quantity: Math.min(pendingCancel.quantity, left) } }
          : {}),
      },
    ];
  });
}

/** The discount that the table last got on this product, to offer it again with the next one. */
export function findReusableLineDiscount(lines: readonly TableLine[], productId: string): LineDiscount | null {
  const isOfProduct = (item: TableLine) => item.menuItemId === productId || item.productId === productId;
  const line = lines.findLast((item) => item.lineDiscount && unpaidQuantity(item) > 0 && isOfProduct(item));
  return line?.lineDiscount ?? null;
}

/**
 * Whether a change of the line was sent, and the server has not said yes or no. While some units may be on another
 * table, nobody can say what is left to change.
 */
export const isChangePressed = (line: TableLine): boolean =>
  line.sent &&
  !line.openMove &&
  Boolean(line.pendingCancel?.isPressed || (line.pendingOptions?.isPressed && unpaidQuantity(line) > 0));

/** A change of the line waits to be sent, or for its answer: until then the line does not follow its order. */
export const isWaiting = ({ pendingCancel, pendingOptions, openMove }: TableLine): boolean =>
  Boolean(pendingCancel || pendingOptions || openMove);
