/*
 * Serves the customer records, with search, changes, consent, orders, exports, forgetting and
 * reminders. Short requests go through a Customers made for the call, and paging is read once and
 * handed to the queries. Forgetting a person is registered as long work, with the search for
 * mentions as a separate question, and the request waits for it to finish. A filter set before the
 * routes takes contact details out of answers for those who may not view customers.
 */
import { z } from "zod";
import { spreadsheetPhone } from "@/core/lib/spreadsheetText";
import { wallClockOf } from "@/core/time";
import { withoutContacts } from "../../customers/contacts";
import { Customers, customerChanges, newCustomer } from "../../customers/customers";
import { findMentions, forgetPerson, type Person, personOf } from "../../customers/forget";
import { countOrdersOf, everyOrderOf, ordersOf } from "../../customers/ordersOf";
import { remindCustomers } from "../../customers/reminders";
import { reservationsOf } from "../../customers/reservationsOf";
import { csv, CSV_TYPE } from "../../files/csv";
import type { Call, RouteFamily } from "../../kernel/api";
import { pageCount, pageOf } from "../../kernel/paging";
import { Download } from "../../kernel/reader";
import { kinds, type OrderRecord, phoneDigits } from "../../model";
import { Desk } from "../../orders/rights/desk";
import { orderAnswers } from "../../orders/wire";
import { businessSettings } from "../../settings/business";

const MAX_REMINDERS = 50;

/**
 * The order must match the eleven cells of each row in the CSV export below.
 */
const CSV_COLUMNS = [
  "Nom",
  "Téléphone",
  "E-mail",
  "Adresse",
  "Complément",
  "Code postal",
  "Ville",
  "Commandes",
  "Dépensé",
  "Consentement",
  "Client depuis",
];

