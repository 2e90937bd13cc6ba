/*
 * Runs the drawer of each till from the counted opening float to the sealed closing report.
 * Payments and movements point to a session by its id, or wait under a `waitingFor` state until a
 * session takes them over. Opening takes what waits for that till or for no till in particular;
 * closing takes what waits for the tills `givenUpTills` names. Closing then works out the figures,
 * adds them to the grand total, seals and stores the report, and only after that marks the session
 * closed.
 */
import { randomUUID } from "node:crypto";
import type { ClosedElsewhere } from "@/core/cash/cashService";
import type { OpenTill } from "@/core/cash/openTills";
import type { CashMovementType } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import { sealClosing } from "../fiscal/chain";
import { closeFinishedDays } from "../fiscal/closings";
import { addToGrandTotal } from "../fiscal/grandTotal";
import { sealClosure } from "../fiscal/journal";
import { ApiError, notFound } from "../kernel/errors";
import type { PaymentRecord } from "../model";
import type { DeviceRecord } from "../model/devices";
import { businessDate } from "../orders/numbers";
import type { Desk } from "../orders/rights/desk";
import { givenUpTills, openSessionOf } from "./belonging";
import { cashFigures, withAdvances } from "./figures";
import {
  ANY_TILL,
  cashKinds,
  type CashFigures,
  type CashKinds,
  type CashMovementRecord,
  type CashSessionRecord,
  type ClosureReport,
  type ReportMovement,
  waitingFor,
} from "./records";

const asReportMovement = ({ id, type, amount, reason, createdAt, late }: CashMovementRecord): ReportMovement => ({
  id,
  type,
  amount,
  reason,
  createdAt,
  ...(late ? { late } : {}),
});

export interface NewMovement {
  /**
   * Chosen by the sender, so that sending it again finds the movement that is already booked.
   */
  id?: string;
  type: CashMovementType;
  amount: number;
  reason: string;
  deviceId: string;
  /**
   * Counts only when it is earlier than the desk's own time; otherwise that time is used.
   */
  createdAt?: string;
  /** When the session was opened in which the till made it. */
  sessionOpenedAt?: string;
}

/** The cash sessions of a restaurant's tills: one open session a device. */
export class Till {
  readonly kinds: CashKinds;

  constructor(private readonly desk: Desk) {
    this.kinds = cashKinds(desk.store);
  }

  openSession(deviceId: string): CashSessionRecord | undefined {
    return openSessionOf(this.desk.store, this.desk.restaurantId, deviceId);
  }

  /** By its id, or by its opening time, which is all that some screens keep of it. */
  session(id: string | undefined, openedAt: string | undefined): CashSessionRecord {
    const { restaurantId } = this.desk;
    const byId = id ? this.kinds.sessions.find(restaurantId, id) : undefined;
    if (byId) return byId;

    // An id that finds nothing is no error yet: the opening time is tried next, and only when both
    // fail is the session not found.
    const byOpening = openedAt ? this.kinds.sessions.findByRef(openedAt, restaurantId)?.record : undefined;
    if (!byOpening) throw notFound("Session de caisse");
    return byOpening;
  }

  open(deviceId: string, openingFloat: number): CashSessionRecord {
    const { restaurantId, now } = this.desk;
    if (this.openSession(deviceId))
      throw new ApiError(409, "CASH_SESSION_OPEN", "Une session de caisse est déjà ouverte sur cet appareil");

    // The opening time is the `ref` by which a session is found again, so it must be unique in the
    // restaurant. If 10:00:00.000 and 10:00:00.001 are taken, this one opens at 10:00:00.002.
    let opening = now;
    while (this.kinds.sessions.findByRef(opening.toISOString(), restaurantId))
      opening = new Date(opening.getTime() + 1);
    const session = this.kinds.sessions.create(restaurantId, {
      deviceId,
      openedAt: opening.toISOString(),
      openingFloat: round2(openingFloat),
      openedBy: this.desk.actor?.id ?? "",
    });

    // Stored under the device's id rather than the session's, which is how `close` removes it
    // again.
    this.kinds.openSessions.put(restaurantId, { id: deviceId, sessionId: session.id });
    // Needs the id of the stored session. Payments of no till in particular go to whichever till
    // opens first, and have left the waiting state when the next one opens.
    this.takeWaiting(session, [deviceId, ANY_TILL]);
    this.desk.trace("CASH_OPEN", null, { detail: { amount: session.openingFloat, deviceId } });
    return session;
  }

