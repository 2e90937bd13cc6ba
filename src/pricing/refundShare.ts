import { round2 } from "@/core/lib/money";
import { worthOf } from "./vat";

interface RefundableLine {
  id: string;
  totalPrice: number;
  rewardAmount?: number;
}

export interface RefundableOrder {
  lines: readonly RefundableLine[];
  /** What was paid for the lines, without the delivery: that was made, and is in no share. */
  paidForLines: number;
  /** The lines that were given back before. */
  refundedIds?: readonly string[] | undefined;
}

/** What a customer had used on an order and has not got back yet: points or stamps, or a dish that they paid. */
export interface LoyaltyLeft {
  points: number;
  unit: "points" | "stamps";
  /** They paid a dish, and come back with that dish alone. */
  isReward: boolean;
}

const worthOfAll = (lines: readonly RefundableLine[]): number => lines.reduce((sum, line) => sum + worthOf(line), 0);

/**
 * The money that comes back with some lines. What was taken off the whole order is spread over them. It is the
 * difference to what came back before, so that lines given back one by one come to the same cent as all at once.
 */
export function moneyOfLines({ lines, paidForLines, refundedIds = [] }: RefundableOrder, ids: readonly string[]) {
  const all = worthOfAll(lines);
  const factor = all > 0 ? Math.min(1, paidForLines / all) : 1;
  const upTo = (some: readonly string[]) => round2(worthOfAll(lines.filter(({ id }) => some.includes(id))) * factor);
  return round2(upTo([...refundedIds, ...ids]) - upTo(refundedIds));
}

/** The points that come back with them. The last lines bring all that are left. */
export function pointsOfLines(
  { lines, refundedIds = [] }: Pick<RefundableOrder, "lines" | "refundedIds">,
  ids: readonly string[],
  { points, isReward }: Pick<LoyaltyLeft, "points" | "isReward">,
): number {
  const open = lines.filter(({ id }) => !refundedIds.includes(id));
  const chosen = open.filter(({ id }) => ids.includes(id));
  if (chosen.length === open.length) return points;

  // Of several guests at one table, each may have had a dish for their points.
  const weightOf = isReward
    ? (some: typeof open) => some.reduce((sum, { rewardAmount = 0 }) => sum + rewardAmount, 0)
    : worthOfAll;
  const all = weightOf(open);
  return all > 0 ? Math.round((points * weightOf(chosen)) / all) : 0;
}
