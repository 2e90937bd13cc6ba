import type { LineDiscount } from "./order";

/** What a table showed of an order's line when somebody changed it there. */
export interface SeenLine {
  quantity: number;
  /** Only said where another one would be lost. */
  lineDiscount?: Pick<LineDiscount, "type" | "value"> | null;
}

function discountMark(discount: SeenLine["lineDiscount"]): string {
  if (!discount) return "none";
  return discount.type === "free" ? "free" : `${discount.type}:${discount.value}`;
}

/** Beside the change, like the table's name: made again after a lost answer, the change is still the same. */
export function seenLineHeader(seen: SeenLine | undefined): Record<string, string> {
  if (!seen) return {};
  const { quantity, lineDiscount } = seen;
  return { "x-seen-line": lineDiscount === undefined ? String(quantity) : `${quantity} ${discountMark(lineDiscount)}` };
}

/** Whether the line is still as the till said that it had seen it. */
export function isAsSeen(said: string, { quantity, lineDiscount }: SeenLine): boolean {
  const [seenQuantity, seenDiscount = discountMark(lineDiscount)] = said.split(" ");
  return Number(seenQuantity) === quantity && seenDiscount === discountMark(lineDiscount);
}
