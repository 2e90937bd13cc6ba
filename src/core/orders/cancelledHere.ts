const cancelled = new Set<string>();

/** Before the server is told: its event may come before its answer. */
export const noteCancelledHere = (orderId: string): void => void cancelled.add(orderId);

/**
 * Whether somebody has cancelled the order on this page. Otherwise a waiter's order was cancelled in the waiters' app.
 */
export const isCancelledHere = (orderId: string): boolean => cancelled.has(orderId);
