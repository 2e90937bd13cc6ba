import { round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import { applyDiscount } from "@/core/orders/discount";
import type { OrderDiscount } from "@/core/orders/order";
import type { PayAt } from "@/core/orders/orderActs";
import { signedInRestaurant } from "@/core/session/authStore";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import { serviceModeStore } from "@/register/serviceModeStore";
import { payPlace } from "@/tables/otherTills/payPlace";
import type { NewTableLine } from "@/tables/rules/lines";
import { mergeSessionDiscounts } from "@/tables/rules/sessionDiscounts";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { CartStore, cartTotals } from "../cart/CartStore";
import { holdOnTicket } from "../cart/lines/hold";
import { checkoutStore } from "../checkout/checkoutStore";
import { maySellCart } from "../checkout/earlier/earlierPayment";
import { discountedPart } from "../formulas/discountedPart";

/** "Dans 5 min" goes out with the others, and is called for by itself. "Plus tard" waits at the table for somebody. */
const toTableLine = ({
  menuItemId,
  name,
  price,
  quantity,
  selectedOptions,
  note,
  isHeld,
  holdDelayMinutes,
  lineDiscount,
  tierDelta,
}: CartLine): NewTableLine => ({
  menuItemId,
  name,
  price,
  quantity,
  selectedOptions,
  note,
  lineDiscount,
  tierDelta,
  ...(isHeld && holdDelayMinutes ? holdOnTicket(holdDelayMinutes) : { isHeld }),
});

/**
 * The line with a percentage of the whole order as its own, after what else was taken off it. A discounted dish is in
 * no formula: it keeps what its formula has saved.
 */
function withPercentage(line: CartLine, { value, grantedBy }: OrderDiscount, formulaSaving = 0): CartLine {
  const { price, quantity, lineDiscount } = line;
  const granted = grantedBy ? { grantedBy } : {};
  if (!lineDiscount && !formulaSaving) return { ...line, lineDiscount: { type: "percent", value, ...granted } };

  const before = applyDiscount(price, lineDiscount) - formulaSaving / quantity;
  if (before <= 0) return line;

  const left = applyDiscount(before, { type: "percent", value });
  return { ...line, lineDiscount: { type: "amount", value: round2(price - left), ...granted } };
}

/**
 * Moves the cart onto a table, opened when it is free, and sends what is not held to the kitchen. False when nothing
 * was moved; once the lines are on the table the cart is empty, whatever the kitchen answers. `elsewhere` is the table
 * as another till has it: it comes here first, or its guests would get a bill from each till.
 */
export async function sendCartToTable(
  { id: tableId, name: tableName }: Pick<FloorTable, "id" | "name">,
  covers: number,
  elsewhere?: PayAt,
): Promise<boolean> {
  const restaurantId = signedInRestaurant();
  if (!restaurantId || CartStore.getState().items.length === 0) return false;
  // An open table outlives the training, with lines that nobody ordered.
  if (trainingGuard()) return false;

  if (CartStore.getState().items.some(isComboLine)) {
    notifStore
      .getState()
      .addNotif(tr("Les formules ne peuvent pas être envoyées à une table depuis la caisse."), "error");
    return false;
  }

  // Already paid at the counter, it would be asked for again at the table.
  if (!(await maySellCart())) return false;
  if (elsewhere && !tableStore.getState().sessions[tableId] && !(await payPlace(elsewhere).open())) return false;

  // The cashier did not wait, and takes the money at the counter.
  const { dialog, isProcessing } = checkoutStore.getState();
  if (dialog || isProcessing || CartStore.getState().items.length === 0) return false;

  // Who sits at a table does not pay the takeaway prices that the cart may have: the back end charges them as dine-in.
  const { mode, setMode } = serviceModeStore.getState();
  setMode("DINE_IN");
  const { kitchenNote, discount, clear } = CartStore.getState();
  // A dish whose formula is worth more than its discount goes without: at the table it would be in none.
  const { lines, discountAmount, formulaResult } = cartTotals();
  const { openSession, addLinesToTable, setSessionDiscount } = tableStore.getState();
  openSession(tableId, covers);
  const before = tableStore.getState().sessions[tableId];
  // Beside others that pay in full, the dishes take their percentage with them when they leave.
  const isOfDishes = discount?.type === "percent" && before?.items.length && !before.discount;
  const moved =
    isOfDishes && discountAmount > 0
      ? lines.map((line) => withPercentage(line, discount, formulaResult.lineDiscounts.get(line.cartId)))
      : lines;
  const added = addLinesToTable(tableId, moved.map(toTableLine));

  if (discount && !isOfDishes) {
    const merged = mergeSessionDiscounts(
      discountedPart(before ?? { items: [] }),
      discountedPart({ items: added, discount }),
    );

    setSessionDiscount(tableId, merged.discount);
  }

  clear();
  setMode(mode);

  await sendTableItemsToKitchen({
    tableId,
    tableName,
    restaurantId,
    items: added.filter((line) => !line.isHeld),
    customer: before?.customer,
    kitchenNote,
  });
  return true;
}
