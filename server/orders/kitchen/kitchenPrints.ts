import { randomUUID } from "node:crypto";
import type { Kind, Store } from "../../kernel/store";
import type { Desk } from "../rights/desk";

/** Which till prints the kitchen ticket of an outside order, and whether it is out. */
interface KitchenPrint {
  id: string;
  token: string;
  claimedAt: string;
  /** Null once it was given back. */
  claimedBy: string | null;
  returnedBy?: string[];
  printedAt?: string;
}

/**
 * Whether a till may say that a ticket is out. One that gave it back because its printer failed still shows it as late,
 * and somebody there may have told the kitchen: that counts while no other till has it.
 */
export const mayEnd = (
  { claimedBy, returnedBy = [] }: Pick<KitchenPrint, "claimedBy" | "returnedBy">,
  till: string,
): boolean => (claimedBy === null ? returnedBy.includes(till) : claimedBy === till);

const tillAt = ({ deviceId, actor }: Desk): string => deviceId ?? actor?.id ?? "";

/** A till that stopped while printing must not keep the ticket for ever. */
export const CLAIM_MS = 120_000;

export class KitchenPrints {
  private readonly prints: Kind<KitchenPrint>;

  constructor(store: Store) {
    this.prints = store.kind("kitchen-print", { at: (print) => print.claimedAt });
  }

  /**
   * Lets one till print the ticket. One with a slow printer asks again with the token that it got (`ownToken`) and
   * keeps its turn: otherwise a second till would print the same ticket.
   */
  claim(desk: Desk, orderId: string, ownToken?: string) {
    const { restaurantId, now } = desk;
    const known = this.prints.find(restaurantId, orderId);
    if (known?.printedAt) return { granted: false, token: null, alreadyPrinted: true };

    if (ownToken) {
      const isItsTurn = known?.token === ownToken;
      if (isItsTurn) this.prints.patch(restaurantId, orderId, { claimedAt: now.toISOString() });
      return { granted: isItsTurn, token: isItsTurn ? ownToken : null, alreadyPrinted: false };
    }

    if (known?.token && now.getTime() - Date.parse(known.claimedAt) < CLAIM_MS)
      return { granted: false, token: null, alreadyPrinted: false };

    const { token } = this.prints.put(restaurantId, {
      ...known,
      id: orderId,
      token: randomUUID(),
      claimedBy: tillAt(desk),
      claimedAt: now.toISOString(),
    });

    return { granted: true, token, alreadyPrinted: false };
  }

  release(desk: Desk, orderId: string, token: string | undefined): void {
    const known = this.prints.find(desk.restaurantId, orderId);
    if (!token || known?.token !== token || known.printedAt) return;
    this.prints.patch(desk.restaurantId, orderId, {
      token: "",
      claimedBy: null,
      returnedBy: [...new Set(known.returnedBy).add(tillAt(desk))],
    });
  }

  done(desk: Desk, orderId: string): void {
    const known = this.prints.find(desk.restaurantId, orderId);
    if (known && mayEnd(known, tillAt(desk)))
      this.prints.patch(desk.restaurantId, orderId, { printedAt: desk.now.toISOString() });
  }
}
