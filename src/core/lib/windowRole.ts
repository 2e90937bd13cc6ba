type WindowRole = "till" | "display" | "queue";

const CUSTOMER_SCREENS = /^#\/(display|queue)(?:[/?]|$)/;

const roleAtThisAddress = (): WindowRole =>
  (CUSTOMER_SCREENS.exec(globalThis.location?.hash ?? "")?.[1] ?? "till") as WindowRole;

/**
 * What this window was opened as. The screens turned to customers stand in windows of their own beside the till and
 * share its storage. A till that shows such a screen itself, for want of a second one, is still the till.
 */
export const windowRole = roleAtThisAddress();

/** Whether this window does the work of the session now: a customer's screen must never replay the till's sales. */
export const runsSessionTasks = (): boolean => roleAtThisAddress() === "till";
