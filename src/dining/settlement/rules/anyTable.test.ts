import { expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { chanceOf } from "@/dining/testing/chance";
import { cashIn, cashOnOrders, depositOn, legsInHand, moneyInHand } from "@/tables/rules/money";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { givenTip, openTip, withTip } from "@/tables/rules/tips";
import { amountForSelection, computeSessionTotals, restByMoney, withWorth } from "@/tables/rules/totals";
import type { PaymentSelectionEntry, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { billFigures, type ChargedOrder } from "./billFigures";
import { spreadTableCash } from "./deposits";

const TABLE = "t";
const STEPS = 8;
/** Each dish and each order may be rounded another way. */
const FEW_CENTS = 0.05;

const store = () => tableStore.getState();
const table = (): TableSession | undefined => store().sessions[TABLE];

function openTable({ next, upTo }: ReturnType<typeof chanceOf>): void {
  const orders = Array.from({ length: upTo(3) }, (_, index) => ({ id: `order-${index}` }));
  const items = orders.flatMap(({ id }) =>
    Array.from({ length: upTo(3) }, (_, index) => ({
      id: `${id}-${index}`,
      menuItemId: `${id}-${index}`,
      name: "Plat",
      price: round2(2 + upTo(40) * 0.55),
      quantity: upTo(2),
      paidQuantity: 0,
      sent: true,
      backendOrderId: id,
    })),
  );
  const discount = next() < 0.25 ? { type: "percent" as const, value: 10 } : null;
  tableStore.setState({
    sessions: { [TABLE]: { tableId: TABLE, couverts: 2, openedAt: "", orders, items, payments: [], discount } },
  });
}

const worthOf = ({ items }: TableSession, orderId: string): number =>
  round2(items.reduce((sum, line) => sum + (line.backendOrderId === orderId ? line.price * line.quantity : 0), 0));

/** What a server asks for the unpaid orders. */
const charged = (session: TableSession): ChargedOrder[] =>
  session.orders
    .filter(({ paid }) => !paid)
    .map(({ id, discountElsewhere = 0 }) => {
      const worth = worthOf(session, id);
      const off = session.discount ? round2((worth * session.discount.value) / 100) : discountElsewhere;
      return { order: { id } as Order, total: round2(worth - off), tip: 0, deposit: depositOn(session, id) };
    });

const cashTip = (session: TableSession): number => givenTip(session, ({ method }) => method === "CASH");

/** The cash of the table stands on its orders, and its tip on the first of them. */
function keepCash(session: TableSession): void {
  const tip = cashTip(session);
  const dues = charged(session).map(({ order, total, deposit = 0 }, index) => ({
    id: order.id,
    due: round2(total + (index === 0 ? tip : 0) - deposit),
    tip: index === 0 ? tip : 0,
  }));
  const cash = round2(cashIn(legsInHand(session)) - cashOnOrders(session));
  for (const { orderId, amount } of spreadTableCash(cash, dues, session)) store().changeDeposit(orderId, amount);
}

function take(amount: number, method: "CASH" | "COUNTER", selection?: PaymentSelectionEntry[]): void {
  const session = table();
  if (!session) return;

  const legs = withTip([{ method, amount }], selection ? openTip(session) : 0);
  store().addPayment(TABLE, buildTablePaymentRecord({ legs, ...(selection ? { selection } : {}) }));
  keepCash(table() ?? session);
}

/** What guests, their waiter and the counter may do next. */
function act(session: TableSession, { next, upTo, pick }: ReturnType<typeof chanceOf>): void {
  const method = pick(["CASH", "COUNTER"] as const) ?? "CASH";
  const unpaid = session.orders.filter(({ paid }) => !paid);
  const orderId = pick(unpaid)?.id ?? "";
  const { totals, left } = billFigures(session, computeSessionTotals(session), next() < 0.7 ? charged(session) : null);

  const payDishes = () => {
    const selection = session.items.flatMap(({ id, quantity, paidQuantity }) =>
      quantity > paidQuantity && next() < 0.4 ? [{ itemId: id, quantity: upTo(quantity - paidQuantity) }] : [],
    );
    const { amount, settles } = amountForSelection(session, totals, selection);
    if (!settles && selection.length > 0) take(amount, method, withWorth(session, totals, selection));
  };

  pick([
    payDishes,
    payDishes,
    payDishes,
    () => left > 3 && take(upTo(Math.floor(left) - 1), method),
    () => store().noteDiscountElsewhere(orderId, round2(worthOf(session, orderId) * (pick([0, 0.1, 0.5]) ?? 0))),
    () => store().setSessionCreditNote(TABLE, { code: "AV-1", available: upTo(40) }),
    () => store().setSessionTip(TABLE, upTo(5)),
    () => store().markOrderPaid(orderId, orderId === unpaid[0]?.id ? cashTip(session) : 0, "CASH"),
  ])?.();
}

it("comes to the same sum by its dishes, by its money and by its orders, whatever happens at a table", () => {
  for (let seed = 1; seed <= 500; seed += 1) {
    const chance = chanceOf(seed * 7919);
    openTable(chance);

    for (let step = 0; step < STEPS && table(); step += 1) {
      act(table()!, chance);
      const session = table();
      if (!session) break;

      const totals = computeSessionTotals(session);
      const orders = charged(session);
      const { left } = billFigures(session, totals, orders);
      const alone = billFigures(session, totals, null).left;
      const where = `table ${seed}, step ${step}`;
      expect(Math.abs(restByMoney(session) - left), where).toBeLessThan(FEW_CENTS);
      expect(Math.abs(alone - Math.max(0, left)), where).toBeLessThan(FEW_CENTS);
      // No guest gets more back than they have given, and none of it from a credit note.
      const cost = orders.reduce((sum, { total }) => sum + total, 0);
      expect(left, where).toBeGreaterThan(Math.min(0, cost - moneyInHand(session)) - FEW_CENTS);
    }
  }
});
