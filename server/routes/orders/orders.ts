/*
 * Connects the HTTP calls on orders to the functions that carry them out. A handler typically
 * builds a Desk for its call, passes it on with the ids from the path and the checked body, then
 * turns the resulting record into an answer through orderAnswer or orderAnswers. The record kinds
 * and the kitchen print claims are made once, when the routes are registered, and shared by all
 * calls, while a Desk belongs to one call. Routes marked "by content" name no fixed right, so
 * their handlers must check rights themselves before they read or write.
 */
import { z } from "zod";
import { isUnpaid } from "@/core/orders/orderActs";
import { CSV_TYPE } from "../../files/csv";
import type { Call, RouteFamily } from "../../kernel/api";
import { definedOnly } from "../../kernel/definedOnly";
import { ApiError } from "../../kernel/errors";
import { pageOf } from "../../kernel/paging";
import { Download } from "../../kernel/reader";
import { kinds, OPEN_ORDER_STATUSES, type OrderRecord } from "../../model";
import { changeOrder } from "../../orders/change";
import { startOrderClock } from "../../orders/clock";
import { createOrder } from "../../orders/create";
import { ordersCsv } from "../../orders/csv";
import { nameCustomer } from "../../orders/customer";
import { adjustmentPayment, adjustOrder, collectAdjustment, editItems, rewriteOrder } from "../../orders/edit";
import { moveOrder } from "../../orders/kitchen/kitchen";
import { KitchenPrints } from "../../orders/kitchen/kitchenPrints";
import { cancelLine, discountLine, discountOrder, fireLine, splitLine } from "../../orders/lines";
import { refundOrder, refundRequest } from "../../orders/money/refund";
import { findUnpaidOrders } from "../../orders/money/unpaid";
import { applyTableFormulas, totalOrder } from "../../orders/prices/totals";
import { itemsEdit, lineDiscount, newOrder, orderDiscount, orderEdit, quantity } from "../../orders/requests";
import { Desk } from "../../orders/rights/desk";
import { eachOrder, findOrders, type OrderSearch } from "../../orders/search";
import { closeSettledBill } from "../../orders/tables/tableBills";
import { orderAnswer, orderAnswers, traceAnswer } from "../../orders/wire";
import { businessSettings } from "../../settings/business";

/**
 * Most changes to orders share this list. The creation of an order also reads it directly, and
 * there one of the three rights is enough.
 */
const SELLS = { permission: ["process_payment", "manage_tables", "defer_payment"] } as const;

/**
 * The open statuses come from the model, so one added there is accepted here too; only the two
 * closing ones are written out.
 */
const orderStatus = z.enum([...OPEN_ORDER_STATUSES, "COMPLETED", "CANCELLED"]);

const text = (max: number) => z.string().trim().max(max);

/**
 * Reads "12.5" as 12.5, and gives undefined for a missing, blank or unreadable value. The blank
 * test is needed because Number("") is 0, which would turn an empty field into a real limit of
 * zero.
 */
const number = (value: string | undefined): number | undefined =>
  value === undefined || value.trim() === "" || !Number.isFinite(Number(value)) ? undefined : Number(value);

/**
 * Texts pass as they were sent. Only the two totals are converted, so an unreadable total sets no
 * limit instead of failing the request.
 */
const searchOf = (query: Readonly<Record<string, string | undefined>>): OrderSearch =>
  definedOnly({
    search: query.search,
    status: query.status,
    origin: query.origin,
    from: query.from,
    to: query.to,
    paymentMethod: query.paymentMethod,
    serviceMode: query.serviceMode,
    userId: query.userId,
    minTotal: number(query.minTotal),
    maxTotal: number(query.maxTotal),
  });

