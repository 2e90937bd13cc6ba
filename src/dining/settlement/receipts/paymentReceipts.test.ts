import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { buildTablePaymentRecord, recordedLine } from "@/tables/rules/paymentRecords";
import { tableStore } from "@/tables/store/tableStore";
import { reprintPaymentReceipt } from "./paymentReceipts";

const TABLE = "table-5";
const SENT = "Reçu envoyé à l’imprimante";
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

let shell: ReturnType<typeof openInShell>;
beforeAll(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  shell = openInShell();
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
});
afterAll(() => shell.close());

it("prints again what points alone have paid, and says so once the printer has it", async () => {
  const { openSession, addLinesToTable, addPayment } = tableStore.getState();
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "curry", name: "Curry", price: 4, quantity: 1 }]);
  const record = buildTablePaymentRecord({
    legs: [],
    items: items.map(recordedLine),
    selection: items.map(({ id }) => ({ itemId: id, quantity: 1 })),
    loyalty: { phone: "06", pointsRedeemed: 40, redeemValue: 4 },
  });

  addPayment(TABLE, record, []);

  const session = () => {
    const open = tableStore.getState().sessions[TABLE];
    if (!open) throw new Error("the table is closed");
    return open;
  };

  const print = () => reprintPaymentReceipt({ session: session(), tableName: "5", vatRateOf: () => 10 }, record);
  const receipt = () => session().payments[0]?.receipt;

  print();
  await vi.waitFor(() => expect(receipt()).toBe("printed"));
  expect(shell.tickets(COUNTER)).toEqual([expect.stringMatching(/Curry/)]);
  expect(toasts()).toEqual([SENT]);

  notifStore.setState({ notifs: [] });
  shell.setState(COUNTER, "off");
  print();
  await vi.waitFor(() => expect(receipt()).toBe("failed"));
  expect(toasts()).toEqual([expect.stringMatching(/^Ticket de caisse non imprimé/)]);
});
