/*
 * Serves the customer records: search, creation, changes, consent, anonymisation, past orders and
 * exports. A handler makes a Customers for the restaurant and the moment of its call, over record
 * kinds shared by all calls. Customers sent to a screen pass through shown, while the two exports
 * write the stored fields out. Paging is done here from the query, and the exports skip it.
 */
import { z } from "zod";
import { Customers, customerChanges, newCustomer } from "../customers/customers";
import { countOrdersOf, ordersOf } from "../customers/ordersOf";
import type { Call, RouteFamily } from "../kernel/api";
import { kinds, phoneDigits } from "../model";
import { csvRow } from "../orders/csv";
import { isPaid } from "../orders/money";
import { orderAnswer } from "../orders/wire";

/**
 * Caps the page size of both the customer list and a customer's orders.
 */
const MAX_PAGE = 500;
const MAX_REMINDERS = 50;

/**
 * Reads a whole number of at least 1 from the query. Absent or unreadable text gives NaN, which
 * fails the comparison and so takes the fallback, as do 0 and -3. "2.9" gives 2, and "9999" with a
 * maximum of 500 gives 500. The fallback itself is not capped.
 */
const whole = (value: string | undefined, fallback: number, most = Number.MAX_SAFE_INTEGER): number => {
  const number = Math.floor(Number(value));
  return number >= 1 ? Math.min(number, most) : fallback;
};

/**
 * The order must match the cells built in the CSV export, eleven on each side; nothing ties the
 * two lists together.
 */
const CSV_COLUMNS = ["Nom", "Téléphone", "E-mail", "Adresse", "Complément", "Code postal", "Ville", "Commandes", "Dépensé", "Consentement", "Client depuis"];

