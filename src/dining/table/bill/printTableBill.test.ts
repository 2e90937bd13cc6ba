import { afterAll, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { stageLineCancel } from "@/kitchen/table/tableChanges";
import { formulasStore } from "@/pricing/formulasStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { transferTableLine } from "@/tables/server/moveLine";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { payTableSelection } from "../../settlement/service/payTable";
import { printTableBill } from "./printTableBill";

let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
  shell = openInShell();
  await signIn(COMPTOIR.members[0].email, demoPassword());
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
  deviceSettingsStore.getState().setAutoPrintKitchen(true);
});
afterAll(async () => {
  shell.close();
  await backEnd.dispose();
});

const [T1, T2] = ["default-t1", "default-t2"] as const;
const FRITES = { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 1 };
const CURRY = { menuItemId: "curry", name: "Curry de légumes", price: 15.9, quantity: 1 };

async function serve(tableId: string, dishes: Array<typeof FRITES>): Promise<TableLine[]> {
  const { openSession, addLinesToTable } = tableStore.getState();
  openSession(tableId, 2);
  const items = addLinesToTable(tableId, dishes);
  await sendTableItemsToKitchen({ tableId, tableName: tableId, restaurantId: COMPTOIR.id, items });
  return tableStore.getState().sessions[tableId]?.items ?? [];
}

it("asks the guests on paper for what they will pay: not for what went back, and for what came from another table", async () => {
  const [returned] = await serve(T1, [CURRY, FRITES]);
  const [wine] = await serve(T2, [{ menuItemId: "rose", name: "Rosé", price: 5.5, quantity: 1 }, FRITES]);
  if (!returned || !wine) throw new Error("nothing was sent");

  stageLineCancel(T1, returned, 1, "Retour cuisine / qualité");
  backEnd.faults.dropAnswer = () => true;
  expect(await transferTableLine(T2, wine, 1, T1, "T1")).toBe(false);
  backEnd.faults.dropAnswer = () => false;
  ConnectionStore.setState({ isServerReachable: true });

  const session = tableStore.getState().sessions[T1];
  if (!session) throw new Error("the table is closed");

  await printTableBill(session, "T1", () => 10);
  const [bill = ""] = shell.tickets(COUNTER);
  expect(bill.match(/\dx .*/g)).toEqual([expect.stringMatching(/Frites.*4\.90/), expect.stringMatching(/Ros.*5\.50/)]);
  expect(bill).toMatch(/TOTAL TTC: +10\.40/);
  expect(shell.tickets(KITCHEN).at(-1)).toContain("ANNULATION");
});

it("waits once for a line that has failed, and prints the bill as the till has it", async () => {
  tableStore.setState({ sessions: {} });
  const [curry] = await serve(T1, [CURRY, FRITES]);
  if (!curry) throw new Error("nothing was sent");

  stageLineCancel(T1, curry, 1, "Retour cuisine / qualité");
  ConnectionStore.setState({ isServerReachable: true });
  shell.clear(COUNTER);
  const reads: string[] = [];

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (method === "GET" && url.startsWith("/api/admin/orders/")) reads.push(url);
    return true;
  };

  onTestFinished(() => void (backEnd.faults.dropAnswer = () => false));

  const session = tableStore.getState().sessions[T1];
  if (!session) throw new Error("the table is closed");

  await printTableBill(session, "T1", () => 10);
  expect(shell.tickets(COUNTER)).toEqual([expect.stringMatching(/TOTAL TTC: +20\.80/)]);
  expect(reads).toHaveLength(1);
});

it("taxes beers of which one is free, and a coffee at half its price, for what they cost", async () => {
  tableStore.setState({ sessions: {} });
  await Promise.all([formulasStore.getState().load(), catalogStore.getState().loadMenu()]);
  await serve(T1, [
    { menuItemId: "blonde", name: "Blonde", price: 4, quantity: 4 },
    { menuItemId: "crepes", name: "Crêpes", price: 7.5, quantity: 2 },
    { menuItemId: "expresso", name: "Expresso", price: 2.2, quantity: 1 },
  ]);
  const session = tableStore.getState().sessions[T1];
  if (!session) throw new Error("the table is closed");

  shell.clear(COUNTER);
  await printTableBill(session, "T1", () => 10);
  const [bill] = shell.tickets(COUNTER);
  expect(bill).toMatch(/10\.0%.* 16\.10\s+20\.0%.* 12\.00\s/);
  expect(bill).toMatch(/TOTAL TTC: +28\.10/);
});

it("taxes what friends leave to pay: the free beer is shared with those who have gone", async () => {
  tableStore.setState({ sessions: {} });
  const [, blanche] = await serve(T1, [
    { menuItemId: "blonde", name: "Blonde", price: 4, quantity: 3 },
    { menuItemId: "blanche", name: "Blanche", price: 5.2, quantity: 1 },
    { menuItemId: "huitres", name: "Huîtres", price: 2, quantity: 12 },
  ]);
  const table = { tableId: T1, kitchenNote: "", vatRateOf: () => 10 };

  const print = async () => {
    shell.clear(COUNTER);
    await printTableBill(tableStore.getState().sessions[T1]!, "T1", () => 10);
    return shell.tickets(COUNTER)[0];
  };

  expect(await print()).toMatch(/10\.0%.* 24\.00\s+20\.0%.* 13\.20\s/);
  const selection = [{ itemId: blanche?.id ?? "", quantity: 1 }];
  expect(await payTableSelection(table, { selection, method: "COUNTER", shown: 3.99 })).toBe("part");
  expect(await print()).toMatch(/10\.0%.* 24\.00\s+20\.0%.* 9\.21\s/);
});

it("taxes dishes for their price when a credit note pays a part of it, also once a friend has gone", async () => {
  tableStore.setState({ sessions: {} });
  const [curry] = await serve(T1, [CURRY, FRITES]);
  tableStore.getState().setSessionCreditNote(T1, { code: "AV-TEST", available: 5.2 });

  const print = async () => {
    shell.clear(COUNTER);
    await printTableBill(tableStore.getState().sessions[T1]!, "T1", () => 10);
    return shell.tickets(COUNTER)[0];
  };

  expect(await print()).toMatch(
    /TVA: +1\.89 €[^]*TOTAL TTC: +20\.80[^]*Déjà payé: +-5\.20 €[^]*Reste à payer: +15\.60/,
  );
  const selection = [{ itemId: curry?.id ?? "", quantity: 1 }];
  const table = { tableId: T1, kitchenNote: "", vatRateOf: () => 10 };
  expect(await payTableSelection(table, { selection, method: "COUNTER", shown: 11.93 })).toBe("part");
  expect(await print()).toMatch(/TVA: +0\.45 €[^]*TOTAL TTC: +4\.90[^]*Déjà payé: +-1\.23 €[^]*Reste à payer: +3\.67/);
});
