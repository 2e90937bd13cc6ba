import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { lookForOpenWork } from "@/core/connection/openWork";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, rejectCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING, type SimulatorSetting } from "../../../server/tpe/simulator";
import { checkUnknownCharge, setAsideUnknownCharge, unknownChargeStore } from "./card/chargeCard";
import { collect } from "./collect";
import { type Collection, defineCollector, isAllPaid, type Outcome, paidBookings } from "./collection";
import { moneyInHandOf } from "./inHand/moneyInHand";
import { openCharges } from "./openCollections";
import { resumeSetAside } from "./resumeCollections";

let backEnd: BackEnd;
const ends: Array<[Collection<{ table: string }>, Outcome]> = [];
defineCollector<{ table: string }>("test", { end: (...end) => void ends.push(end) });

const simulate = (setting: SimulatorSetting) =>
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, setting);
const charges = () =>
  backEnd.context.store
    .kind<{ id: string; amount: number; isAccepted: boolean }>("tpe-payment")
    .list(COMPTOIR.id)
    .filter(({ isAccepted }) => isAccepted);
const legsOf = (id: string) =>
  kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    .map(({ method, amount, transactionId }) => [method, amount, ...(transactionId ? [transactionId] : [])])
    .sort();
const open = async (name: string) =>
  (await startCounterPayment((await createOrder(saleOf(COMPTOIR.id, name))).order.id)).order;
const work = { table: "T4" };

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
});
afterEach(() => {
  backEnd.faults.dropAnswer = () => false;
  simulate({ seconds: 0 });
  ends.length = 0;
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

it("pays an order by card and in cash, and has the card given back for one that was paid meanwhile", async () => {
  simulate({ seconds: 1 });
  const [shared, taken] = [await open("Entrée"), await open("Plat")];
  const payments = [
    { method: "CASH", amount: 1.5 },
    { method: "CARD", amount: 3 },
  ] as const;
  const outcome = await collect({
    collector: "test",
    work,
    payments: [{ order: shared, method: "MIXED", details: { payments: [...payments] } }],
    cardAmount: 3,
  });

  expect(legsOf(shared.id)).toEqual([
    ["CARD", 3, outcome.state === "booked" ? outcome.transaction : ""],
    ["CASH", 1.5],
  ]);

  const before = charges().length;
  const byCard = () =>
    collect({ collector: "test", work, payments: [{ order: taken, method: "CARD" }], cardAmount: 4.5 });
  const running = byCard();
  await vi.waitFor(() => expect(charges().length).toBe(before + 1));
  await confirmCounterPayment(taken.id, "CASH");
  expect(await running).toMatchObject({ bookings: [{ state: "unsettled" }] });
  // Seen before the terminal is asked, it costs no card anything.
  expect([(await byCard()).state, charges().length, openCharges()]).toEqual(["refused", before + 1, []]);
});

it("goes on with the other orders of a table after one that fails", async () => {
  const orders = [await open("Entrée"), await open("Plat")] as const;
  await rejectCounterPayment(orders[0].id);
  const payments = orders.map((order) => ({ order, method: "CASH" as const }));
  const outcome = await collect({ collector: "test", work, payments });
  expect([isAllPaid(outcome), paidBookings(outcome).length, ends[0]?.[0].work]).toEqual([false, 1, work]);
});

it("lets the customer go while nobody knows, and books the card when the terminal has told", async () => {
  backEnd.knowAdditions();
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/tpe/payment");
  const order = await open("Café");
  const before = charges().length;
  const running = collect({ collector: "test", work, payments: [{ order, method: "CARD" }], cardAmount: 4.5 });
  await vi.waitFor(() => expect(unknownChargeStore.getState().charge).toMatchObject({ amount: 4.5 }));
  setAsideUnknownCharge();
  expect(await running).toEqual({ state: "unknown" });
  expect(openCharges()).toMatchObject([{ isSetAside: true, work }]);
  await resumeSetAside();
  expect(ends).toHaveLength(1);
  backEnd.faults.dropAnswer = () => false;
  // No new connection, and nobody comes back to the window.
  lookForOpenWork();
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  expect(ends[1]).toMatchObject([
    { isSetAside: true, work },
    { state: "booked", bookings: [{ state: "paid" }] },
  ]);
  expect([charges().length - before, (await fetchOrder(order.id)).paymentMethod, openCharges()]).toEqual([
    1,
    "CARD",
    [],
  ]);
});

it("gives the order free for other tills when its card is found refused only later", async () => {
  backEnd.knowAdditions();
  simulate({ seconds: 0, outcome: "refuse" });
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/tpe/payment");
  const order = await open("Tarte");
  const running = collect({ collector: "test", work, payments: [{ order, method: "CARD" }], cardAmount: 4.5 });
  await vi.waitFor(() => expect(unknownChargeStore.getState().charge).not.toBeNull());
  setAsideUnknownCharge();
  await running;
  const isHeld = async () => (await fetchOrder(order.id)).charging !== undefined;
  expect(await isHeld()).toBe(true);
  backEnd.faults.dropAnswer = () => false;
  await resumeSetAside();
  await vi.waitFor(async () => expect(await isHeld()).toBe(false));
});

it("asked again for an order whose card may have been charged, waits for that answer and charges no second card", async () => {
  backEnd.knowAdditions();
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/tpe/payment");
  const order = await open("Thé");
  const before = charges().length;
  const ask = () => collect({ collector: "test", work, payments: [{ order, method: "CARD" }], cardAmount: 4.5 });
  const first = ask();
  await vi.waitFor(() => expect(unknownChargeStore.getState().charge).not.toBeNull());
  setAsideUnknownCharge();
  await first;
  const second = ask();
  await vi.waitFor(() => expect(unknownChargeStore.getState().charge).not.toBeNull());
  backEnd.faults.dropAnswer = () => false;
  checkUnknownCharge();
  expect(isAllPaid(await second)).toBe(true);
  expect([charges().length - before, openCharges()]).toEqual([1, []]);
});

it.each([
  ["was paid by others in cash", [1.5, 3], "unsettled"],
  ["counts that card", [1.5], "paid"],
])(
  "says what to give back when a card of a shared bill is heard of late, and its order %s",
  async (_how, cash, state) => {
    backEnd.knowAdditions();
    backEnd.faults.dropAnswer = ({ url }) => url.includes("/tpe/payment");
    const order = await open("Addition");
    const legs = (amounts: readonly number[]) => amounts.map((amount) => ({ method: "CASH" as const, amount }));
    const payments = [...legs([1.5]), { method: "CARD" as const, amount: 3 }];
    const payment = { order, method: "MIXED" as const, details: { payments } };
    const running = collect({ collector: "test", work, payments: [payment], cardAmount: 3 });
    await vi.waitFor(() => expect(unknownChargeStore.getState().charge).not.toBeNull());
    setAsideUnknownCharge();
    await running;
    const rest = state === "paid" ? [{ method: "COUNTER" as const, amount: 3 }] : [];
    await confirmCounterPayment(order.id, "MIXED", { payments: [...legs(cash), ...rest] });
    backEnd.faults.dropAnswer = () => false;
    await resumeSetAside();
    await vi.waitFor(() => expect(ends).toHaveLength(2));
    expect(ends[1]?.[1]).toMatchObject({ state: "booked", bookings: [{ state }] });
    expect(moneyInHandOf(order.id).cards).toMatchObject(state === "paid" ? [] : [{ amount: 3 }]);
  },
);
