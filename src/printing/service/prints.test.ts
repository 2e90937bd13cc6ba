import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { XReport, ZReport } from "@/core/cash/reports";
import type { Order } from "@/core/orders/order";
import { createOrder } from "@/core/orders/service/orderService";
import { parseLoyaltyResult } from "@/core/payments/loyaltyResult";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import { i18n } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { explainPrinterError } from "@/settings/printers/printerTrouble";
import { RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import { kinds } from "../../../server/model";
import { COUNTER, openInShell } from "../testing/shell";
import { openCashDrawer } from "./cashDrawer";
import { detectPrinters } from "./devicePrinters";
import { sendPrintPayload, testPrinter } from "./printBridge";
import { isPrintMaybeSent, retryPrint, translatePrinterError } from "./printResult";
import { billVatSummary, buildReceiptPayload, resolveZGrandTotal } from "./receiptPayload";
import { printReceipt, printSimplifiedReceipt } from "./receipts";
import { printXReport, printZReport } from "./reportPrints";
import { printBill, printPaymentSlip } from "./tablePrints";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
let order: Order;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ demo: "none" });
  backEnd.addMember(RESTAURANT, "ana@example.com");
});
afterAll(() => backEnd.dispose());
beforeEach(async () => {
  const { token, user } = await loginWithPassword("", "ana@example.com", PASSWORD);
  authStore.getState().setAuth(token, user, "");
  authStore
    .getState()
    .setRestaurantInfo({ name: "Chez <Ana>", address: "1 rue du Four", phone: "0102", siret: null, tvaNumber: null });
  order ??= (
    await createOrder({
      restaurantId: RESTAURANT,
      items: [{ menuItemId: "custom-1", name: "Crêpe", price: 6, quantity: 2 }],
    })
  ).order;
});
afterEach(() => {
  authStore.getState().logout();
  trainingModeStore.setState({ isTraining: false });
});

/** How the receipts that the server knows of were printed. */
const recorded = () =>
  kinds(backEnd.context.store)
    .traces.list(RESTAURANT)
    .filter(({ action }) => action === "RECEIPT_PRINTED")
    .map(({ detail }) => (detail as { kind?: string } | undefined)?.kind);

const SLIP = { tableName: "T4", method: "CASH", amount: 12, paidBefore: 8, remaining: 30 };
const BILL = {
  tableName: "<T4>",
  items: [
    {
      name: "Plat",
      quantity: 2,
      price: 8,
      taxRate: 10,
      options: [{ name: "Sauce", price: 1 }],
      lineDiscount: { label: "-20%", amount: 4 },
    },
  ],
  total: 15,
  date: "2026-03-02T12:00:00.000Z",
};
const X = {
  openedAt: "2026-03-02T08:00:00.000Z",
  reportedAt: "2026-03-02T12:00:00.000Z",
  totalCash: 1,
  totalCard: 2,
  totalRevenue: 3,
  totalOrders: 1,
} as XReport;
const Z = {
  ...X,
  closedAt: X.reportedAt,
  zNumber: 7,
  openingFloat: 0,
  closingFloat: 0,
  cashDifference: 0,
} as unknown as ZReport;

