import { round2 } from "@/core/lib/money";
import { flattenCategories, type MenuCategory } from "@/core/menu/menu";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { dayKeyToUtc, minutesToTime, wallClockOf } from "@/core/time";
import { isComboLine, isFreeTextLine, type CartLine } from "./cartLine";
import {
  EMPTY_FORMULA_RESULT,
  type Formula,
  type FormulaLineInput,
  type FormulaResult,
  runFormulaEngine,
} from "./formulaEngine";

/** Product id → ids of the categories it is in. */
export type CategoryIndex = ReadonlyMap<string, readonly string[]>;

/**
 * Each product with its categories and all their ancestors, so that a formula on "Boissons" takes a product of "Sodas".
 */
export function buildCategoryAncestryIndex(categories: readonly MenuCategory[]): CategoryIndex {
  const index = new Map<string, string[]>();

  const walk = (category: MenuCategory, above: readonly string[]) => {
    const path = [category.id, ...above];
    for (const { id } of category.items) index.set(id, [...new Set([...(index.get(id) ?? []), ...path])]);
    for (const child of category.children ?? []) walk(child, path);
  };

  for (const category of categories) walk(category, []);
  return index;
}

/** Products already on offer stay out of formulas. */
export const collectDiscountedProductIds = (categories: readonly MenuCategory[]): Set<string> =>
  new Set(
    flattenCategories(categories).flatMap(({ items }) =>
      items
        .filter(({ originalPrice, price }) => originalPrice !== undefined && originalPrice > price)
        .map(({ id }) => id),
    ),
  );

export interface DayTime {
  /** 0 is Sunday. */
  day: number;
  /** "HH:MM", midnight is "00:00". */
  time: string;
}

const MINUTE_MS = 60_000;
let lastAsked: { minute: number; timeZone: string; dayTime: DayTime } | undefined;

export function zonedDayTime(instant: Date, timeZone: string): DayTime {
  // Every tap and every key of a search asks, and taking a date apart is slow on a tablet.
  const minute = Math.floor(instant.getTime() / MINUTE_MS);
  if (lastAsked?.minute === minute && lastAsked.timeZone === timeZone) return lastAsked.dayTime;

  const { date, minutes } = wallClockOf(instant, timeZone);
  const dayTime = { day: new Date(dayKeyToUtc(date) ?? 0).getUTCDay(), time: minutesToTime(minutes) };
  lastAsked = { minute, timeZone, dayTime };
  return dayTime;
}

export function isFormulaAvailableAt(
  formula: Pick<Formula, "availableDays" | "availableFrom" | "availableTo">,
  day: number,
  time: string,
): boolean {
  const { availableDays, availableFrom: from, availableTo: to } = formula;
  if (availableDays?.length > 0 && !availableDays.includes(day)) return false;
  if (from && to) return to <= from ? time >= from || time < to : from <= time && time < to;
  return !(from && time < from) && !(to && time >= to);
}

const hasHours = ({
  availableDays,
  availableFrom,
  availableTo,
}: Pick<Formula, "availableDays" | "availableFrom" | "availableTo">): boolean =>
  availableDays?.length > 0 || Boolean(availableFrom) || Boolean(availableTo);

/** The restaurant's clock for these formulas. One that none of them looks at is not built: a till starts sooner. */
export const formulaClock = (formulas: readonly Formula[], now: Date, timeZone: string): DayTime =>
  formulas.some(hasHours) ? zonedDayTime(now, timeZone) : { day: 0, time: "00:00" };

export interface FormulaMoment {
  now: Date;
  timeZone: string;
  /** Formulas that hold whatever the hour. */
  overrideIds?: ReadonlySet<string> | readonly string[];
  /** A manual discount, a customer group or a promo code is on the order. */
  orderLevelDiscount: boolean;
}

/** Whether the till applies it by itself, its hours aside. */
const isApplied = ({ active, autoApply, stackable }: Formula, orderLevelDiscount: boolean): boolean =>
  active && autoApply && (stackable || !orderLevelDiscount);

export function eligibleFormulas(
  formulas: readonly Formula[],
  { now, timeZone, overrideIds = [], orderLevelDiscount }: FormulaMoment,
): Formula[] {
  if (formulas.length === 0) return [];

  const { day, time } = formulaClock(formulas, now, timeZone);
  const overrides = new Set(overrideIds);
  const isOpen = (formula: Formula) => overrides.has(formula.id) || isFormulaAvailableAt(formula, day, time);
  return formulas.filter((formula) => isApplied(formula, orderLevelDiscount) && isOpen(formula));
}

