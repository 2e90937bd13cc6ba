import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { i18n, setCurrency } from "@/i18n";
import { RECEIPT_LAYOUT_DEFAULTS, type ReceiptCustomization } from "@/settings/receipts/layouts";
import type { PrintPayload } from "../model/printPayload";
import { billVatSummary, buildReceiptPayload } from "../service/receiptPayload";
import { printedBytes, printedText } from "../testing/printed";
import { paidSale, restaurant } from "../testing/sale";
import { receiptHtmlPage } from "./html/customerReceipt";
import { receiptHtmlHeader } from "./html/htmlDocument";
import { kitchenTicketHtml } from "./html/kitchenTicket";
import { zReportHtml } from "./html/reports";
import { readEscPos } from "./readable";
import { withRestaurantClock } from "./receiptTimes";
import { buildZReportPayload } from "./reportPayloads";

const layout = (changes: Partial<ReceiptCustomization> = {}): ReceiptCustomization => ({
  ...RECEIPT_LAYOUT_DEFAULTS,
  ...changes,
});

/** What a receipt shows only when it is asked to is on these papers too. */
const SHOWS_ALL: Partial<ReceiptCustomization> = Object.fromEntries(
  Object.entries(RECEIPT_LAYOUT_DEFAULTS).flatMap(([field, usual]) => (usual === false ? [[field, true]] : [])),
);

const receipt = (changes: Partial<ReceiptCustomization> = {}, more: Partial<PrintPayload> = {}): PrintPayload => ({
  ...buildReceiptPayload(paidSale, {
    receiptCustomization: layout({ ...SHOWS_ALL, ...changes }),
    restaurantInfo: restaurant,
    tip: paidSale.tip,
  }),
  ...more,
});

const kitchen = (changes: Partial<ReceiptCustomization> = {}, more: Partial<PrintPayload> = {}): PrintPayload => ({
  ...receipt(changes),
  isKitchenReceipt: true,
  tableName: "12",
  serviceLabel: "Sur place",
  sourceLabel: "Caisse",
  kitchenNote: paidSale.kitchenNote ?? "",
  ...more,
});

const bill = (): PrintPayload => {
  const { items } = receipt();
  const paid = items.map((item) => ({ ...item, price: item.price - (item.lineDiscount?.amount ?? 0) / item.quantity }));

  return {
    ...receipt(),
    isBill: true,
    orderNumber: "Table 12",
    orderNumbers: ["42", "45"],
    tip: 0,
    ...billVatSummary(paid, paidSale.totalAmount),
  };
};

const closing = {
  zNumber: 12,
  zLevel: "SESSION",
  openedAt: "2026-03-14T10:00:00",
  closedAt: "2026-03-14T23:30:00",
  fiscalHash: "07cb859bdcd4e2bdcf3e405a8cbc3454",
  closureId: " ",
  totalRevenue: "1184.22",
  totalCash: 120,
  totalCard: 1067.22,
  totalOrders: 31,
  totalTips: 3,
  totalMovementsOut: 12.5,
  openingFloat: 100,
  closingFloat: 205,
  cashDifference: -2.5,
  movements: [{ type: "OUT", amount: "12.5", reason: "Fournitures — sacs", createdAt: "2026-03-14T15:12:00" }],
  sales: {
    grossSales: 1194.2,
    discounts: {
      free: 3.5,
      line: 0.95,
      formula: 1.1,
      offers: 0,
      group: 0,
      manual: 4.43,
      promo: 0,
      loyalty: 0,
      total: 9.98,
    },
    deliveryFees: 0,
    netSales: 1184.22,
    totalHT: 1074.29,
    vat: [
      { rate: 20, ht: 24.94, tva: 4.99 },
      { rate: 5.5, ht: 1049.35, tva: 104.94 },
    ],
    totalTVA: 109.93,
  },
};
const reprint = {
  isDuplicate: true,
  grandTotal: { totalRevenue: 215_000.4, totalCash: 60_000, totalCard: 155_000.4, totalOrders: 5400, totalRefunds: 0 },
};

