import { describe, expect, it } from "vitest";
import { vatBreakdownTotals } from "@/pricing/vat";
import { clampCutFeedLines, clampFeedLines } from "@/settings/receipts/layouts";
import type { PrintPayload } from "../model/printPayload";
import { htmlOptionRows } from "./html/customerReceipt";
import { effectiveKitchenCustomization, receiptColumns, resolveReceiptFormat } from "./receiptFormat";
import { localizeReceiptText, translateReceiptLine } from "./receiptTexts";
import { formatReceiptTime, formatReportDateTime } from "./receiptTimes";
import { buildXReportPayload, buildZReportPayload, reportSalesLines } from "./reportPayloads";
import { layoutTableRows, widenAmountColumn } from "./tableRows";
import { kitchenHeadline } from "./templates/kitchenTicket";
import { lineUnitPrice, optionLabel } from "./templates/shared";

const payload = (fields: Partial<PrintPayload>): PrintPayload => ({
  orderNumber: "1",
  items: [],
  total: 0,
  date: "",
  ...fields,
});

it("chooses language, letters and currency by the till's settings, else by its currency", () => {
  const format = (
    currency: string | undefined,
    receiptCustomization: PrintPayload["receiptCustomization"] = {},
    more: Partial<PrintPayload> = {},
  ) => Object.values(resolveReceiptFormat(payload({ currency, receiptCustomization, ...more }))).join(" ");

  expect(format(undefined)).toBe("fr accents € normal");
  expect(format("usd")).toBe("en ascii $ normal");
  expect(format("GBP", { charset: "accents", language: "fr" })).toBe("fr accents £ normal");
  expect(format("EUR", { charset: "ascii", textSize: "large" })).toBe("fr ascii EUR large");
  expect(format("MAD", { textSize: "large" }, { isZReport: true })).toBe("en ascii MAD normal");
  expect(
    format(
      "EUR",
      { textSize: "large" },
      { isKitchenReceipt: true, kitchenReceiptCustomization: { textSize: "xlarge" } },
    ),
  ).toBe("fr accents € normal");
  expect(format("EUR", {}, { isKitchenReceipt: true, kitchenReceiptCustomization: { textSize: "small" } })).toBe(
    "fr accents € small",
  );
  expect([receiptColumns("80"), receiptColumns("80", "small"), receiptColumns("58", "small")]).toEqual([48, 64, 43]);
});

it("puts what templates write into English", () => {
  const pairs: Array<[string, string]> = [
    ["TICKET Z #12", "Z REPORT #12"],
    ["SERVICE : A emporter", "SERVICE: Takeaway"],
    ["   > Motif: Produit indisponible", "   > Reason: Product not available"],
    ["Motif: Froides", "Reason: Froides"],
    ["SERVICE: Drive", "SERVICE: Drive"],
    ["*** POUR : Bar ***", "*** FOR: Bar ***"],
    ["Paye par: Espèces", "Paid by: Cash"],
    ["1 couvert", "1 cover"],
    ["3 couverts", "3 covers"],
    ["   Remise Offert:", "   Free item:"],
    ["   Remise -10%:", "   Discount -10%:"],
    ["Remise (12.5%):", "Discount (12.5%):"],
    ["Remise fidelite (50 pts):", "Loyalty discount (50 pts):"],
    ["HT 5,5%:", "Excl. VAT 5,5%:"],
    ["TVA: FR123", "VAT no.: FR123"],
    ["TABLE Terrasse 4 - N° 0042", "TABLE Terrasse 4 - No 0042"],
    ["OUT Fournitures", "OUT Supplies"],
    ["IN Acompte imputé commande 17", "IN Deposit applied to order 17"],
    ["OUT Autre — Achat marchandises", "OUT Other — Achat marchandises"],
    ["    > SANS OIGNON", "    > NO OIGNON"],
    ["   NOTE ARTICLE: Plus tard · sans sel", "   ITEM NOTE: Later · sans sel"],
    ["   NOTE ARTICLE: Dans 20 min", "   ITEM NOTE: In 20 min"],
    ["    > Dans 45 min", "    > In 45 min"],
    ["    > Plus tard (envoi manuel)", "    > Later (sent by hand)"],
    ["   NOTE ARTICLE: Dans 2 assiettes", "   ITEM NOTE: Dans 2 assiettes"],
    ["-2x  RETIRE: Frites", "-2x  REMOVED: Frites"],
    ["Sans prix · 2 lignes", "No prices · 2 lines"],
    ["  TVA  ", "  VAT  "],
    ["constructor", "constructor"],
    ["Burger maison", "Burger maison"],
  ];

  for (const [french, english] of pairs) expect(translateReceiptLine(french)).toBe(english);
});

