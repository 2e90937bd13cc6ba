import { z } from "zod";
import { round2 } from "@/core/lib/money";
import { isUnpaid } from "@/core/orders/orderActs";
import { ApiError } from "../../kernel/errors";
import type { OrderRecord } from "../../model";
import type { DeviceRecord } from "../../model/devices";
import { bookLeg } from "../money/legs";
import type { Desk } from "../rights/desk";
import { phoneIn, withoutPhones, withPhone } from "./tablePhones";

const id = z.string().min(1).max(200);
const ids = z.array(id).max(1000);
const name = z.string().max(200);
const moment = z.string().max(50);
const amount = z.number().min(0).max(10_000_000);
/**
 * A table as the till keeps it. The back end reads next to nothing of it, and gives it unchanged to the till that goes
 * on with the table.
 */
const session = z.record(z.string(), z.unknown());

const openTable = z.object({
  /** The id of these guests' visit. It stays the same when they change to another table or another till. */
  sessionId: id,
  /** The visits of other tables that joined this one. */
  joinedIds: ids,
  tableId: id,
  tableName: name,
  /** Grows with each change: an older state that arrives late is left aside. */
  revision: z.number().int().min(0),
  status: z.enum(["OPEN", "BILL"]),
  covers: z.number().int().min(0).max(10_000),
  openedAt: moment,
  /** Its orders that are still to be paid. */
  orderIds: ids,
  /** What was taken for them already, whatever with. */
  taken: amount,
  /** What the table still owes, as the till shows it. */
  left: amount,
  session,
});

type OpenTable = z.infer<typeof openTable>;

export const toldTables = z.object({
  deviceId: id,
  /** Grows with each call. */
  revision: z.number().int().min(0),
  tables: z.array(openTable).max(1000),
  closed: ids,
  /** All visits that the till knows of. It gets back the others that are its own. */
  known: ids,
  /** Tables that the till has given up because another one went on with them, and what only it knew of them. */
  givenUp: z.array(z.object({ id, sessionId: id, tableName: name, rest: session.nullable() })).max(1000),
  /** What was left over elsewhere and has now been written down by this till. */
  received: ids,
});
export type ToldTables = z.infer<typeof toldTables>;

export const takeOver = z.object({ deviceId: id, fromDeviceId: id, tableId: id });

/** A table that is open on a till. */
interface OpenTableRecord extends Omit<OpenTable, "orderIds" | "taken" | "session"> {
  id: string;
  deviceId: string;
  /** What was taken for each of its orders. */
  taken: Record<string, number>;
  /** Another till goes on with it, and this one has not heard of it yet. */
  takenOverBy?: string;
  /** Who took something off its bill while they were at the till that had it: their word holds at the next till too. */
  grantedBy?: string[];
  /** When a till first told it. Since when the guests sit is only what the till says. */
  heardAt: string;
}

/** Stands apart from the record: it is long, and lists of orders ask for the short part only. */
interface TableSnapshot {
  id: string;
  session: z.infer<typeof session>;
  /** Left out of the session, as whoever took the table over may not see customers. */
  customerPhone?: string;
}

/** What a till knew of a table that another one had taken over meanwhile. */
interface TableRest {
  id: string;
  sessionId: string;
  tableName: string;
  rest: z.infer<typeof session> | null;
  /** The till that has to write it down, or "" once one has. */
  deviceId: string;
}

const recordsIn = ({ store }: Pick<Desk, "store">) =>
  store.kind<OpenTableRecord>("table-hold", { state: ({ takenOverBy }) => (takenOverBy ? "TAKEN_OVER" : "OPEN") });
const recordId = (deviceId: string, sessionId: string) => `${deviceId}|${sessionId}`;

/** The table that has an order open, and what was taken there for it. */
export interface TableOfOrder {
  tableId: string;
  tableName: string;
  deviceId: string;
  taken: number;
}

const openOrders = new WeakMap<Pick<Desk, "store" | "restaurantId">, ReadonlyMap<string, TableOfOrder>>();

