import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { uuid } from "@/core/lib/ids";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItem } from "@/core/orders/order";
import { cancelOrderItem, createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import type { TableLine } from "@/tables/store/tableData";
import { DATA_KEY } from "@/tables/store/tableStorage";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { resolveBackendLine } from "./backendLine";
import { cancelTableLine } from "./cancelLine";
import { discountTableLine } from "./discountLine";
import { finishOpenMoves, transferTableLine, transferTableLines } from "./moveLine";
import { spreadTableDiscount } from "./tableDiscount";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterAll(() => backEnd.dispose());

const [T1, T2, T3] = ["default-t1", "default-t2", "default-t3"] as const;
const store = () => tableStore.getState();
const lines = (tableId: string = T1) => store().sessions[tableId]?.items ?? [];
const messages = () => notifStore.getState().notifs.map(({ message }) => message);

function signIn(id: "claire" | "hugo") {
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, id);
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id, email: account.email, name: id, role: account.role, restaurantId: COMPTOIR.id },
      "",
    );
}

const product = {
  frites: { menuItemId: "frites", name: "Frites maison", price: 4.9 },
  curry: { menuItemId: "curry", name: "Curry", price: 15.9 },
};

/** Puts the dishes on the table as one order of the server. */
async function serve(
  ...dishes: Array<{ id: keyof typeof product; quantity: number; note?: string; isLost?: boolean }>
): Promise<TableLine[]> {
  const added = store().addLinesToTable(
    T1,
    dishes.map(({ id, quantity, note }) => ({ ...product[id], quantity, note })),
  );
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: added });
  const sent = added.map(({ id, quantity }, index) => ({
    id,
    quantity,
    ...(dishes[index]?.isLost ? {} : { backendLineId: order.items[index]?.id }),
  }));

  store().markSentToKitchen(T1, order.id, sent);
  return lines().slice(-added.length);
}

const orderOf = (line: TableLine) => fetchOrder(line.backendOrderId ?? "");
const inOrder = (items: readonly OrderItem[]) => items.map(({ menuItemId, quantity }) => `${quantity} ${menuItemId}`);

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  signIn("claire");
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
  store().openSession(T1, 2);
});

it("cancels once what is cancelled again after a lost answer, however late", async () => {
  backEnd.knowAdditions();
  const [frites] = await serve({ id: "frites", quantity: 3 }, { id: "curry", quantity: 1 });
  if (!frites) throw new Error("nothing was sent");

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cancel");
  expect(await cancelTableLine(T1, frites, 1, "Erreur")).toBe(false);
  expect(messages()).toEqual(["Annulation refusée par le serveur : l’article reste sur la table."]);
  backEnd.faults.dropAnswer = () => false;
  vi.useFakeTimers({ now: Date.now() + 600_000, toFake: ["Date"] });
  expect(await cancelTableLine(T1, frites, 1, "Erreur")).toBe(true);
  vi.useRealTimers();
  expect(inOrder((await orderOf(frites)).items)).toEqual(["2 frites", "1 curry"]);
  expect(lines()).toMatchObject([{ quantity: 2 }, { quantity: 1 }]);
  // The next one is another one.
  expect(await cancelTableLine(T1, lines()[0] ?? frites, 1, "Erreur")).toBe(true);
  expect(inOrder((await orderOf(frites)).items)).toEqual(["1 frites", "1 curry"]);
  expect(store().sessions[T1]?.cancelledItems).toMatchObject([
    { quantity: 1, reason: "Erreur", by: "claire" },
    { quantity: 1 },
  ]);
});

it("changes nothing of what guests really ordered while somebody is only practising", async () => {
  const [frites] = await serve({ id: "frites", quantity: 3 });
  if (!frites) throw new Error("nothing was sent");

  trainingModeStore.getState().toggle();
  expect(await discountTableLine(T1, frites, { type: "free", value: 0 })).toBe(false);
  expect(await transferTableLine(T1, frites, 1, T2, "T2")).toBe(false);
  trainingModeStore.getState().toggle();
  expect((await orderOf(frites)).items).toMatchObject([{ quantity: 3, totalPrice: 14.7 }]);
  expect(lines()).toMatchObject([{ quantity: 3, price: 4.9 }]);
});

