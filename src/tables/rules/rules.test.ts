import { expect, it } from "vitest";
import { setCurrency } from "@/i18n";
import { spreadAmountDiscount } from "@/pricing/spreadDiscount";
import type { PaymentSelectionEntry, TableEvent, TableLine, TableSession } from "@/tables/store/tableData";
import { normalizeSessionCustomer } from "./customer";
import { currentHolderName, describeTableEvent, mergeHandoffs } from "./events";
import { findReusableLineDiscount, mergeLineLists, withLineDiscount, withOneMore } from "./lines";
import { withPaidUnits } from "./money";
import { buildTablePaymentRecord, recordedLine, recordPaidValue, recordShowsItemPrices } from "./paymentRecords";
import { splitSentLines } from "./sentLines";
import { mergedSession, movedLine } from "./sessions";
import { withRest, withTakenTable } from "./takeOver";
import { amountForSelection, computeSessionTotals, withWorth } from "./totals";

let made = 0;
const newId = () => `new-${(made += 1)}`;
const line = (fields: Partial<TableLine> = {}): TableLine => ({
  id: newId(),
  menuItemId: "burger",
  name: "Burger",
  price: 10,
  quantity: 1,
  paidQuantity: 0,
  sent: false,
  ...fields,
});
const session = (fields: Partial<TableSession> = {}): TableSession => ({
  tableId: "t1",
  couverts: 2,
  items: [],
  openedAt: "2026-03-02T19:00:00.000Z",
  orders: [],
  payments: [],
  ...fields,
});
const option = (id: string) => ({ id, name: id, price: 0 });
const percent = (value: number) => ({ type: "percent", value }) as const;
const amount = (value: number) => ({ type: "amount", value }) as const;

it("adds a unit only to a line that says the same to the kitchen and to the guest", () => {
  const item = { menuItemId: "burger", name: "Burger", price: 10 };
  const joins: Array<
    [
      string,
      Partial<TableLine>,
      Partial<typeof item & { lineDiscount: TableLine["lineDiscount"]; selectedOptions: TableLine["selectedOptions"] }>,
      boolean,
    ]
  > = [
    ["the same", {}, {}, true],
    [
      "options in another order",
      { selectedOptions: [option("a"), option("b")] },
      { selectedOptions: [option("b"), option("a")] },
      true,
    ],
    [
      "something left out that it usually has",
      { selectedOptions: [option("a")] },
      { selectedOptions: [{ ...option("a"), removed: true }] },
      false,
    ],
    [
      "an option that is a dish, made without something else",
      { selectedOptions: [{ ...option("a"), subOptions: [option("olives")] }] },
      { selectedOptions: [{ ...option("a"), subOptions: [option("onions")] }] },
      false,
    ],
    ["a note of blanks", { note: "  " }, {}, true],
    ["a note", { note: "sans sel" }, {}, false],
    ["held", { isHeld: true }, {}, false],
    ["sent", { sent: true }, {}, false],
    ["half a cent apart", { price: 4.5 }, { price: 4.504 }, true],
    ["a cent apart", { price: 4.5 }, { price: 4.51 }, false],
    ["discounted, and the unit not", { price: 9, originalPrice: 10, lineDiscount: percent(10) }, {}, false],
    [
      "the same discount",
      { price: 9, originalPrice: 10, lineDiscount: percent(10) },
      { lineDiscount: percent(10) },
      true,
    ],
    [
      "the same discount, of a colleague",
      { price: 9, originalPrice: 10, lineDiscount: { ...percent(10), grantedBy: "karim" } },
      { lineDiscount: { ...percent(10), grantedBy: "lea" } },
      false,
    ],
    [
      "another discount",
      { price: 9, originalPrice: 10, lineDiscount: percent(10) },
      { lineDiscount: amount(1) },
      false,
    ],
  ];

  expect(
    joins.filter(
      ([, known, added, isJoined]) =>
        (withOneMore([line(known)], { ...item, ...added }, newId()).length === 1) !== isJoined,
    ),
  ).toEqual([]);
});

