import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { openCharges } from "@/payments/collect/openCollections";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import "./earlier/resumeSales";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;
/** From the first call or answer of this address on, the line carries nothing, and refuses nothing. */
let diesAt: { address: RegExp; on: "call" | "answer" } | undefined;
/** Calls of this address never arrive. */
let isLost: RegExp | undefined;
/** Everything else that was on its way arrives when the line is back. */
let line: { isBack: Promise<void>; comeBack: () => void } | undefined;

const carry = async (url: string, on: "call" | "answer") => {
  if (!line && diesAt?.on === on && diesAt.address.test(url)) {
    let comeBack = () => undefined as void;
    const isBack = new Promise<void>((resolve) => (comeBack = resolve));
    line = { isBack, comeBack };
  }

  await line?.isBack;
};

const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ url, raw }, reply) => {
        const isGone = isLost?.test(url);
        await carry(url, "call");
        if (!isGone) return;

        reply.hijack();
        raw.destroy();
      });
      app.addHook("onSend", ({ url }) => carry(url, "answer"));
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  await catalogStore.getState().loadMenu();
});
beforeEach(() => {
  shell = openInShell();
  deviceSettingsStore.getState().setPrinters(null, KITCHEN);
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true });
  vi.spyOn(console, "info").mockImplementation(() => undefined);
});
afterEach(() => {
  shell.close();
  notifStore.setState({ notifs: [] });
  vi.restoreAllMocks();
});
afterAll(() => backEnd.dispose());

const cash: [CheckoutMethod, PaymentDetails?] = ["CASH", { cashAmount: 5 }];
const card: [CheckoutMethod, PaymentDetails?] = ["CARD"];
const shared: [CheckoutMethod, PaymentDetails?] = [
  "MIXED",
  {
    payments: [
      { method: "CASH", amount: 1.2 },
      { method: "MEAL_VOUCHER", amount: 1 },
    ],
  },
];

/** The line is back, and with it what was on its way. Gives back the one order that was made, and how it was paid. */
async function afterSilence(before: ReadonlySet<string>) {
  diesAt = undefined;
  line?.comeBack();
  line = undefined;
  ConnectionStore.getState().markServerReachable();
  await goOnWithAll();
  await vi.waitFor(() => expect([ConnectionStore.getState().offlineQueue, openCharges()]).toEqual([[], []]), 5000);
  const made = orders().filter(({ id }) => !before.has(id));
  expect(made).toMatchObject([{ paymentStatus: "SUCCEEDED" }]);
  const taken = kinds(backEnd.context.store).payments.list(COMPTOIR.id, { state: made[0]?.id ?? "" });
  return taken.map(({ method, amount }) => `${method} ${amount}`).sort();
}

const tickets = () => shell.tickets(KITCHEN).filter((ticket) => ticket.includes("Expresso"));

it.each([
  ["the order does not arrive", /\/api\/orders$/, "call", cash, ["CASH 2.2"]],
  ["the order is made, and nobody hears of it", /\/api\/orders$/, "answer", cash, ["CASH 2.2"]],
  ["its payment is not opened", /payments\/counter$/, "call", shared, ["CASH 1.2", "MEAL_VOUCHER 1"]],
  ["its payment does not arrive", /counter\/confirm$/, "call", cash, ["CASH 2.2"]],
  ["it is paid, and nobody hears of it", /counter\/confirm$/, "answer", shared, ["CASH 1.2", "MEAL_VOUCHER 1"]],
  // The terminal is behind that line: what it has charged waits for the books by itself.
  ["a charged card's payment does not arrive", /counter\/confirm$/, "call", card, ["CARD 2.2"]],
  ["a charged card's is booked, and nobody hears of it", /counter\/confirm$/, "answer", card, ["CARD 2.2"]],
  ["the same at our own back end", /counter\/confirm$/, "call", card, ["CARD 2.2"]],
] as const)("keeps nobody waiting for a line that died: %s", async (what, address, on, payment, legs) => {
  if (what.includes("our own")) backEnd.knowAdditions();
  const before = new Set(orders().map(({ id }) => id));
  CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  diesAt = { address, on };
  const paidAt = Date.now();
  await processOrder(...payment);
  expect(Date.now() - paidAt).toBeLessThan(12_000);
  expect([CartStore.getState().items, notifStore.getState().notifs.at(-1)?.message]).toEqual([
    [],
    expect.stringMatching(
      payment === card ? /DEJA DEBITEE.*toute seule/ : /^(2,80.€ à rendre · Vente enregistrée|Vente OFF-)/,
    ),
  ]);

  // Whoever has paid gets their food, whatever the books know.
  await vi.waitFor(() => expect(tickets()).toHaveLength(1));
  expect(await afterSilence(before)).toEqual(legs);
  // A second one would come right behind it.
  await wait(500);
  expect(tickets()).toHaveLength(1);
});

it("prints one receipt, and opens the drawer once, when it books a charged card after such a line is back", async () => {
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
  deviceSettingsStore.setState({ autoPrintMode: "detailed" });
  const before = new Set(orders().map(({ id }) => id));
  CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  diesAt = { address: /counter\/confirm$/, on: "call" };
  isLost = diesAt.address;
  await processOrder("MIXED", {
    payments: [
      { method: "CASH", amount: 1.2 },
      { method: "CARD", amount: 1 },
    ],
  });
  isLost = undefined;
  expect(await afterSilence(before)).toEqual(["CARD 1", "CASH 1.2"]);
  const papers = () =>
    shell.tickets(COUNTER).map((paper) => (paper.includes("tiroir-caisse ouvert") ? "drawer" : "receipt"));

  await vi.waitFor(() => expect(papers()).toContain("receipt"));
  // A second one would come right behind it.
  await wait(500);
  expect(papers().sort()).toEqual(["drawer", "receipt"]);
});
