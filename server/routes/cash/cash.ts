/*
 * Serves the cash drawer of the tills: opening and closing a session, counting it, cash movements,
 * manual drawer openings, and reports or closings over a longer period. The schemas at the top
 * check and normalise what comes in; a handler then puts the call behind a Desk, usually sets a
 * Till on it, and leaves the figures to that Till or to the period and control functions. A
 * session is looked up first and then passed to the step that closes it, reads its figures or
 * lists its movements. Where the right needed depends on the body, the handler checks it itself.
 */
import { z } from "zod";
import { Z_LEVELS } from "@/core/cash/reports";
import { cashControls, deferredSummary } from "../../cash/controls";
import { freezePeriod, periodReport } from "../../cash/periods";
import { Till } from "../../cash/till";
import type { Call, ReadingCall, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { wholeNumber } from "../../kernel/paging";
import { kinds as sharedKinds } from "../../model";
import { OFFLINE_REVIEW } from "../../orders/offline";
import { Desk } from "../../orders/rights/desk";

/**
 * Coerced through Number before the range is checked, so "12.50" passes as 12.5 and null counts as
 * 0. A missing field becomes NaN and is refused.
 */
const amount = z.coerce.number().min(0).max(10_000_000);
const deviceId = z.string().min(1).max(200);
const text = z.string().max(500);
/**
 * Any offset is accepted but one form is kept: 10:00:00+02:00 becomes 08:00:00.000Z of the same
 * day. Times in that form sort correctly as plain text.
 */
const moment = z.iso.datetime({ offset: true }).transform((time) => new Date(time).toISOString());

const opening = z.object({ openingFloat: amount, deviceId });
/**
 * The session may be named by its id, by its opening time or by neither; both fields may also be
 * null.
 */
const closing = z.object({ closingFloat: amount, openedAt: z.string().nullish(), sessionId: z.string().nullish() });
/**
 * The direction is carried by type alone, which is why the amount must be above 0 here, while a
 * float may be exactly 0.
 */
const movement = z.object({
  id: z.uuid().optional(),
  type: z.enum(["IN", "OUT"]),
  amount: amount.gt(0),
  reason: z.string().trim().min(1).max(200),
  deviceId,
  createdAt: moment.optional(),
  /** Who made it: not always whoever is signed in when it is sent. */
  userId: z.string().max(200).optional(),
  sessionOpenedAt: moment.optional(),
});
/**
 * The source is free text, and only the value MANUAL changes what the route asks for.
 */
const drawerOpening = z.object({
  reason: text,
  orderId: z.string().max(200).nullish(),
  source: z.string().max(50),
  printerPath: text.nullish(),
});
/**
 * Shared by the report and the closing, so both accept the same periods. SESSION is excluded
 * because a session is closed through its own route. Both ends are already in UTC when they are
 * compared, and two equal ends pass.
 */
const period = z
  .object({ level: z.enum(Z_LEVELS).exclude(["SESSION"]), from: moment, to: moment })
  .refine(({ from, to }) => Date.parse(from) <= Date.parse(to), { path: ["to"], message: "La fin précède le début" });

const MAX_CLOSURES = 200;
/**
 * Enough for a whole leap year.
 */
const MAX_JOURNAL_DAYS = 366;

/** The drawer of each till: its sessions, movements and closings. */
export const cashRoutes: RouteFamily = (api, context) => {
  const kinds = sharedKinds(context.store);
  // A Desk stands for the caller of one request, so it is made anew for each call, while kinds is
  // built once when the routes are registered.
  const deskOf = (call: ReadingCall) => Desk.of(call, context, kinds);
  const tillOf = (call: Call) => new Till(deskOf(call));

  // A session tied to till A opens A with the rights of the route alone; naming till B in the body
  // asks for close_cash_session as well. A session without a device id is not held to that
  // comparison.
  api.post("/api/admin/cash/open", { permission: ["process_payment", "close_cash_session"], body: opening }, (call) => {
    // The drawer is counted where it stands. Whoever closes tills may account for any of them.
    if (call.session.deviceId !== undefined && call.session.deviceId !== call.body.deviceId)
      call.require("close_cash_session");
    const { id, openedAt, openingFloat } = tillOf(call).open(call.body.deviceId, call.body.openingFloat);
    return { sessionId: id, openedAt, openingFloat };
  });

  api.get("/api/admin/cash/current-session", { permission: "anybody" }, (call) => {
    const till = tillOf(call);
    const deviceId = call.query.deviceId ?? "";
    const session = till.openSession(deviceId);
    if (session)
      return { session: { sessionId: session.id, openingFloat: session.openingFloat, openedAt: session.openedAt } };
    // Asked only when no session is open, so that the till can tell a drawer closed from another
    // place from one that was not opened.
    return { session: null, closedElsewhere: till.closedElsewhere(deviceId) };
  });

  api.get("/api/admin/cash/open-tills", { permission: ["close_cash_session", "view_reports"] }, (call) => ({
    tills: tillOf(call).openTills(),
  }));

  api.post("/api/admin/cash/close", { permission: "close_cash_session", body: closing }, (call) => {
    const till = tillOf(call);
    const { closingFloat, sessionId, openedAt } = call.body;
    // The body may hold null where the lookup takes undefined, so both are brought to undefined
    // first. The session is found before the close begins, and the closing float is the amount
    // counted by hand.
    return { zReport: till.close(till.session(sessionId ?? undefined, openedAt ?? undefined), closingFloat) };
  });

  // Everybody who sells may count the drawer; only its closing is kept for some.
  api.get(
    "/api/admin/cash/x-report",
    { permission: ["view_reports", "close_cash_session", "view_history"] },
    (call) => {
      const till = tillOf(call);
      const session = till.session(call.query.sessionId, call.query.openedAt);

      // This reads the drawer without calling close, so the session can be counted again later.
      // The figures are spread last: a field of theirs with the same name as one above would win.
      return {
        xReport: {
          reportedAt: call.now.toISOString(),
          openedAt: session.openedAt,
          openingFloat: session.openingFloat,
          ...till.figures(session),
        },
      };
    },
  );

  api.get("/api/admin/cash/movements", { permission: ["cash_movements", "view_history", "view_reports"] }, (call) => {
    const till = tillOf(call);
    // A session can be named here only by its opening time; the place of the id is left undefined.
    return { movements: till.movements(till.session(undefined, call.query.openedAt)) };
  });

  api.post("/api/admin/cash/movements", { permission: "by content", body: movement }, (call) => {
    // Two people may be involved: the sender is signed in on this call, the maker is the one named
    // in the body. The right to move cash is asked of the maker, so a sender without it can still
    // pass on a movement that the maker was entitled to.
    const sender = deskOf(call);
    const maker = sender.as(call.body.userId);
    maker.require("cash_movements");
    // The Till is built on the maker's Desk, not through tillOf, so that the movement is recorded
    // under the maker and not under the sender.
    const recorded = new Till(maker).move(call.body);

    // Nobody moves cash in a colleague's name without the manager hearing of it, unless both could do it here.
    const isUsual = sender.actor?.can("cash_movements") && maker.actor && sender.grantorHere(maker.actor.id);

    // Compared by identity, which relies on as() handing back the same Desk when nobody else is
    // named. The remark counts only money that left: an OUT of 50 shows the recorded 50, an IN of
    // 50 shows 0. The movement is recorded before this point, and the remark does not hold it
    // back.
    if (maker !== sender && !isUsual) {
      sender.trace(OFFLINE_REVIEW, null, {
        detail: {
          remarks: [
            {
              text: "Mouvement de caisse envoyé pour un collègue",
              about: maker.actor?.name,
              amount: call.body.type === "OUT" ? recorded.amount : 0,
            },
          ],
        },
      });
    }

    return { movement: recorded };
  });

  // A till asks before it opens the drawer by hand. After a payment it is open by now: refusing the note would only
  // lose its trace.
  api.post("/api/admin/cash/drawer-open", { permission: "by content", body: drawerOpening }, (call) => {
    const { reason, orderId, source, printerPath } = call.body;
    if (source === "MANUAL") call.require("open_drawer");
    // The trace is tied to the order when there is one and stands alone otherwise. An absent
    // printer path is left out of the detail instead of being stored as null.
    deskOf(call).trace("CASH_DRAWER_OPENED", orderId ? { id: orderId } : null, {
      detail: { reason, drawerSource: source, ...(printerPath ? { printerPath } : {}) },
    });
    return { ok: true };
  });

  api.longGet("/api/admin/cash/report", { permission: "view_reports" }, (call) => {
    // The query calls the level zLevel, the schema calls it level. Setting it after the spread
    // means that a level given directly in the query is ignored, and a missing zLevel fails the
    // check.
    const asked = period.safeParse({ ...call.query, level: call.query.zLevel });
    if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
    return { report: periodReport(deskOf(call), asked.data) };
  });

  // Takes the same fields as the report, but from the body and with the level under its own name.
  api.post("/api/admin/cash/z-closures", { permission: "close_cash_session", body: period }, (call) =>
    freezePeriod(deskOf(call), call.body),
  );

  api.get("/api/admin/cash/closures", { permission: "view_reports" }, (call) => {
    const { level, limit } = call.query;
    // Closures are filtered by level through their state. Without a level they are listed whatever
    // their level; the limit has 30 as its fallback and MAX_CLOSURES as its cap.
    const closures = tillOf(call).kinds.closures.list(call.restaurantId, {
      ...(level ? { state: level } : {}),
      order: "newest",
      limit: wholeNumber(limit, 30, MAX_CLOSURES),
    });

    // The report stored with the closure is sent, not one computed again from today's data.
    return { data: closures.map((closure) => closure.report) };
  });

  api.post("/api/admin/cash/closures/:closureId/reprint", { permission: "view_reports" }, (call) => {
    const { report } = tillOf(call).kinds.closures.get(call.restaurantId, call.params.closureId ?? "");
    // A reprint hands out the stored report unchanged, but leaves a trace naming the Z number and
    // the closure.
    deskOf(call).trace("Z_REPRINT", null, { label: `Z #${report.zNumber}`, detail: { closureId: report.closureId } });
    return { report };
  });

  // Covers 1 day unless the query asks for more, up to MAX_JOURNAL_DAYS.
  api.longGet("/api/admin/cash/controls", { permission: ["view_reports", "view_history"] }, (call) =>
    cashControls(deskOf(call), wholeNumber(call.query.days, 1, MAX_JOURNAL_DAYS)),
  );

  api.longGet("/api/admin/cash/deferred", { permission: ["view_reports", "view_history"] }, (call) =>
    deferredSummary(deskOf(call)),
  );
};