it("keeps what is paid when a line is split or joined", () => {
  const five = line({ quantity: 5 });
  expect(splitSentLines([five], [{ id: five.id, quantity: 3 }], { newId, orderId: "order" })).toMatchObject([
    { id: five.id, quantity: 3, sent: true, backendOrderId: "order" },
    { quantity: 2, sent: false },
  ]);
  expect(mergeLineLists([line({ quantity: 2 })], [line({ quantity: 3 }), line({ isHeld: true })])).toMatchObject([
    { quantity: 5 },
    { quantity: 1 },
  ]);
  const one = line({ quantity: 5, paidQuantity: 1 });
  expect(
    withLineDiscount([one], one.id, percent(10), { quantity: 2, newId: "part", backendLineId: "server" }),
  ).toMatchObject([
    { id: one.id, quantity: 3, paidQuantity: 1, price: 10 },
    { id: "part", quantity: 2, paidQuantity: 0, price: 9, originalPrice: 10, backendLineId: "server" },
  ]);
  // Nobody could cancel more units than a line has.
  const staged = line({ quantity: 3, sent: true, pendingCancel: { quantity: 3, reason: "" } });
  expect(withLineDiscount([staged], staged.id, percent(10), { quantity: 1, newId: "part" })).toMatchObject([
    { quantity: 2, pendingCancel: { quantity: 2 } },
    { quantity: 1, pendingCancel: { quantity: 1 } },
  ]);
  const whole = line({ quantity: 5 });
  const free = withLineDiscount([whole], whole.id, { type: "free", value: 0 }, { newId: "" });
  expect(withLineDiscount(free, whole.id, null, { newId: "" })).toEqual([{ ...whole, lineDiscount: null }]);
  // What somebody has paid of it stays as it was.
  expect(withLineDiscount([one], one.id, { type: "free", value: 0 }, { newId: "rest" })).toMatchObject([
    { quantity: 1, paidQuantity: 1, price: 10 },
    { id: "rest", quantity: 4, price: 0 },
  ]);
});

it("keeps the table true to what the kitchen got, whatever changed while the order was on its way", () => {
  const ordered = line({ quantity: 2, note: "bleu" });
  const sentAs = (lines: TableLine[]) =>
    splitSentLines(lines, [{ id: ordered.id, quantity: 2, ordered }], { newId, orderId: "order" });
  const asOrdered = { id: ordered.id, quantity: 2, note: "bleu", sent: true };
  expect(sentAs([{ ...ordered, quantity: 3 }])).toMatchObject([asOrdered, { quantity: 1, sent: false }]);
  expect(sentAs([{ ...ordered, quantity: 1 }])).toMatchObject([{ ...asOrdered, pendingCancel: { quantity: 1 } }]);
  expect(sentAs([{ ...ordered, note: "bien cuit" }])).toMatchObject([
    { ...asOrdered, pendingCancel: { quantity: 2 } },
    { quantity: 2, note: "bien cuit", sent: false },
  ]);
  expect(sentAs([])).toMatchObject([{ ...asOrdered, pendingCancel: { quantity: 2 } }]);
  const again = sentAs([ordered]);
  expect(sentAs(again)).toEqual(again);
  // The next course was called for, and then changed: else the kitchen makes neither.
  const called = { ...ordered, isHeld: true };
  const changed = [{ ...called, note: "bien cuit" }];
  expect(
    splitSentLines(changed, [{ id: called.id, quantity: 2, ordered: called }], { newId, orderId: "order" }),
  ).toMatchObject([{ pendingCancel: { quantity: 2 } }, { note: "bien cuit", sent: false, isHeld: false }]);
});

it("moves a part of a line without the cancellation that waits for the rest", () => {
  const sent = line({
    quantity: 3,
    sent: true,
    backendOrderId: "old",
    backendLineId: "old-line",
    pendingCancel: { quantity: 2, reason: "" },
  });
  const [source, target] = movedLine(
    session({ items: [sent], orders: [{ id: "old" }] }),
    session({ tableId: "t2" }),
    sent,
    2,
    "moved",
    { orderId: "new" },
  );

  expect(source).toMatchObject({ items: [{ quantity: 1, pendingCancel: { quantity: 1 } }], orders: [{ id: "old" }] });
  expect(target).toMatchObject({
    items: [{ id: "moved", quantity: 2, pendingCancel: null, backendOrderId: "new" }],
    orders: [{ id: "new" }],
  });
  // The id of its line in the old order would cancel somebody else's dish.
  expect(target.items[0]).not.toHaveProperty("backendLineId");
});