  /**
   * Whatever was booked between two sessions, or recorded offline and sent after a closing, must be in a report too: it
   * is in that of the next session, because the closing before is frozen. Its cash is `late`: it is in the opening
   * float.
   */
  private takeWaiting(session: CashSessionRecord, tills: readonly string[]): void {
    if (tills.length === 0) return;

    const { restaurantId } = this.desk;
    const state = tills.map(waitingFor);
    // The new `sessionId` is also the state these records are listed by, so a payment or movement
    // that was taken stops waiting and is not taken twice.
    for (const payment of this.kinds.sessionPayments.list(restaurantId, { state }))
      this.kinds.sessionPayments.put(restaurantId, { ...payment, sessionId: session.id, late: true });
    for (const movement of this.kinds.movements.list(restaurantId, { state }))
      this.kinds.movements.put(restaurantId, { ...movement, sessionId: session.id, late: true });
  }

  private nameOf(deviceId: string): string {
    // An empty name falls back to the device id too, not just a missing one.
    return (
      this.desk.store.kind<DeviceRecord>("device").findByRef(deviceId, this.desk.restaurantId)?.record.name || deviceId
    );
  }

  /** Every till whose drawer is still to be counted, the one that was opened first before the others. */
  openTills(): OpenTill[] {
    const { restaurantId, store } = this.desk;
    const devices = store.kind<DeviceRecord>("device");

    // An entry whose session cannot be found is dropped instead of failing the whole list.
    return this.kinds.openSessions
      .list(restaurantId)
      .flatMap(({ sessionId }) => this.kinds.sessions.find(restaurantId, sessionId) ?? [])
      .map(({ id, deviceId, openedAt, openedBy, openingFloat }) => ({
        sessionId: id,
        deviceId,
        name: this.nameOf(deviceId),
        openedAt,
        openedBy: this.desk.nameOf(openedBy) ?? null,
        openingFloat,
        heardAt: devices.findByRef(deviceId, restaurantId)?.record.lastHeartbeat ?? null,
      }))
      .sort((a, b) => a.openedAt.localeCompare(b.openedAt));
  }

  /** What a till is told whose drawer was counted without it. */
  closedElsewhere(deviceId: string): ClosedElsewhere | undefined {
    // Only the newest session is looked at: once the till has opened another, that one has no
    // `closedFrom` and there is nothing left to tell.
    const [last] = this.kinds.sessions.list(this.desk.restaurantId, { state: deviceId, order: "newest", limit: 1 });
    if (!last?.closedFrom || !last.closedAt) return undefined;

    return {
      openedAt: last.openedAt,
      closedAt: last.closedAt,
      by: this.desk.nameOf(last.closedBy) ?? null,
      from: this.nameOf(last.closedFrom),
    };
  }

  /** Cash in or out by hand. The same id sent again is the same movement. */
  move({ id, type, amount, reason, deviceId, createdAt, sessionOpenedAt }: NewMovement): ReportMovement {
    const { restaurantId, now } = this.desk;
    // Comes before anything is written, and gives back the movement as first booked, even if the
    // amount sent this time differs.
    const known = id ? this.kinds.movements.find(restaurantId, id) : undefined;
    if (known) return asReportMovement(known);

    // A till whose clock runs ahead would otherwise sort its movements after everything that follows.
    const made = createdAt && Date.parse(createdAt) < now.getTime() ? new Date(createdAt) : now;
    const session = this.openSession(deviceId);
    // A movement made in the session opened at 08:00 but sent when the one of 12:00 is open goes
    // into the latter as late, because the float counted at 12:00 already reflects it. Without an
    // open session it waits with a null `sessionId`, and `takeWaiting` marks it late.
    const isLate = session !== undefined && sessionOpenedAt !== undefined && sessionOpenedAt !== session.openedAt;
    const movement = this.kinds.movements.create(restaurantId, {
      ...(id ? { id } : {}),
      type,
      amount: round2(amount),
      reason,
      createdAt: made.toISOString(),
      deviceId,
      userId: this.desk.actor?.id ?? "",
      sessionId: session?.id ?? null,
      ...(isLate ? { late: true as const } : {}),
    });

    this.desk.trace("CASH_MOVEMENT", null, { detail: { amount: movement.amount, type, reason } });
    return asReportMovement(movement);
  }

  /** The payments of a session, and those whose cash was in its drawer before it was opened. */
  private legs({ id }: CashSessionRecord): { legs: PaymentRecord[]; late: ReadonlySet<PaymentRecord> } {
    // Holds the very same objects as `legs`, so a payment is looked up in it by identity, not by
    // id.
    const late = new Set<PaymentRecord>();
    const legs = this.kinds.sessionPayments.list(this.desk.restaurantId, { state: id }).flatMap((payment) => {
      const leg = this.desk.kinds.payments.find(this.desk.restaurantId, payment.id);
      if (!leg) return [];
      if (payment.late) late.add(leg);
      return leg;
    });

    return { legs, late };
  }