const zReport = (changes: Partial<ReceiptCustomization>): PrintPayload =>
  buildZReportPayload(closing, layout(changes), restaurant, undefined, reprint);

const document = (name: string) => `./expected/${name}`;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-15T09:00:00") });
});
afterEach(() => {
  vi.useRealTimers();
  setCurrency("EUR");
});

/** Whole documents, to be read as the person who holds them reads them. */
describe("what stands on the paper", () => {
  it.each<[name: string, payload: () => PrintPayload]>([
    ["receipt-fr-80mm", () => receipt()],
    ["receipt-fr-58mm", () => receipt({ paperWidth: "58", showItemUnitHT: false })],
    ["receipt-en-80mm", () => receipt({ language: "en", timeFormat: "12h" }, { isDuplicate: true })],
    ["receipt-chf-58mm", () => receipt({ paperWidth: "58" }, { currency: "CHF" })],
    [
      "summary-fr-80mm",
      () =>
        receipt(
          {},
          { isSimplified: true, itemCount: 7, isBill: true, isOfflineProvisional: true, nonFiscalPaymentSlip: true },
        ),
    ],
    ["bill-fr-80mm", bill],
    [
      "bill-en-58mm",
      () => ({ ...bill(), alreadyPaid: 20, receiptCustomization: layout({ paperWidth: "58", language: "en" }) }),
    ],
    [
      "part-payment-en-58mm",
      () =>
        receipt(
          { paperWidth: "58", language: "en" },
          {
            isPaymentReceipt: true,
            isBill: true,
            paymentReceipt: { tableName: "12", method: "CARD", amount: 20, paidBefore: 10, remaining: 54.22 },
          },
        ),
    ],
    ["kitchen-fr-80mm", () => kitchen()],
    [
      "kitchen-en-58mm",
      () =>
        kitchen(
          { paperWidth: "58", language: "en" },
          {
            isKitchenModification: true,
            kitchenChangeKinds: ["MODIFICATION", "ANNULATION"],
            items: [
              { name: "RETIRE: Frites", quantity: 1, price: 0, options: [{ name: "Sauce au poivre", price: 0 }] },
              { name: "AJOUT: Salade", quantity: 1, price: 0 },
            ],
          },
        ),
    ],
    ["z-report-fr-80mm", () => zReport({})],
    ["z-report-en-58mm", () => zReport({ paperWidth: "58", language: "en", textSize: "large" })],
  ])("%s", async (name, payload) => {
    await expect(`${await printedText(payload())}\n`).toMatchFileSnapshot(document(`${name}.txt`));
  });

  it.each<[string, () => string]>([
    ["receipt-58mm", () => receiptHtmlPage(paidSale, restaurant, layout({ ...SHOWS_ALL, paperWidth: "58" }))],
    // The page around the other two is the same.
    [
      "kitchen",
      () => kitchenTicketHtml({ ...paidSale, covers: 2, kitchenTableName: "12" }, { cutFeedLines: 0 }, "Bar"),
    ],
    ["z-report", () => zReportHtml(closing, restaurant, layout(), reprint)],
  ])("%s in a browser", async (name, page) => {
    await expect(`${page().replaceAll("><", ">\n<")}\n`).toMatchFileSnapshot(document(`${name}.html`));
  });

  it("nothing for a part payment without its amounts", async () => {
    const untouched = await printedBytes({ ...receipt(), isPaymentReceipt: true });
    expect(untouched).toHaveLength(5);
  });
});

it("prints kitchen tickets in letters that are read from a metre away", async () => {
  for (const textSize of ["small", "normal", "large", "xlarge"] as const) {
    const lines = readEscPos(await printedBytes(kitchen({}, { kitchenReceiptCustomization: { textSize } })));
    const sizeOf = (text: string) =>
      lines.filter((line) => line.text.includes(text)).map(({ width, height }) => Math.min(width, height));

    for (const text of ["TABLE 12", "Burger", "SANS OIGNONS", "NOTE ARTICLE", "Allergie"])
      expect(sizeOf(text), `${text} ${textSize}`).toEqual([expect.toSatisfy((size: number) => size >= 2)]);
  }
});