it("merges two tables without losing money, promises or guests", () => {
  const share = (shareKey: string) => ({ id: shareKey, shareKey, phone: "06", pointsRedeemed: 0, redeemValue: 0 });
  const payment = buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 5 }] });
  const first = session({
    items: [line()],
    tip: 2,
    loyaltyShares: [share("a")],
    payments: [payment],
    discount: percent(10),
  });
  const second = session({
    items: [line({ price: 20, sent: true })],
    tip: 1.5,
    loyaltyShares: [share("b")],
    billRequestedAt: "2026-03-02T20:00:00.000Z",
    payments: [payment],
    orders: [{ id: "paid", paid: "here", legs: payment.legs }],
  });

  expect(mergedSession(first, second)).toMatchObject({
    couverts: 4,
    billRequestedAt: "2026-03-02T20:00:00.000Z",
    tip: 3.5,
    loyaltyShares: [{ shareKey: "a" }, { shareKey: "b" }],
    payments: [payment, payment],
    orders: [{ id: "paid", legs: payment.legs }],
    // Ten per cent of the first table only.
    discount: amount(1),
  });
});

it("keeps the percentage of guests whose table comes from another till, whole or in parts", () => {
  const table = session({ items: [line()], discount: percent(10) });
  const coffee = { items: [line({ menuItemId: "cafe", price: 2 })] };
  expect(withTakenTable(session(coffee), table).discount).toEqual(percent(10));
  expect(withRest(table, "rest", { ...coffee, session: {} }, newId).discount).toEqual(percent(10));
});

const paidAhead = (value: number) => buildTablePaymentRecord({ legs: [{ method: "CASH", amount: value }] });

it("spreads discount and credit note over the whole bill", () => {
  const paid = [line({ price: 40, paidQuantity: 1 }), line({ price: 60 })];
  expect(computeSessionTotals({ items: paid, discount: percent(10) })).toMatchObject({
    full: 100,
    remainingFull: 60,
    discountAmount: 10,
    ratio: 0.9,
    remainingToPay: 54,
  });
  const fifteen = [line({ price: 15 })];
  expect(computeSessionTotals({ items: fifteen, creditNote: { code: "A", available: 20 } })).toMatchObject({
    creditApplied: 15,
    remainingToPay: 0,
  });
  expect(computeSessionTotals({ items: fifteen, discount: amount(99) }, 5)).toMatchObject({
    discountAmount: 10,
    ratio: 0,
  });
  expect(computeSessionTotals({ items: fifteen }, 99)).toMatchObject({ formulaDiscount: 15 });
  expect(computeSessionTotals({ items: [], payments: [paidAhead(5)] })).toMatchObject({
    full: 0,
    ratio: 1,
    remainingToPay: 0,
  });
});

it("asks whoever pays for the tip, and the last one for exactly what is left", () => {
  const items = [line({ price: 10 }), line({ price: 10 }), line({ price: 10 })];
  const table = session({ items, discount: amount(10), tip: 2 });
  const totals = computeSessionTotals(table);
  const chosen = (count: number) => items.slice(0, count).map(({ id }) => ({ itemId: id, quantity: 1 }));
  expect(amountForSelection(table, totals, chosen(1))).toEqual({ amount: 8.67, settles: false });
  expect(amountForSelection(table, totals, chosen(3))).toEqual({ amount: 22, settles: true });
  // Somebody paid ten euros before: two dishes are all that is left.
  const rest = { ...table, payments: [paidAhead(6.67)] };
  expect(amountForSelection(rest, computeSessionTotals(rest), chosen(2))).toEqual({ amount: 15.33, settles: true });
});

