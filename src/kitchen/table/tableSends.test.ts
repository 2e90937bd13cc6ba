import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { makeOfflineTempId, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { watchOpenWork } from "@/core/connection/networkRecovery";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { visitOf } from "@/tables/rules/sessions";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import {
  awaitTableSends,
  keepSendsWhileTyping,
  resumeTableSends,
  sendTableItemsToKitchen,
  settleTableSends,
} from "./sendTableItems";
import { sendTableModifications } from "./tableChanges";
import { hasOpenTableSends, openSends } from "./tableSends";

let backEnd: BackEnd;
/** How long the answer to an order takes. */
let slowMs = 0;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async ({ method, url }) => {
        if (method === "POST" && url === "/api/orders") await wait(slowMs);
      });
    },
  });
});
afterAll(() => backEnd.dispose());

const T1 = "default-t1";
const store = () => tableStore.getState();
const lines = () => store().sessions[T1]?.items ?? [];
const frites = { menuItemId: "frites", name: "Frites maison", price: 4.9 };
const send = () =>
  sendTableItemsToKitchen({
    tableId: T1,
    tableName: "T1",
    restaurantId: COMPTOIR.id,
    items: lines().filter(({ sent }) => !sent),
  });

let known = 0;
const dishes = () =>
  kinds(backEnd.context.store)
    .orders.list(COMPTOIR.id)
    .slice(known)
    .flatMap(({ items }) => items)
    .reduce((sum, { quantity }) => sum + quantity, 0);

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
  known = kinds(backEnd.context.store).orders.list(COMPTOIR.id).length;
  store().openSession(T1, 4);
  store().addItem(T1, frites);
});

const loseAnswers = () => {
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url === "/api/orders";
};

const answer = () => {
  backEnd.faults.dropAnswer = () => false;
};

it("ends a send that was never answered before it sends what was added since", async () => {
  loseAnswers();
  expect(await send()).toBeNull();
  expect(await settleTableSends(T1)).toBe(false);
  // The same dish again joins the line that may be in the kitchen already.
  store().addItem(T1, frites);
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  expect(await send()).toBeNull();
  expect(dishes()).toBe(1);
  answer();
  await Promise.all([send(), send()]);
  expect(dishes()).toBe(3);
  expect(lines().map(({ quantity, sent }) => ({ quantity, sent }))).toEqual(Array(3).fill({ quantity: 1, sent: true }));
  expect(await settleTableSends(T1)).toBe(true);
  const orderOf = (id: string | undefined) => kinds(backEnd.context.store).orders.find(COMPTOIR.id, id ?? "");
  for (const { backendOrderId, backendLineId } of lines())
    expect(orderOf(backendOrderId)?.items.map(({ id }) => id)).toContain(backendLineId);
});

it("sends an article that was made while the server was away, beside the other dishes, and can change it then", async () => {
  await backEnd.stop();
  const tempId = makeOfflineTempId("product");
  await sendOrQueueAdminMutation(
    "post",
    "/api/admin/products",
    { name: "Bûche", price: 6.9, categoryId: "desserts", vatRate: 10 },
    null,
    { tempId, responseKey: "product" },
  );
  store().addItem(T1, { menuItemId: tempId, name: "Bûche", price: 6.9 });
  await backEnd.restart();
  expect((await send())?.items.map(({ name }) => name)).toEqual(["Frites maison", "Bûche"]);
  const [, line] = lines();
  const product = kinds(backEnd.context.store)
    .products.list(COMPTOIR.id)
    .find(({ name }) => name === "Bûche");

  expect(line).toMatchObject({ menuItemId: product?.id, sent: true, backendLineId: expect.any(String) as string });
});

/** The till lost its power while it waited for an answer, and has just been switched on again. */
function loseAnswerAndPower(more: object = {}): void {
  const key = "caisse_table_sends";
  const open = JSON.parse(localStorage.getItem(key) ?? "[]") as object[];
  localStorage.setItem(key, JSON.stringify(open.map((send) => ({ ...send, ...more }))));
}

it.each([
  ["sends more", () => send()],
  ["has them pay", () => settleTableSends(T1).then(() => send())],
])("orders once what was on its way when the power went, though the waiter %s at once", async (_next, next) => {
  loseAnswers();
  await send();
  loseAnswerAndPower();
  answer();
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  await next();
  await resumeTableSends();
  expect(lines().map(({ menuItemId, sent }) => [menuItemId, sent])).toEqual([
    ["frites", true],
    ["curry", true],
  ]);
  expect(dishes()).toBe(2);
});

