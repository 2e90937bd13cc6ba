import type { Call } from "../kernel/api";

/** Said by tills that leave the tickets of changes to the back end, and tell it what they have printed. */
const LEAVES_CHANGES = "x-kitchen-changes";
/** Where any other till prints the change itself: a second ticket would have the dish made, or left, twice. */
const PRINTED_AT_TILL =
  /^\/api\/(orders\/[^/]+\/(full-edit|items|items\/[^/]+\/cancel)|payments\/counter\/reject)(\?|$)/;

export const leavesChanges = ({ headers }: Call["request"]): boolean => headers[LEAVES_CHANGES] !== undefined;
export const isPrintedAtTill = (request: Call["request"]): boolean =>
  !leavesChanges(request) && PRINTED_AT_TILL.test(request.url);

/** What the table showed of the line that is changed there. Waiters do not say it. */
export function seenLineBy({ headers }: Call["request"]): string | undefined {
  const said = headers["x-seen-line"];
  return typeof said === "string" ? said : undefined;
}

/** What the till calls the table whose guests the change is for. */
export function tableSaidBy({ headers }: Call["request"]): string | undefined {
  const said = headers["x-table"];

  try {
    return typeof said === "string" ? decodeURIComponent(said).trim().slice(0, 200) || undefined : undefined;
  } catch {
    return undefined;
  }
}
