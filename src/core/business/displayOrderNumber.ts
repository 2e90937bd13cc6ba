/** The order number that people read on screens and receipts, short enough to be called out. */
export function getDisplayOrderNumber(order: {
  displayOrderNumber?: string | null;
  orderNumber?: string | number | null;
}): string {
  if (order.displayOrderNumber) return order.displayOrderNumber;
  const number = String(order.orderNumber ?? "");
  return number.includes("-") ? number.slice(number.lastIndexOf("-") + 1) : number.padStart(4, "0");
}

/** Numbers begin anew each day: without its day, whoever cooks takes an older order for today's of that number. */
export const numberWithDay = (number: string, day: string, today: string): string =>
  day === today ? number : `${number} (${day.slice(8)}/${day.slice(5, 7)})`;

/** The number that no other order of the day has. A till may call its orders by numbers of its own. */
export const numberOfDay = (order: { displayOrderNumber?: string | null; orderNumber?: string | null }): string =>
  /[^-]+$/.exec(order.orderNumber ?? "")?.[0].replace(/^0+(?=\d)/, "") ?? getDisplayOrderNumber(order);

/** The number that the card terminal, the drawer and the print traces know an order by. */
export const orderNumberText = (order: { displayOrderNumber?: string | null; orderNumber: string | number }): string =>
  String(order.displayOrderNumber || order.orderNumber);