it("sends by itself what was on its way when the power went, on a clock that was ahead until then", async () => {
  loseAnswers();
  await send();
  loseAnswerAndPower({ awaitedAt: Date.now() + 50 * 60_000 });
  answer();
  await resumeTableSends();
  expect(lines()).toMatchObject([{ sent: true }]);
  expect(dishes()).toBe(1);
});

it.each([
  ["prints what the server had never got", () => backEnd.stop(), () => backEnd.restart(), 1],
  ["asks about a paper that may be out", async () => loseAnswers(), async () => answer(), 0],
])("%s when the power went, and the device had only its copy", async (_what, cut, mend, papers) => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  await cut();
  await send();
  loseAnswerAndPower({ isDoubted: true });
  await mend();
  await resumeTableSends();
  expect(lines()).toMatchObject([{ sent: true }]);
  const toCheck = () => notifStore.getState().notifs.filter(({ message }) => message.includes("peut-être déjà sorti"));
  await vi.waitFor(() => expect([shell.tickets(KITCHEN).length, toCheck().length]).toEqual([papers, 1 - papers]));
  shell.close();
});

it("leaves it to the waiter whether dishes still go out when the till was off for long, and not how long the network was", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  const told = () => notifStore.getState().notifs.filter(({ message }) => message.includes("s'est éteinte"));
  const minutesAgo = (minutes: number) => Date.now() - minutes * 60_000;

  /** The till is on again, and has a network only later. */
  const comeBack = async (awaitedAt: number) => {
    await backEnd.stop();
    await send();
    loseAnswerAndPower({ awaitedAt });
    awaitTableSends();
    await backEnd.restart();
    await resumeTableSends();
  };

  // Started anew.
  await comeBack(minutesAgo(3));
  expect(lines()).toMatchObject([{ sent: true }]);
  expect([dishes(), told()]).toEqual([1, []]);

  // Its battery was empty: a colleague may have ordered the same elsewhere.
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  store().addItem(T1, { menuItemId: "limonade", name: "Limonade maison", price: 4.5 });
  await comeBack(minutesAgo(20));
  await resumeTableSends();
  expect(lines().map(({ sent }) => sent)).toEqual([true, false, false]);
  expect(dishes()).toBe(1);
  expect(told()).toMatchObject([{ message: expect.stringContaining("T1"), link: `/tables/${T1}` }]);

  // What was served meanwhile is taken off, without a paper; the rest is sent, once.
  store().removeItem(T1, lines()[1]?.id ?? "");
  expect(await settleTableSends(T1)).toBe(true);
  expect(dishes()).toBe(1);
  await Promise.all([send(), send()]);
  expect(lines().map(({ menuItemId, sent }) => [menuItemId, sent])).toEqual([
    ["frites", true],
    ["limonade", true],
  ]);
  expect([dishes(), told()]).toEqual([2, []]);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(2));
  shell.close();

  // A till that is on waits as long as the network is away, and through a new start then.
  store().addItem(T1, frites);
  await backEnd.stop();
  await send();
  loseAnswerAndPower({ awaitedAt: minutesAgo(4) });
  awaitTableSends();
  const [open] = JSON.parse(localStorage.getItem("caisse_table_sends") ?? "[]") as { awaitedAt: number }[];
  expect(open?.awaitedAt).toBeGreaterThan(minutesAgo(1));
  await backEnd.restart();
  await resumeTableSends();
  expect(dishes()).toBe(3);
});

it("orders once what the server had got from a till that was off for long, though the waiter sends more with it", async () => {
  loseAnswers();
  await send();
  loseAnswerAndPower({ awaitedAt: Date.now() - 20 * 60_000 });
  answer();
  await resumeTableSends();
  expect(lines()).toMatchObject([{ sent: false }]);
  store().addItem(T1, frites);
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  await send();
  expect(lines().map(({ menuItemId, quantity, sent }) => [menuItemId, quantity, sent])).toEqual([
    ["frites", 1, true],
    ["frites", 1, true],
    ["curry", 1, true],
  ]);
  expect(dishes()).toBe(3);
});

