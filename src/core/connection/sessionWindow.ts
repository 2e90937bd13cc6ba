/** The screens turned to customers. They may stand open in a window of their own beside the till. */
const CUSTOMER_SCREENS = /^#\/(?:display|queue)(?:[/?]|$)/;

/** Whether this window does the work of the session: a customer's screen must never replay the till's sales. */
export const runsSessionTasks = (): boolean => !CUSTOMER_SCREENS.test(globalThis.location?.hash ?? "");
