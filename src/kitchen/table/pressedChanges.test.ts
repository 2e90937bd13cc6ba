import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { notifStore } from "@/core/notify/notifStore";
import { cancelOrderItem, fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { trainingModeStore } from "@/core/training/trainingMode";
import { resumeKitchenChanges } from "@/kitchen/changes/kitchenChanges";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { TableLine } from "@/tables/store/tableData";
import { loadTableData } from "@/tables/store/tableStorage";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { resumeTableSends, sendTableItemsToKitchen } from "./sendTableItems";
import { discardLineChanges, sendTableModifications, stageLineCancel, stageLineOptions } from "./tableChanges";
import { hasOpenTableSends } from "./tableSends";

/** A waiter has pressed to send changes while no server answered, and is at another table since. */

const T1 = "default-t1";
const T2 = "default-t2";
const option = (id: string, name: string) => ({ id, name, price: 0 });
const BURGER = {
  menuItemId: "burger-comptoir",
  name: "Burger du Comptoir",
  price: 16.5,
  quantity: 1,
  selectedOptions: [option("saignant", "Saignant")],
};
const FRITES = { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 3 };
const CURRY = { menuItemId: "curry", name: "Curry", price: 15.9, quantity: 2 };
const COLA = { menuItemId: "cola", name: "Cola", price: 3.9, quantity: 2 };

describe.each([
  ["our back end", true],
  ["a plain server", false],
])("with %s", (_name, additions) => {
  let backEnd: BackEnd;
  let shell: ReturnType<typeof openInShell>;
  let orderId = "";
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({ additions });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
  });
  afterAll(() => backEnd.dispose());

  const lines = (tableId = T1) => tableStore.getState().sessions[tableId]?.items ?? [];

  const lineOf = ({ name }: { name: string }, tableId = T1): TableLine => {
    const line = lines(tableId).find((item) => item.name === name);
    if (!line) throw new Error(`${name} is not on the table`);
    return line;
  };

  const printInKitchen = () =>
    deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true, printerKitchen: KITCHEN });
  const messages = () => notifStore.getState().notifs.map(({ message }) => message);

  const ordered = async () =>
    Object.fromEntries((await fetchOrder(orderId)).items.map(({ menuItemId, quantity }) => [menuItemId, quantity]));

  beforeEach(async () => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    shell = openInShell();
    printInKitchen();
    tableStore.setState({ sessions: {} });
    const { openSession, addLinesToTable } = tableStore.getState();
    openSession(T1, 2);
    await sendTableItemsToKitchen({
      tableId: T1,
      tableName: "T1",
      restaurantId: COMPTOIR.id,
      items: addLinesToTable(T1, [BURGER, FRITES, CURRY, COLA]),
    });
    orderId = lineOf(FRITES).backendOrderId ?? "";
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
    shell.clear(KITCHEN);
    notifStore.setState({ notifs: [] });
  });
  afterEach(() => {
    vi.useRealTimers();
    backEnd.faults.dropAnswer = () => false;
    trainingModeStore.setState({ isTraining: false });
    shell.close();
  });

  /** What a till does by itself once its server is back, and what comes out then. */
  async function papers(): Promise<string[]> {
    ConnectionStore.getState().markServerReachable();
    await Promise.all([resumeTableSends(), resumeTableSends()]);
    await catchUpWaiterKitchenTickets();
    await resumeKitchenChanges();
    await vi.waitFor(() => expect(readKitchenRetryQueue()).toEqual([]));
    return shell.tickets(KITCHEN).map((ticket) => ticket.replaceAll(/\s+/g, " "));
  }

  async function pressWithoutServer() {
    await backEnd.stop();
    expect(await sendTableModifications(T1)).toBe(0);
  }

  it("sends by itself what was pressed for, once and on one ticket, and nothing else", async () => {
    stageLineOptions(T1, lineOf(BURGER), [option("bleu", "Bleu")], 16.5);
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    stageLineOptions(T1, lineOf(CURRY), [option("x", "Sans riz")], 15.9);
    await pressWithoutServer();
    expect(messages()).toEqual(["T1 : les modifications partiront en cuisine dès que le serveur répondra"]);
    await resumeTableSends();
    expect(messages()).toHaveLength(1);
    // Taken back, and still being thought about.
    discardLineChanges(T1, lineOf(CURRY).id);
    stageLineCancel(T1, lineOf(COLA), 1, "");
    // The battery is empty.
    tableStore.setState(loadTableData());
    expect(hasOpenTableSends()).toBe(true);

    await backEnd.restart();
    const [paper, ...more] = await papers();
    for (const change of [/TABLE T1/, /1x RETIRE: Frites maison > Motif: Froides/, /Burger.*> \+ Cuisson: Bleu/])
      expect(paper).toMatch(change);
    expect([paper, ...more].join()).not.toMatch(/Curry|Cola/);
    expect(more).toEqual([]);
    expect(await ordered()).toMatchObject({ frites: 2, cola: 2 });
    expect(lineOf(FRITES)).toMatchObject({ quantity: 2, pendingCancel: null });
    expect(lineOf(COLA)).toMatchObject({ quantity: 2, pendingCancel: { quantity: 1 } });
    expect(hasOpenTableSends()).toBe(false);
  });

  it("does once what the server had done although no answer came", async () => {
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    let isDone = false;
    backEnd.faults.dropAnswer = ({ url }) => (isDone ||= url.endsWith("/cancel"));
    expect(await sendTableModifications(T1)).toBe(0);
    backEnd.faults.dropAnswer = () => false;
    await papers();
    vi.useFakeTimers({ now: Date.now() + 40_000, toFake: ["Date"] });
    expect((await papers()).join().match(/RETIRE/g)).toHaveLength(1);
    expect(await ordered()).toMatchObject({ frites: 2 });
    expect(lineOf(FRITES)).toMatchObject({ quantity: 2, pendingCancel: null });
  });

  it("sends apart what is pressed for while other changes are on their way, and keeps what is taken back then", async () => {
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    stageLineOptions(T1, lineOf(BURGER), [option("bleu", "Bleu")], 16.5);
    const later: Array<Promise<number>> = [];

    // The server is slow, and its answer comes after this.
    backEnd.faults.dropAnswer = ({ url }) => {
      if (url.endsWith("/cancel") && later.length === 0) {
        stageLineCancel(T1, lineOf(COLA), 1, "Tiède");
        later.push(sendTableModifications(T1));
      }

      return false;
    };

    expect(await sendTableModifications(T1)).toBe(2);
    expect(await Promise.all(later)).toEqual([1]);
    expect(messages().join()).not.toMatch(/Erreur|partiront/);
    expect((await papers()).join()).toMatch(/RETIRE: Frites maison > Motif: Froides.*RETIRE: Cola.*> Motif: Tiède/);

    backEnd.faults.dropAnswer = ({ url }) => {
      if (url.endsWith("/items")) discardLineChanges(T1, lineOf(BURGER).id);
      return false;
    };

    stageLineOptions(T1, lineOf(BURGER), [option("saignant", "Saignant")], 16.5);
    await sendTableModifications(T1);
    expect(lineOf(BURGER)).toMatchObject({
      selectedOptions: [{ name: "Saignant" }],
      pendingOptions: { selectedOptions: [{ name: "Bleu" }] },
    });
  });

  it("follows guests who have changed tables, and waits for whoever practises or has signed out", async () => {
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    await pressWithoutServer();
    tableStore.getState().transferSession(T1, T2);
    await backEnd.restart();
    trainingModeStore.setState({ isTraining: true });
    expect(await papers()).toEqual([]);
    trainingModeStore.setState({ isTraining: false });
    const { user } = authStore.getState();
    authStore.setState({ user: null });
    await resumeTableSends();
    expect(lineOf(FRITES, T2)).toMatchObject({ quantity: 3, pendingCancel: { quantity: 1 } });
    authStore.setState({ user });
    printInKitchen();
    expect(await papers()).toEqual([expect.stringMatching(/TABLE T2 .*1x RETIRE: Frites/)]);
    expect(lineOf(FRITES, T2)).toMatchObject({ quantity: 2 });
  });

  it("cancels none in place of the one that a colleague has cancelled meanwhile, and says so", async () => {
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    await pressWithoutServer();
    await backEnd.restart();
    await cancelOrderItem(orderId, lineOf(FRITES).backendLineId ?? "", 1, "", "the same");
    await papers();
    expect(await ordered()).toMatchObject({ frites: 2 });
    expect(lineOf(FRITES)).toMatchObject({ quantity: 2, pendingCancel: null });
    expect(messages().join()).toMatch(
      /Frites maison : un collègue l’a modifié.*T1 : modification de Frites maison non/,
    );
  });

  it.each([
    ["at once", false],
    ["once it is back", true],
  ])("tells until somebody reads it what the server refuses %s, and does not ask it again", async (_when, isLate) => {
    stageLineCancel(T1, lineOf(FRITES), 3, "Froides");

    if (isLate) {
      await pressWithoutServer();
      await backEnd.restart();
    }

    // A colleague has taken one off.
    await cancelOrderItem(orderId, lineOf(FRITES).backendLineId ?? "", 1, "", `colleague ${isLate}`);
    if (!isLate) expect(await sendTableModifications(T1)).toBe(0);
    await papers();
    const told = () =>
      notifStore.getState().notifs.filter(({ about, link }) => about?.startsWith("refused-send") && link?.endsWith(T1));

    expect(told()).toMatchObject([
      { message: "T1 : modification de Frites maison non envoyée en cuisine, vérifie la table" },
    ]);
    expect(await ordered()).toMatchObject({ frites: 2 });
    const count = messages().length;
    await papers();
    expect(messages()).toHaveLength(count);
    // The waiter sees to it.
    stageLineCancel(T1, lineOf(FRITES), 1, "Froides");
    expect(await sendTableModifications(T1)).toBe(1);
    expect(told()).toEqual([]);
  });
});