it("sends by itself what waited on a till that was on, though its clock was set back meanwhile", async () => {
  const { now } = Date;
  const clock = vi.spyOn(Date, "now").mockImplementation(() => now() - 60 * 60_000);
  onTestFinished(() => clock.mockRestore());
  await backEnd.stop();
  await send();
  await backEnd.restart();
  loseAnswerAndPower();
  await resumeTableSends();
  expect(lines()).toMatchObject([{ sent: true }]);
});

it("sends by itself what waited, although the channel to the server never closed, and says once that it waits", async () => {
  const { setInterval: every } = globalThis;
  const hurried = vi
    .spyOn(globalThis, "setInterval")
    .mockImplementation(((work: () => void, ms = 0) => every(work, ms / 100)) as typeof setInterval);

  onTestFinished(watchOpenWork());
  hurried.mockRestore();

  loseAnswers();
  await send();
  const told = vi.spyOn(notifStore.getState(), "addNotif");
  const failures = vi.mocked(console.error).mockClear();
  const isReachable = () => ConnectionStore.setState({ isServerReachable: true });
  isReachable();
  await vi.waitFor(() => expect(failures).toHaveBeenCalled());
  expect(lines()[0]?.sent).toBe(false);
  expect(told).not.toHaveBeenCalled();
  answer();
  await vi.waitFor(() => {
    isReachable();
    expect(lines()[0]?.sent).toBe(true);
  });
  expect(dishes()).toBe(1);
});

it("sends by itself what was added and sent while it waited, as the table wants it by then", async () => {
  loseAnswers();
  await send();
  store().addItem(T1, frites);
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  store().addItem(T1, { menuItemId: "limonade", name: "Limonade maison", price: 4.5 });
  await send();
  await send();
  store().removeItem(T1, lines().find(({ menuItemId }) => menuItemId === "limonade")?.id ?? "");
  // Nobody has sent this one.
  store().addItem(T1, frites);
  answer();
  await resumeTableSends();
  expect(
    lines().map(({ menuItemId, quantity, sent, pendingCancel }) => [menuItemId, quantity, sent, pendingCancel]),
  ).toEqual([
    ["frites", 1, true, undefined],
    ["frites", 1, false, undefined],
    ["frites", 1, true, undefined],
    ["curry", 1, true, undefined],
  ]);
  expect(dishes()).toBe(3);
});

it("tells a waiter who has left that the kitchen makes what was changed in the outage, until that is sent", async () => {
  const told = () => notifStore.getState().notifs.filter(({ message }) => message.includes("modification de Frites"));
  loseAnswers();
  await send();
  store().setItemNote(T1, lines()[0]?.id ?? "", "sans sel");
  answer();
  await resumeTableSends();
  expect(told()).toMatchObject([{ link: `/tables/${T1}` }]);
  await sendTableModifications(T1);
  expect(told()).toEqual([]);
});

it("sends on the next page what still waited for its turn when the page was loaded anew, and nothing twice", async () => {
  // Another window is sending for this table.
  const lock = `caisse_lock_table_send_${visitOf(store().sessions[T1] ?? { tableId: T1, openedAt: "" })}`;
  localStorage.setItem(lock, JSON.stringify({ owner: "another window", until: Date.now() + 10_000 }));
  const first = send();
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  const closing = Promise.all([first, send()]);
  globalThis.dispatchEvent(new Event("pagehide"));
  // The next page finds both.
  expect(openSends().map(({ step, items }) => [step, items[0]?.menuItemId])).toEqual([
    ["waiting", "frites"],
    ["waiting", "curry"],
  ]);
  localStorage.removeItem(lock);
  await Promise.all([closing, resumeTableSends()]);
  expect(lines().map(({ sent }) => sent)).toEqual([true, true]);
  expect(dishes()).toBe(2);
  expect(hasOpenTableSends()).toBe(false);
});

it("tells the kitchen what was heard of a dish or an allergy after a send that never reached the server", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  await backEnd.stop();
  await send();
  store().setItemNote(T1, lines()[0]?.id ?? "", "sans sel");
  store().setKitchenNote(T1, "ALLERGIE noix");
  await send();
  await backEnd.restart();
  await resumeTableSends();
  expect(lines()).toMatchObject([{ note: "sans sel", sent: true }]);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  expect(shell.tickets(KITCHEN)[0]).toMatch(
    /1x\s+Frites\s+maison\s+NOTE ARTICLE:\s+sans\s+sel[\s-]+NOTE:\s+ALLERGIE noix/,
  );
  shell.close();
});

