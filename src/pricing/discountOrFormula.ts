import { isLess } from "@/core/lib/money";
import type { Formula } from "./formulaEngine";

/** What the customer pays for a bill, and what formulas take off it. */
export interface Charge {
  due: number;
  formulas: number;
}

/** Whether a discount takes nothing off: a formula that it keeps away would save the customer as much. */
const isIdle = (charge: Charge, withoutDiscount: Charge): boolean =>
  !isLess(charge.due, withoutDiscount.due) && isLess(charge.formulas, withoutDiscount.formulas);

export interface BetterBill<Bill> {
  bill: Bill;
  /** The discount is not given. */
  isFormulaBetter: boolean;
  /** It is given, and takes nothing off. */
  isFormulaEqual: boolean;
}

/**
 * A discount never makes a bill dearer: the better of it and the formulas that it keeps away holds. `priced`: the bill
 * with its discount or without.
 */
export function betterBill<Bill>(
  priced: (hasDiscount: boolean) => Bill,
  formulas: ReadonlyArray<Pick<Formula, "stackable">>,
  chargeOf: (bill: Bill) => Charge,
): BetterBill<Bill> {
  const given = priced(true);
  if (formulas.every(({ stackable }) => stackable))
    return { bill: given, isFormulaBetter: false, isFormulaEqual: false };

  const withFormulas = priced(false);
  const [charge, other] = [chargeOf(given), chargeOf(withFormulas)];

  return isLess(other.due, charge.due)
    ? { bill: withFormulas, isFormulaBetter: true, isFormulaEqual: false }
    : { bill: given, isFormulaBetter: false, isFormulaEqual: isIdle(charge, other) };
}

export interface HeldDiscounts {
  /** The dishes that give their discount up. */
  givenUp: ReadonlySet<string>;
  /** A discount that holds takes nothing off. */
  hasIdle: boolean;
}

/**
 * A discounted dish is in no formula: it gives its discount up where the customer then pays less. `chargeWithout`: what
 * the bill comes to when these dishes have none.
 */
export function heldDiscounts(
  dishes: readonly string[],
  chargeWithout: (givenUp: ReadonlySet<string>) => Charge,
): HeldDiscounts {
  const all = chargeWithout(new Set());
  // All at once, for a formula may need several of them; then each has its discount back that costs nothing.
  let givenUp: ReadonlySet<string> = new Set(dishes);
  let best = chargeWithout(givenUp);

  for (const id of dishes) {
    const fewer = new Set([...givenUp].filter((other) => other !== id));
    const charge = chargeWithout(fewer);
    if (!isLess(best.due, charge.due)) [givenUp, best] = [fewer, charge];
  }

  if (!isLess(best.due, all.due)) [givenUp, best] = [new Set(), all];
  const hasIdle = dishes.some((id) => !givenUp.has(id) && isIdle(best, chargeWithout(new Set([...givenUp, id]))));
  return { givenUp, hasIdle };
}
