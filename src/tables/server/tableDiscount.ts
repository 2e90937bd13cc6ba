import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { askAdditions, getClient } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { isSameAmount } from "@/core/lib/money";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";
import type { Order, OrderDiscount } from "@/core/orders/order";
import { fetchOrder, setOrderDiscount } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import { spreadAmountDiscount } from "@/pricing/spreadDiscount";
import { isExternalLine } from "@/tables/rules/lines";
import { unpaidOrderIds } from "@/tables/rules/money";
import { tableDiscountAmount } from "@/tables/rules/sessionDiscounts";
import type { TableCreditNote, TableDiscount, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { postTableBillEvent } from "@/tables/sync/tableBills";

type DiscountedTable = Pick<TableSession, "externalBillTerms">;

/**
 * A plain server does not know whose an order's discount is. So the till keeps the shares that it has given, each from
 * before it is sent.
 */
interface GivenShare {
  orderId: string;
  mark: string;
}
const isGivenShare = (value: unknown): value is GivenShare =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.mark === "string";
const givenShares = storedRecords(
  "caisse_table_discount_shares",
  isGivenShare,
  ({ orderId, mark }) => `${orderId} ${mark}`,
  { most: 500 },
);

const markOf = (share: OrderDiscount | null): string => (share ? `${share.type}:${share.value}` : "none");
const markOn = ({ discountType, discountValue, discountAmount }: Order): string =>
  discountAmount ? `${discountType}:${discountValue}` : markOf(null);
const wasGiven = (order: Order): boolean =>
  givenShares.read().some(({ orderId, mark }) => orderId === order.id && mark === markOn(order));

/** The waiters' app, or another till, may have put a bill's discount on its orders. */
const isOfBill = ({ discountType, discountValue }: Order, { externalBillTerms = {} }: DiscountedTable): boolean =>
  Object.values(externalBillTerms).some(
    ({ discount }) =>
      discount?.type === discountType &&
      (discount?.type === "percent"
        ? discountValue === discount.value
        : (discountValue ?? 0) <= (discount?.value ?? 0)),
  );

/** What the order got for itself, from whichever till. */
export const ownDiscount = (order: Order, table: DiscountedTable): number =>
  wasGiven(order) || isOfBill(order, table) ? 0 : (order.discountAmount ?? 0);

const worthOf = ({ items }: Order): number => items.reduce((sum, { totalPrice }) => sum + totalPrice, 0);

/**
 * Gives an order its share of its table's discount; null takes that off. A larger one that the order got for itself
 * stays.
 */
async function giveShare(order: Order, share: OrderDiscount | null, table: DiscountedTable): Promise<void> {
  if (await askAdditions()) {
    await getClient().patch(`/api/orders/${order.id}/table-discount`, { discount: share });
    return;
  }

  const own = ownDiscount(order, table);
  const isThere = markOn(order) === markOf(share);
  if (isThere ? wasGiven(order) : own > tableDiscountAmount(worthOf(order), share)) return;

  givenShares.put({ orderId: order.id, mark: markOf(share) });
  // Whoever only looks at the bill, or collects it, may have no right to give what a colleague has given elsewhere.
  if (!share || !isThere) await setOrderDiscount(order.id, share);
}

/**
 * An amount that is on the orders stays where it is, whatever was ordered since: a waiter who may give no discount
 * could not share it out anew, and so not settle the table.
 */
function hasAmount(orders: readonly Order[], { type, value }: TableDiscount): boolean {
  const given = orders.filter((order) => order.discountAmount && wasGiven(order));
  const sum = given.reduce((total, { discountAmount }) => total + (discountAmount ?? 0), 0);
  const isAmount = type === "amount" && given.every(({ discountType }) => discountType === "amount");
  return isAmount && sum > 0 && isSameAmount(sum, value);
}

/** Puts the discount of a whole table on its orders, an amount by their worth. Fails with the first call that does. */
export async function spreadTableDiscount(
  orderIds: readonly string[],
  discount: TableDiscount,
  table: DiscountedTable = {},
): Promise<void> {
  const orders = await Promise.all(orderIds.map(fetchOrder));
  if (hasAmount(orders, discount)) return;

  const shares = spreadAmountDiscount(
    orders.map((order) => ({ id: order.id, base: worthOf(order) })),
    discount,
  );

  for (const [index, order] of orders.entries()) await giveShare(order, shares[index]?.discount ?? null, table);
}

/** The table has no discount, or none any more. Its orders keep their own. */
export async function takeBackTableDiscount(orders: readonly Order[], table: DiscountedTable): Promise<void> {
  for (const order of orders) if (order.discountAmount) await giveShare(order, null, table);
}

function discountText(discount: TableDiscount | null): string {
  if (!discount) return tr("retirée");
  return discount.type === "percent" ? `-${discount.value} %` : `-${discount.value.toFixed(2)}`;
}

/**
 * Tells the waiters' app of the discount of a table that it shares. The orders of others get it a moment later
 * (`dining/shared/tellPrices.ts`). Never fails.
 */
export async function pushTableDiscount(tableId: string, discount: TableDiscount | null): Promise<void> {
  const session = tableStore.getState().sessions[tableId];
  if (!session || (!session.externalBillIds?.length && !session.items.some(isExternalLine))) return;

  const orderIds = unpaidOrderIds(session);
  if (orderIds.length === 0) return;

  try {
    if (discount) await spreadTableDiscount(orderIds, discount, session);
    else await takeBackTableDiscount(await Promise.all(orderIds.map(fetchOrder)), session);
  } catch (error) {
    reportError("tableItemActions:pushTableDiscount", error);
    toast(tr("Remise non transmise à l’app serveurs : elle sera appliquée à l’encaissement"), "error");
    return;
  }

  for (const billId of session.externalBillIds ?? []) {
    await postTableBillEvent(billId, { eventId: uuid(), type: "DISCOUNT", toName: discountText(discount) }).catch(
      (error: unknown) => reportError("tableItemActions:discountEvent", error),
    );
  }
}

/** A plain server hears of a credit note when a payment uses it: until then other tills ask for the whole. */
export function acceptCreditNote(tableId: string, creditNote: TableCreditNote): void {
  tableStore.getState().setSessionCreditNote(tableId, creditNote);
  if (!knowsAdditions()) toast(tr("Encaisse cette table ici : les autres caisses ne voient pas l’avoir."), "info");
}
