import { ConnectionStore, probeServerReachable } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { formatDiscountLabel } from "@/core/orders/discount";
import { optionsToSay } from "@/core/orders/texts/saidOptions";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { currentTime } from "@/core/time/clock";
import { trainingModeStore } from "@/core/training/trainingMode";
import { currencySymbol, tr } from "@/i18n";
import { sendTableModifications } from "@/kitchen/table/tableChanges";
import type { BillLine } from "@/printing/model/printPayload";
import { printBill } from "@/printing/service/tablePrints";
import { unpaidQuantity, wholeRest } from "@/tables/rules/lines";
import { withWorth } from "@/tables/rules/totals";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import type { VatRateOf } from "../../settlement/receipts/paidItemsReceipt";
import { figuresOf } from "../../settlement/service/payTable";
import { readTableBill } from "../../settlement/service/tableBillStore";
import { fetchTableBillOrders, itemOfLine, resolveLineTaxRate } from "./billOrders";

const USUAL_RATE = 10;

function billLine(line: TableLine, taxRate: number, taxParts: BillLine["taxParts"]): BillLine {
  const { name, price, originalPrice, lineDiscount, selectedOptions = [] } = line;
  const quantity = unpaidQuantity(line);
  const note = line.note?.trim();

  return {
    name,
    quantity,
    price,
    taxRate,
    ...(taxParts ? { taxParts } : {}),
    ...(note ? { note } : {}),
    ...(lineDiscount && originalPrice !== undefined
      ? {
          lineDiscount: {
            label: formatDiscountLabel(lineDiscount, { currency: currencySymbol() }),
            amount: round2((originalPrice - price) * quantity),
          },
        }
      : {}),
    options: optionsToSay(selectedOptions).map(({ name: option, price: extra, groupName }) => ({
      name: option,
      price: extra,
      groupName: groupName ?? null,
    })),
  };
}

/**
 * The table with the bill as the server charges it: its paper must not say another sum than the guests are asked for.
 */
async function readBill(shown: TableSession): Promise<TableSession> {
  const { tableId } = shown;
  const now = () => tableStore.getState().sessions[tableId] ?? shown;
  if (!ConnectionStore.getState().isServerReachable || trainingModeStore.getState().isTraining || shown.booking)
    return shown;

  // What was taken off or changed since the last send too, as before a payment.
  await sendTableModifications(tableId);
  const session = now();
  // A line that has just failed is not waited for twice: the guests want to leave.
  if (session.orders.length === 0 || session.items.some(({ sent }) => !sent)) return session;
  if (!(await probeServerReachable())) return session;

  await readTableBill(tableId);
  return now();
}

/**
 * Prints what the table is asked to pay, less what it has paid without choosing dishes. Says so when nothing came out.
 */
export async function printTableBill(shown: TableSession, tableName: string, vatRateOf: VatRateOf): Promise<void> {
  try {
    const session = await readBill(shown);
    const { orders, orderNumbers } = await fetchTableBillOrders(session);
    const usualRate =
      orders.flatMap(({ items }) => items).find(({ taxRate }) => typeof taxRate === "number")?.taxRate ?? USUAL_RATE;
    const { totals } = figuresOf(session);
    // A free drink has a rate of its own. Once a friend has paid, the others pay their shares of it as well.
    const isAnyPaid = session.items.some(({ paidQuantity }) => paidQuantity > 0);
    const deals = totals.deals.map((deal) => ({ ...deal, isRound: deal.isRound && isAnyPaid }));
    const worths = new Map(
      withWorth(session, { deals }, wholeRest(session)).map(({ itemId, worth }) => [itemId, worth]),
    );

    // A credit note pays, as cash does: the VAT stays what it is.
    const { remainingToPay, amountPaid, creditApplied, remainingFull, full } = totals;
    const alreadyPaid = round2(amountPaid + (creditApplied * remainingFull) / (full || 1));

    await printBill({
      tableName,
      items: session.items
        .filter((line) => unpaidQuantity(line) > 0)
        .map((line) => ({
          ...billLine(line, resolveLineTaxRate(line, orders, vatRateOf, usualRate), itemOfLine(line, orders)?.taxParts),
          worth: worths.get(line.id),
        })),
      total: round2(remainingToPay + alreadyPaid),
      ...(alreadyPaid > 0 ? { alreadyPaid } : {}),
      covers: session.couverts,
      date: currentTime().toISOString(),
      orderNumbers,
    });
  } catch (error) {
    reportError("TableSessionPage:print", error);
    toast(tr("Addition non imprimée : {{p0}}", { p0: printerErrorMessage(error) }), "error");
  }
}
