import { round2 } from "@/core/lib/money";
import type { TableCreditNote, TableDiscount, TableLine } from "@/tables/store/tableData";

/** What a discount on the whole table takes off an amount. */
export function tableDiscountAmount(base: number, discount: TableDiscount | null | undefined): number {
  if (!discount || base <= 0) return 0;

  return round2(
    discount.type === "percent" ? (base * Math.min(100, discount.value)) / 100 : Math.min(discount.value, base),
  );
}

export interface DiscountedPart {
  /** What is still to be paid. */
  items: ReadonlyArray<Pick<TableLine, "price" | "quantity">>;
  discount?: TableDiscount | null;
  creditNote?: TableCreditNote | null;
  /** What formula deals take off its dishes before the discount. */
  formulaDiscount?: number;
  /** What paid orders have had of an amount, which is for the whole table. */
  given?: number;
}

function discountOf({ items, discount, formulaDiscount = 0, given = 0 }: DiscountedPart): number {
  const cost = items.reduce((sum, line) => sum + line.price * line.quantity, 0) - formulaDiscount;
  const rest = discount?.type === "amount" ? { ...discount, value: Math.max(0, discount.value - given) } : discount;
  return tableDiscountAmount(cost, rest);
}

/**
 * Two bills become one: each side keeps the discount it had. That makes an amount, unless all dishes have the same
 * percentage.
 */
export function mergeSessionDiscounts(
  first: DiscountedPart,
  second: DiscountedPart,
): { discount: TableDiscount | null; creditNote: TableCreditNote | null } {
  const creditNote = first.creditNote ?? second.creditNote ?? null;
  const [part = first.discount ? first : second, ...others] = [first, second].filter(({ items }) => items.length > 0);
  const isSame = ({ discount }: DiscountedPart) =>
    discount?.type === "percent" && discount.value === part.discount?.value;

  if (part.discount?.type === "percent" && others.every(isSame)) return { discount: part.discount, creditNote };

  const rest = discountOf(first) + discountOf(second);
  if (rest <= 0) return { discount: null, creditNote };

  const value = round2(rest + (first.given ?? 0) + (second.given ?? 0));

  const grantedBy = first.discount?.grantedBy ?? second.discount?.grantedBy;
  return { discount: { type: "amount", value, ...(grantedBy ? { grantedBy } : {}) }, creditNote };
}
