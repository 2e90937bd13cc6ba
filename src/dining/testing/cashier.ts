/*
 * Takes the orders of simulated guests through the app's own stores and services, in three places
 * with the same calls: at a table, at the register paying later, and paying at once. `pick` turns
 * a wanted plate into selected options and a price, from the menu in `catalogStore`, which must
 * already hold the dish. Lines are added or changed first and go out with `send`. The state is
 * global, in the stores and in `sales`, so `open` comes first and two evenings cannot overlap.
 */
import { expect } from "vitest";
import { round2 } from "@/core/lib/money";
import type { OptionGroup } from "@/core/menu/menu";
import type { Order, SelectedOption } from "@/core/orders/order";
import { fetchOrder, fetchOrders } from "@/core/orders/service/orderService";
import { signedInRestaurant } from "@/core/session/authStore";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendTableModifications, stageLineCancel, stageLineOptions } from "@/kitchen/table/tableChanges";
import { optionsSurcharge, priceOptionSelections, withRemovedOptions } from "@/pricing/options";
import { CartStore, cartTotals } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { saveEditWithoutPayment } from "@/register/checkout/edits/saveEdit";
import { payLater } from "@/register/checkout/payLater";
import { processOrder } from "@/register/checkout/processOrder";
import { comboPrice, toComboChoices } from "@/register/combos/comboSteps";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import {
  composeOption,
  initialSelection,
  removeOneUnit,
  tapOption,
  withComposedOption,
} from "@/register/options/optionChoices";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import type { Dish, Plate, Portion } from "./anyMenu";
import { usualOf } from "./guests";

/** The taps that bring a group of the picker from what it shows to what is wanted. */
function choose(group: OptionGroup, shown: readonly SelectedOption[], wanted: readonly Portion[]) {
  const itemOf = (id: string) => group.items.find((item) => item.id === id)!;
  // A required single choice is not emptied first: the tap on the wanted option is left to take
  // its place.
  const isKept = group.type === "SINGLE" && group.minSelect > 0;
  let chosen = shown;

  // Walks the list as it was at the start while `chosen` changes. One unit goes per entry, so an
  // option taken three times has to be listed three times.
  for (const { id } of isKept ? [] : shown)
    chosen = group.type === "QUANTITY" ? removeOneUnit(chosen, itemOf(id)) : tapOption(group, chosen, itemOf(id));

  for (const { option, inside } of wanted) {
    // An article with an answer about its inside goes through a picker of its own, by way of
    // `pick`; without one it is a plain tap.
    const item = itemOf(option.id);
    chosen =
      option.article && inside
        ? withComposedOption(group, chosen, composeOption(group, item, pick(option.article, inside).selectedOptions))
        : tapOption(group, chosen, item);
  }

  return chosen;
}

/** What comes of the options picker. `before`: what it shows as it opens, out of these options. */
export function pick(dish: Dish, wanted: Plate, before = usualOf(dish), options?: readonly SelectedOption[]) {
  const { optionGroups, price } = catalogStore.getState().menuItemById.get(dish.id)!;
  const shown = initialSelection(optionGroups, options);
  const selected = Object.fromEntries(
    optionGroups.map((group, at) => {
      const own = shown[group.id]!;
      // The very same list means that the guest said nothing about this group, so nothing is
      // tapped. An equal copy would be tapped out and in again. Groups are matched by position, so
      // the catalogue must keep the dish's order.
      return [group.id, wanted[at] === before[at] ? own : choose(group, own, wanted[at]!)];
    }),
  );
  const priced = priceOptionSelections(optionGroups, selected);

  // The price is for one unit: a dish at 9 with one paid option at 2.35 gives 11.35.
  return {
    selectedOptions: optionGroups.flatMap((group) => withRemovedOptions(group, priced[group.id]!)),
    price: round2(price + optionsSurcharge(optionGroups, selected)),
  };
}

const newLine = (dish: Dish, plate: Plate) => ({ menuItemId: dish.id, name: dish.name, ...pick(dish, plate) });

/** An ordered dish, as the till shows it. */
interface Line {
  menuItemId: string;
  quantity: number;
  selectedOptions?: SelectedOption[] | undefined;
  change: (options: SelectedOption[], price: number) => void;
  cancelOne: () => void;
}

/** Where guests order, and change their minds. */
export interface Place {
  hasCombos?: true;
  open: () => void;
  /**
   * A snapshot: ask again after a change or a `send`.
   */
  lines: () => Line[];
  add: (dish: Dish, plate: Plate) => void;
  /** Gives the new order, if there is one. */
  send: () => Promise<Order | null>;
  /** What it costs, as the screen says. */
  told: () => number;
  orders: () => Promise<Order[]>;
}

