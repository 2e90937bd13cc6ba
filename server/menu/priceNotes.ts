import type { Call } from "../kernel/api";
import type { Store } from "../kernel/store";
import { staffNotes } from "../team/staffNotes";

interface Priced {
  name: string;
  price?: number | null | undefined;
  takeawayPrice?: number | null | undefined;
}

const ACTIONS = { price: "PRICE_CHANGED", takeawayPrice: "TAKEAWAY_PRICE_CHANGED" } as const;

const text = (price: number | null | undefined) => (typeof price === "number" ? price.toFixed(2) : "—");

/** Who changed a price, from what to what. */
export function notePrices(
  store: Store,
  { restaurantId, session, now }: Pick<Call, "restaurantId" | "session" | "now">,
  before: Priced,
  after: Priced,
): void {
  const note = staffNotes(store);

  for (const [field, action] of Object.entries(ACTIONS) as Array<[keyof typeof ACTIONS, string]>) {
    const [from, to] = [before[field] ?? null, after[field] ?? null];
    if (from !== to)
      note(restaurantId, session.account, now, action, { label: after.name, reason: `${text(from)} → ${text(to)}` });
  }
}