it("has each guest pay the price of their formula, whoever paid before", () => {
  const [menu, juice, steak] = [line({ price: 9 }), line({ price: 4, quantity: 2 }), line({ price: 26.5 })];
  const deals = [
    {
      isRound: false,
      saving: 2.1,
      allocations: [
        { key: menu.id, quantity: 1, discount: 1.45 },
        { key: juice.id, quantity: 1, discount: 0.65 },
      ],
    },
  ];
  const child = [menu, juice].map(({ id }) => ({ itemId: id, quantity: 1 }));
  const parent = [steak, juice].map(({ id }) => ({ itemId: id, quantity: 1 }));
  const table = session({ items: [menu, juice, steak] });
  const asked = (now: TableSession, selection: PaymentSelectionEntry[]) =>
    amountForSelection(now, computeSessionTotals(now, 2.1, deals), selection).amount;
  const after = (selection: PaymentSelectionEntry[]) => ({
    ...table,
    items: withPaidUnits({ ...table, payments: [buildTablePaymentRecord({ legs: [], selection })] }).items,
  });

  expect([asked(table, child), asked(table, parent)]).toEqual([10.9, 30.5]);
  expect([asked(after(parent), child), asked(after(child), parent)]).toEqual([10.9, 30.5]);
  // The dishes may be on two orders, and each of these is paid what its own have cost.
  expect(withWorth(table, { deals }, child).map(({ worth }) => worth)).toEqual([7.55, 3.35]);
  const discounted = { ...table, discount: percent(10) };
  expect([asked(discounted, child), asked(discounted, parent)]).toEqual([9.81, 27.45]);
});

const credit = { code: "A", available: 4 };
const HALF_OFF_BOTH = { saving: 2, allocations: ["paid", "open"].map((key) => ({ key, quantity: 1, discount: 1 })) };

it.each<{ why: string; isDeal?: boolean; was?: Partial<TableSession>; now?: Partial<TableSession>; left: number }>([
  { why: "paid the price", left: 4 },
  { why: "had a deal", isDeal: true, left: 4 },
  { why: "had a discount", was: { discount: percent(50) }, left: 6 },
  { why: "had a deal and a discount", isDeal: true, was: { discount: percent(50) }, left: 5.5 },
  { why: "had a deal, and the table has a discount since", isDeal: true, now: { discount: amount(2) }, left: 3 },
  { why: "had a part of a credit note", was: { creditNote: credit }, left: 6 },
  { why: "has a dish that costs more since", now: { items: [line({ id: "paid", price: 6 })] }, left: 6 },
])("leaves $left of a dish at 4 when nothing is off any more, and a friend $why", ({ isDeal, was, now = {}, left }) => {
  const items = ["paid", "open"].map((id) => line({ id, price: 4 }));
  const table = session({ items, ...was });
  const totals = computeSessionTotals(table, isDeal ? 2 : 0, isDeal ? [{ isRound: false, ...HALF_OFF_BOTH }] : []);
  const selection = withWorth(table, totals, [{ itemId: "paid", quantity: 1 }]);
  const legs = [{ method: "CASH", amount: amountForSelection(table, totals, selection).amount }] as const;
  const paid = buildTablePaymentRecord({ legs, selection, items: items.map(recordedLine) });
  const dishes = items.map((dish) => now.items?.find(({ id }) => id === dish.id) ?? dish);
  const since = withPaidUnits(session({ ...now, items: dishes, payments: [paid] }));
  expect(computeSessionTotals(since).remainingToPay).toBe(left);
});

it("owes the deals of all dishes less what guests have paid for theirs, with or without the server", () => {
  const [risotto, fondant, salmon] = [17.5, 8.5, 21.9].map((price) => line({ price })) as [
    TableLine,
    TableLine,
    TableLine,
  ];
  const selection = [risotto, fondant].map(({ id }) => ({ itemId: id, quantity: 1 }));
  const paid = buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 22 }], selection });
  const table = withPaidUnits(session({ items: [risotto, fondant, salmon], payments: [paid] }));
  // The formula takes the dearest main, so that the salmon has a part of it.
  const deal = {
    isRound: false,
    saving: 8.4,
    allocations: [
      { key: salmon.id, quantity: 1, discount: 6.05 },
      { key: fondant.id, quantity: 1, discount: 2.35 },
    ],
  };

  expect(computeSessionTotals(table, 8.4, [deal]).remainingToPay).toBe(17.5);
  // Some of what they paid for is off the table since: nobody can say any more what the rest of it cost them.
  const without = { ...table, items: table.items.filter(({ id }) => id !== risotto.id) };
  expect(computeSessionTotals(without, 8.4, [deal]).remainingToPay).toBe(15.85);
});

