import { optionNames, type OrderRecord } from "../model";

const COLUMNS = ["Numéro", "Date", "Statut", "Source", "Service", "Client", "Téléphone", "Articles", "Total TTC", "Pourboire", "Remise", "Paiement", "N° fiscal", "Employé"];

/** A cell that begins like a formula would be run by the spreadsheet that opens it. */
const cell = (value: string | number | undefined): string => {
  const text = typeof value === "number" ? String(value).replace(".", ",") : (value ?? "");
  const safe = typeof value !== "number" && /^[=+\-@\t\r]/.test(text) ? `'${text}` : text;
  return /[";\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
};

/** One line of a table as a French spreadsheet reads it. */
export const csvRow = (cells: ReadonlyArray<string | number | undefined>): string => `${cells.map(cell).join(";")}\r\n`;

/** The orders as a French spreadsheet reads them: semicolons, decimal commas, and the mark that says UTF-8. */
export function ordersCsv(orders: Iterable<OrderRecord>, timeZone: string): string {
  const date = new Intl.DateTimeFormat("fr-FR", { timeZone, dateStyle: "short", timeStyle: "short" });
  let text = `\uFEFF${csvRow(COLUMNS)}`;
  for (const order of orders) {
    const lines = order.items.map((line) => `${line.quantity} x ${[line.productName, ...optionNames(line)].join(" + ")}`).join(", ");
    text += csvRow([
      order.orderNumber,
      date.format(new Date(order.createdAt)),
      order.status,
      order.source,
      order.serviceMode,
      order.customerName,
      order.customerPhone,
      lines,
      order.total,
      order.tip,
      order.discountAmount,
      order.paymentMethod,
      order.fiscalNumber,
      order.user.name,
    ]);
  }
  return text;
}