it("keeps every letter readable on printers that know plain letters only", () => {
  const plain = { charset: "ascii", currencyLabel: "EUR" } as const;
  expect(localizeReceiptText("── ADDITION ──", { ...plain, language: "en" })).toBe("-- BILL --");
  expect(localizeReceiptText("N° 0042 · Œuf à l’échalote… 2,50 €", { ...plain, language: "fr" })).toBe(
    "No 0042 - OEuf a l'echalote... 2,50 EUR",
  );
  expect(localizeReceiptText("寿司 🍣 -2.00 £", { ...plain, language: "fr" })).toBe("?? ? -2.00 GBP");
  expect(localizeReceiptText("12.00 €", { language: "fr", charset: "accents", currencyLabel: "$" })).toBe("12.00 $");
});

describe("table rows", () => {
  const row = (label: string, amount: string, columns: number, currency = "€") =>
    layoutTableRows(
      widenAmountColumn(
        [
          { text: label, width: 0.7 },
          { text: amount, width: 0.3, align: "RIGHT" },
        ],
        currency,
      ),
      columns,
    ).map((cells) => cells.map(({ text, cols }) => `${text}|${cols}`).join(" "));

  it("wraps labels at words and leaves room for the amount", () => {
    expect(row("x".repeat(32), "12.00 €", 48)).toEqual([`${"x".repeat(32)}|33 12.00 €|15`]);
    expect(row("Café", "12.00 CHF", 48, "CHF")).toEqual(["Café|28 12.00 CHF|20"]);
    expect(row("Sans symbole", "12.00", 32, "CHF")).toEqual(["Sans symbole|22 12.00|10"]);
    expect(row("y".repeat(40), "1.00 €", 32)).toEqual([`${"y".repeat(21)}|22 1.00 €|10`, `${"y".repeat(19)}|22 |10`]);
  });

  it("never breaks an amount", () => {
    expect(row("CA total:", "1234567.89 €", 32)).toEqual(["CA total:|20 1234567.89 €|12"]);
  });
});

it("names options and prices lines with and without them", () => {
  const options = [
    { name: "Bacon", price: 1, groupName: "Extra : " },
    { name: "Sauce", price: 0.5 },
    { name: "sans oignon", removed: true },
  ];

  expect(options.map((option) => optionLabel(option))).toEqual([
    "Extra: Bacon +1.00 €",
    "Sauce +0.50 €",
    "Sans oignon",
  ]);
  expect(options.map((option) => optionLabel(option, false, true))).toEqual(["Extra: Bacon", "Sauce", "SANS OIGNON"]);
  // As another app names it, and in a browser.
  const removed = ["Oignons", "Sans oignons"].map((name) => ({ name, price: 0, removed: true }));
  expect(htmlOptionRows(removed).map(({ name }) => name)).toEqual(["Sans Oignons", "Sans oignons"]);
  expect([
    lineUnitPrice({ price: 12.5, options }, true),
    lineUnitPrice({ price: 12.5, options }, false),
    lineUnitPrice({ price: 12.5, basePrice: 0, options }, true),
  ]).toEqual([11, 12.5, 0]);
});

it("heads a kitchen ticket by table and number, and a change always by its table", () => {
  expect(kitchenHeadline("12", "42", true, true)).toBe("TABLE 12 - N° 42");
  expect(kitchenHeadline("Table 12", "42", true, false)).toBe("TABLE 12");
  expect(kitchenHeadline("12", "42", false, true)).toBe("N° 42");
  expect(kitchenHeadline("12", "42", false, false, true)).toBe("TABLE 12");
  expect(kitchenHeadline(" ", "42", false, false, true)).toBe("N° 42");
  expect(kitchenHeadline("", null, true, true)).toBeUndefined();
});

it("reads feed lines and times from whatever was stored", () => {
  expect(["5", 12.6, -3, "abc", undefined, null].map(clampFeedLines)).toEqual([5, 12, 0, 2, 2, 0]);
  expect([
    clampCutFeedLines([], 6),
    effectiveKitchenCustomization({}).cutFeedLines,
    effectiveKitchenCustomization({ kitchenReceiptCustomization: { cutFeedLines: 9 } }).cutFeedLines,
  ]).toEqual([6, 6, 9]);
  expect([
    formatReceiptTime(new Date(2026, 0, 1, 0, 5), "12h"),
    formatReceiptTime(new Date(2026, 0, 1, 13, 40), "12h"),
    formatReceiptTime(new Date(2026, 0, 1, 7, 5)),
  ]).toEqual(["12:05 AM", "1:40 PM", "07:05"]);
  expect([formatReportDateTime(""), formatReportDateTime("soon")]).toEqual(["-", "-"]);
});