it("prints an allergy that was heard of after a lost answer, and keeps a changed dish for the waiter to send", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  loseAnswers();
  await send();
  store().setItemNote(T1, lines()[0]?.id ?? "", "sans sel");
  store().setKitchenNote(T1, "ALLERGIE noix");
  answer();
  await resumeTableSends();
  expect(lines()).toMatchObject([
    { sent: true, pendingCancel: { quantity: 1 } },
    { sent: false, note: "sans sel" },
  ]);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  expect(shell.tickets(KITCHEN)[0]).toMatch(/1x\s+Frites\s+maison[\s-]+NOTE:\s+ALLERGIE noix/);
  shell.close();
});

it("tells the kitchen by itself to leave what was taken off the table, or put off, while its send waited", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  store().addLinesToTable(T1, [
    { menuItemId: "curry", name: "Curry", price: 15.9, quantity: 1 },
    { menuItemId: "limonade", name: "Limonade maison", price: 4.5, quantity: 3 },
    { menuItemId: "fondant", name: "Fondant au chocolat", price: 8.5, quantity: 1 },
  ]);
  await backEnd.stop();
  await send();
  store().removeItem(T1, lines()[1]?.id ?? "");
  store().updateItemQty(T1, lines()[1]?.id ?? "", -1);
  store().setItemHold(T1, lines()[2]?.id ?? "", true);
  await backEnd.restart();
  await resumeTableSends();
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(2));
  const [ordered, cancelled] = shell.tickets(KITCHEN);
  expect(ordered).toMatch(/1x\s+Frites\s+maison\s+1x\s+Curry[^]+3x\s+Limonade\s+maison/);
  expect(cancelled).toMatch(/1x\s+RETIRE:\s+Curry[^]+1x\s+RETIRE:\s+Limonade\s+maison[^]+1x\s+RETIRE:\s+Fondant/);
  await vi.waitFor(() =>
    expect(lines().map(({ menuItemId, quantity, sent }) => [menuItemId, quantity, sent])).toEqual([
      ["frites", 1, true],
      ["limonade", 2, true],
      ["fondant", 1, false],
    ]),
  );
  expect(dishes()).toBe(3);
  shell.close();
});

it.each([
  ["offered", () => store().setItemLineDiscount(T1, lines()[0]?.id ?? "", { type: "free", value: 0 }, 1)],
  [
    "taken again",
    () => {
      store().removeItem(T1, lines()[0]?.id ?? "");
      store().addLinesToTable(T1, [{ ...frites, quantity: 2 }]);
    },
  ],
])("lets the kitchen make a dish that was %s while its send waited", async (_change, change) => {
  store().addItem(T1, frites);
  await backEnd.stop();
  await send();
  change();
  await backEnd.restart();
  await resumeTableSends();
  // What it is to have instead goes out with the next press, and with it what it is to leave.
  await wait(1000);
  expect(lines().some(({ pendingCancel }) => pendingCancel)).toBe(true);
});

it("sends no note by itself that is still typed while its dish is on the way", async () => {
  slowMs = 300;
  onTestFinished(() => void (slowMs = 0));
  const sending = send();
  await vi.waitFor(() => expect(openSends()).toMatchObject([{ step: "posted" }]));
  store().setItemNote(T1, lines()[0]?.id ?? "", "allergie ");
  await sending;
  expect(lines()).toMatchObject([
    { sent: true, pendingCancel: { quantity: 1 } },
    { sent: false, note: "allergie " },
  ]);
  expect(dishes()).toBe(1);
});

it("has a dish made once that was taken again and sent before the kitchen had the first", async () => {
  loseAnswers();
  await send();
  store().removeItem(T1, lines()[0]?.id ?? "");
  store().addLinesToTable(T1, [{ ...frites, quantity: 1 }]);
  answer();
  await send();
  const wanted = () => lines().filter(({ pendingCancel }) => !pendingCancel);
  await vi.waitFor(() => expect(wanted()).toMatchObject([{ sent: true }]));
  await vi.waitFor(() => expect(lines()).toHaveLength(1));
});