it("prints large receipts taller, with every line and table as wide as before", async () => {
  const [normal, large] = await Promise.all(
    [receipt(), receipt({ textSize: "large" })].map(async (payload) => readEscPos(await printedBytes(payload))),
  );

  expect(large?.map(({ text }) => text)).toEqual(normal?.map(({ text }) => text));
  expect(large?.filter(({ text }) => text).map(({ height }) => height)).toEqual(
    normal?.filter(({ text }) => text).map(({ height }) => height + 1),
  );
});

it("goes on without a logo that cannot be read", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);

  const broken = async () => {
    throw new Error("no picture");
  };

  const text = await printedBytes(receipt({ logoDataUrl: "data:image/png;base64,AAAA" }), broken);
  expect(text).toEqual(await printedBytes(receipt()));
  expect(warn).toHaveBeenCalledOnce();
});

it("shows what people typed as text, never as markup", () => {
  const typed = "<img src=x onerror=alert(1)> & Fils";
  const sale = {
    ...paidSale,
    kitchenNote: typed,
    customerGroupName: typed,
    groupDiscountAmount: 1,
    promoCode: typed,
    promoDiscountAmount: 1,
    items: paidSale.items.map((item) => ({ ...item, name: typed, note: typed })),
  };
  const options = { headerTitle: typed, headerSubtitle: typed, footerMessage: typed, legalNote: typed };
  const pages = [
    receiptHtmlPage(sale, { ...restaurant, address: typed }, options),
    kitchenTicketHtml({ ...sale, covers: 2, kitchenTableName: typed }, {}, typed),
  ];

  for (const page of pages) expect(page).not.toMatch(/<img|& Fils/);
  const logo = (logoDataUrl: string) => receiptHtmlHeader(null, { logoDataUrl });
  expect(logo("data:image/png;base64,AAAA")).toContain("<img");
  for (const address of [
    'data:image/png;base64,AA"onerror="x',
    "data:image/png;base64,AA\nAA",
    "data:image/svg+xml;base64,AAAA",
  ])
    expect(logo(address)).toBe("");
  expect(receiptHtmlHeader(null, { headerSubtitle: "Traiteur" })).toMatch(/^<div class="center">Traiteur/);
});

it("writes a browser's receipt in English without a French word left", async ({ onTestFinished }) => {
  await i18n.changeLanguage("en");
  onTestFinished(() => i18n.changeLanguage("fr"));
  const page = receiptHtmlPage(paidSale, restaurant, layout(SHOWS_ALL));
  const texts = page.replace(/<style>[\s\S]*<\/style>/, "").split(/<[^>]*>/);
  expect(
    texts.filter((text) => /remise|paye|total ht|recu|pourboire|n° fiscal|tva:?$|^tva: |tva incluse|merci/i.test(text)),
  ).toEqual([]);
  expect(page).toMatch(/Subtotal excl\. VAT[\s\S]*TOTAL[\s\S]*Paid by: /);
});

it("writes every hour of a Z by the restaurant's clock", async () => {
  const [opened, moved, closed] = ["2026-03-14T08:00:00Z", "2026-03-14T09:12:00Z", "2026-03-14T19:30:00Z"];
  const movements = [{ type: "OUT", amount: 5, reason: "Pain", createdAt: moved }];
  const report = { ...closing, openedAt: opened, closedAt: closed, movements };
  const payload = { ...buildZReportPayload(report, layout()), timeZone: "Indian/Reunion" };
  const text = await printedText(withRestaurantClock(payload));
  for (const hour of ["12:00", "13:12", "23:30"]) expect(text).toContain(`14/03/2026 ${hour}`);
});