  private ownMovements(session: CashSessionRecord): ReportMovement[] {
    return this.kinds.movements.list(this.desk.restaurantId, { state: session.id }).map(asReportMovement);
  }

  /**
   * What was booked by hand, plus what `withAdvances` makes of the session's payments; `figures`
   * passes on the booked movements alone, beside the payments.
   */
  movements(session: CashSessionRecord): ReportMovement[] {
    return withAdvances(this.ownMovements(session), this.legs(session).legs);
  }

  /**
   * Worked out anew on every call, so the numbers of an open session move with each booking until
   * `close` freezes them.
   */
  figures(session: CashSessionRecord): CashFigures {
    return cashFigures({
      ...this.legs(session),
      movements: this.ownMovements(session),
      openingFloat: session.openingFloat,
      orderOf: (id) => this.desk.kinds.orders.find(this.desk.restaurantId, id),
    });
  }

  /** Closes the session and freezes its report. Asked again, it gives the report of the first time. */
  close(session: CashSessionRecord, closingFloat: number): ClosureReport {
    const { restaurantId, store, now } = this.desk;
    // Looks at the record passed in, so it must be the session as stored now: a copy read before
    // the closing has no `closureId` and would be closed a second time.
    if (session.closureId) return this.kinds.closures.get(restaurantId, session.closureId).report;

    const closedAt = now.toISOString();
    // Must come before the figures, or the money taken over here would belong to this session
    // without being in its report.
    this.takeWaiting(session, givenUpTills(store, restaurantId));
    const figures = this.figures(session);
    // The total's own `lastUpdatedAt` is left out, and the closing time goes into the report as
    // `at` instead.
    const { lastUpdatedAt: _at, ...total } = addToGrandTotal(store, restaurantId, figures, closedAt);
    // Made up front because the report carries the id of its own closure and is sealed before that
    // closure is stored.
    const closureId = randomUUID();
    // The number is drawn only past the early return, so asking again uses up none. The period
    // follows the opening: a session opened in the evening and closed after midnight is dated by
    // its evening. With 250 expected and 248.50 counted, `cashDifference` is -1.50, so missing
    // cash is negative.
    const report: ClosureReport = sealClosing(store, restaurantId, {
      type: "Z" as const,
      closureId,
      zLevel: "SESSION" as const,
      zNumber: store.next(restaurantId, "z:SESSION"),
      periodKey: businessDate(this.desk, new Date(session.openedAt)),
      generatedAt: closedAt,
      from: session.openedAt,
      to: closedAt,
      openedAt: session.openedAt,
      closedAt,
      openingFloat: session.openingFloat,
      closingFloat: round2(closingFloat),
      cashDifference: round2(closingFloat - figures.expectedCash),
      ...figures,
      grandTotal: { ...total, at: closedAt },
    });
    const closure = this.kinds.closures.put(restaurantId, {
      id: closureId,
      level: "SESSION",
      at: closedAt,
      deviceId: session.deviceId,
      report,
    });

    sealClosure(store, restaurantId, "cash-closure", closure, `Z ${report.zNumber}`);
    // Runs when this closure is stored and sealed, but while the session is not yet marked closed
    // and its `openSessions` entry still stands.
    closeFinishedDays(this.desk);
    const { actor, deviceId: closedFrom } = this.desk;
    // A desk without a device counts as the till's own, so `closedFrom` stays unset and
    // `closedElsewhere` reports nothing.
    const isElsewhere = closedFrom !== undefined && closedFrom !== session.deviceId;
    // Writing `closureId` is what makes a repeated `close` return the stored report.
    this.kinds.sessions.put(restaurantId, {
      ...session,
      closedAt,
      closureId,
      ...(actor ? { closedBy: actor.id } : {}),
      ...(isElsewhere ? { closedFrom } : {}),
    });
    this.kinds.openSessions.remove(restaurantId, session.deviceId);
    this.desk.trace("Z_CLOSING", null, {
      label: `Z #${report.zNumber}${isElsewhere ? ` · ${this.nameOf(session.deviceId)}` : ""}`,
      detail: { amount: report.totalRevenue, closureId },
    });
    // Names the till whose drawer was counted, not the one on which it was closed.
    if (isElsewhere) this.desk.emit("cash:closed", { deviceId: session.deviceId });
    return report;
  }
}
