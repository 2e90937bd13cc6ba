import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItem } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { transferTableLine } from "@/tables/server/moveLine";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { flushTableChanges, partitionUnsentLines } from "./flushTable";
import { sendTableItemsToKitchen } from "./sendTableItems";
import {
  countPendingModifications,
  discardLineChanges,
  sendTableModifications,
  stageLineCancel,
  stageLineOptions,
} from "./tableChanges";
import { hasOpenTableSends } from "./tableSends";
import { tellRefusedChange } from "./toldSends";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterAll(() => backEnd.dispose());

const T1 = "default-t1";
const store = () => tableStore.getState();
const lines = () => store().sessions[T1]?.items ?? [];

const lineNamed = (name: string): TableLine => {
  const line = lines().find((item) => item.name === name);
  if (!line) throw new Error(`${name} is not on the table`);
  return line;
};

const messages = () => notifStore.getState().notifs.map(({ message }) => message);
const option = (id: string, name: string, more = {}) => ({ id, name, price: 0, ...more });
const RARE = option("saignant", "Saignant");
const BURGER = {
  menuItemId: "burger-comptoir",
  name: "Burger du Comptoir",
  price: 16.5,
  quantity: 2,
  selectedOptions: [RARE],
  note: "sans sel",
};
const FRITES = { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 3 };
const table = { tableId: T1, tableName: "T1", restaurantId: COMPTOIR.id };

let shell: ReturnType<typeof openInShell>;
beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  shell = openInShell();
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  const { setPrinters, setAutoPrintKitchen } = deviceSettingsStore.getState();
  setPrinters(null, KITCHEN);
  setAutoPrintKitchen(true);
  tableStore.setState({ sessions: {} });
  store().openSession(T1, 2);
  await sendTableItemsToKitchen({ ...table, items: store().addLinesToTable(T1, [BURGER, FRITES]) });
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  shell.clear(KITCHEN);
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  backEnd.faults.dropAnswer = () => false;
  trainingModeStore.setState({ isTraining: false });
  shell.close();
});

it("keeps changes of sent dishes to the table until they are sent, then tells the kitchen on one ticket", async () => {
  const onion = option("i-oignon", "Sans Oignons", { removed: true });
  stageLineOptions(T1, lineNamed(BURGER.name), [onion, RARE], 16.5);
  stageLineCancel(T1, lineNamed(FRITES.name), 1, "Erreur de saisie");
  const orderId = lineNamed(FRITES.name).backendOrderId ?? "";
  expect((await fetchOrder(orderId)).items).toMatchObject([{ quantity: 2 }, { quantity: 3 }]);
  expect(countPendingModifications(lines())).toBe(2);

  // Two presses.
  expect(await Promise.all([sendTableModifications(T1), sendTableModifications(T1)])).toEqual([2, 2]);
  const { items } = await fetchOrder(orderId);
  expect(items.map(({ name, quantity, note }) => ({ name, quantity, note }))).toEqual([
    { name: FRITES.name, quantity: 2, note: undefined },
    { name: BURGER.name, quantity: 2, note: "sans sel" },
  ]);
  expect(lineNamed(BURGER.name)).toMatchObject({
    backendLineId: items[1]?.id,
    pendingOptions: null,
    selectedOptions: [onion, RARE],
  });
  expect(messages()).toContain("2 modification(s) envoyée(s) en cuisine");
  await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  const [ticket] = shell.tickets(KITCHEN);
  expect(ticket).toMatch(/1x\s+RETIRE:\s+Frites maison/);
  expect(ticket).toMatch(/Motif: Erreur de\s+saisie/);
  expect(ticket).toMatch(/2x\s+Burger du\s+Comptoir\s+> \+ SANS Oignons/);
});

it("takes it for a change when an option that is a dish itself is made without something else", () => {
  const half = (id: string) => [option("half", "Half", { subOptions: [option(id, id, { removed: true })] })];
  const burger = { ...lineNamed(BURGER.name), selectedOptions: half("onions") };
  stageLineOptions(T1, burger, half("olives"), 16.5);
  expect(countPendingModifications(lines())).toBe(1);
  stageLineOptions(T1, burger, half("onions"), 16.5);
  expect(countPendingModifications(lines())).toBe(0);
});