const TABLE = "default-t1";
/**
 * Read anew at each call, and there only after `open`.
 */
const session = () => tableStore.getState().sessions[TABLE]!;

export const table: Place = {
  open: () => {
    tableStore.setState({ sessions: {} });
    tableStore.getState().openSession(TABLE, 2);
  },
  // Only what the kitchen has and no waiting change touches, so a line is not changed twice before
  // the next `send`.
  lines: () =>
    session()
      .items.filter(({ sent, pendingCancel, pendingOptions }) => sent && !pendingCancel && !pendingOptions)
      .map((line) => ({
        ...line,
        change: (options, price) => stageLineOptions(TABLE, line, options, price),
        cancelOne: () => stageLineCancel(TABLE, line, 1, "Froid"),
      })),
  add: (dish, plate) => tableStore.getState().addItem(TABLE, newLine(dish, plate)),
  send: async () => {
    // Changes to sent dishes go out before the new ones; the session is read after the wait, so
    // the items are those it holds by then.
    await sendTableModifications(TABLE);
    const items = session().items.filter(({ sent }) => !sent);
    return sendTableItemsToKitchen({ tableId: TABLE, tableName: "T1", restaurantId: signedInRestaurant()!, items });
  },
  told: () => tableDue(session()),
  orders: () => Promise.all(session().orders.map(({ id }) => fetchOrder(id))),
};

const cart = () => CartStore.getState();

/** Who pays later may change their mind: the order goes through the register once more. */
export const payingLater: Place = {
  open: () => {
    editingOrderStore.getState().exitEditMode();
    cart().clear();
    cart().setCustomer({ id: "paul", name: "Paul" });
  },
  lines: () =>
    cart().items.map((line) => ({
      ...line,
      change: (options, price) => cart().updateItemOptions(line.cartId, options, price),
      cancelOne: () => cart().updateQuantity(line.cartId, line.quantity - 1),
    })),
  add: (dish, plate) => cart().addItem(newLine(dish, plate)),
  send: async () => {
    // Taken before anything is saved, because it still has to tell a first order from an edit
    // after the cart was loaded again.
    const { editedOrder } = cart();
    if (editedOrder) expect(await saveEditWithoutPayment()).toBe(true);
    else await payLater();
    const [newest] = (await fetchOrders(1, 1)).orders;
    // An edit keeps its id. A first order is found as the newest on the list, so no other order
    // may come in between.
    const order = await fetchOrder(editedOrder?.id ?? newest!.id);
    // Back in editing, the cart shows the order as stored, and the next `send` saves an edit
    // instead of placing a second order.
    editingOrderStore.getState().enterEditMode(order);
    loadOrderIntoCart(order);
    return editedOrder ? null : order;
  },
  told: () => cartTotals().total,
  // Needs a `send` before it, since a new cart has no edited order.
  orders: async () => [await fetchOrder(cart().editedOrder!.id)],
};

function addCombo({ id, groups }: Dish, wanted: Plate): void {
  const combo = catalogStore.getState().combos.find((one) => one.id === id)!;
  // Each portion of a combo must be an article with its `inside` given, which `anyPlate` sees to
  // for single choices.
  const picks = Object.fromEntries(
    groups.map((step, at) => [
      step.id,
      wanted[at]!.map(({ option: { article }, inside }) => ({
        productId: article!.id,
        selectedOptions: pick(article!, inside!).selectedOptions,
      })),
    ]),
  );

  cart().addComboItem(combo, toComboChoices(combo, picks), comboPrice(combo, picks));
}

/**
 * One entry per paid cart, emptied by `open`.
 */
let sales: Array<{ told: number; order: Order }> = [];

/** Who pays at once has no say afterwards, and may take a combo. */
export const payingAtOnce: Place = {
  ...payingLater,
  hasCombos: true,
  open: () => {
    payingLater.open();
    sales = [];
  },
  add: (dish, plate) => (dish.isCombo ? addCombo : payingLater.add)(dish, plate),
  send: async () => {
    if (cart().items.length === 0) return null;

    // Read before paying, so it is what the guest was told, whatever becomes of the cart.
    const told = cartTotals().total;
    await processOrder("CASH", { cashAmount: 500 });
    const [order] = (await fetchOrders(1, 1)).orders;
    sales.push({ told, order: order! });
    return order!;
  },
  // Adds up all sales of the evening: 11.35 and then 9 make 20.35.
  told: () => round2(sales.reduce((sum, { told }) => sum + told, 0)),
  orders: async () => sales.map(({ order }) => order),
};