it("asks for the first price of a free-price dish again, though it got a discount after a lost answer", async () => {
  store().addItem(T1, { menuItemId: "custom-1", name: "Plat du chef", price: 20 });
  loseAnswers();
  await send();
  store().setItemLineDiscount(T1, lines()[1]?.id ?? "", { type: "percent", value: 50 });
  answer();
  await send();
  expect(lines()).toMatchObject([
    { menuItemId: "frites", sent: true },
    { menuItemId: "custom-1", sent: true, price: 20, pendingCancel: { quantity: 1 } },
    { menuItemId: "custom-1", sent: true, price: 10 },
  ]);
});

it("puts on the table that moved what was on its way", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  loseAnswers();
  await send();
  store().transferSession(T1, "default-t2");
  answer();
  expect(await settleTableSends("default-t2")).toBe(true);
  expect(store().sessions).toMatchObject({
    "default-t2": { items: [{ sent: true }], orders: [{ id: expect.any(String) }] },
  });
  expect(dishes()).toBe(1);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringMatching(/TABLE T2 /)]));
  shell.close();
});

it("has dishes cooked once whose guests change tables before the answer comes, for that table, and what was sent since too", async () => {
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  const T2 = "default-t2";
  const sendAt = (tableId: string) =>
    sendTableItemsToKitchen({
      tableId,
      tableName: tableId === T1 ? "T1" : "T2",
      restaurantId: COMPTOIR.id,
      items: store().sessions[tableId]?.items.filter(({ sent }) => !sent) ?? [],
    });
  const isPosted = () => vi.waitFor(() => expect(openSends().map(({ step }) => step)).toContain("posted"));
  slowMs = 300;
  onTestFinished(() => void (slowMs = 0));

  const first = sendAt(T1);
  await isPosted();
  store().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  const second = sendAt(T1);
  store().transferSession(T1, T2);
  // Others sit down where they were.
  store().openSession(T1, 2);
  store().addItem(T1, { menuItemId: "limonade", name: "Limonade maison", price: 4.5 });
  // One more of what is on its way.
  store().addItem(T2, frites);
  await Promise.all([first, second, sendAt(T2), sendAt(T2), settleTableSends(T2)]);
  const ordered = (tableId: string) =>
    store().sessions[tableId]?.items.map(({ menuItemId, quantity, sent }) => [menuItemId, quantity, sent]);

  expect([ordered(T1), ordered(T2)]).toEqual([
    [["limonade", 1, false]],
    [
      ["frites", 1, true],
      ["frites", 1, true],
      ["curry", 1, true],
    ],
  ]);
  expect(dishes()).toBe(3);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(3));
  for (const ticket of shell.tickets(KITCHEN)) expect(ticket).toMatch(/TABLE T2 /);

  // Taken off the table before the answer came, it is called off where the guests sit.
  store().addItem(T2, frites);
  const last = sendAt(T2);
  await isPosted();
  store().removeItem(T2, store().sessions[T2]?.items.at(-1)?.id ?? "");
  store().transferSession(T2, "default-t3");
  await last;
  expect(store().sessions["default-t3"]?.items.at(-1)).toMatchObject({ sent: true, pendingCancel: { quantity: 1 } });
  shell.close();
});

it("says where the guests sit that dishes are in the kitchen, and leads there, though they moved at that moment", async () => {
  const stop = tableStore.subscribe(() => {
    if (lines()[0]?.sent) queueMicrotask(() => store().transferSession(T1, "default-t2"));
  });

  onTestFinished(stop);
  await send();
  expect(notifStore.getState().notifs.filter(({ type }) => type === "success")).toMatchObject([
    { message: "T2 : envoyé en cuisine", link: "/tables/default-t2" },
  ]);
});

