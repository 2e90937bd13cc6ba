import { createStore } from "zustand/vanilla";
import { replayAdminMutations, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { bookOnce, endEntry, unansweredPosts, type WritePlan } from "@/core/http/writeOnce";
import { asRecord, toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { getDeviceId } from "@/core/session/device";
import { onLogout } from "@/core/session/restaurantSession";
import { takeCash } from "../collect/inHand/moneyInHand";

const DEPOSITS = "/api/admin/cash/deposits";
const TABLE_PARTIALS = "/api/admin/cash/table-partials";
const MAX_ORDERS = 200;

/** The cash taken in advance for each order; one without a deposit may be missing. */
export type Deposits = Record<string, number>;

/** What this till knows of them: one that is missing is unknown, not zero. Whoever shows what is owed follows it. */
export const depositsStore = createStore<Deposits>()(() => ({}));
onLogout(() => depositsStore.setState({}, true));

const aboutDeposit = (orderId: string): string => `deposit:${orderId}`;

async function readDeposits(orderIds: readonly string[]): Promise<Deposits> {
  const { data } = await getClient().get<unknown>(DEPOSITS, { params: { orderIds: orderIds.join(",") } });
  const balances = Object.fromEntries(
    Object.entries(asRecord(asRecord(data).balances)).map(([id, amount]) => [id, toNumber(amount)]),
  );

  depositsStore.setState(Object.fromEntries(orderIds.map((id) => [id, balances[id] ?? 0])));
  return balances;
}

/** A write is known by what it leaves on the order. With any other sum a colleague was at it too. */
function foundBy(orderId: string, leaves: (before: number) => number): WritePlan<number> {
  const balanceNow = async () => round2((await readDeposits([orderId]))[orderId] ?? 0);

  const read = async (before: number) => {
    const balance = await balanceNow();
    if (balance === before) return undefined;
    if (balance !== round2(leaves(before))) throw new OutcomeUnknown();
    return { balance, refunded: before };
  };

  return { before: balanceNow, read };
}

const unansweredDeposits = (orderIds: readonly string[]) =>
  unansweredPosts(/\/cash\/(deposits)$/).flatMap(({ body, before, forget }) => {
    const { orderId, amount } = asRecord(body);

    return typeof orderId === "string" && orderIds.includes(orderId)
      ? [{ orderId, amount: toNumber(amount), before, forget }]
      : [];
  });

async function askDeposits(asked: readonly string[]): Promise<Deposits> {
  const batches = Array.from({ length: Math.ceil(asked.length / MAX_ORDERS) }, (_, index) =>
    asked.slice(index * MAX_ORDERS, (index + 1) * MAX_ORDERS),
  );
  const answers = await Promise.all(batches.map(readDeposits));
  const balances = Object.fromEntries(answers.flatMap((answer) => Object.entries(answer)));

  // Cash that friends gave apart is in hand until it stands on their order: the next of them is asked for the rest.
  for (const { orderId, amount, before } of unansweredDeposits(asked))
    if (typeof before === "number" && (balances[orderId] ?? 0) >= round2(before + amount)) takeCash(orderId, amount);
  for (const id of asked) endEntry(aboutDeposit(id), balances[id] ?? 0);
  return balances;
}

let question: { orderIds: Set<string>; answer: Promise<Deposits> } | undefined;

/** Each card of a screen asks for its own order: what is asked for in one moment is one question. */
export function getDeposits(orderIds: readonly string[]): Promise<Deposits> {
  if (orderIds.length === 0) return Promise.resolve({});

  const asked = question?.orderIds ?? new Set<string>();
  for (const id of orderIds) asked.add(id);

  question ??= {
    orderIds: asked,
    answer: Promise.resolve().then(() => {
      question = undefined;
      return askDeposits([...asked]);
    }),
  };
  return question.answer;
}

async function takeDeposit(
  deposit: { orderId: string; amount: number; tablePartialOrderIds?: readonly string[] },
  entry?: { about: string; shown: number },
): Promise<number> {
  const { orderId, amount } = deposit;
  const plan = foundBy(orderId, (before) => before + amount);
  const answer = asRecord(await bookOnce(DEPOSITS, { ...deposit, deviceId: getDeviceId() }, entry, plan));
  const balance = toNumber(answer.balance);
  depositsStore.setState({ [orderId]: balance });
  return balance;
}

/**
 * Takes cash in advance on an order that stays unpaid, and gives what its deposit comes to. With the orders of a table,
 * it is cash that the table had already handed over. `shown` is the deposit that the screen shows: as long as it
 * does, the same amount again is the same deposit.
 */
export async function createDeposit(
  orderId: string,
  amount: number,
  tablePartialOrderIds: readonly string[] = [],
  shown = 0,
): Promise<number> {
  // What the server hears of only after the deposit would count beside it.
  if (tablePartialOrderIds.length > 0)
    await replayAdminMutations().catch((error: unknown) => reportError("deposits:tableCash", error));
  const deposit = { orderId, amount, ...(tablePartialOrderIds.length > 0 ? { tablePartialOrderIds } : {}) };
  // A table shows no balance: that another screen reads one must not make a new deposit of its next try.
  const entry = tablePartialOrderIds.length > 0 ? undefined : { about: aboutDeposit(orderId), shown };

  return takeDeposit(deposit, entry);
}

/**
 * Keeps cash that a table has handed over as a deposit on one of its orders. No screen shows the amount before: asked
 * for again after a lost answer, the same amount is the same deposit.
 */
export const keepTableCash = (orderId: string, amount: number): Promise<number> => takeDeposit({ orderId, amount });

/** What `keepTableCash` has got no answer for. */
export const unansweredTableCash = (orderIds: readonly string[]): Array<{ orderId: string; amount: number }> =>
  unansweredDeposits(orderIds).map(({ orderId, amount }) => ({ orderId, amount }));

/** The server has just said what stands on these orders: what did not arrive is cash like the rest, and never sent. */
export const forgetTableCash = (orderIds: readonly string[]): void =>
  unansweredDeposits(orderIds).forEach(({ forget }) => forget());

/** Gives the whole deposit back, and says how much that was. */
export async function refundDeposit(orderId: string, shown = 0): Promise<number> {
  const answer = await bookOnce(
    `${DEPOSITS}/${orderId}/refund`,
    { deviceId: getDeviceId() },
    { about: aboutDeposit(orderId), shown },
    foundBy(orderId, () => 0),
  );

  depositsStore.setState({ [orderId]: 0 });
  return toNumber(asRecord(answer).refunded);
}

/**
 * Tells the server of cash received at a table before its orders are settled: it lies in this till's drawer, also when
 * another till settles the table. After an outage our back end hears of it late. A plain server would count a repeat
 * twice.
 */
export async function recordTablePartial(orderId: string, amount: number, tableName?: string | null): Promise<void> {
  const body = { orderId, amount, tableName: tableName || null, deviceId: getDeviceId() };
  if (knowsAdditions())
    await sendOrQueueAdminMutation("post", TABLE_PARTIALS, body, undefined, { entityKind: "cashMovement" });
  else await getClient().post(TABLE_PARTIALS, body);
}
