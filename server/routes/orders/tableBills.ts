/*
 * Lets tills list the waiters' bills, change them and settle them. Handlers build a TableBills on
 * the Desk of the call, fetch the bill by its id, and pass it to a method or save a changed copy.
 * Nearly all of them answer with the bill in the form that answer gives it.
 */
import { z } from "zod";
import type { Call, RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import { Desk } from "../../orders/rights/desk";
import { billEvent, draftLine, TableBills } from "../../orders/tables/tableBills";

const BILLS = "/api/admin/table-bills";
const SERVES = { permission: ["manage_tables", "process_payment"] } as const;

/** The tables of the waiters' app, as tills read them and tell of them. */
export const tableBillRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const billsOf = (call: Call) => new TableBills(Desk.of(call, context, shared));

  api.get(BILLS, { permission: "anybody" }, (call) => {
    // A status other than these two is treated as none instead of being refused, and only the
    // exact text "true" includes empty bills.
    const { status, includeEmpty } = call.query;

    return {
      data: {
        bills: billsOf(call).list(
          status === "OPEN" || status === "BILL_REQUESTED" ? status : undefined,
          includeEmpty === "true",
        ),
      },
    };
  });

  // The lines sent replace the whole draft, so a till must send all of them each time; an empty
  // list clears it.
  api.post(`${BILLS}/:id/draft`, { ...SERVES, body: z.object({ lines: z.array(draftLine).max(100) }) }, (call) => {
    const bills = billsOf(call);
    const bill = bills.get(call.params.id);
    return { data: { bill: bills.answer(bills.save({ ...bill, draft: call.body.lines })) } };
  });

  api.post(
    `${BILLS}/:id/attach-orders`,
    { ...SERVES, body: z.object({ orderIds: z.array(z.string().min(1).max(200)).max(500) }) },
    (call) => {
      const bills = billsOf(call);
      return { data: { bill: bills.answer(bills.attach(bills.get(call.params.id), call.body.orderIds)) } };
    },
  );

  api.post(`${BILLS}/:id/events`, { ...SERVES, body: billEvent }, (call) => {
    const bills = billsOf(call);
    return { data: { bill: bills.answer(bills.record(bills.get(call.params.id), call.body)) } };
  });

  api.post(
    `${BILLS}/:id/register-payments`,
    { ...SERVES, body: z.object({ paidAmount: z.number().min(0).max(1_000_000) }) },
    (call) => {
      const bills = billsOf(call);

      // The amount is the new total, not an addition: sending 20 and then 50 leaves 50. Repeating
      // a call therefore does no harm.
      return {
        data: {
          bill: bills.answer(bills.save({ ...bills.get(call.params.id), registeredAmount: call.body.paidAmount })),
        },
      };
    },
  );

  api.post(`${BILLS}/:id/request`, SERVES, (call) => {
    const bills = billsOf(call);
    const bill = bills.get(call.params.id);

    // Asking again keeps the time of the first request, so a bill requested at 20:10 and again at
    // 20:25 still shows 20:10.
    return {
      data: {
        bill: bills.answer(
          bills.save({
            ...bill,
            status: "BILL_REQUESTED",
            billRequestedAt: bill.billRequestedAt ?? call.now.toISOString(),
          }),
        ),
      },
    };
  });

  api.post(`${BILLS}/:id/reopen`, SERVES, (call) => {
    const bills = billsOf(call);

    // The time is cleared along with the status; otherwise the next request would keep the old
    // one.
    return {
      data: { bill: bills.answer(bills.save({ ...bills.get(call.params.id), status: "OPEN", billRequestedAt: null })) },
    };
  });

  api.post(
    `${BILLS}/:id/relocate`,
    { permission: "manage_tables", body: z.object({ toTableId: z.string().min(1).max(200) }) },
    (call) => {
      const bills = billsOf(call);
      return { data: { bill: bills.answer(bills.relocate(bills.get(call.params.id), call.body.toTableId)) } };
    },
  );

  // Closing a bill takes process_payment; managing tables is not enough here. The answer carries
  // no bill.
  api.post(`${BILLS}/:id/settle`, { permission: "process_payment" }, (call) => {
    const bills = billsOf(call);
    bills.settle(bills.get(call.params.id));
    return { message: "ok" };
  });
};