it.each([
  ["our back end", true],
  ["a plain server, which is not told", false],
])("reads the note of a dish that gets other options from its order, at %s", async (_server, additions) => {
  if (additions) backEnd.knowAdditions();
  stageLineOptions(T1, lineNamed(BURGER.name), [option("bleu", "Bleu")], 16.5);
  expect(await sendTableModifications(T1)).toBe(1);
  const { backendOrderId = "", backendLineId } = lineNamed(BURGER.name);
  const order = await fetchOrder(backendOrderId);
  const atServer = order.items.find(({ id }) => id === backendLineId);
  expect(atServer?.note).toBe("sans sel");
  // The till hears of its own change too, and must not take it for a colleague's.
  expect(store().followOrder(order)).toBeNull();
  expect(lineNamed(BURGER.name)).toMatchObject({ note: "sans sel", selectedOptions: [{ id: "bleu" }] });
});

it("takes over what a colleague takes off a sent dish at the counter, where the server goes on with the same line", async () => {
  const order = await fetchOrder(lineNamed(BURGER.name).backendOrderId ?? "");
  const edited = (fields: Partial<OrderItem>) => ({
    ...order,
    items: order.items.map((item) => (item.name === BURGER.name ? { ...item, ...fields } : item)),
  });
  const half = { type: "percent" as const, value: 50, amount: 16.5, originalUnitPrice: 16.5 };

  store().followOrder(edited({ note: undefined, unitPrice: 8.25, lineDiscount: half }));
  expect(lineNamed(BURGER.name)).toMatchObject({ note: "", price: 8.25, selectedOptions: [{ name: "Saignant" }] });
  store().followOrder(edited({ note: "bleu" }));
  expect(lineNamed(BURGER.name)).toMatchObject({ note: "bleu", price: 16.5, lineDiscount: null });
  store().followOrder(edited({ note: undefined, options: undefined }));
  expect(lineNamed(BURGER.name)).toMatchObject({ note: "", selectedOptions: [] });
});

it("keeps a cancellation as it is until the server has answered, and cancels no more than that", async () => {
  backEnd.knowAdditions();
  const frites = () => lineNamed(FRITES.name);
  stageLineCancel(T1, frites(), 1, "Erreur de saisie");
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cancel");
  expect(await sendTableModifications(T1)).toBe(0);
  // Somebody wants two now, thinks better of it, and moves the dish.
  stageLineCancel(T1, frites(), 2, "Erreur de saisie");
  discardLineChanges(T1, frites().id);
  expect(await transferTableLine(T1, frites(), 1, "default-t2", "T2")).toBe(false);
  expect(frites()).toMatchObject({ quantity: 3, pendingCancel: { quantity: 1 } });
  backEnd.faults.dropAnswer = () => false;
  expect(await sendTableModifications(T1)).toBe(1);
  expect(frites()).toMatchObject({ quantity: 2, pendingCancel: null });
  expect(
    (await fetchOrder(frites().backendOrderId ?? "")).items.find(({ name }) => name === FRITES.name)?.quantity,
  ).toBe(2);
});

it("changes a dish once though the answer is lost, and keeps the change until then", async () => {
  backEnd.knowAdditions();
  const burger = lineNamed(BURGER.name);
  stageLineOptions(T1, burger, [option("bleu", "Bleu")], 16.5);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/items");
  expect(await sendTableModifications(T1)).toBe(0);
  expect(await flushTableChanges({ ...table, paidItemIds: [] })).toBe(false);
  expect(messages().at(-1)).toBe(
    "Des modifications d'articles n'ont pas pu être envoyées : la table n'est pas encaissée.",
  );
  backEnd.faults.dropAnswer = () => false;
  expect(await sendTableModifications(T1)).toBe(1);
  const { items } = await fetchOrder(burger.backendOrderId ?? "");
  expect(items.filter(({ menuItemId }) => menuItemId === BURGER.menuItemId)).toMatchObject([
    { quantity: 2, options: [{ name: "Bleu" }] },
  ]);
});

it("does not take what a guest wants by now for the change whose answer was lost", async () => {
  // As long as the ids of a menu that a restaurant has made itself.
  const withSauce = (sauce: string) =>
    ["Bacon", "Cheddar", "Oignons", "Salade", sauce].map((name) => option(`${"0".repeat(30)}-${name}`, name));
  const burger = lineNamed(BURGER.name);
  stageLineOptions(T1, burger, withSauce("Sauce blanche"), 16.5);
  let isAway = false;
  backEnd.faults.dropAnswer = ({ url }) => (isAway ||= url.endsWith("/items"));
  await sendTableModifications(T1);
  stageLineOptions(T1, lineNamed(BURGER.name), withSauce("Sauce piquante"), 16.5);
  backEnd.faults.dropAnswer = () => false;
  await sendTableModifications(T1);
  const { items } = await fetchOrder(burger.backendOrderId ?? "");
  const ordered = items.find(({ menuItemId }) => menuItemId === BURGER.menuItemId);
  expect(lineNamed(BURGER.name).selectedOptions?.at(-1)?.name).toBe(ordered?.options?.at(-1)?.name);
});

