import { spreadsheetPhone } from "@/core/lib/spreadsheetText";
import { csv } from "../files/csv";
import { optionNames, type OrderRecord } from "../model";
import { CHANNELS, METHODS, SERVICES, STATUSES } from "./orderWords";

const COLUMNS = [
  "Numéro",
  "Date",
  "Statut",
  "Source",
  "Service",
  "Client",
  "Téléphone",
  "Articles",
  "Total TTC",
  "Remboursé",
  "Pourboire",
  "Remise",
  "Paiement",
  "N° fiscal",
  "Employé",
];

function* rowsOf(orders: Iterable<OrderRecord>, timeZone: string, withPhones: boolean) {
  const date = new Intl.DateTimeFormat("fr-FR", { timeZone, dateStyle: "short", timeStyle: "short" });
  yield COLUMNS;

  for (const order of orders) {
    const lines = order.items
      .map((line) => `${line.quantity} x ${[line.productName, ...optionNames(line)].join(" + ")}`)
      .join(", ");

    yield [
      order.orderNumber,
      date.format(new Date(order.createdAt)),
      STATUSES[order.status],
      CHANNELS[order.source] ?? order.source,
      SERVICES[order.serviceMode],
      order.customerName,
      withPhones ? spreadsheetPhone(order.customerPhone) : undefined,
      lines,
      order.total,
      order.refundedAmount ?? 0,
      order.tip,
      order.discountAmount,
      order.paymentMethod && METHODS[order.paymentMethod],
      order.fiscalNumber,
      order.user.name,
    ];
  }
}

/** The orders for a spreadsheet. */
export const ordersCsv = (orders: Iterable<OrderRecord>, timeZone: string, withPhones: boolean): Generator<string> =>
  csv(rowsOf(orders, timeZone, withPhones));
