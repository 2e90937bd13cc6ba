/** The order number that people read on screens and receipts, short enough to be called out. */
export function getDisplayOrderNumber(order: { displayOrderNumber?: string | null; orderNumber?: string | number | null }): string {
  if (order.displayOrderNumber) return order.displayOrderNumber;
  const number = String(order.orderNumber ?? "");
  return number.includes("-") ? number.slice(number.lastIndexOf("-") + 1) : number.padStart(4, "0");
}