it("spreads an amount over the orders to the cent", () => {
  const spread = (bases: number[], value: number) =>
    spreadAmountDiscount(
      bases.map((base, index) => ({ id: String(index), base })),
      amount(value),
    ).map(({ discount }) => discount?.value ?? null);

  expect(spread([10, 10, 10], 10)).toEqual([3.33, 3.33, 3.34]);
  expect(spread([10, 0, 5], 99)).toEqual([10, null, 5]);
});

it("tells in one line what happened to a table", () => {
  setCurrency("EUR");
  const event = (fields: Partial<TableEvent>): TableEvent => ({
    id: newId(),
    type: "",
    fromName: null,
    toName: "Léa",
    byName: "Léa",
    at: new Date(2026, 2, 2, 9, 5).toISOString(),
    ...fields,
  });

  expect(describeTableEvent(event({ type: "TAKEN_FROM_WAITER" }))).toBe("09:05 · reprise en caisse par Léa");
  expect(describeTableEvent(event({ type: "CASHIER_CHANGED", fromName: "Hugo", byName: "Karim" }))).toBe(
    "09:05 · reprise par Léa (avant : Hugo) — par Karim",
  );
  expect(describeTableEvent(event({ type: "ITEM_CANCELLED", toName: "Burger", quantity: 2, reason: "froid" }))).toBe(
    "09:05 · article annulé : Burger ×2 (froid) — par Léa",
  );
  const late = event({ type: "TABLE_TAKEN_OVER", at: "2026-03-02T21:00:00Z" });
  const early = event({ type: "CASHIER_CHANGED", toName: "Hugo", at: "2026-03-02T20:00:00Z" });
  expect(mergeHandoffs([late], [early, { ...late, toName: "again" }])).toEqual([early, late]);
  expect(currentHolderName({ handoffs: [early, event({ type: "ITEM_MOVED", toName: "T5" })] })).toBe("Hugo");
});

it("finds a customer's name and a product's last discount", () => {
  expect(normalizeSessionCustomer({ name: " ", phone: " 06 12 " })).toEqual({ name: "06 12", phone: "06 12" });
  expect(normalizeSessionCustomer({ name: " " })).toBeNull();
  const offered = line({ productId: "tea", menuItemId: "external:1", lineDiscount: percent(5) });
  expect(findReusableLineDiscount([offered, line({ lineDiscount: percent(50), paidQuantity: 1 })], "tea")).toEqual(
    percent(5),
  );
  expect(
    findReusableLineDiscount([offered, line({ lineDiscount: percent(50), paidQuantity: 1 })], "burger"),
  ).toBeNull();
});

it("records payments so that they can be read later", () => {
  const burger = line({ quantity: 3, selectedOptions: [{ ...option("Oignons"), removed: true }, option("Frites")] });
  const leg = { method: "CASH", amount: 19.99 } as const;
  const record = buildTablePaymentRecord({
    legs: [leg],
    items: [recordedLine(burger)],
    selection: [
      { itemId: burger.id, quantity: 2 },
      { itemId: "gone", quantity: 1 },
    ],
  });

  expect(record.items).toMatchObject([{ quantity: 2, total: 20, detail: "Sans Oignons, Frites" }]);
  expect(recordShowsItemPrices(record)).toBe(true);
  expect(recordShowsItemPrices({ ...record, legs: [{ ...leg, amount: 19.98 }] })).toBe(false);
  expect(recordPaidValue({ legs: [], loyalty: { phone: "06", pointsRedeemed: 100, redeemValue: 5 } })).toBe(5);
});
