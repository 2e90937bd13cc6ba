/** The screens turned to customers. They may stand open in a window of their own beside the till. */
const CUSTOMER_SCREENS = /^#\/(?:display|queue)(?:[/?]|$)/;

/** Whether this window does the work of the session: a customer's screen must never replay the till's sales. */
export const runsSessionTasks = (): boolean => !CUSTOMER_SCREENS.test(globalThis.location?.hash ?? "");

/**
 * Whether this window was opened as a customer's screen. A till that shows the customer's screen in its own window,
 * for want of a second one, is still the till.
 */
const openedForCustomers = !runsSessionTasks();
export const isCustomerWindow = (): boolean => openedForCustomers;
