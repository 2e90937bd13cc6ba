import { isSameJson } from "@/core/lib/json";

/**
 * Twelve oysters cost less than eight and four: what was parted for a discount is one line again once nothing tells it
 * from the rest. `sameOf` says what two parts of one line have in common.
 */
export function withPartsJoined<Line extends { quantity: number }>(
  lines: readonly Line[],
  isForQuantity: (line: Line) => boolean,
  sameOf: (line: Line) => object,
): Line[] {
  const joined: Line[] = [];

  for (const part of lines) {
    const index = isForQuantity(part) ? joined.findIndex((line) => isSameJson(sameOf(line), sameOf(part))) : -1;
    const line = joined[index];
    if (line) joined[index] = { ...line, quantity: line.quantity + part.quantity };
    else joined.push(part);
  }

  return joined;
}