describe("in a desktop shell", () => {
  let shell: ReturnType<typeof openInShell>;
  beforeEach(() => {
    shell = openInShell();
    deviceSettingsStore.getState().setPrinters(COUNTER, null);
  });
  afterEach(() => shell.close());
  const last = () => shell.tickets(COUNTER).at(-1);

  it("prints each document on the till's printer, and the server knows of the receipts", async () => {
    await printReceipt(order);
    expect(last()).toMatch(/Chez <Ana>[\s\S]*2x Crêpe[\s\S]*12\.00/);
    await printReceipt(order, COUNTER, true, { recordPrint: false });
    expect(last()).toContain("DUPLICATA");
    await printSimplifiedReceipt({ ...order, paymentStatus: "OFFLINE_PENDING_SYNC" });
    expect(last()).toMatch(/TICKET PROVISOIRE - HORS LIGNE[\s\S]*1 article/);
    await printPaymentSlip(SLIP);
    expect(last()).toMatch(/Table T4[\s\S]*12\.00[\s\S]*8\.00[\s\S]*30\.00/);
    await printBill(BILL);
    // Every column adds up: 9 + 1 of sauce, twice, less the discount and what the table was let off.
    expect(last()).toMatch(
      /Chez <Ana>[\s\S]*1 rue du Four[\s\S]*Table <T4>[\s\S]*2x Plat +18\.00[\s\S]*Remise -20%: +-4\.00[\s\S]*Remise: +-1\.00[\s\S]*TOTAL TTC: +15\.00/,
    );
    await printXReport(X);
    await printZReport(Z, undefined, { isDuplicate: true });
    expect(last()).toMatch(/TICKET Z #7[\s\S]*DUPLICATA/);
    expect(shell.tickets(COUNTER)).toHaveLength(7);
    expect(recorded()).toEqual(["DETAILED", "SIMPLIFIED"]);
  });

  it("says what a customer has saved in the language of the papers, not in that of the screens", async () => {
    const loyaltyBalance = parseLoyaltyResult({ mode: "POINTS", pointsEarned: 12, balance: 62 });
    await i18n.changeLanguage("en");

    try {
      await printReceipt({ ...order, loyaltyDiscountAmount: 1, loyaltyPointsRedeemed: 50, loyaltyBalance });
      expect(last()).toMatch(/Remise fidelite \(50 pts\): +-1\.00[\s\S]*12 points fidelite - solde 62 points/);
    } finally {
      await i18n.changeLanguage("fr");
    }
  });

  it("marks what is printed during training, the summary too", async () => {
    trainingModeStore.setState({ isTraining: true });
    await printReceipt(order);
    await printSimplifiedReceipt(order);
    expect(shell.tickets(COUNTER).map((ticket) => ticket.includes("*** FORMATION ***"))).toEqual([true, true]);
  });

  it("fails with the printer's reason, or with the printer that the till lacks", async () => {
    shell.setState(COUNTER, "off");
    await expect(printReceipt(order)).rejects.toThrow("Imprimante non connectee (comptoir)");
    shell.setState(COUNTER, "maybe-sent");
    const jammed = await printReceipt(order).catch((error: unknown) => error);
    expect(isPrintMaybeSent(jammed)).toBe(true);
    expect([printerErrorMessage(jammed), explainPrinterError(COUNTER, jammed).message]).toEqual(
      Array(2).fill(
        "L'imprimante n'a pas confirmé l'impression : vérifie si le ticket est sorti avant de le réimprimer.",
      ),
    );
    await expect(printReceipt(order, "")).rejects.toThrow("Aucune imprimante ticket client configuree");
    deviceSettingsStore.getState().setPrinters(null, null);
    await expect(printPaymentSlip(SLIP)).rejects.toThrow("Aucune imprimante ticket client configuree");
    await expect(printBill(BILL)).rejects.toThrow("Aucune imprimante configuree");
    globalThis.varnoShell = {
      printer: { ...shell.shell.printer, print: () => Promise.reject(new Error("Bridge gone")) } as never,
    };
    expect(
      await sendPrintPayload(buildReceiptPayload(order, { receiptCustomization: { ...RECEIPT_LAYOUT_DEFAULTS } })),
    ).toEqual({ success: false, error: "Bridge gone" });
  });

  /** Leaves the page in the middle of a print, and looks after it as the page that comes next. */
  async function reloadWhile(print: () => Promise<unknown>) {
    const { printer } = shell.shell;
    let handedOver = 0;
    globalThis.varnoShell = {
      ...shell.shell,
      printer: { ...printer, print: () => new Promise(() => void (handedOver += 1)) } as never,
    };
    void print();
    expect(handedOver).toBe(1);
    globalThis.dispatchEvent(new Event("pagehide"));
    globalThis.varnoShell = shell.shell;
    vi.resetModules();
    const next = await import("./resumePapers");
    const { authStore: session } = await import("@/core/session/authStore");
    session.setState(authStore.getState());
    const { notifStore: notices } = await import("@/core/notify/notifStore");
    return { ...next, notices };
  }

  it("asks about a paper that a page was printing when it went, and prints it once when somebody says so", async () => {
    const { resumePapers, notices } = await reloadWhile(() => printReceipt(order));
    await resumePapers();
    expect(shell.tickets(COUNTER)).toEqual([]);
    const [question] = notices.getState().notifs;
    expect(question?.message).toMatch(/^Le ticket .+ s'imprimait au rechargement de la page/);
    // Whoever signs in next has it in the header, and not over the page again.
    await resumePapers();
    expect(notices.getState().notifs).toEqual([question]);
    // Until somebody has answered, the page after that asks too.
    notices.setState({ notifs: [] });
    await resumePapers();
    expect(notices.getState().notifs).toHaveLength(1);
    question?.action?.run();
    notices.setState({ notifs: [] });
    await vi.waitFor(() => expect(last()).toMatch(/2x Crêpe/));
    await resumePapers();
    expect([shell.tickets(COUNTER).length, notices.getState().notifs]).toEqual([1, []]);
  });

  it("brings it out by itself where the shell knows its tickets by their numbers", async () => {
    Object.assign(shell.shell.printer ?? {}, { remembersPrints: true });
    const { resumePapers, notices } = await reloadWhile(() => printPaymentSlip(SLIP));
    await resumePapers();
    await resumePapers();
    expect([shell.tickets(COUNTER).length, notices.getState().notifs]).toEqual([1, []]);
  });

  it("opens the drawer where it is wired, and only where there is one", async () => {
    const { setCashDrawerConfig } = deviceSettingsStore.getState();
    await openCashDrawer(undefined, { reason: "Monnaie" });
    setCashDrawerConfig("disabled");
    await openCashDrawer();
    await openCashDrawer(COUNTER);
    expect(shell.tickets(COUNTER)).toEqual(["[tiroir-caisse ouvert]\n", "[tiroir-caisse ouvert]\n"]);
    setCashDrawerConfig("independent", " ");
    await expect(openCashDrawer()).rejects.toThrow("Aucune imprimante tiroir caisse configuree");
  });

  it("looks for no drawer at the sales of a till whose only printer makes labels", async () => {
    const { setPrinters, setCashDrawerConfig, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
    setCashDrawerConfig("printer");
    setPrinters(null, null);
    setKitchenPrinterRoutes([
      {
        id: "e",
        name: "Étiquettes",
        printerPath: `tspl:${COUNTER}`,
        categoryIds: [],
        productIds: [],
        copies: 1,
        enabled: true,
      },
    ]);
    await openCashDrawer(undefined, { source: "CASH_PAYMENT" });
    await expect(openCashDrawer()).rejects.toThrow("Aucune imprimante tiroir caisse configuree");
    setKitchenPrinterRoutes([]);
  });
});

describe("in a plain browser", () => {
  let frames: HTMLIFrameElement[];
  /** The pages that the browser was asked to print: it takes each away by itself, on a busy machine too early. */
  const pages = () => frames.map((frame) => frame.srcdoc);
  beforeEach(() => {
    frames = [];
    vi.spyOn(document.body, "append").mockImplementation((frame) => void frames.push(frame as HTMLIFrameElement));
  });
  afterEach(() => vi.restoreAllMocks());

  it("prints receipts, bills and reports as pages", async () => {
    expect([supportsDirectPrinting(), await detectPrinters()]).toEqual([false, []]);
    await printReceipt(order);
    await printSimplifiedReceipt({ ...order, paymentStatus: "OFFLINE_PENDING_SYNC" });
    await printPaymentSlip(SLIP);
    await printBill(BILL);
    await printXReport(X);
    await printZReport(Z);
    await openCashDrawer();
    await vi.waitFor(() => expect(recorded().filter((kind) => kind === "WEB")).toHaveLength(2), 15_000);
    const [receipt, summary, slip, bill, x, z] = pages();
    expect(receipt).toContain("Crêpe");
    expect(summary).toMatch(/TICKET PROVISOIRE - HORS LIGNE[\s\S]*Chez &lt;Ana&gt;/);
    expect(slip).toMatch(/REÇU DE PAIEMENT[\s\S]*12\.00 €/);
    expect(bill).toMatch(
      /Chez &lt;Ana&gt;[\s\S]*1 rue du Four[\s\S]*ADDITION — &lt;T4&gt;[\s\S]*18\.00€[\s\S]*-4\.00€[\s\S]*15\.00€/,
    );
    expect([x, z].map((page) => /TICKET [XZ]/.exec(page ?? "")?.[0])).toEqual(["TICKET X", "TICKET Z"]);
    expect(await testPrinter(COUNTER)).toEqual({
      success: false,
      error: "Test imprimante indisponible sur cette plateforme",
    });
  });

  it("says on a table's bill what the guests get off, the VAT, and what the owner has written for it", async () => {
    const layout = { ...RECEIPT_LAYOUT_DEFAULTS, billTitle: "LA NOTE", billFooterMessage: "À <bientôt>\nAna" };
    deviceSettingsStore.getState().setReceiptCustomization(layout);
    const items = [
      { name: "Crêpes", quantity: 1, price: 7.5, taxRate: 10 },
      { name: "Café", quantity: 1, price: 2.2, taxRate: 10 },
    ];

    await printBill({ ...BILL, items, total: 8.6, alreadyPaid: 0 });
    const text = pages()[0]
      ?.replace(/<[^>]+>/g, " ")
      .replace(/\s+/g, " ");

    expect(text).toMatch(
      /LA NOTE — .* 7\.50€ .* 2\.20€ .*Remise -1\.10€ .*TVA 0\.78€ .*TOTAL 8\.60€ À &lt;bientôt&gt; Ana/,
    );
    deviceSettingsStore.getState().setReceiptCustomization({ ...layout, billShowVat: false });
    await printBill({ ...BILL, items, total: 8.6 });
    expect(pages().at(-1)).not.toContain("TVA");
  });

  // The French screens come first: they have not fetched the English texts.
  it.each([
    ["fr", "en", /^(X REPORT|Z REPORT|BILL|PAYMENT RECEIPT|Subtotal excl\. VAT|Thank you for your visit!)/],
    ["en", "fr", /^(TICKET X|TICKET Z|ADDITION|REÇU DE PAIEMENT|Sous-total HT|Merci de votre visite !)/],
  ])("with screens in %s, prints all papers in %s", async (screens, language, words) => {
    const layout = { ...RECEIPT_LAYOUT_DEFAULTS, language: language as "fr" | "en" };
    deviceSettingsStore.getState().setReceiptCustomization(layout);
    await i18n.changeLanguage(screens);

    try {
      await printReceipt(order);
      await printSimplifiedReceipt(order);
      await printPaymentSlip(SLIP);
      await printBill(BILL);
      await printXReport(X);
      await printZReport(Z);
      const found = pages().map((page) => page.split(/<[^>]*>/).filter((text) => words.test(text)).length);
      expect(found).toEqual([2, 1, 1, 2, 2, 2]);
      expect(i18n.language).toBe(screens);
    } finally {
      await i18n.changeLanguage("fr");
    }
  });

  it("hides the restaurant on a bill whose layout does", async () => {
    deviceSettingsStore.getState().setReceiptCustomization({ ...RECEIPT_LAYOUT_DEFAULTS, billShowHeader: false });
    await printBill(BILL);
    expect(pages()[0]).not.toContain("rue du Four");
  });
});

it("writes the printer's bytes itself on an Android device", async () => {
  const jobs: Array<{ printerPath: string; data: string }> = [];
  const plugins = {
    KeloHardware: { printRaw: async (job: (typeof jobs)[number]) => ({ success: jobs.push(job) > 0 }) },
  };

  globalThis.varnoNative = { isNative: () => true, getPlatform: () => "android", plugins: plugins as never };

  try {
    const payload = buildReceiptPayload(order, { receiptCustomization: { ...RECEIPT_LAYOUT_DEFAULTS } });
    const to = (printerPath: string) => sendPrintPayload({ ...payload, printerPath });
    expect(await to("58mm:tcp://10.0.0.5:9100")).toEqual({ success: true });
    expect(await to("tspl:tcp://10.0.0.6")).toEqual({
      success: false,
      error: "Imprimante etiquette TSPL non prise en charge sur Android",
    });
    expect(await to("  ")).toEqual({ success: false, error: "Aucune imprimante configuree" });
    expect(jobs.map(({ printerPath }) => printerPath)).toEqual(["tcp://10.0.0.5:9100"]);
    expect(atob(jobs[0]?.data ?? "").split("\n")).toContain("-".repeat(32));
  } finally {
    globalThis.varnoNative = undefined;
  }
});

it("tries a print three times, but not one that may have come out", async () => {
  vi.useFakeTimers();

  const attempt = async (...errors: string[]) => {
    let tries = 0;
    const outcome = retryPrint(async () => {
      const error = errors[tries++];
      if (error) throw new Error(error);
      return "out";
    }).catch(String);

    await vi.runAllTimersAsync();
    return [await outcome, tries];
  };

  expect([
    await attempt("a", "b"),
    await attempt("a", "b", "c", "d"),
    await attempt("a", "x PRINT_MAYBE_SENT"),
  ]).toEqual([
    ["out", 3],
    ["Error: c", 3],
    ["Error: x PRINT_MAYBE_SENT", 2],
  ]);
  vi.useRealTimers();
});

it("knows what a printed bill and report must add", () => {
  expect(billVatSummary([{ price: 25, quantity: 2, taxRate: 10 }], 45)).toMatchObject({
    discountAmount: 5,
    tvaBreakdown: { 10: { ttc: 45 } },
  });
  expect(billVatSummary([{ price: 25, quantity: 2 }], 55)).not.toHaveProperty("discountAmount");
  const grandTotal = { totalRevenue: 1, totalCash: 1, totalCard: 0, totalOrders: 1, totalRefunds: 0 };
  expect([resolveZGrandTotal({ grandTotal }, null, false), resolveZGrandTotal({ grandTotal }, null, true)]).toEqual([
    null,
    grandTotal,
  ]);
  expect(translatePrinterError("Unknown")).toBe("Unknown");
});