/**
 * Where this order is to be paid, while a till has its table open. A list of orders asks once for each: the tables are
 * read once.
 */
export function openTableOf(desk: Pick<Desk, "store" | "restaurantId">, orderId: string): TableOfOrder | undefined {
  let known = openOrders.get(desk);

  if (!known) {
    const open = recordsIn(desk).list(desk.restaurantId, { state: "OPEN" });
    known = new Map(
      open.flatMap(({ tableId, tableName, deviceId, taken }) =>
        Object.entries(taken).map(
          ([order, amountTaken]) => [order, { tableId, tableName, deviceId, taken: amountTaken }] as const,
        ),
      ),
    );
    openOrders.set(desk, known);
  }

  return known.get(orderId);
}

const MAX_SITTING_MS = 24 * 3_600_000;

/**
 * What somebody takes off at a table is collected when its guests leave: it counts from when the back end first heard
 * of them.
 */
export function seatedSince({ now }: Pick<Desk, "now">, heardAt: string | undefined): Date {
  const from = Date.parse(heardAt ?? "");
  return from < now.getTime() ? new Date(Math.max(from, now.getTime() - MAX_SITTING_MS)) : now;
}

/** Whether this member granted a discount at the order's table before this till had it. */
export function hasGrantedAtTable(
  desk: Desk,
  { id: orderId, table }: Pick<OrderRecord, "id" | "table">,
  memberId: string,
): boolean {
  const ownTables = recordsIn(desk)
    .list(desk.restaurantId, { state: "OPEN" })
    .filter(({ deviceId }) => deviceId === desk.deviceId);
  const isOfOrder = ({ tableId, taken }: OpenTableRecord) => orderId in taken || tableId === table?.id;
  return ownTables.some((open) => isOfOrder(open) && open.grantedBy?.includes(memberId));
}

const grant = z.object({ grantedBy: id }).nullish().catch(null);
const grantsOfTable = z.object({
  discount: grant,
  items: z.array(z.object({ lineDiscount: grant }).catch({ lineDiscount: null })).catch([]),
});

const dishes = z.object({ items: z.array(z.object({ id, sent: z.boolean().catch(false) })) });
/** The dishes of a table that are still to be sent to the kitchen. Nothing when its till writes them otherwise. */
const unsentIn = (snapshot: TableSnapshot["session"]): string[] | undefined =>
  dishes.safeParse(snapshot).data?.items.flatMap((line) => (line.sent ? [] : [line.id]));

const cashOfPart = z.object({
  guestPart: z
    .looseObject({
      legs: z.array(z.object({ method: z.string(), amount: z.number() })),
      counted: z.number().default(0),
    })
    .catch({ legs: [], counted: 0 }),
});
const restWithCash = z.object({ cash: z.number().catch(0) });

/** The members who are named as having taken something off this table's bill. */
function namedIn(snapshot: TableSnapshot["session"]): string[] {
  const { discount, items } = grantsOfTable.parse(snapshot);

  return [
    ...new Set([discount, ...items.map(({ lineDiscount }) => lineDiscount)].flatMap((each) => each?.grantedBy ?? [])),
  ];
}

/** The tables that tills have open. A till tells them as they change, so that another one can go on when it breaks. */
export class OpenTables {
  private readonly records;
  private readonly snapshots;
  private readonly rests;
  /** The revision of the last call in which each till closed a table. */
  private readonly closings;

  constructor(private readonly desk: Desk) {
    this.records = recordsIn(desk);
    this.snapshots = desk.store.kind<TableSnapshot>("table-session");
    this.rests = desk.store.kind<TableRest>("table-rest", { state: ({ deviceId }) => deviceId });
    this.closings = desk.store.kind<{ id: string; revision: number }>("table-closing");
  }

  private nameOf(deviceId: string): string {
    return this.desk.store.kind<DeviceRecord>("device").findByRef(deviceId, this.desk.restaurantId)?.record.name ?? "";
  }

  private open(): OpenTableRecord[] {
    return this.records.list(this.desk.restaurantId, { state: "OPEN" });
  }

