import { expect } from "vitest";
import { round2 } from "@/core/lib/money";
import { RECEIPT_LAYOUT_DEFAULTS } from "@/settings/receipts/layouts";
import type { ReceiptOrder } from "../model/orderAmounts";
import { resolveReceiptTip } from "../model/receiptTip";
import { receiptHtmlPage } from "../render/html/customerReceipt";
import { buildReceiptPayload } from "../service/receiptPayload";
import { printedText } from "./printed";

const AMOUNT = /([+-]?\d+\.\d\d) €(?: x(\d+))?$/;
/** Nothing is never "minus nothing". */
const sum = (amounts: readonly number[]) => round2(amounts.reduce((total, amount) => total + amount, 0)) + 0;

/** What a customer with a pencil gets from the lines of a receipt. */
const added = (lines: readonly string[]) =>
  sum(
    lines.map((line) => {
      const [, amount = "0", times = "1"] = AMOUNT.exec(line) ?? [];
      return Number(amount) * Number(times);
    }),
  );

/** The sums that stand on a printed receipt, and those that its lines come to. */
export function receiptSums(text: string) {
  const lines = text.split("\n").map((line) => line.trim());
  const at = (start: string) => lines.findIndex((line) => line.startsWith(start));
  const amountOf = (start: string) => added([lines[at(start)] ?? ""]);
  const vat = lines.filter((line) => /^\d+\.\d% /.test(line)).map((line) => line.split(/ +/).slice(1).map(Number));

  return {
    toPay: added(lines.slice(0, at("VENTILATION TVA"))),
    total: amountOf("TOTAL TTC:"),
    withoutVat: amountOf("Sous-total HT:"),
    vat: amountOf("TVA: "),
    rates: vat,
    tip: at("Pourboire:") < 0 ? 0 : amountOf("Pourboire:"),
    paid: at("Paiements:") < 0 ? undefined : added(lines.slice(at("Paiements:"))),
  };
}

/** Adds an order's receipt up, on paper and on the page that a browser prints. */
export async function expectToAddUp(order: ReceiptOrder): Promise<void> {
  const receiptCustomization = { ...RECEIPT_LAYOUT_DEFAULTS, showItemUnitHT: false };
  const tip = resolveReceiptTip(order, false);
  const receipt = receiptSums(await printedText(buildReceiptPayload(order, { receiptCustomization, tip })));
  expect(receipt.total).toBe(order.totalAmount);
  expect(receipt.toPay).toBe(receipt.total);
  expect(round2(receipt.withoutVat + receipt.vat)).toBe(receipt.total);
  for (const [ht = 0, tva = 0, ttc = 0] of receipt.rates) expect(round2(ht + tva)).toBe(ttc);
  expect(sum(receipt.rates.map(([, , ttc = 0]) => ttc))).toBe(receipt.total);
  if (receipt.paid !== undefined) expect(receipt.paid).toBe(round2(receipt.total + receipt.tip));

  const page = new DOMParser().parseFromString(receiptHtmlPage(order, null, receiptCustomization), "text/html");
  const amounts = (selector: string) =>
    Array.from(page.querySelectorAll(selector), (cell) =>
      Number((cell.textContent ?? "").replace(",", ".").replace(/[^\d.-]/g, "")),
    );
  const rows = Array.from(page.querySelectorAll("table:first-of-type tr"), (row) => row.textContent ?? "");
  const adjustments = rows
    .slice(
      0,
      rows.findIndex((row) => row.startsWith("Sous-total")),
    )
    .map((row) => Number(/(-?\d+\.\d\d)€$/.exec(row)?.[1]));

  expect(sum([...amounts(".item .amount"), ...adjustments])).toBe(order.totalAmount);
}
