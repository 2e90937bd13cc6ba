import { randomUUID } from "node:crypto";
import type { Kind, Store } from "../kernel/store";
import type { Desk } from "./desk";

/** Which till prints the kitchen ticket of an outside order, and whether it is out. */
interface KitchenPrint {
  id: string;
  token: string;
  claimedAt: string;
  printedAt?: string;
}

/** A till that stopped while printing must not keep the ticket for ever. */
export const CLAIM_MS = 120_000;

export class KitchenPrints {
  private readonly prints: Kind<KitchenPrint>;

  constructor(store: Store) {
    this.prints = store.kind("kitchen-print", { at: (print) => print.claimedAt });
  }

  /** Lets one till print the ticket. One with a slow printer asks again with the token that it got (`held`) and keeps its turn: otherwise a second till would print the same ticket. */
  claim({ restaurantId, now }: Desk, orderId: string, held?: string) {
    const known = this.prints.find(restaurantId, orderId);
    if (known?.printedAt) return { granted: false, token: null, alreadyPrinted: true };
    if (held) {
      const isHeld = known?.token === held;
      if (isHeld) this.prints.patch(restaurantId, orderId, { claimedAt: now.toISOString() });
      return { granted: isHeld, token: isHeld ? held : null, alreadyPrinted: false };
    }
    if (known && now.getTime() - Date.parse(known.claimedAt) < CLAIM_MS) return { granted: false, token: null, alreadyPrinted: false };
    const { token } = this.prints.put(restaurantId, { id: orderId, token: randomUUID(), claimedAt: now.toISOString() });
    return { granted: true, token, alreadyPrinted: false };
  }

  release({ restaurantId }: Desk, orderId: string, token: string | undefined): void {
    const known = this.prints.find(restaurantId, orderId);
    if (known && !known.printedAt && known.token === token) this.prints.remove(restaurantId, orderId);
  }

  done({ restaurantId, now }: Desk, orderId: string): void {
    const at = now.toISOString();
    this.prints.put(restaurantId, { ...(this.prints.find(restaurantId, orderId) ?? { id: orderId, token: "", claimedAt: at }), printedAt: at });
  }
}
