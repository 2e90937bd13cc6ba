/**
 * What this window was opened as. The screens turned to customers stand in windows of their own beside the till and
 * share its storage. A till that shows such a screen itself, for want of a second one, is still the till.
 */
export const windowRole: "till" | "display" | "queue" = (/^#\/(display|queue)(?:[/?]|$)/.exec(globalThis.location?.hash ?? "")?.[1] ?? "till") as "till" | "display" | "queue";