/** Surcharges for options never take part in a formula. */
export function unitPriceWithoutOptions(line: {
  price: number;
  selectedOptions?: readonly SelectedOption[] | null;
}): number {
  const surcharge = (line.selectedOptions ?? []).reduce(
    (sum, option) => (option.removed ? sum : sum + Math.max(0, option.price)),
    0,
  );

  return round2(Math.max(0, line.price - surcharge));
}

export type FormulaCartLine = Pick<
  CartLine,
  "cartId" | "menuItemId" | "price" | "quantity" | "selectedOptions" | "comboMenuId" | "lineDiscount" | "isBeforeOffer"
>;

const NO_CATEGORY: readonly string[] = [];

export const computeCartFormulas = (
  lines: readonly FormulaCartLine[],
  formulas: readonly Formula[],
  categoryIndex: CategoryIndex,
  excludedProductIds: ReadonlySet<string>,
): FormulaResult =>
  runFormulaEngine(
    lines.map((line): FormulaLineInput => ({
      key: line.cartId,
      productId: line.menuItemId,
      categoryIds: categoryIndex.get(line.menuItemId) ?? NO_CATEGORY,
      unitPrice: unitPriceWithoutOptions(line),
      quantity: line.quantity,
      locked:
        Boolean(line.lineDiscount) ||
        isComboLine(line) ||
        isFreeTextLine(line) ||
        (excludedProductIds.has(line.menuItemId) && !line.isBeforeOffer),
    })),
    formulas,
  );

/** A line of a table, as far as formulas look at it. */
export interface FormulaTableLine {
  id: string;
  productId?: string | null;
  menuItemId?: string | null;
  price: number;
  /** The unit price before a discount already taken off `price`. */
  originalPrice?: number | null;
  quantity: number;
  selectedOptions?: SelectedOption[] | null;
  lineDiscount?: LineDiscount | null;
  /** When the kitchen got it. Absent: it is ordered now. */
  orderedAt?: string | undefined;
}

const EXTERNAL_PREFIX = "external:";

function productOfTableLine(line: FormulaTableLine): string | null {
  if (line.productId) return line.productId;
  return line.menuItemId && !line.menuItemId.startsWith(EXTERNAL_PREFIX) ? line.menuItemId : null;
}

/**
 * Tells which deals with hours are over, or have not begun, when a line is ordered. Most lines of a table share a few
 * moments.
 */
function outOfHours(
  formulas: readonly Formula[],
  { now, timeZone }: Pick<FormulaMoment, "now" | "timeZone">,
): (orderedAt: string | undefined) => ReadonlySet<string> | undefined {
  const timed = formulas.filter(hasHours);
  if (timed.length === 0) return () => undefined;
  const known = new Map<string | undefined, ReadonlySet<string>>();

  return (orderedAt) => {
    let closed = known.get(orderedAt);

    if (!closed) {
      const { day, time } = zonedDayTime(orderedAt ? new Date(orderedAt) : now, timeZone);
      closed = new Set(timed.filter((formula) => !isFormulaAvailableAt(formula, day, time)).map(({ id }) => id));
      known.set(orderedAt, closed);
    }

    return closed;
  };
}

/**
 * The deals of a table. Guests who ordered in time keep theirs, however late they pay: each line counts with its own
 * moment.
 */
export function computeOrderFormulas(
  lines: readonly FormulaTableLine[],
  known: readonly Formula[],
  categoryIndex: CategoryIndex,
  moment: Omit<FormulaMoment, "overrideIds">,
): FormulaResult {
  const formulas = known.filter((formula) => isApplied(formula, moment.orderLevelDiscount));
  if (formulas.length === 0) return EMPTY_FORMULA_RESULT;
  const closedAt = outOfHours(formulas, moment);

  return runFormulaEngine(
    lines.map((line): FormulaLineInput => {
      const closed = closedAt(line.orderedAt);
      const productId = productOfTableLine(line);

      return {
        key: line.id,
        productId,
        categoryIds: (productId && categoryIndex.get(productId)) || NO_CATEGORY,
        unitPrice: unitPriceWithoutOptions({
          price: line.originalPrice ?? line.price,
          selectedOptions: line.selectedOptions,
        }),
        quantity: line.quantity,
        locked: productId === null || Boolean(line.lineDiscount) || isFreeTextLine(line),
        ...(closed && closed.size > 0 ? { closedFormulaIds: closed } : {}),
      };
    }),
    formulas,
  );
}
