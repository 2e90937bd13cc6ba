const underWay = new Set<string>();

/** Whether something is being done to the order on this till, on the board or in the history. */
export const isUnderWay = (orderId: string): boolean => underWay.has(orderId);

/**
 * Does one thing at a time to an order, and nothing while it is busy. That holds also when its screen was left
 * meanwhile: whoever comes back while a card is charged would else take the money a second time.
 */
export async function onlyOnce<T>(orderId: string, act: () => Promise<T>): Promise<T | undefined> {
  if (isUnderWay(orderId)) return undefined;
  underWay.add(orderId);

  try {
    return await act();
  } finally {
    underWay.delete(orderId);
  }
}