  /** Money taken at the table pays its orders one after the other, as it does when the table is settled. */
  private perOrder({ orderIds, taken }: Pick<OpenTable, "orderIds" | "taken">): Record<string, number> {
    let left = taken;

    return Object.fromEntries(
      orderIds.map((orderId, index) => {
        const order = this.desk.kinds.orders.find(this.desk.restaurantId, orderId);
        const due = order ? order.total + order.tip : 0;
        const part = round2(index === orderIds.length - 1 ? left : Math.min(left, due));
        left = round2(left - part);
        return [orderId, part];
      }),
    );
  }

  private put(record: OpenTableRecord, snapshot: TableSnapshot["session"], customerPhone?: string): void {
    this.records.put(this.desk.restaurantId, record);
    this.snapshots.put(this.desk.restaurantId, {
      id: record.id,
      session: snapshot,
      ...(customerPhone ? { customerPhone } : {}),
    });
    openOrders.delete(this.desk);
  }

  private remove(record: OpenTableRecord): void {
    this.records.remove(this.desk.restaurantId, record.id);
    this.snapshots.remove(this.desk.restaurantId, record.id);
    openOrders.delete(this.desk);
  }

  private get mayCall(): boolean {
    return !this.desk.actor || this.desk.actor.can("view_customers");
  }

  /**
   * Gives a table to the till that goes on with it, without phone numbers where its staff may not see them. The same
   * copy is stored: later changes of the table are found by comparing with it.
   */
  private giveTo(record: OpenTableRecord, { session: whole, customerPhone }: Omit<TableSnapshot, "id">): void {
    const { mayCall } = this;
    this.put(
      record,
      mayCall ? withPhone(whole, customerPhone) : withoutPhones(whole),
      mayCall ? undefined : (phoneIn(whole) ?? customerPhone),
    );
  }

  private given = (record: OpenTableRecord) => ({ tableName: record.tableName, session: this.sessionOf(record) });

  private sessionOf = ({ id: snapshotId }: OpenTableRecord) =>
    this.snapshots.find(this.desk.restaurantId, snapshotId)?.session ?? {};

  /**
   * Has every till read again who serves which table. The tills named here also ask what has become of their own
   * tables.
   */
  private say(...deviceIds: string[]): void {
    this.desk.emit("table-hold:changed", { deviceIds });
  }

  /** Writes down what a till says of its tables, and answers with what it has to know of them. */
  tell({ deviceId, revision, tables, closed, known, givenUp, received }: ToldTables) {
    const { restaurantId } = this.desk;

    for (const restId of received) {
      const rest = this.rests.find(restaurantId, restId);
      if (rest) this.rests.put(restaurantId, { ...rest, rest: null, deviceId: "" });
    }

    for (const left of givenUp) this.giveUp(deviceId, left);

    for (const sessionId of closed) {
      const record = this.records.find(restaurantId, recordId(deviceId, sessionId));
      if (!record) continue;
      this.remove(record);
      this.say();
    }

    const closing = this.closings.find(restaurantId, deviceId)?.revision ?? 0;
    if (closed.length > 0 && revision > closing) this.closings.put(restaurantId, { id: deviceId, revision });
    const copied = tables.flatMap((table) => this.keep(deviceId, table, closing) ?? []);
    const takenOver = [
      ...this.records.list(restaurantId, { state: "TAKEN_OVER" }).filter((record) => record.deviceId === deviceId),
      ...copied,
    ];
    const yours = this.open().filter(
      (record) =>
        record.deviceId === deviceId &&
        !known.includes(record.sessionId) &&
        !tables.some(({ sessionId }) => sessionId === record.sessionId),
    );

    // The till has lost its storage and gets its tables back. Somebody else may be signed in there by now, who may not
    // see phone numbers.
    for (const record of yours) this.giveTo(record, this.snapshots.find(restaurantId, record.id) ?? { session: {} });
    const rests = this.rests.list(restaurantId, { state: deviceId });

    return {
      takenOver: takenOver.map((record) => ({
        sessionId: record.sessionId,
        by: this.nameOf(record.takenOverBy ?? record.deviceId),
        session: this.sessionOf(record),
        ...this.handledSince(record),
      })),
      yours: yours.map(this.given),
      rests: rests.map(({ deviceId: _to, ...rest }) => ({
        ...rest,
        rest: rest.rest && !this.mayCall ? withoutPhones(rest.rest) : rest.rest,
      })),
    };
  }