/** The restaurant's customers. */
export const customerRoutes: RouteFamily = (api, { store }) => {
  const shared = kinds(store);
  const customersOf = ({ restaurantId, now }: Pick<Call, "restaurantId" | "now">) => new Customers(store, shared, restaurantId, now);

  api.get("/api/admin/customers", { permission: "view_customers" }, (call) => {
    const { search, source, ...paging } = call.query;
    const customers = customersOf(call);
    // Finds all matches, not one page, because the total is taken from the length.
    const found = customers.find({ search, source });
    const page = whole(paging.page, 1);
    const limit = whole(paging.limit, 20, MAX_PAGE);
    // Page 3 with a limit of 20 takes positions 40 to 59. The cut comes before shown, so only the
    // customers of that page are prepared. A page past the end is empty and keeps the true total.
    const shown = found.slice((page - 1) * limit, page * limit).map((customer) => customers.shown(customer));
    // 41 matches at 20 a page make 3 pages; no match still makes 1, so that a pager has a page to
    // stand on.
    return { customers: shown, total: found.length, page, totalPages: Math.max(1, Math.ceil(found.length / limit)) };
  });

  api.post("/api/admin/customers", { permission: "manage_customers", body: newCustomer }, (call) => {
    const customers = customersOf(call);
    return { customer: customers.shown(customers.create(call.body)) };
  });

  api.get("/api/admin/customers/export/csv", { permission: "manage_customer_privacy" }, (call) => {
    // An empty search leaves nobody out, and no page is cut. Missing fields become empty cells,
    // which keeps the later columns in place.
    const rows = customersOf(call)
      .find({})
      .map((customer) =>
        csvRow([
          customer.name,
          customer.phone ?? "",
          customer.email ?? "",
          customer.addressLine1 ?? "",
          customer.addressLine2 ?? "",
          customer.postalCode ?? "",
          customer.city ?? "",
          customer.orderCount,
          customer.totalSpent,
          customer.consentGiven ? "oui" : "non",
          customer.createdAt.slice(0, 10),
        ]),
      );
    void call.reply.headers({ "content-type": "text/csv; charset=utf-8", "content-disposition": 'attachment; filename="clients.csv"' });
    // The byte order mark makes Excel read the accents as UTF-8. The rows are joined with nothing
    // between them, so csvRow has to end each line itself.
    return `\uFEFF${csvRow(CSV_COLUMNS)}${rows.join("")}`;
  });

  api.get("/api/admin/customers/:id", { permission: "view_customers" }, (call) => ({ customer: customersOf(call).shown(shared.customers.get(call.restaurantId, call.params.id ?? "")) }));

  api.put("/api/admin/customers/:id", { permission: "manage_customers", body: customerChanges }, (call) => {
    const customers = customersOf(call);
    return { customer: customers.shown(customers.update(call.params.id ?? "", call.body)) };
  });

  api.patch("/api/admin/customers/:id/consent", { permission: "manage_customers", body: z.object({ consentGiven: z.boolean() }) }, (call) => {
    const customers = customersOf(call);
    return { customer: customers.shown(customers.setConsent(call.params.id ?? "", call.body.consentGiven)) };
  });

  api.delete("/api/admin/customers/:id", { permission: "manage_customer_privacy" }, (call) => {
    // The record goes through anonymize and is not simply removed, although the method is DELETE.
    customersOf(call).anonymize(call.params.id ?? "");
    return { ok: true };
  });

  api.get("/api/admin/customers/:id/orders", { permission: "view_customers" }, (call) => {
    // Looking the customer up within the restaurant comes first, and the orders are then read with
    // the id of the record found.
    const { id } = shared.customers.get(call.restaurantId, call.params.id ?? "");
    const page = whole(call.query.page, 1);
    const limit = whole(call.query.limit, 20, MAX_PAGE);
    const total = countOrdersOf(store, call.restaurantId, id);
    // Unlike the customer list, the page is cut by the query itself: page 2 at 20 starts at offset
    // 20. That is why the total needs its own count.
    return { data: ordersOf(store, call.restaurantId, id, { limit, offset: (page - 1) * limit }).map(orderAnswer), total, page, totalPages: Math.max(1, Math.ceil(total / limit)) };
  });

  api.get("/api/admin/customers/:id/export", { permission: "manage_customer_privacy" }, (call) => {
    const customer = shared.customers.get(call.restaurantId, call.params.id ?? "");
    // A loyalty account is found by the digits of the phone number, not by the customer's id.
    // Without a match the account is null, and so is the loyalty part of the export.
    const account = shared.loyaltyAccounts.findByRef(phoneDigits(customer.phone) ?? "", call.restaurantId)?.record ?? null;
    // No limit is given for the orders, so the export is not cut to a page. Credit notes are kept
    // only when they carry this customer's id.
    const everything = {
      customer,
      orders: ordersOf(store, call.restaurantId, customer.id).map(orderAnswer),
      loyalty: account && { account, transactions: shared.loyaltyTransactions.list(call.restaurantId, { state: account.id }) },
      creditNotes: shared.creditNotes.list(call.restaurantId).filter((note) => note.customer?.id === customer.id),
    };
    void call.reply.headers({ "content-type": "application/json; charset=utf-8", "content-disposition": `attachment; filename="rgpd-export-${customer.id}.json"` });
    return JSON.stringify(everything, null, 2);
  });

  // This back end runs inside the restaurant and has neither a mail server nor a text message provider: nobody
  // can be reached, and it says so instead of counting messages that never left.
  api.post("/api/admin/customer-reminders", { permission: "view_customers", body: z.object({ orderIds: z.array(z.string()).max(MAX_REMINDERS) }) }, ({ restaurantId, body }) => ({
    sent: 0,
    skipped: body.orderIds.map((orderId) => {
      // An order that is unknown, paid or cancelled gives NOT_DUE; an unpaid one that still stands
      // gives NO_CHANNEL. Each id sent gets its own line.
      const order = shared.orders.find(restaurantId, orderId);
      return { orderId, reason: !order || isPaid(order) || order.status === "CANCELLED" ? "NOT_DUE" : "NO_CHANNEL" };
    }),
  }));
};