it("tells an allergy of the whole order with the dishes of it that come later, whoever sends them", async () => {
  const sendNoted = (items: ReturnType<typeof lines>, kitchenNote: string) =>
    sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId: COMPTOIR.id, items, kitchenNote });
  const heard = () =>
    kinds(backEnd.context.store)
      .orders.list(COMPTOIR.id)
      .slice(known)
      // The numbers of what the table had ordered before are not of interest here.
      .map(({ kitchenNote, items }) => [
        items.map(({ productId }) => productId).join(),
        kitchenNote?.replace(/\(#[^)]+\) |— \(#[^)]+\)$/, "").trim(),
      ]);
  const curry = { menuItemId: "curry", name: "Curry", price: 15.9 };
  store().addItem(T1, curry);
  store().setItemHold(T1, lines()[1]?.id ?? "", true);
  await sendNoted(lines().slice(0, 1), "ALLERGIE noix");
  // The guests change tables, and the waiter has been elsewhere.
  store().transferSession(T1, "default-t2");
  store().transferSession("default-t2", T1);
  await send();
  store().addItem(T1, frites);
  await send();
  expect(heard()).toEqual([
    ["frites", "Table T1 — ALLERGIE noix"],
    ["curry", "Table T1 — ALLERGIE noix"],
    ["frites", "Table T1"],
  ]);

  // Nothing of it is for now.
  store().addItem(T1, curry);
  store().setItemHold(T1, lines().at(-1)?.id ?? "", true);
  await sendNoted([], "sans sel");
  await send();
  expect(heard().at(-1)).toEqual(["curry", "Table T1 — sans sel"]);
});

it("keeps what is noted for the kitchen with the dishes that are still to be sent", () => {
  const noteOf = () => store().sessions[T1]?.kitchenNote;
  store().setKitchenNote(T1, "ALLERGIE noix");
  store().endKitchenNote(T1);
  expect(noteOf()).toBe("ALLERGIE noix");
  store().setItemHold(T1, lines()[0]?.id ?? "", true);
  store().endKitchenNote(T1);
  expect([noteOf(), lines()[0]?.orderNote]).toEqual([undefined, "ALLERGIE noix"]);
});

