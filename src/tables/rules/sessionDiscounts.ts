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
  items: ReadonlyArray<Pick<TableLine, "price" | "quantity">>;
  discount?: TableDiscount | null;
  creditNote?: TableCreditNote | null;
}

const gross = (part: DiscountedPart) => part.items.reduce((sum, line) => sum + line.price * line.quantity, 0);

/** Two bills become one: each side keeps the discount it had, as one amount unless both have the same percentage. */
export function mergeSessionDiscounts(
  first: DiscountedPart,
  second: DiscountedPart,
): { discount: TableDiscount | null; creditNote: TableCreditNote | null } {
  const creditNote = first.creditNote ?? second.creditNote ?? null;

  if (
    first.discount?.type === "percent" &&
    second.discount?.type === "percent" &&
    first.discount.value === second.discount.value
  ) {
    return { discount: first.discount, creditNote };
  }

  const value = round2(
    tableDiscountAmount(gross(first), first.discount) + tableDiscountAmount(gross(second), second.discount),
  );

  if (value <= 0) return { discount: null, creditNote };
  const grantedBy = first.discount?.grantedBy ?? second.discount?.grantedBy;
  return { discount: { type: "amount", value, ...(grantedBy ? { grantedBy } : {}) }, creditNote };
}