it("spreads an order's discount and its delivery over the VAT rates, to the cent", () => {
  expect(vatBreakdownTotals([{ totalPrice: 12 }], 1.2)).toEqual({
    tvaBreakdown: { 10: { ht: 9.82, tva: 0.98, ttc: 10.8 } },
    subtotal: 9.82,
    tax: 0.98,
  });
  expect(vatBreakdownTotals([{ totalPrice: 10, taxRate: 0 }], 10)).toEqual({
    tvaBreakdown: { 0: { ht: 0, tva: 0, ttc: 0 } },
    subtotal: 0,
    tax: 0,
  });
  expect(vatBreakdownTotals([{ totalPrice: 0, taxRate: 20 }], -3)).toEqual({
    tvaBreakdown: { 20: { ht: 2.5, tva: 0.5, ttc: 3 } },
    subtotal: 2.5,
    tax: 0.5,
  });
  const thirds = vatBreakdownTotals(
    [5.5, 10, 20].map((taxRate) => ({ taxRate, totalPrice: 3.33 })),
    0.01,
  );

  expect(Object.values(thirds.tvaBreakdown).reduce((total, { ttc }) => total + ttc, 0)).toBeCloseTo(9.98, 10);
});

it("takes report figures as numbers, as texts or not at all", () => {
  const report = {
    openedAt: "2026-03-14T10:00:00",
    generatedAt: "2026-03-14T12:00:00",
    totalRevenue: "152.40",
    totalTips: null,
    expectedCash: "abc",
  };
  const x = buildXReportPayload(report, {});
  expect(x).toMatchObject({
    title: "TICKET X",
    isXReport: true,
    total: 152.4,
    totalRevenue: 152.4,
    totalCash: 0,
    expectedCash: 0,
    reportedAt: report.generatedAt,
  });
  for (const absent of ["totalTips", "salesLines", "cashMovements", "restaurant", "printerPath"])
    expect(x).not.toHaveProperty(absent);
  const z = buildZReportPayload({ ...report, zNumber: 0, fiscalHash: "  " }, {});
  expect(z).toMatchObject({ title: "TICKET Z", isZReport: true, closedAt: report.generatedAt });
  for (const absent of ["fiscalHash", "isDuplicate", "grandTotalRevenue"]) expect(z).not.toHaveProperty(absent);
});

it("lists sales without discounts or fees that there were none of", () => {
  const none = { free: 0, line: 0, formula: 0, offers: 0, group: 0, manual: 0, promo: 0, loyalty: 0, total: 0 };
  const sales = {
    grossSales: 100,
    discounts: none,
    deliveryFees: 3.5,
    netSales: 100,
    totalHT: 94,
    vat: [{ rate: 5.5, ht: 94, tva: 9.5 }],
    totalTVA: 9.5,
  };
  const labels = (figures: typeof sales) => reportSalesLines(figures)?.map(({ label, amount }) => `${label} ${amount}`);
  expect(labels(sales)).toEqual([
    "Ventes brutes TTC 100",
    "Frais de livraison 3.5",
    "CA TTC 103.5",
    "Total HT 94",
    "HT 5,5% 94",
    "TVA 5,5% 9.5",
    "Total TVA 9.5",
  ]);
  expect(labels({ ...sales, deliveryFees: 0, discounts: { ...none, promo: 4, total: 4 } })?.slice(0, 4)).toEqual([
    "Ventes brutes TTC 100",
    "Codes promo -4",
    "Total remises -4",
    "CA TTC 100",
  ]);
  expect(reportSalesLines(null)).toBeUndefined();
});

it("lists what refunds take back of earlier discounts and fees, so that the lines add up", () => {
  const discounts = { free: -8.5, line: 0, formula: 6.3, offers: 0, group: 0, manual: 0, promo: 0, loyalty: 0 };
  const lines = reportSalesLines({
    grossSales: 100,
    discounts: { ...discounts, total: -2.2 },
    deliveryFees: -3.5,
    netSales: 102.2,
    totalHT: 90,
    vat: [],
    totalTVA: 8.7,
  });

  expect(lines?.slice(0, 6).map(({ label, amount }) => `${label} ${amount}`)).toEqual([
    "Ventes brutes TTC 100",
    "Articles offerts 8.5",
    "Formules -6.3",
    "Total remises 2.2",
    "Frais de livraison -3.5",
    "CA TTC 98.7",
  ]);
});
