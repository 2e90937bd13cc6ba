import { randomUUID } from "node:crypto";
import type { PermissionKey, UserRole } from "@/core/permissions/catalogue";
import type { Call, Context } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import type { Account } from "../../kernel/sessions";
import type { Store } from "../../kernel/store";
import { Catalogue } from "../../menu/catalogue";
import type { Kinds, OrderRecord, TraceRecord } from "../../model";
import { isPrintedAtTill, seenLineBy, tableSaidBy } from "../saidByTill";

export interface Actor {
  id: string;
  name: string;
  role: UserRole;
  can: (key: PermissionKey) => boolean;
}

interface DeskParts {
  store: Store;
  kinds: Kinds;
  restaurantId: string;
  now: Date;
  /** Null: the back end itself, which may do everything. */
  actor: Actor | null;
  /** The till that the member signed in on: money booked without another device went into its drawer. */
  deviceId?: string;
  /** The table whose guests the change is for, as the till calls it. */
  tableSaid?: string | undefined;
  /** The line that is changed, as the till's table showed it. */
  seenLine?: string | undefined;
  /** The till tells the kitchen of this change by itself. */
  isPrintedAtTill?: boolean;
  emit: Call["emit"];
  /** Given where many orders are made in one go. */
  catalogue?: Catalogue;
  memberOf?: (id: string) => Actor | undefined;
  hasWorkedHere?: (memberId: string) => boolean;
  hasBeenHere?: (memberId: string, since?: Date) => boolean;
}

let nextTrace = 0;

/** Whoever changes orders, at a moment: a member through an endpoint, or the clock of the back end. */
export class Desk {
  readonly store: Store;
  readonly kinds: Kinds;
  readonly restaurantId: string;
  readonly now: Date;
  readonly actor: Actor | null;
  readonly deviceId: string | undefined;
  readonly tableSaid: string | undefined;
  readonly seenLine: string | undefined;
  readonly isPrintedAtTill: boolean;
  readonly emit: DeskParts["emit"];
  private menu: Catalogue | undefined;

  constructor(private readonly parts: DeskParts) {
    this.store = parts.store;
    this.kinds = parts.kinds;
    this.restaurantId = parts.restaurantId;
    this.now = parts.now;
    this.actor = parts.actor;
    this.deviceId = parts.deviceId;
    this.tableSaid = parts.tableSaid;
    this.seenLine = parts.seenLine;
    this.isPrintedAtTill = parts.isPrintedAtTill === true;
    this.emit = parts.emit;
    this.menu = parts.catalogue;
  }

  static of(
    {
      restaurantId,
      now,
      session,
      emit,
      request,
    }: Pick<Call, "restaurantId" | "now" | "session" | "emit"> & Partial<Pick<Call, "request">>,
    { store, sessions }: Pick<Context, "store" | "sessions">,
    kinds: Kinds,
  ): Desk {
    const asActor = ({ id, name, email, role }: Account, can: Actor["can"]): Actor => ({
      id,
      name: name || email,
      role,
      can,
    });

    return new Desk({
      store,
      kinds,
      restaurantId,
      now,
      actor: asActor(session.account, (key) => sessions.can(session, key)),
      emit,
      ...(request
        ? { isPrintedAtTill: isPrintedAtTill(request), tableSaid: tableSaidBy(request), seenLine: seenLineBy(request) }
        : {}),
      ...(session.deviceId ? { deviceId: session.deviceId } : {}),
      hasWorkedHere: (id) => sessions.hasUsed(session, id),
      hasBeenHere: (id, since) => sessions.hasBeenHere(session, id, since),
      memberOf: (id) => {
        const account = sessions.accounts.find(restaurantId, id);
        return account && asActor(account, (key) => sessions.mayNow(restaurantId, id, key));
      },
    });
  }

  /**
   * The same desk with the member who did the work, when it is only sent now, under another session. Nobody has worked
   * at this till who never signed in on it: what is sent in such a name is the sender's.
   */
  as(memberId: string | undefined): Desk {
    const actor = memberId && memberId !== this.actor?.id ? this.colleagueHere(memberId) : undefined;
    return actor ? new Desk({ ...this.parts, actor }) : this;
  }

  /** The same desk where a customer does it by themselves: no member's name stands beside it. */
  asCustomer(): Desk {
    return new Desk({ ...this.parts, actor: null });
  }

  get catalogue(): Catalogue {
    this.menu ??= new Catalogue(this.store, this.kinds, this.restaurantId, this.now);
    return this.menu;
  }

  /**
   * Another member, if they have been at this very till since then, or since it was signed in: a name in a call grants
   * nothing.
   */
  grantorHere(memberId: string, since?: Date): Actor | undefined {
    return this.parts.hasBeenHere?.(memberId, since) ? this.parts.memberOf?.(memberId) : undefined;
  }

  /** Another member, as they are now. Whoever asks has made sure that they had a part in this. */
  colleague(memberId: string): Actor | undefined {
    return this.parts.memberOf?.(memberId);
  }

  /** Another member, if they have ever signed in on this very till. That gives work its name, and nobody a right. */
  colleagueHere(memberId: string): Actor | undefined {
    return this.parts.hasWorkedHere?.(memberId) ? this.parts.memberOf?.(memberId) : undefined;
  }

  nameOf(memberId: string | undefined): string | undefined {
    return memberId ? this.parts.memberOf?.(memberId)?.name : undefined;
  }

  require(key: PermissionKey): void {
    if (this.actor && !this.actor.can(key))
      throw new ApiError(403, "FORBIDDEN", "Vous n'avez pas le droit de faire cette action");
  }

  order(id: string | undefined): OrderRecord {
    return this.kinds.orders.get(this.restaurantId, id ?? "");
  }

  trace(action: string, order: Pick<OrderRecord, "id"> | null, more: Pick<TraceRecord, "label" | "detail"> = {}): void {
    this.kinds.traces.put(this.restaurantId, {
      // Entries of the same moment are listed by their id: it keeps the order in which they happened.
      id: `${String(nextTrace++).padStart(9, "0")}-${randomUUID()}`,
      at: this.now.toISOString(),
      action,
      by: this.actor?.name ?? null,
      userId: this.actor?.id ?? null,
      ...(order ? { orderId: order.id } : {}),
      ...more,
    });
  }
}