it("takes off the table what was cancelled elsewhere, and the order that nothing is left of", async () => {
  const [first] = await serve({ id: "frites", quantity: 1 });
  const [second] = await serve({ id: "curry", quantity: 1 });
  if (!first || !second) throw new Error("nothing was sent");

  await cancelTableLine(T1, first, 1, "");
  expect(store().sessions[T1]?.orders).toEqual([{ id: second.backendOrderId }]);
  // Another till cancels the rest.
  await cancelOrderItem(second.backendOrderId ?? "", second.backendLineId ?? "", 1, "", uuid());
  expect(await cancelTableLine(T1, second, 1, "")).toBe("already");
  expect(store().sessions[T1]?.orders).toEqual([]);
  expect(lines()).toEqual([]);
});

it("finds a dish whose place it does not know by what was ordered with it", async () => {
  const [plain, noted] = await serve(
    { id: "frites", quantity: 2, isLost: true },
    { id: "frites", quantity: 2, note: "sans sel", isLost: true },
  );
  const session = store().sessions[T1];
  if (!plain || !noted || !session) throw new Error("nothing was sent");

  const { items } = await orderOf(plain);
  expect(await resolveBackendLine(session, noted, 1)).toMatchObject({ lineId: items[1]?.id });
  expect(await resolveBackendLine(session, plain, 1)).toMatchObject({ lineId: items[0]?.id });
  expect(await resolveBackendLine(session, { ...plain, note: "froid" }, 1)).toBeNull();
  expect(await resolveBackendLine(session, plain, 3)).toBeNull();
});

it("discounts a part of a line as a line of its own, and only for who may", async () => {
  const [frites] = await serve({ id: "frites", quantity: 3 });
  if (!frites) throw new Error("nothing was sent");

  expect(await discountTableLine(T1, frites, { type: "free", value: 0 }, 1)).toBe(true);
  const [rest, free] = lines();
  expect([rest, free]).toMatchObject([
    { quantity: 2, price: 4.9 },
    { quantity: 1, price: 0, originalPrice: 4.9 },
  ]);
  expect((await orderOf(frites)).items.map(({ id }) => id)).toEqual([rest?.backendLineId, free?.backendLineId]);
  backEnd.context.store.saveSetting(COMPTOIR.id, "sales-rules", { discountRoles: "OWNER_MANAGER" });
  signIn("hugo");
  expect(await discountTableLine(T1, rest ?? frites, { type: "free", value: 0 })).toBe(false);
  expect(messages().at(-1)).toBe("Les remises sont réservées au patron ou au manager.");
  expect(lines()[0]?.price).toBe(4.9);
});

it("moves dishes to another table with their order, up to the first that cannot go", async () => {
  backEnd.knowAdditions();
  const [frites, curry] = await serve({ id: "frites", quantity: 2 }, { id: "curry", quantity: 1 });
  if (!frites || !curry) throw new Error("nothing was sent");

  expect(await transferTableLine(T1, frites, 1, T2, "T2")).toBe(true);
  const [moved] = lines(T2);
  if (!moved) throw new Error("nothing moved");

  const { items } = await orderOf(moved);
  expect(moved).toMatchObject({ sent: true, quantity: 1, backendLineId: items[0]?.id });
  expect(store().sessions[T2]).toMatchObject({ couverts: 1, orders: [{ id: moved.backendOrderId }] });

  const [unsent] = store().addLinesToTable(T1, [{ ...product.curry, quantity: 1 }]);
  const selection = [unsent ?? curry, { ...curry, backendOrderId: "gone" }, frites].map((item) => ({
    item,
    quantity: 1,
  }));

  notifStore.setState({ notifs: [] });
  expect(await transferTableLines(T1, selection, T2, "T2")).toBe(false);
  expect(messages()).toEqual([
    "Transfert refusé par le serveur : l’article reste sur cette table.",
    "1 article(s) transféré(s) sur T2",
  ]);
});

it("finds a dish again that the server moved without an answer, although its table has joined the other", async () => {
  backEnd.knowAdditions();
  const [frites] = await serve({ id: "frites", quantity: 3 });
  if (!frites) throw new Error("nothing was sent");

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/split");
  expect(await transferTableLine(T1, frites, 1, T2, "T2")).toBe(false);
  expect(lines()).toMatchObject([{ quantity: 3, openMove: { quantity: 1 } }]);
  expect(await finishOpenMoves(T1)).toBe(false);
  backEnd.faults.dropAnswer = () => false;
  // The waiters' app has moved the guests meanwhile.
  store().transferSession(T1, T2);
  expect(await finishOpenMoves(T2)).toBe(true);
  const [left, moved] = lines(T2);
  if (!left || !moved) throw new Error("a dish is lost");

  expect([left, moved]).toMatchObject([{ quantity: 2 }, { quantity: 1, openMove: null }]);
  expect(store().sessions[T2]?.orders).toEqual([{ id: left.backendOrderId }, { id: moved.backendOrderId }]);
  expect([inOrder((await orderOf(left)).items), inOrder((await orderOf(moved)).items)]).toEqual([
    ["2 frites"],
    ["1 frites"],
  ]);
});