it("tells what is noted for the kitchen with a dish that goes to another table before it is sent, and with no other one", async () => {
  const T2 = "default-t2";
  const curry = { menuItemId: "curry", name: "Curry", price: 15.9 };

  const sendNext = async (menuItemId: string) => {
    const { items = [], kitchenNote } = store().sessions[T2] ?? {};
    const order = await sendTableItemsToKitchen({
      tableId: T2,
      tableName: "T2",
      restaurantId: COMPTOIR.id,
      items: items.filter((line) => !line.sent && line.menuItemId === menuItemId),
      kitchenNote,
    });

    return order?.kitchenNote;
  };

  store().openSession(T2, 2);
  store().addItem(T2, curry);
  store().setItemHold(T2, store().sessions[T2]?.items[0]?.id ?? "", true);
  store().setKitchenNote(T1, "ALLERGIE noix");
  store().moveItemToTable(T1, lines()[0]?.id ?? "", 1, T2);
  expect(await sendNext("frites")).toBe("Table T2 — ALLERGIE noix");
  expect(await sendNext("curry")).toMatch(/^Table T2 — \(#\d+\)$/);

  // All guests join: of what the kitchen has, it was told.
  store().addItem(T1, frites);
  await send();
  store().addItem(T2, curry);
  store().mergeSessions(T1, T2);
  expect(await sendNext("curry")).toMatch(/^Table T2 — \(#\d+(, #\d+){2}\)$/);

  // The same dish is one line by then.
  store().openSession(T1, 2);
  for (const tableId of [T1, T2]) store().addItem(tableId, frites);
  store().setKitchenNote(T1, "sans sel");
  store().mergeSessions(T1, T2);
  expect(await sendNext("frites")).toMatch(/^Table T2 — \(#\d+(, #\d+){3}\) sans sel$/);
});

it("tells every till which table an order is for, and its own cooks only once, though the guests moved before the answer", async () => {
  const T2 = "default-t2";
  const shell = openInShell();
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: KITCHEN });
  const said = "Table allergique aux noix";
  store().setKitchenNote(T1, said);
  loseAnswers();
  expect(
    await sendTableItemsToKitchen({
      tableId: T1,
      tableName: "T1",
      restaurantId: COMPTOIR.id,
      items: lines(),
      kitchenNote: said,
    }),
  ).toBeNull();
  store().transferSession(T1, T2);
  store().setKitchenNote(T2, "sans sel");
  answer();
  await resumeTableSends();

  const order = kinds(backEnd.context.store).orders.list(COMPTOIR.id).at(-1);
  expect(order?.kitchenNote).toBe(`Table T1 — ${said}`);
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  const paper = shell.tickets(KITCHEN).join().replace(/\s+/g, " ");
  expect(paper).toContain(`${said} · sans sel`);
  expect(paper).toContain("T2");
  expect(paper).not.toMatch(/T1|—/);
  shell.close();
});

it("leaves lines to be sent again when the server refuses them, and says so, once, until they are", async () => {
  const waiting = () => notifStore.getState().notifs.flatMap(({ message, about }) => (about ? [message] : []));
  store().addItem(T1, { menuItemId: "unknown", name: "?", price: 1 });

  for (const more of [frites, { menuItemId: "curry", name: "Curry", price: 15.9 }]) {
    expect(await send()).toBeNull();
    expect(waiting()).toEqual([expect.stringMatching(/^T1 : Envoi en cuisine refusé : ./)]);
    // Somebody tries again with another dish.
    store().addItem(T1, more);
  }

  store().removeItem(T1, lines().find(({ menuItemId }) => menuItemId === "unknown")?.id ?? "");
  expect(waiting()).toHaveLength(1);
  expect(await send()).toMatchObject({ items: [{ name: "Frites maison", quantity: 2 }, { menuItemId: "curry" }] });
  expect([waiting(), hasOpenTableSends()]).toEqual([[], false]);
});

it("says of dishes that were to go out by themselves, and that the server refuses, where they are until somebody has seen to them", async () => {
  const T2 = "default-t2";
  const refusals = () =>
    notifStore.getState().notifs.flatMap(({ message, about, link }) => (about ? [{ message, link }] : []));
  const refusalAt = (name: string, tableId: string) => ({
    message: expect.stringMatching(`^${name} : Envoi en cuisine refusé : .`),
    link: `/tables/${tableId}`,
  });

  store().addItem(T1, { menuItemId: "unknown", name: "?", price: 1 });
  await backEnd.stop();
  await send();
  await backEnd.restart();
  await resumeTableSends();
  expect(refusals()).toEqual([refusalAt("T1", T1)]);
  store().transferSession(T1, T2);
  expect(refusals()).toEqual([refusalAt("T2", T2)]);

  // The waiter may be at another window of the till, or load the page anew.
  vi.resetModules();
  const [other] = await Promise.all([import("@/core/notify/notifStore"), import("./sendTableItems")]);
  expect(other.notifStore.getState().notifs).toMatchObject([refusalAt("T2", T2)]);
  for (const { id } of store().sessions[T2]?.items ?? []) store().removeItem(T2, id);
  expect(refusals()).toEqual([]);
  expect(hasOpenTableSends()).toBe(false);
});

it("has a dish cooked once that two windows of the till send at the same moment", async () => {
  const { token, user } = authStore.getState();
  vi.resetModules();
  const [other, { tableStore: otherTables }, { authStore: otherAuth }] = await Promise.all([
    import("./sendTableItems"),
    import("@/tables/store/tableStore"),
    import("@/core/session/authStore"),
  ]);

  if (!token || !user) throw new Error("nobody is signed in");

  otherAuth.getState().setAuth(token, user, "");
  otherTables.getState().addItem(T1, { menuItemId: "curry", name: "Curry", price: 15.9 });
  const items = otherTables.getState().sessions[T1]?.items ?? [];
  // The browser tells each window what another one has written.
  const news = setInterval(() => dispatchEvent(new StorageEvent("storage", { key: "caisse_table_data" })), 10);
  await Promise.all([
    send(),
    other.sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId: COMPTOIR.id, items }),
  ]);
  clearInterval(news);
  expect(dishes()).toBe(2);
});

// The last one: for seconds after it nothing goes out by itself.
it("sends nothing by itself while somebody types an allergy, and then all of it", async () => {
  await backEnd.stop();
  await send();
  await backEnd.restart();

  const type = (note: string) => {
    store().setKitchenNote(T1, note);
    keepSendsWhileTyping();
  };

  type("Allergie noi");
  await resumeTableSends();
  expect(dishes()).toBe(0);
  type("Allergie noix");
  const typedAt = Date.now();
  const later = vi.spyOn(Date, "now").mockImplementation(() => typedAt + 6000);
  await resumeTableSends();
  later.mockRestore();
  const [order] = kinds(backEnd.context.store).orders.list(COMPTOIR.id).slice(known);
  expect([dishes(), order?.kitchenNote]).toEqual([1, expect.stringMatching(/Allergie noix$/)]);
});