it.each(["before", "after"])(
  "changes a dish once whose guests change tables just %s it is asked of the server",
  async (when) => {
    const T2 = "default-t2";
    stageLineOptions(T1, lineNamed(BURGER.name), [option("bleu", "Bleu")], 16.5);
    stageLineCancel(T1, lineNamed(FRITES.name), 1, "Erreur de saisie");
    const orderId = lineNamed(FRITES.name).backendOrderId ?? "";

    const sending = sendTableModifications(T1);

    if (when === "after") {
      const isAsked = () => lines().some(({ pendingCancel }) => pendingCancel?.isOpen);
      await new Promise<void>((resolve) => onTestFinished(tableStore.subscribe(() => isAsked() && resolve())));
    }

    store().transferSession(T1, T2);
    // Others sit down where they were, and the waiter presses again at the new table.
    store().openSession(T1, 2);
    expect(await Promise.all([sending, sendTableModifications(T2)])).toEqual([2, 2]);

    const changed = [
      { name: BURGER.name, quantity: 2 },
      { name: FRITES.name, quantity: 2 },
    ];

    expect(store().sessions[T2]?.items).toMatchObject(changed);
    expect(countPendingModifications(store().sessions[T2]?.items ?? [])).toBe(0);
    expect((await fetchOrder(orderId)).items).toMatchObject([
      changed[1],
      { ...changed[0], options: [{ name: "Bleu" }] },
    ]);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
  },
);

it("takes a change back when it is undone, and changes at once what the kitchen has not got", () => {
  const burger = lineNamed(BURGER.name);
  stageLineOptions(T1, burger, [], 16.5);
  tellRefusedChange(T1, burger);
  expect([countPendingModifications(lines()), hasOpenTableSends()]).toEqual([1, true]);
  stageLineOptions(T1, burger, [{ ...RARE }], 16.5);
  expect([countPendingModifications(lines()), hasOpenTableSends()]).toEqual([0, false]);
  const [unsent] = store().addLinesToTable(T1, [{ ...BURGER, name: "new" }]);
  if (unsent) stageLineOptions(T1, unsent, [], 15);
  expect(lineNamed("new")).toMatchObject({ price: 15, selectedOptions: [] });
});

it("sends what is left before a payment, unless it was kept for later", async () => {
  const [held, open] = store().addLinesToTable(T1, [{ ...FRITES, isHeld: true }, FRITES]);
  if (!held || !open) throw new Error("nothing added");

  expect(partitionUnsentLines(lines(), [open.id]).heldInPayment).toEqual([]);
  expect(await flushTableChanges({ ...table, paidItemIds: "all" })).toBe(false);
  expect(messages()).toEqual(["Articles « Plus tard » pas encore envoyés en cuisine : envoie-les avant d'encaisser."]);
  expect(await flushTableChanges({ ...table, paidItemIds: [open.id] })).toBe(true);
  expect(lines().slice(-2)).toMatchObject([{ sent: false, isHeld: true }, { sent: true }]);
});

it("sends nothing in training", async () => {
  stageLineCancel(T1, lineNamed(FRITES.name), 1, "");
  trainingModeStore.setState({ isTraining: true });
  expect(await sendTableModifications(T1)).toBe(0);
  expect(countPendingModifications(lines())).toBe(1);
});

it("takes a deal off the order as soon as the dish that made it is cancelled", async () => {
  await formulasStore.getState().load();
  const beers = { menuItemId: "blonde", name: "Blonde pression", price: 4, quantity: 4 };
  await sendTableItemsToKitchen({ ...table, items: store().addLinesToTable(T1, [beers]) });
  const orderId = lineNamed(beers.name).backendOrderId ?? "";
  await vi.waitFor(async () => expect((await fetchOrder(orderId)).totalAmount).toBe(12));
  stageLineCancel(T1, lineNamed(beers.name), 1, "Erreur de saisie");
  await sendTableModifications(T1);
  // Three beers cost what they cost, and not three quarters of four for three.
  await vi.waitFor(async () => expect((await fetchOrder(orderId)).totalAmount).toBe(12));
  expect(lineNamed(beers.name).quantity).toBe(3);
});