/** The restaurant's customers. */
export const customerRoutes: RouteFamily = (api, context) => {
  const { store, now } = context;
  const shared = kinds(store);
  // Matters for routes opened by another right: somebody who holds manage_customers but not
  // view_customers can save a change, and gets the answer without contacts.
  api.seenThrough((answer, may) => (may("view_customers") ? answer : withoutContacts(answer)));
  // Takes the whole list of orders at once, and is shared by the order list and the personal
  // export.
  const answers = ({ restaurantId }: Pick<Call, "restaurantId">, orders: readonly OrderRecord[]) =>
    orderAnswers({ store, kinds: shared, restaurantId }, orders);
  const customersOf = ({ restaurantId, now }: Pick<Call, "restaurantId" | "now">) =>
    new Customers(store, shared, restaurantId, now);

  api.get("/api/admin/customers", { permission: "view_customers" }, (call) => {
    const { search, source } = call.query;
    // The search cuts the page itself, with 20 customers as the default size.
    return customersOf(call).find({ search, source }, pageOf(call.query, 20));
  });

  api.post("/api/admin/customers", { permission: "manage_customers", body: newCustomer }, (call) => {
    const customers = customersOf(call);
    return { customer: customers.shown(customers.create(call.body)) };
  });

  api.longGet("/api/admin/customers/export/csv", { permission: "manage_customer_privacy" }, (call) => {
    const { timeZone } = businessSettings(store, call.restaurantId);
    // Read straight from the records, newest first, without search or paging. The date is the
    // restaurant's own: a customer created at 23:30 UTC is listed under the next day in Paris.
    const rows = shared.customers
      .list(call.restaurantId, { order: "newest" })
      .map((customer) => [
        customer.name,
        spreadsheetPhone(customer.phone),
        customer.email ?? "",
        customer.addressLine1 ?? "",
        customer.addressLine2 ?? "",
        customer.postalCode ?? "",
        customer.city ?? "",
        customer.orderCount,
        customer.totalSpent,
        customer.consentGiven ? "oui" : "non",
        wallClockOf(new Date(customer.createdAt), timeZone).date,
      ]);

    // The headings are simply the first row of the table.
    return new Download("clients.csv", CSV_TYPE, csv([CSV_COLUMNS, ...rows]));
  });

  api.get("/api/admin/customers/:id", { permission: "view_customers" }, (call) => ({
    customer: customersOf(call).shown(shared.customers.get(call.restaurantId, call.params.id ?? "")),
  }));

  api.put("/api/admin/customers/:id", { permission: "manage_customers", body: customerChanges }, (call) => {
    const customers = customersOf(call);
    return { customer: customers.shown(customers.update(call.params.id ?? "", call.body)) };
  });

  api.patch(
    "/api/admin/customers/:id/consent",
    { permission: "manage_customers", body: z.object({ consentGiven: z.boolean() }) },
    (call) => {
      const customers = customersOf(call);
      return { customer: customers.shown(customers.setConsent(call.params.id ?? "", call.body.consentGiven)) };
    },
  );

  // Everything the search needs is in its argument, the restaurant and the person, and nothing is
  // taken from the call.
  const mentionsOf = api.question("mentions", ({ restaurantId, person }: { restaurantId: string; person: Person }) =>
    findMentions({ store, kinds: shared, restaurantId }, person),
  );
  // The time is read when the work runs, not when the routes are registered. The search for
  // mentions is passed as a function, so forgetPerson decides when to start it.
  const forget = api.longWork("forget-customer", (restaurantId, person: Person, step) =>
    forgetPerson({ store, kinds: shared, restaurantId }, person, now(), step, () =>
      mentionsOf({ restaurantId, person }),
    ),
  );

  api.waiting(
    "DELETE",
    "/api/admin/customers/:id",
    { permission: "manage_customer_privacy" },
    async ({ restaurantId, params }) => {
      // Who the person is gets read from the record before the work starts, because the work needs
      // those details to find traces and may erase them on the way. The answer leaves only once it
      // is done, and a failure reaches the caller instead of an ok.
      await forget(restaurantId, personOf(shared.customers.get(restaurantId, params.id ?? "")));
      return { ok: true };
    },
  );

  api.get("/api/admin/customers/:id/orders", { permission: "view_customers" }, (call) => {
    const { id } = shared.customers.get(call.restaurantId, call.params.id ?? "");
    // The same part goes to the query and to the page count, so the numbers always describe the
    // orders sent with them.
    const part = pageOf(call.query, 20);

    return {
      data: answers(call, ordersOf(store, call.restaurantId, id, part)),
      ...pageCount(countOrdersOf(store, call.restaurantId, id), part),
    };
  });

  api.longGet("/api/admin/customers/:id/export", { permission: "manage_customer_privacy" }, (call) => {
    const customer = shared.customers.get(call.restaurantId, call.params.id ?? "");
    // The account hangs on the phone number and not on the customer's id; with no match, loyalty
    // is null in the export.
    const account =
      shared.loyaltyAccounts.findByRef(phoneDigits(customer.phone) ?? "", call.restaurantId)?.record ?? null;
    // Given the whole customer and not just the id, and without a page, since the export has to be
    // complete.
    const orders = everyOrderOf(store, shared, call.restaurantId, customer);
    // Needed for credit notes that name a customer without an id: such a note belongs here when
    // its order is among these. An id on the note decides alone, so a note with another customer's
    // id stays out even if its order is in the set. A note without a customer is left out.
    const orderIds = new Set(orders.map(({ id }) => id));
    const everything = {
      customer,
      orders: answers(call, orders),
      loyalty: account && {
        account,
        transactions: shared.loyaltyTransactions.list(call.restaurantId, { state: account.id }),
      },
      reservations: reservationsOf(shared, call.restaurantId, customer),
      creditNotes: shared.creditNotes
        .list(call.restaurantId)
        .filter(
          (note) => note.customer && (note.customer.id ? note.customer.id === customer.id : orderIds.has(note.orderId)),
        ),
    };

    return new Download(`rgpd-export-${customer.id}.json`, "application/json; charset=utf-8", [
      JSON.stringify(everything, null, 2),
    ]);
  });

  // Takes at most MAX_REMINDERS orders in one call. The Desk tells remindCustomers who is asking,
  // and the messengers of the context are what it can send with.
  api.waiting(
    "POST",
    "/api/admin/customer-reminders",
    { permission: "view_customers", body: z.object({ orderIds: z.array(z.string()).max(MAX_REMINDERS) }) },
    (call) => remindCustomers(Desk.of(call, context, shared), context.messengers, call.body.orderIds),
  );
};
