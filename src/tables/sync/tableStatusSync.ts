/**
 * Keeps the tables of this till in step with the waiter app. It concerns only restaurants whose floor plan is
 * shared (`sharedFloorPlan`), and this back end keeps no bills of a waiter app yet: there is nothing to exchange.
 */

/** Starts the exchange; the answer stops it. */
export const startTableStatusSync = (): (() => void) => () => undefined;

/** One pass over the open tables and the waiter app's bills. Never fails towards its caller. */
export const reconcileTableBills = async (): Promise<void> => undefined;
