import { knowsAdditions } from "@/core/http/additions";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { WHEN_CALLED } from "@/core/kitchen/heldWords";
import { CUSTOM_ITEM_PREFIX, type Order, type OrderItem } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { fetchOrder, fullEditOrder } from "@/core/orders/service/orderService";
import { asOnMenu } from "@/core/orders/texts/leftOutName";
import type { ChangedWait } from "@/kitchen/changes/openChanges";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import type { CartState } from "@/register/cart/cartDraft";
import { holdOnTicket } from "@/register/cart/lines/hold";
import { originOf } from "@/register/cart/soldCart";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadKitchenChanges } from "@/register/lazyParts";

/** The order is not what the register took up any more, and nothing was written over it. */
export class OrderChanged extends Error {
  /** Whoever asks whether the write may have been done hears that it was refused. */
  readonly response = { status: 409, data: {} };

  constructor(readonly order: Order) {
    super("The order has changed");
  }
}

function optionsOf(line: CartLine | OrderItem) {
  if (isComboLine(line)) return [];
  return ("cartId" in line ? line.selectedOptions : line.options) ?? [];
}

/** What a full edit writes of a line. Free-text lines are sent at their price after its discount. */
function textOf(line: CartLine | OrderItem, named: (option: string) => string): string {
  const { menuItemId, name, quantity, note, isHeld, courseNumber, lineDiscount } = line;
  const isCustom = menuItemId.startsWith(CUSTOM_ITEM_PREFIX);
  const discountValue = lineDiscount?.type === "free" ? 0 : lineDiscount?.value;
  const discount = lineDiscount && !isCustom ? [lineDiscount.type, discountValue] : null;

  return JSON.stringify([
    isCustom ? name : menuItemId,
    quantity,
    optionsOf(line)
      .map((option) => named(option.name))
      .sort(),
    note?.trim() ?? "",
    Boolean(isHeld),
    courseNumber ?? 0,
    discount,
  ]);
}

function sameLines(
  some: ReadonlyArray<CartLine | OrderItem>,
  others: ReadonlyArray<CartLine | OrderItem>,
  named = (option: string) => option,
): boolean {
  const textsOf = (lines: typeof some) => lines.map((line) => textOf(line, named)).sort();
  return textsOf(some).join() === textsOf(others).join();
}

/**
 * Dishes that were called for since the register took the order up: written back as they were, they would be held
 * again.
 */
function calledSince(taken: Order, now: Order | undefined): ReadonlySet<string> {
  const held = new Set(taken.items.filter(({ isHeld }) => isHeld).map(({ id }) => id));
  return new Set(now?.items.filter(({ id, isHeld }) => !isHeld && held.has(id)).map(({ id }) => id));
}

/** How far the kitchen is does not count. */
function isAsTaken(taken: Order, now: Order, called: ReadonlySet<string>): boolean {
  const lines = taken.items.map((line) => (called.has(line.id) ? { ...line, isHeld: false } : line));
  const discountOf = ({ discountType, discountValue }: Order) =>
    discountValue ? `${discountType} ${discountValue}` : "";

  return (
    discountOf(taken) === discountOf(now) &&
    taken.serviceMode === now.serviceMode &&
    (taken.tip ?? 0) === (now.tip ?? 0) &&
    sameLines(lines, now.items)
  );
}

/** Whether the last save got through although its answer was lost, and nobody has changed the order since. */
function isAsSent(taken: Order, now: Order, { discount }: RegisterOrderInput): boolean {
  const { sent } = editingOrderStore.getState();

  return (
    sent !== null &&
    // Without that answer the till does not know what the server's own names leave out.
    sameLines(sent, now.items, asOnMenu) &&
    [taken.discountValue ?? 0, discount?.value ?? 0].includes(now.discountValue ?? 0)
  );
}

/**
 * Whether the cashier has chosen "Plus tard" anew for a dish that waited before, maybe for so many minutes: it has no
 * delay in the cart until then, and null afterwards.
 */
const waitsForCall = ({ cartId, isHeld, holdDelayMinutes }: CartLine, taken: Order): boolean =>
  isHeld === true &&
  holdDelayMinutes === null &&
  taken.items.some((item) => item.isHeld && item.id === originOf(cartId));

const waitsOf = (lines: readonly CartLine[], taken: Order): ChangedWait[] =>
  lines.flatMap((line) => {
    const { menuItemId: productId, name, isHeld, holdDelayMinutes } = line;
    if (isHeld && holdDelayMinutes) return { productId, name, ...holdOnTicket(holdDelayMinutes) };
    return waitsForCall(line, taken) ? { productId, name, wanted: WHEN_CALLED } : [];
  });

const isOver = (order: Order): boolean => ["paid", "cancelled"].includes(stageOf(order));

async function readNow(id: string): Promise<Order | undefined> {
  try {
    return await fetchOrder(id);
  } catch (error) {
    // Who may not read it may still change it: the server judges that by itself.
    if (readFailure(error).kind === "refused") return undefined;
    throw error;
  }
}

/**
 * Writes the order under edit back, whole. It is read just before: what others have made of it since the register took
 * it up would be undone, and the kitchen told so. Our back end compares by itself, at the moment of the write.
 */
export async function writeEdit(
  { items }: Pick<CartState, "items">,
  taken: Order,
  request: RegisterOrderInput,
): Promise<Order> {
  const { withKitchenPaper } = await loadKitchenChanges();

  return withKitchenPaper({ orderIds: [taken.id], waits: waitsOf(items, taken) }, async ([read]) => {
    const now = read ?? (await readNow(taken.id));
    const called = calledSince(taken, now);
    const isChanged = now && !knowsAdditions() && !isAsTaken(taken, now, called) && !isAsSent(taken, now, request);
    if (now && (isOver(now) || isChanged)) throw new OrderChanged(now);

    const lines = request.items.map((line, index) => {
      const inCart = items[index];
      if (!inCart) return line;
      if (called.has(originOf(inCart.cartId))) return { ...line, isHeld: false };
      return waitsForCall(inCart, taken) ? { ...line, waitsForCall: true } : line;
    });
    const { editId, sent, noteSent } = editingOrderStore.getState();
    noteSent(items);

    try {
      return (await fullEditOrder(taken, { ...request, items: lines }, editId)).order;
    } catch (error) {
      if (mayHaveBeenDone(error)) throw error;
      noteSent(sent);
      // A colleague took its money at that very moment, and a plain server only says no.
      const after = await fetchOrder(taken.id).catch(() => undefined);
      throw after && isOver(after) ? new OrderChanged(after) : error;
    }
  });
}