  /** The dishes that were still to be sent when this till lost the table, and that the next one has seen to. */
  private handledSince(lost: OpenTableRecord): { handled?: string[] } {
    const holder = this.holderOf(lost.sessionId);
    const waiting = holder ? unsentIn(this.sessionOf(holder)) : [];
    const handled = waiting && unsentIn(this.sessionOf(lost))?.filter((lineId) => !waiting.includes(lineId));
    return handled?.length ? { handled } : {};
  }

  private holderOf = (visit: string): OpenTableRecord | undefined =>
    this.open().find(({ sessionId, joinedIds }) => sessionId === visit || joinedIds.includes(visit));

  /** Keeps a table as its till tells it. Gives the record of another till that has the very same one. */
  private keep(
    deviceId: string,
    { session: snapshot, orderIds, taken, ...table }: OpenTable,
    closing: number,
  ): OpenTableRecord | undefined {
    const before = this.records.find(this.desk.restaurantId, recordId(deviceId, table.sessionId));
    if (before?.takenOverBy || (before && before.revision > table.revision)) return undefined;
    // An old call that arrives late: the guests may have left since, and their table would be open again.
    if (!before && table.revision < closing) return undefined;

    // A copied device begins with the tables of its original.
    const elsewhere = before
      ? undefined
      : this.open().find((record) => record.deviceId !== deviceId && record.sessionId === table.sessionId);

    if (elsewhere) return elsewhere;

    const heardAt = before?.heardAt ?? this.desk.now.toISOString();
    const grantedBy = this.grantors(deviceId, { ...table, heardAt }, snapshot);

    // Both tables are one now.
    for (const joinedId of table.joinedIds) {
      const joined = this.records.find(this.desk.restaurantId, recordId(deviceId, joinedId));
      if (joined && !joined.takenOverBy) this.remove(joined);
    }

    this.put(
      {
        ...table,
        id: recordId(deviceId, table.sessionId),
        deviceId,
        heardAt,
        taken: this.perOrder({ orderIds, taken }),
        ...(grantedBy.length > 0 ? { grantedBy } : {}),
      },
      snapshot,
      before && this.snapshots.find(this.desk.restaurantId, before.id)?.customerPhone,
    );
    if (!before || before.status !== table.status || before.tableId !== table.tableId) this.say();
    return undefined;
  }

  /** Those of the named who have really been at a till that had these guests. */
  private grantors(
    deviceId: string,
    { sessionId, joinedIds, heardAt }: Pick<OpenTableRecord, "sessionId" | "joinedIds" | "heardAt">,
    snapshot: TableSnapshot["session"],
  ): string[] {
    const named = namedIn(snapshot);
    if (named.length === 0) return [];

    const before = [sessionId, ...joinedIds].flatMap(
      (visit) => this.records.find(this.desk.restaurantId, recordId(deviceId, visit))?.grantedBy ?? [],
    );
    const since = seatedSince(this.desk, heardAt);

    return named.filter(
      (member) =>
        before.includes(member) || member === this.desk.actor?.id || this.desk.grantorHere(member, since) !== undefined,
    );
  }

  /**
   * Cash that a till took for a table with which another one goes on stays in its drawer. Below zero it is what the
   * till has told by itself since.
   */
  private countCash(deviceId: string, { taken }: Pick<OpenTableRecord, "taken">, cash: number): boolean {
    const order = Object.keys(taken)
      .map((orderId) => this.desk.kinds.orders.find(this.desk.restaurantId, orderId))
      .find((known) => known && isUnpaid(known));

    if (!order || cash === 0) return false;
    bookLeg(this.desk, order, { kind: "TABLE_PARTIAL", method: "CASH", amount: round2(cash), deviceId });
    return true;
  }