/** Orders from the till to the history: made, changed, sent to the kitchen, refunded, exported. */
export const orderRoutes: RouteFamily = (api, context) => {
  const { store, sessions } = context;
  const shared = kinds(store);
  // One instance serves all requests, so claim, release and done work on the same object.
  const prints = new KitchenPrints(store);
  const deskOf = (call: Parameters<typeof Desk.of>[0]) => Desk.of(call, context, shared);
  // Asks for no more than the restaurant id, because searchHistory has no whole call to give.
  const answers = ({ restaurantId }: Pick<Call, "restaurantId">, orders: readonly OrderRecord[]) =>
    orderAnswers({ store, kinds: shared, restaurantId }, orders);
  const answer = ({ restaurantId }: Pick<Call, "restaurantId">, order: OrderRecord) =>
    orderAnswer({ store, kinds: shared, restaurantId }, order);

  // The clock is handed over to run at start; registering the routes does not start it here.
  api.atStart(() => startOrderClock(context, shared));

  // ── Made and read ──

  api.post("/api/orders", { permission: "by content", body: newOrder }, (call) => {
    // Whoever is signed in when an offline sale is sent need not be who made it.
    if (!call.body.offlineCreatedAt && !SELLS.permission.some((right) => sessions.can(call.session, right)))
      call.require("process_payment");
    return { order: answer(call, createOrder(deskOf(call), call.body)) };
  });

  // Receives only the restaurant and the query, without a session, so it cannot check rights.
  // Whoever calls it must have done so first, as the order list below does.
  const searchHistory = api.question("history", ({ restaurantId, query }: Pick<Call, "restaurantId" | "query">) => {
    const found = findOrders(store, restaurantId, searchOf(query), pageOf(query, 30));
    return { ...found, orders: answers({ restaurantId }, found.orders) };
  });

  // The query picks one of three paths: unpaid orders first, then a text search, then an ordinary
  // page. Because unpaid is tested first, unpaid=true wins even when a status or a search text is
  // sent along.
  api.waiting(
    "GET",
    "/api/admin/orders",
    { permission: "by content" },
    async ({ restaurantId, query, require, session }) => {
      // Either right is enough here: view_history is asked for only when the session lacks
      // view_reports.
      if (query.unpaid === "true") {
        if (!sessions.can(session, "view_reports")) require("view_history");
        const owed = findUnpaidOrders(store, restaurantId, query);
        return { ...owed, orders: answers({ restaurantId }, owed.orders) };
      }

      // The open orders are everybody's work; the history is a right of its own.
      if (query.status !== "ACTIVE") require("view_history");
      // A text is looked for in all orders of all years.
      if (query.search?.trim()) return searchHistory({ restaurantId, query: { ...query } });

      // Reached without a search text, either for the open orders or by a member with
      // view_history. The page size of 30 is the same as in searchHistory; change both together,
      // or pages will differ in length once a text is typed.
      const found = findOrders(store, restaurantId, searchOf(query), pageOf(query, 30));
      return { ...found, orders: answers({ restaurantId }, found.orders) };
    },
  );

  // Uses the same filters as the list but no page, so the export covers all that eachOrder yields.
  // The day in the file name is the UTC day, for example commandes-2025-03-09.csv, whereas the
  // rows are given the restaurant's own time zone. The last argument tells ordersCsv whether this
  // session may see customers.
  api.longGet(
    "/api/admin/orders/export",
    { permission: "view_history" },
    ({ restaurantId, query, now, session }) =>
      new Download(
        `commandes-${now.toISOString().slice(0, 10)}.csv`,
        CSV_TYPE,
        ordersCsv(
          eachOrder(store, restaurantId, searchOf(query)),
          businessSettings(store, restaurantId).timeZone,
          sessions.can(session, "view_customers"),
        ),
      ),
  );

  api.get("/api/admin/orders/:id", { permission: "anybody" }, (call) => ({
    order: answer(call, deskOf(call).order(call.params.id)),
  }));

  api.get("/api/admin/orders/:id/trace", { permission: "view_activity_log" }, (call) => {
    // The id used for the traces is that of the order found through the desk, not the raw one from
    // the path.
    const order = deskOf(call).order(call.params.id);

    // Traces are listed by state, and for them the state is the order id.
    return {
      data: {
        entries: shared.traces
          .list(call.restaurantId, { state: order.id })
          .map((entry) => traceAnswer(shared, call.restaurantId, entry)),
      },
    };
  });

  // ── Changed ──

  api.patch("/api/orders/:id/items", { ...SELLS, body: itemsEdit }, (call) => ({
    order: answer(call, editItems(deskOf(call), call.params.id, call.body)),
  }));

  api.patch("/api/orders/:id/full-edit", { ...SELLS, body: orderEdit }, (call) => ({
    order: answer(call, rewriteOrder(deskOf(call), call.params.id, call.body)),
  }));

  // Takes the same body as the items route, but what adjustOrder returns besides the order is
  // spread next to it in the answer. A new field in that result therefore reaches the till without
  // a change here.
  api.patch("/api/orders/:id/adjust", { ...SELLS, body: itemsEdit }, (call) => {
    const { order, ...settlement } = adjustOrder(deskOf(call), call.params.id, call.body);
    return { order: answer(call, order), ...settlement };
  });

  // Asks for process_payment alone, whereas the adjustment itself is open to all of SELLS: a
  // member who may only manage tables can change the order but cannot collect the difference.
  api.post("/api/orders/:id/adjust/collect", { permission: "process_payment", body: adjustmentPayment }, (call) => {
    const { order, collected } = collectAdjustment(deskOf(call), call.params.id, call.body);
    return { order: answer(call, order), collected };
  });

  // A till that does not send printsItself counts as one that does not print. The answer passes on
  // isKitchenTold as fireLine reports it.
  api.patch(
    "/api/orders/:id/items/:itemId/fire",
    { ...SELLS, body: z.object({ printsItself: z.boolean().default(false) }) },
    (call) => {
      const { order, isKitchenTold } = fireLine(
        deskOf(call),
        call.params.id,
        call.params.itemId,
        call.body.printsItself,
      );

      return { order: answer(call, order), isKitchenTold };
    },
  );

  // The reason is trimmed and may be left out; cancelLine then gets an empty text, not undefined.
  // The answer also says whether the whole order was cancelled with the line.
  api.post(
    "/api/orders/:id/items/:itemId/cancel",
    { permission: "void_item", body: z.object({ quantity, reason: text(500).default("") }) },
    (call) => {
      const { order, orderCancelled } = cancelLine(
        deskOf(call),
        call.params.id,
        call.params.itemId,
        call.body.quantity,
        call.body.reason,
      );

      return { order: answer(call, order), orderCancelled };
    },
  );

  api.post(
    "/api/orders/:id/items/:itemId/split",
    {
      permission: "manage_tables",
      body: z.object({ quantity, toTable: text(200).nullish(), toTableId: text(200).nullish() }),
    },
    (call) => {
      const { toTable, toTableId } = call.body;
      // A table may be named by its name, its id, both or neither. Null is turned into undefined
      // first, so that definedOnly treats it like a field that was not sent.
      const target = definedOnly({ name: toTable ?? undefined, id: toTableId ?? undefined });
      const { order, sourceCancelled } = splitLine(
        deskOf(call),
        call.params.id,
        call.params.itemId,
        call.body.quantity,
        target,
      );

      return { order: answer(call, order), sourceCancelled };
    },
  );

  api.patch(
    "/api/orders/:id/items/:itemId/discount",
    { ...SELLS, body: z.object({ discount: lineDiscount.nullable(), quantity: quantity.nullish() }) },
    (call) => {
      // A null discount is a valid value and goes through as null, while a null quantity becomes
      // undefined. The itemId in the answer is the one discountLine returns, so a client should go
      // on with that one and not with the id it sent.
      const { order, itemId } = discountLine(
        deskOf(call),
        call.params.id,
        call.params.itemId,
        call.body.discount,
        call.body.quantity ?? undefined,
      );

      return { order: answer(call, order), itemId };
    },
  );

  // Differs from the plain discount route below only by the final true given to discountOrder. A
  // change to the body or the rights of one probably belongs in the other.
  api.patch(
    "/api/orders/:id/table-discount",
    { ...SELLS, body: z.object({ discount: orderDiscount.nullable() }) },
    (call) => ({
      order: answer(call, discountOrder(deskOf(call), call.params.id, call.body.discount, true)),
    }),
  );

  api.patch(
    "/api/orders/:id/discount",
    { ...SELLS, body: z.object({ discount: orderDiscount.nullable() }) },
    (call) => ({
      order: answer(call, discountOrder(deskOf(call), call.params.id, call.body.discount)),
    }),
  );

  api.patch(
    "/api/orders/:id/tip",
    { ...SELLS, body: z.object({ tip: z.number().min(0).max(1_000_000), tipUserId: text(200).nullish() }) },
    (call) => {
      const { tip, tipUserId } = call.body;
      // Runs on an order record to build the log entry, and records the new amount only, not who
      // receives the tip.
      const trace = ({ displayOrderNumber }: OrderRecord) => ({
        action: "TIP_CHANGED",
        label: `#${displayOrderNumber}`,
        detail: { amount: tip },
      });
      // Without a tipUserId the amount alone decides. On an order with a tip of 5 for member A,
      // sending 5 is no change, but sending 5 for member B is one.
      const isSame = (order: OrderRecord) => order.tip === tip && (!tipUserId || order.tipUserId === tipUserId);
      // A missing or empty tipUserId keeps the member already on the order, so this route can
      // replace that member but not remove them.
      const withTip = (order: OrderRecord) => ({ ...order, tip, ...(tipUserId ? { tipUserId } : {}) });

      return {
        order: answer(
          call,
          changeOrder(deskOf(call), call.params.id, { act: "tip", trace }, (order) =>
            isSame(order) ? order : withTip(order),
          ),
        ),
      };
    },
  );

  api.post(
    "/api/orders/:id/defer",
    { permission: "defer_payment", body: z.object({ reason: text(500).nullish(), customerName: text(200).nullish() }) },
    (call) => {
      const { reason, customerName } = call.body;
      const desk = deskOf(call);
      const trace = () => ({ action: "DEFERRED", ...(reason ? { label: reason } : {}) });
      // The order keeps the first 120 characters of the reason, while the trace above takes the
      // whole text, up to 500. A reason or customer name that was not sent leaves the order's own
      // fields as they were.
      const deferred = changeOrder(desk, call.params.id, { act: "defer", trace }, (order) => ({
        ...order,
        paymentDeferred: true,
        ...(reason ? { deferReason: reason.slice(0, 120) } : {}),
        ...(customerName ? { customerName } : {}),
      }));

      // Has to follow changeOrder, because it is given the order as it stands once payment is
      // deferred.
      closeSettledBill(desk, deferred);
      return { order: answer(call, deferred) };
    },
  );

  api.post(
    "/api/orders/formulas/reapply",
    {
      ...SELLS,
      body: z.object({ orderIds: z.array(z.string()).max(500), orderLevelDiscount: z.boolean().default(false) }),
    },
    (call) => {
      const desk = deskOf(call);
      // Repeated ids count once and unknown ones are dropped: a, a, x gives one order if x does
      // not exist.
      const known = [...new Set(call.body.orderIds)].flatMap((id) => shared.orders.find(call.restaurantId, id) ?? []);
      // Paid orders are left out of the repricing, and so of the answer: a client may get back
      // fewer orders than it asked for.
      const unpaid = known.filter(isUnpaid);
      // Pairs each result with its original by position, so applyTableFormulas has to return the
      // orders in the order it received them. A filter or sort in between would compare, and save,
      // the wrong ones.
      const orders = applyTableFormulas(desk, unpaid, call.body.orderLevelDiscount).map((changed, index) => {
        const before = unpaid[index] ?? changed;
        const after = totalOrder(desk, changed);

        // Writes only when the items or the total differ. An order whose total stays at 24 with
        // identical items is returned as it was, and changeOrder is not called. The comparison is
        // on JSON text, so the same fields in another sequence count as a difference.
        return JSON.stringify(after.items) === JSON.stringify(before.items) && after.total === before.total
          ? before
          : changeOrder(desk, before.id, { act: "reprice" }, () => after);
      });

      return { orders: answers(call, orders) };
    },
  );

  api.patch(
    "/api/admin/orders/:id/customer",
    { ...SELLS, body: z.object({ customerId: z.string().min(1) }) },
    (call) => {
      return { order: answer(call, nameCustomer(deskOf(call), call.params.id, call.body.customerId)) };
    },
  );

  // ── Given back ──

  api.post("/api/admin/orders/:id/refund", { permission: "refund", body: refundRequest }, (call) => {
    // As with adjust, all that refundOrder returns besides the order is spread into the answer.
    const { order, ...refund } = refundOrder(deskOf(call), call.params.id ?? "", call.body);
    return { order: answer(call, order), ...refund };
  });

  // ── Receipts ──

  api.post(
    "/api/admin/orders/:id/send-receipt",
    { permission: "reprint_receipt", body: z.object({ email: z.string().trim().pipe(z.email()) }) },
    (call) => {
      // The result is not used; the lookup comes first so that an error about the order itself
      // takes precedence over the one below.
      deskOf(call).order(call.params.id);
      // This back end runs inside the restaurant and has no mail server to hand a receipt to.
      throw new ApiError(409, "EMAIL_NOT_CONFIGURED", "L'envoi d'e-mails n'est pas configuré sur ce serveur.");
    },
  );

  api.post(
    "/api/admin/orders/:id/receipt-print",
    { permission: "anybody", body: z.object({ kind: text(100).nullish(), printerPath: text(500).nullish() }) },
    (call) => {
      const desk = deskOf(call);
      const order = desk.order(call.params.id);
      // Nothing is printed here: the call only records that a receipt was printed, with the kind
      // and printer if they were sent.
      desk.trace("RECEIPT_PRINTED", order, {
        label: `#${order.displayOrderNumber}`,
        detail: definedOnly({ kind: call.body.kind ?? undefined, printer: call.body.printerPath ?? undefined }),
      });
      return { ok: true };
    },
  );

  // ── The kitchen ──

  api.get("/api/admin/kds/active", { permission: "anybody" }, ({ restaurantId }) => ({
    orders: answers({ restaurantId }, shared.orders.list(restaurantId, { state: OPEN_ORDER_STATUSES })).map(
      (order) => ({
        ...order,
        ...(order.kioskId || order.kioskName
          ? { kiosk: { id: order.kioskId ?? null, name: order.kioskName ?? null } }
          : {}),
      }),
    ),
  }));

  // The statuses are limited to the known ones. A null from reaches moveOrder as undefined, the
  // same as when it is left out.
  api.put(
    "/api/admin/kds/:id/status",
    { ...SELLS, body: z.object({ status: orderStatus, from: orderStatus.nullish() }) },
    (call) => ({
      order: answer(call, moveOrder(deskOf(call), call.params.id, call.body.status, call.body.from ?? undefined)),
    }),
  );

  api.post(
    "/api/orders/:id/kitchen-print-claim",
    { ...SELLS, body: z.object({ token: text(100).optional() }) },
    (call) => {
      const desk = deskOf(call);
      // The order is looked up first and its own id is claimed, so the claim is never made on an
      // unchecked path value.
      return { data: prints.claim(desk, desk.order(call.params.id).id, call.body.token) };
    },
  );

  api.delete("/api/orders/:id/kitchen-print-claim", { permission: "anybody" }, (call) => {
    // This body has no schema, so it is read raw and may be absent; the token is then undefined.
    // The type given here is a cast and checks nothing at run time.
    const { token } = (call.request.body ?? {}) as { token?: string };
    // Unlike claim and done, this does not look the order up first; the id goes on as it came.
    prints.release(deskOf(call), call.params.id ?? "", token);
    return { ok: true };
  });

  api.post("/api/orders/:id/kitchen-print-done", SELLS, (call) => {
    const desk = deskOf(call);
    prints.done(desk, desk.order(call.params.id).id);
    return { ok: true };
  });
};