it("does not take the only dish of an order for cancelled because it moved without an answer", async () => {
  const [curry] = await serve({ id: "curry", quantity: 1 });
  if (!curry) throw new Error("nothing was sent");

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/split");
  await transferTableLine(T1, curry, 1, T2, "T2");
  backEnd.faults.dropAnswer = () => false;
  expect((await orderOf(curry)).status).toBe("CANCELLED");
  store().releaseOrder(curry.backendOrderId ?? "");
  expect(await finishOpenMoves(T1)).toBe(true);
  expect(lines()).toEqual([]);
  expect(lines(T2)).toMatchObject([{ quantity: 1, sent: true }]);
});

it("brings over the only dish of an order, whenever the till's other window hears that the order is over", async () => {
  const [curry] = await serve({ id: "curry", quantity: 1 });
  if (!curry) throw new Error("nothing was sent");

  const written: boolean[] = [];
  const stop = tableStore.subscribe(() => {
    const before = localStorage.getItem(DATA_KEY);
    store().releaseOrder(curry.backendOrderId ?? "");
    // It would write over what this window writes at the same moment.
    written.push(localStorage.getItem(DATA_KEY) !== before);
  });

  expect(await transferTableLine(T1, curry, 1, T2, "T2")).toBe(true);
  stop();
  expect([lines(), lines(T2)]).toMatchObject([[], [{ name: "Curry", quantity: 1, openMove: null }]]);
  expect(new Set(written)).toEqual(new Set([false]));
});

it("brings over what was meant for guests before their bill is made, wherever they sit by then", async () => {
  const [frites, curry] = await serve({ id: "frites", quantity: 1 }, { id: "curry", quantity: 1 });
  if (!frites || !curry) throw new Error("nothing was sent");

  store().openSession(T2, 2);
  backEnd.faults.dropAnswer = () => true;
  expect(await transferTableLine(T1, frites, 1, T2, "T2")).toBe(false);
  expect(await finishOpenMoves(T2)).toBe(false);
  backEnd.faults.dropAnswer = () => false;
  store().transferSession(T2, T3);
  // Other guests owe nothing of it.
  store().openSession(T2, 2);
  expect(await finishOpenMoves(T2)).toBe(true);
  expect([lines(), lines(T2)]).toMatchObject([[{ openMove: { quantity: 1 } }, {}], []]);

  expect(await finishOpenMoves(T3)).toBe(true);
  expect([lines(), lines(T2), lines(T3)]).toMatchObject([[{ name: "Curry" }], [], [{ name: "Frites maison" }]]);
});

it.each([T1, T2])("waits for a dish that is on its way when the bill of %s is called", async (tableId) => {
  const [frites] = await serve({ id: "frites", quantity: 1 });
  if (!frites) throw new Error("nothing was sent");

  const moving = transferTableLine(T1, frites, 1, T2, "T2");
  expect(await finishOpenMoves(tableId)).toBe(true);
  expect([lines(), lines(T2)]).toMatchObject([[], [{ name: "Frites maison" }]]);
  expect(await moving).toBe(true);
});

it("waits for all dishes that move together when the bill is called", async () => {
  const first = await serve({ id: "frites", quantity: 1 });
  const served = [
    ...first,
    ...(await serve({ id: "curry", quantity: 1 })),
    ...(await serve({ id: "frites", quantity: 3 })),
  ];
  const moving = transferTableLines(
    T1,
    served.map((item) => ({ item, quantity: 1 })),
    T2,
    "T2",
  );

  expect(await finishOpenMoves(T2)).toBe(true);
  expect([lines(), lines(T2)]).toMatchObject([[{ quantity: 2 }], [{}, {}, {}]]);
  expect(await moving).toBe(true);
});

it("spreads the discount of a table over its orders by their worth", async () => {
  const [first] = await serve({ id: "frites", quantity: 1 });
  const [second] = await serve({ id: "frites", quantity: 3 });
  const orderIds = [first?.backendOrderId ?? "", second?.backendOrderId ?? ""];
  await spreadTableDiscount(orderIds, { type: "amount", value: 10 });
  expect(await Promise.all(orderIds.map(fetchOrder))).toMatchObject([{ discountAmount: 2.5 }, { discountAmount: 7.5 }]);
});