  /** What a guest has given of a part that is not paid yet is in no book: the next till tells the rest of it only. */
  private withCountedCash(from: OpenTableRecord, snapshot: TableSnapshot["session"]): TableSnapshot["session"] {
    const { guestPart } = cashOfPart.parse(snapshot);
    const cash = guestPart.legs.reduce((sum, { method, amount: given }) => sum + (method === "CASH" ? given : 0), 0);

    return this.countCash(from.deviceId, from, Math.max(0, cash - guestPart.counted))
      ? { ...snapshot, guestPart: { ...guestPart, counted: cash } }
      : snapshot;
  }

  private giveUp(deviceId: string, { id: restId, sessionId, tableName, rest }: ToldTables["givenUp"][number]): void {
    const { restaurantId } = this.desk;
    const own = this.records.find(restaurantId, recordId(deviceId, sessionId));
    if (own?.takenOverBy) this.remove(own);
    if (!rest || this.rests.find(restaurantId, restId)) return;

    const holder = this.holderOf(sessionId);
    // If no till has the table any more, this till settles it: the money is in its drawer.
    this.rests.put(restaurantId, { id: restId, sessionId, tableName, rest, deviceId: holder?.deviceId ?? deviceId });
    if (!holder) return;

    this.countCash(deviceId, holder, restWithCash.parse(rest).cash);
    this.say(holder.deviceId);
  }

  /** Another till goes on with a table. Asked again after a lost answer, it gets the same table. */
  take({ deviceId, fromDeviceId, tableId }: z.infer<typeof takeOver>) {
    const { restaurantId } = this.desk;
    const at = this.records
      .list(restaurantId)
      .filter((record) => record.deviceId === fromDeviceId && record.tableId === tableId);
    const from = at.find(({ takenOverBy }) => !takenOverBy);

    if (!from) {
      const own = at
        .flatMap(({ sessionId, takenOverBy }) =>
          takenOverBy === deviceId ? (this.records.find(restaurantId, recordId(deviceId, sessionId)) ?? []) : [],
        )
        .find(({ takenOverBy }) => !takenOverBy);

      if (!own) throw new ApiError(404, "TABLE_NOT_OPEN", "Cette table n'est plus ouverte sur l'autre caisse.");
      return this.given(own);
    }

    if (fromDeviceId === deviceId) {
      this.giveTo(from, this.snapshots.find(restaurantId, from.id) ?? { session: {} });
      return this.given(from);
    }

    // This till had the table before, and still shows it as it was then: it must hear that it lost the table before it
    // gets it back.
    if (this.records.find(restaurantId, recordId(deviceId, from.sessionId))?.takenOverBy)
      throw new ApiError(
        409,
        "TABLE_NOT_LEFT",
        "Cette caisse n'a pas encore rendu cette table. Réessayez dans un instant.",
      );

    const snapshot = this.snapshots.find(restaurantId, from.id) ?? { session: {} };
    this.records.put(restaurantId, { ...from, takenOverBy: deviceId });
    const own = { ...from, id: recordId(deviceId, from.sessionId), deviceId, revision: 0 };
    this.giveTo(own, { ...snapshot, session: this.withCountedCash(from, snapshot.session) });

    for (const rest of this.rests.list(restaurantId, { state: fromDeviceId })) {
      if (rest.sessionId === from.sessionId || from.joinedIds.includes(rest.sessionId))
        this.rests.put(restaurantId, { ...rest, deviceId });
    }

    // The new one too: where the answer is lost, it hears that the table is there.
    this.say(fromDeviceId, deviceId);
    return this.given(own);
  }

  /** The tables that are open on any till, as the floor plan shows them. */
  list() {
    return this.open().map(({ tableId, tableName, deviceId, status, covers, openedAt, left, taken }) => ({
      tableId,
      tableName,
      deviceId,
      deviceName: this.nameOf(deviceId),
      status,
      covers,
      openedAt,
      left,
      taken: round2(Object.values(taken).reduce((sum, part) => sum + part, 0)),
      orderIds: Object.keys(taken),
    }));
  }
}
