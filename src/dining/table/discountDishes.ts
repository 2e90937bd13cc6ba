import { isLess, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { applyDiscount, isSameDiscount } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import { tr } from "@/i18n";
import type { ItemSelection } from "@/payments/discounts/discountItems";
import { type Charge, heldDiscounts } from "@/pricing/discountOrFormula";
import { discountNote } from "@/register/cart/panel/DiscountNote";
import { unpaidQuantity, withLineDiscount } from "@/tables/rules/lines";
import { discountTableLine } from "@/tables/server/discountLine";
import { whileChanging } from "@/tables/server/lineChange";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { withTierPrices } from "@/tables/store/tierPrices";
import { currentTableTotals } from "../shared/tableFormulas";

type Change = ItemSelection[number] & { discount: LineDiscount | null };

function chargeWith(session: TableSession, changes: readonly Change[]): Charge {
  const items = changes.reduce(
    (lines, { id, quantity, discount }) => withLineDiscount(lines, id, discount, { quantity, newId: `${id}-part` }),
    session.items,
  );
  // Fewer of a dish at once may each cost more, by more than the discount of some of them.
  const { full, formulaDiscount, discountAmount } = currentTableTotals(withTierPrices({ ...session, items }));
  return { due: full - formulaDiscount - discountAmount, formulas: formulaDiscount };
}

/** The guests have had a larger one. */
const isTakenBack = ({ items }: TableSession, { id, discount }: Change): boolean =>
  items.some(
    ({ price, originalPrice = price, ...line }) =>
      line.id === id && isLess(price, applyDiscount(originalPrice, discount)),
  );

/**
 * What is to be done with the units of a line that has a discount already. Whoever gives the same one to fewer of them
 * takes it off the others. Those that keep one are named too: fewer of a dish may each cost more by then than without.
 */
function changesOf(line: TableLine, quantity: number, discount: LineDiscount | null, isOfLine: boolean): Change[] {
  const { id, lineDiscount } = line;
  const others = { id, quantity: unpaidQuantity(line) - quantity, discount: null };
  const change = { id, quantity, discount };
  if (!lineDiscount || others.quantity <= 0) return [change];
  if (!discount) return [change, { ...others, discount: lineDiscount }];
  return isOfLine || isSameDiscount(lineDiscount, discount) ? [others, change] : [change];
}

const hasAlready = (line: TableLine, { quantity, discount }: Change): boolean =>
  quantity >= unpaidQuantity(line) && isSameDiscount(line.lineDiscount, discount);

/**
 * What one of so many units of a line costs with this discount, and the line with them: fewer of a dish may each cost
 * more, and a discount that makes them dearer is not given.
 */
export function pricesWith(
  session: TableSession,
  line: TableLine,
  discount: LineDiscount | null,
  quantity: number,
): { price: number; total: number } {
  const newId = `${line.id}-part`;
  const plain = withLineDiscount([line], line.id, null, { newId });
  const parted = withLineDiscount(plain, line.id, discount, { quantity, newId });
  const { items } = withTierPrices({ ...session, items: parted });
  const totalOf = (parts: readonly TableLine[]) =>
    round2(parts.reduce((sum, part) => sum + part.price * unpaidQuantity(part), 0));
  const better = isLess(totalOf(plain), totalOf(items)) ? plain : items;
  return { price: better.at(-1)?.price ?? line.price, total: totalOf(better) };
}

/**
 * Discounts dishes of a table, or takes their discounts off. A discounted dish is in no formula, and four of twelve
 * oysters have the price of four: there is no discount where the guests would pay more with it. Whether all is done.
 * `isOfLine`: it is about whole lines, and the units that are not chosen have no discount any more.
 */
export async function discountDishes(
  tableId: string,
  selection: ItemSelection,
  chosen: LineDiscount | null,
  isOfLine = false,
): Promise<boolean> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return false;

  const changes = session.items.flatMap((line) => {
    const asked = selection.find(({ id }) => id === line.id);
    return asked ? changesOf(line, asked.quantity, chosen, isOfLine) : [];
  });
  const hadDiscount = (lineId: string) => session.items.some(({ id, lineDiscount }) => id === lineId && lineDiscount);
  const without = (givenUp: ReadonlySet<string>) =>
    changes
      .filter(({ id }) => !givenUp.has(id) || hadDiscount(id))
      .map((change) => (givenUp.has(change.id) ? { ...change, discount: null } : change));
  const discounted = changes.flatMap(({ id, discount }) => (discount ? [id] : []));
  const { givenUp, hasIdle } = heldDiscounts(discounted, (ids) => chargeWith(session, without(ids)));
  const wanted = without(givenUp);
  const dueWith = (some: readonly Change[]) => chargeWith(session, some).due;
  // Of dishes that had a smaller discount, each may cost more too.
  const isDearer = !wanted.some((change) => isTakenBack(session, change)) && isLess(dueWith([]), dueWith(wanted));
  const isForQuantity = isDearer || session.items.some(({ id, tierDelta }) => givenUp.has(id) && tierDelta);
  const note = isForQuantity
    ? tr("Remise non appliquée : au prix par quantité, le client paie moins.")
    : discountNote({ isFormulaBetter: givenUp.size > 0, isFormulaEqual: hasIdle });

  if (note) toast(note, "info");
  if (isDearer) return true;

  return whileChanging(tableId, async () => {
    let isDone = true;

    for (const change of wanted) {
      const line = tableStore.getState().sessions[tableId]?.items.find(({ id }) => id === change.id);
      if (!line || hasAlready(line, change)) continue;
      if (!(await discountTableLine(tableId, line, change.discount, change.quantity))) isDone = false;
    }

    return isDone;
  });
}
