/*
 * Checks customer records, loyalty points, credit notes, deposits and reminders through the HTTP
 * API, and looks into the store where an answer alone would not prove enough. One server serves
 * the whole file, so records, balances and settings carry over from test to test and the order of
 * the tests matters: the points of ines-ferreira, for instance, build up across two of them.
 * `cashier` does the daily work, while `owner` is used for what a cashier is refused or for
 * corrections. The helpers `order`, `pay` and `sell` take a sale from the cart to its payment.
 */
import { randomUUID } from "node:crypto";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds, LOYALTY_SETTING } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
let owner: DemoClient;
let cashier: DemoClient;

beforeAll(async () => {
  server = await startTestServer();
  owner = demoClient(server);
  cashier = demoClient(server, "lea");
});
afterAll(() => server.dispose());

/**
 * Encoding matters here: an unescaped "+" in a query string would be read as a space.
 */
const names = async (search: string) =>
  (await cashier("GET", `/api/admin/customers?limit=20&search=${encodeURIComponent(search)}`)).body.customers.map(
    ({ name }: { name: string }) => name,
  );
const lookup = async (phone: string) =>
  (await cashier("GET", `/api/loyalty/lookup?phone=${encodeURIComponent(phone)}`)).body.data;

/**
 * A refusal has no `order` in it, so the whole body comes back and a test can read its `code`.
 */
async function order(productId: string, more: object = {}) {
  const answer = await cashier("POST", "/api/orders", {
    restaurantId: COMPTOIR.id,
    items: [{ productId, quantity: 1 }],
    ...more,
  });

  return answer.body.order ?? answer.body;
}

/**
 * Paying at the counter takes two calls: the order is first announced for the counter, then
 * confirmed with its method. The answer to the second is returned even when it is a refusal, as
 * the credit note test needs.
 */
async function pay(orderId: string, paymentMethod = "CASH", paymentDetails: object = {}) {
  await cashier("POST", "/api/payments/counter", { orderId });

  return (
    await cashier("POST", "/api/payments/counter/confirm", {
      orderId,
      paymentMethod,
      paymentDetails,
      deviceId: "till-1",
    })
  ).body;
}

/**
 * The payment's answer is spread over the order, so its keys win where both have one. That is how
 * `loyalty` ends up beside `id`.
 */
const sell = async (productId: string, more?: object) => {
  const sold = await order(productId, more);
  return { ...sold, ...(await pay(sold.id)) };
};

describe("customers", () => {
  // A number is found in national or international form and by digits from its middle, a name
  // without its accents or with its words shortened and reversed, an address by its postcode. A
  // lone bracket has to give an empty list, not an error.
  it.each([
    ["0639980112", ["Camille Roux"]],
    ["+33 6 39 98 01 12", ["Camille Roux"]],
    ["39 98 01", ["Camille Roux"]],
    ["ines", ["Inès Ferreira"]],
    ["roux cam", ["Camille Roux"]],
    ["69004", ["Antoine Lefort", "Lucie Bonnet"]],
    ["(", []],
  ])("are found by %s", async (search, found) => expect(await names(search)).toEqual(found));

  it("are created once, and changed without losing what was not named", async () => {
    const { customer } = (
      await cashier("POST", "/api/admin/customers", {
        name: " Léo Petit ",
        phone: "+33 6 39 98 09 99",
        city: "",
        consentGiven: true,
      })
    ).body;

    // The name is trimmed, and the empty city is stored as null rather than as an empty string.
    expect(customer).toMatchObject({
      name: "Léo Petit",
      city: null,
      consentGiven: true,
      orderCount: 0,
      acquisitionSource: "MANUAL",
    });
    expect(await names("0639980999")).toEqual(["Léo Petit"]);
    // The same number as above without "+" and spaces: contacts are compared by their digits, not
    // by their spelling.
    expect(
      (await cashier("POST", "/api/admin/customers", { name: "Autre", phone: "33639980999", consentGiven: false }))
        .status,
    ).toBe(409);
    // This address belongs to Camille Roux in another case, which is still the same address.
    expect(
      (await cashier("PUT", `/api/admin/customers/${customer.id}`, { email: "CAMILLE.roux@example.com" })).status,
    ).toBe(409);
    expect((await cashier("PUT", `/api/admin/customers/${customer.id}`, { email: "pas une adresse" })).status).toBe(
      400,
    );
    // What the till's own form lets through.
    expect((await cashier("PUT", `/api/admin/customers/${customer.id}`, { email: "léo@café.fr" })).status).toBe(200);
    const changed = (
      await cashier("PUT", `/api/admin/customers/${customer.id}`, { customerGroupId: "voisins", notes: null })
    ).body.customer;

    // Only the group and the notes were sent, so name and phone must be as they were.
    expect(changed).toMatchObject({
      name: "Léo Petit",
      phone: "+33 6 39 98 09 99",
      customerGroup: { name: "Commerçants du marché" },
    });
  });

  it("keep what two colleagues noted at the same time", async () => {
    const edit = async (changes: object) =>
      (await cashier("PUT", "/api/admin/customers/antoine-lefort", changes)).body.customer;

    await edit({ allergens: ["lait"] });
    const startedFrom = { allergens: ["lait"] };
    await edit({ allergens: ["lait", "arachides"], startedFrom });
    await edit({ city: "Villeurbanne" });
    // This colleague began from "lait" and ended with "gluten", which means one removed and one
    // added. Applied to the current "lait" and "arachides", that leaves "arachides" and "gluten".
    // Writing the list as sent would lose "arachides".
    const both = await edit({ allergens: ["gluten"], startedFrom });
    // `startedFrom` only serves the comparison and must not end up in the stored record.
    expect([both.city, both.allergens.sort(), both.startedFrom]).toEqual([
      "Villeurbanne",
      ["arachides", "gluten"],
      undefined,
    ]);
  });

  it("are forgotten on demand, while their orders stay", async () => {
    const sold = await sell("the", { customerId: "thomas-girard" });
    // Given to him by mistake, and then to somebody else: the order's history has them both.
    const given = await order("the");
    for (const customerId of ["thomas-girard", "camille-roux"])
      await cashier("PATCH", `/api/admin/orders/${given.id}/customer`, { customerId });
    const history = async () =>
      (await owner("GET", `/api/admin/orders/${given.id}/trace`)).body.data.entries.flatMap(
        ({ action, label }: { action: string; label: string }) => (action === "CUSTOMER_CHANGED" ? label : []),
      );

    expect(await history()).toEqual(["Thomas Girard", "Camille Roux"]);
    // No customer is named here, only a phone number that is his. The export below has to find
    // this order as well.
    const phoned = await order("the", { customerName: "M. Girard", customerPhone: "+33 6 39 98 05 64" });
    const reserved = (
      await cashier("POST", "/api/admin/reservations", {
        customerName: "Thomas Girard",
        customerPhone: "0639980564",
        date: "2030-01-01T19:00:00Z",
        partySize: 2,
      })
    ).body.data;

    expect((await cashier("DELETE", "/api/admin/customers/thomas-girard")).status).toBe(403);
    // The order in `given` is absent, since it now belongs to Camille Roux. The 3 points come from
    // the paid tea at 3.90.
    expect((await owner("GET", "/api/admin/customers/thomas-girard/export")).body).toMatchObject({
      customer: { name: "Thomas Girard" },
      orders: [{ id: phoned.id }, { id: sold.id }],
      loyalty: { account: { points: 3 } },
    });
    await owner("DELETE", "/api/admin/customers/thomas-girard");
    // The sale keeps its total and even the customer's id, so the accounts still add up; only what
    // identifies the person goes.
    const kept = (await owner("GET", `/api/admin/orders/${sold.id}`)).body.order;
    expect(kept).toMatchObject({ total: 3.9, customerId: "thomas-girard" });
    expect(
      JSON.stringify([kept, await names(""), (await owner("GET", "/api/admin/orders?search=girard")).body.orders]),
    ).not.toMatch(/Girard|98 05 64/);
    expect(await lookup("0639980564")).toBeNull();
    // Only his entry changes. The one for Camille Roux in the same history has to survive.
    expect(await history()).toEqual(["Client anonymisé", "Camille Roux"]);
    // The traces are read from the store too, as a name hidden only when the history is shown
    // would still be kept there.
    expect(JSON.stringify(kinds(server.context.store).traces.list(COMPTOIR.id))).not.toContain("Girard");

    // A till that still had the old record, or a cart with it, brings nobody back.
    expect((await cashier("PUT", "/api/admin/customers/thomas-girard", { name: "Thomas Girard" })).body.code).toBe(
      "CUSTOMER_ANONYMIZED",
    );
    const later = await order("the", {
      customerId: "thomas-girard",
      customerName: "Thomas Girard",
      customerPhone: "0639980564",
    });
    // Read straight from the store: the reservation and the phoned order held his name and number
    // as typed, without a customer id in the request.
    const everywhere = [reserved, phoned].map(({ id }) => [
      kinds(server.context.store).reservations.find(COMPTOIR.id, id),
      kinds(server.context.store).orders.find(COMPTOIR.id, id),
    ]);

    // "39980564" catches the number written without spaces, with 0 or with 33 in front, and "98 05
    // 64" catches the spaced forms.
    expect(
      JSON.stringify([later, everywhere, (await owner("GET", "/api/admin/customers/export/csv")).body]),
    ).not.toMatch(/Girard|39980564|98 05 64/);
  });

  it("stand in their file with the day of the restaurant on which they first came", async () => {
    const { customers } = kinds(server.context.store);
    // Half past midnight in Paris.
    customers.put(COMPTOIR.id, {
      ...customers.get(COMPTOIR.id, "ines-ferreira"),
      createdAt: "2025-06-04T22:30:00.000Z",
    });
    // 22:30 UTC on 4 June is 00:30 on 5 June in Paris, so a date cut from the stored timestamp
    // would be a day early.
    expect((await owner("GET", "/api/admin/customers/export/csv")).body).toMatch(/Inès Ferreira;.*;2025-06-05/);
  });

  it("belong to groups that only managers change", async () => {
    const group = {
      name: "Police",
      discountPercent: 12.5,
      scope: "ALL",
      categoryIds: [],
      productIds: [],
      stackable: true,
      active: true,
    };

    expect((await cashier("POST", "/api/admin/customer-groups", group)).status).toBe(403);
    const { data } = (await owner("POST", "/api/admin/customer-groups", group)).body;
    // Group names are unique whatever their case.
    expect((await owner("POST", "/api/admin/customer-groups", { ...group, name: "POLICE" })).status).toBe(409);
    await owner("PUT", "/api/admin/customers/samuel-okoye", { customerGroupId: data.id });
    expect((await cashier("GET", "/api/admin/customer-groups")).body.data).toContainEqual({
      ...data,
      customerCount: 1,
    });
    // Deleting a group also clears it from its members, so that no record points to a group that
    // is gone.
    await owner("DELETE", `/api/admin/customer-groups/${data.id}`);
    expect((await owner("GET", "/api/admin/customers/samuel-okoye")).body.customer.customerGroupId).toBeNull();
  });
});

describe("a loyalty balance", () => {
  const phone = "06 39 98 04 21";
  // `undefined` means that the number has no account, which is not the same as a balance of 0. The
  // tests below rely on the difference.
  const balance = async (number = phone) => (await lookup(number))?.points;

  it("follows sales, uses, corrections and returns to the point", async () => {
    const first = await sell("entrecote", { customerId: "ines-ferreira" });
    expect(first.loyalty).toMatchObject({ pointsEarned: 26, balance: 26 });
    // The 20 points take 1.00 off the tea at 3.90 and leave 6 of the 26. Rejecting the unpaid
    // order gives them back.
    const used = await order("the", { customerId: "ines-ferreira", loyaltyRedeem: { phone, points: 20 } });
    expect([used.total, await balance()]).toEqual([2.9, 6]);
    await cashier("POST", "/api/payments/counter/reject", { orderId: used.id });
    expect(await balance()).toBe(26);

    // A cheaper dish instead: the order earned less. Then a dearer one, collected.
    const [line] = first.items ?? first.order.items;
    const cheaper = (
      await owner("PATCH", `/api/orders/${first.id}/adjust`, {
        remove: [line.id],
        add: [{ productId: "bavette", quantity: 1 }],
      })
    ).body;

    // From 26.50 to 19.90 is 6.60 less, which takes back 6 whole points: 26 becomes 20. The
    // difference is rounded, not the new total, which would have given 19.
    expect([cheaper.delta, await balance()]).toEqual([-6.6, 20]);
    const dearer = (
      await owner("PATCH", `/api/orders/${first.id}/adjust`, { remove: [], add: [{ productId: "the", quantity: 1 }] })
    ).body;

    // The dearer order is settled only once the difference is collected. The 3.90 then earns 3
    // points, and 20 becomes 23.
    await owner("POST", `/api/orders/${first.id}/adjust/collect`, { method: "CASH", amount: dearer.delta });
    expect(await balance()).toBe(23);

    const account = (await lookup(phone)).id;
    const adjust = (points: number) =>
      owner("POST", `/api/admin/loyalty/accounts/${account}/adjust`, { points, reason: "Geste commercial" });

    // One point more than the balance of 23 is refused; the balance may not fall below zero.
    expect((await adjust(-24)).body.code).toBe("LOYALTY_NEGATIVE_BALANCE");
    expect((await adjust(7)).body.data).toMatchObject({
      account: { points: 30 },
      transaction: { type: "ADJUST", points: 7 },
    });
    // The order has earned 26 - 6 + 3 = 23 points by now. The refund takes back those 23 from 30
    // and leaves the 7 given by hand.
    await owner("POST", `/api/admin/orders/${first.id}/refund`, {});
    expect(await balance()).toBe(7);
    const { data } = (await owner("GET", `/api/loyalty/transactions/${account}`)).body;
    // The transactions must add up to the balance, so each movement above has to have left its own
    // entry.
    expect(data.reduce((sum: number, { points }: { points: number }) => sum + points, 0)).toBe(7);
  });

  it("stays with the customer who changes numbers, and is taken back from who earned it", async () => {
    const sold = await sell("tartare", { customerId: "yuki-tanaka" });
    await owner("PUT", "/api/admin/customers/yuki-tanaka", { phone: "06 39 98 08 88" });
    // No account waited at the new number, so the old one moved there whole and nothing is left
    // under the former number.
    expect([await balance("0639980609"), await balance("0639980888"), await balance("+33 6 39 98 08 88")]).toEqual([
      undefined,
      18,
      18,
    ]);
    // Remembered before the order changes hands: marguerite-vial never earned these points, so the
    // refund must not touch her balance, whatever it is.
    const other = await balance("0465712208");
    await owner("PATCH", `/api/admin/orders/${sold.id}/customer`, { customerId: "marguerite-vial" });
    await owner("POST", `/api/admin/orders/${sold.id}/refund`, {});
    expect([await balance("0639980888"), await balance("0465712208")]).toEqual([0, other]);

    // At the kiosk they had used the new number already.
    await sell("the", { customerId: "ines-ferreira" });
    await sell("tartare", { customerPhone: "0639980777" });
    await owner("PUT", "/api/admin/customers/ines-ferreira", { phone: "0639980777" });
    // Here both numbers had an account, so they are joined: 7 from the first test, 3 for the tea
    // and 18 from the kiosk. The old account stays, emptied to 0.
    expect([await balance("0639980421"), await balance("0639980777")]).toEqual([0, 7 + 3 + 18]);
  });

  it("comes with the program of the moment", async () => {
    const { store } = server.context;
    const program = store.setting(COMPTOIR.id, LOYALTY_SETTING, {});
    const rewards = [
      { id: "r1", productId: "the", pointsCost: 30 },
      { id: "r2", productId: "disparu", pointsCost: 5 },
    ];

    store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, { ...program, mode: "REWARDS", rewards });
    // The second reward names a product that the menu does not have, so it is left out. Name and
    // price of the first are filled in from the menu.
    expect((await lookup(phone)).rewards).toEqual([
      { id: "r1", productId: "the", name: expect.any(String), price: 3.9, pointsCost: 30 },
    ]);
    store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, { ...program, enabled: false });
    expect(await lookup(phone)).toBeNull();
    // The program is put back because later tests share this restaurant.
    store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, program);
  });
});

it("pays with a credit note in several purchases, and gives back onto it what it had paid", async () => {
  const source = await sell("entrecote", { customerId: "nadia-benali" });
  const { creditNote } = (
    await owner("POST", "/api/admin/credit-notes", { orderId: source.id, amount: 10, reason: "Plat froid" })
  ).body;
  const { code } = creditNote;
  expect(code).toMatch(/^AV-[2-9A-Z]{6}$/);
  const check = async () => (await cashier("GET", `/api/admin/credit-notes/${code}/validate`)).body;

  const tea = await order("the");
  expect((await pay(tea.id, "CREDIT_NOTE", { creditNoteCode: code })).order.paymentStatus).toBe("SUCCEEDED");
  // The note of 10 paid the tea at 3.90, which leaves 6.10 for another purchase.
  expect(await check()).toMatchObject({
    valid: true,
    creditNote: { amount: 10, remainingAmount: 6.1, status: "ACTIVE" },
  });
  const soda = await order("bavette");
  const split = (amount: number) => ({
    creditNoteCode: code.toLowerCase(),
    payments: [
      { method: "CREDIT_NOTE", amount },
      { method: "CASH", amount: 19.9 - amount },
    ],
  });

  // 7 is more than the 6.10 left, so the payment is refused. The order can still be paid
  // afterwards, with 6.10 from the note and 13.80 in cash.
  expect((await pay(soda.id, "MIXED", split(7))).code).toBe("CREDIT_NOTE_TOO_SMALL");
  expect((await pay(soda.id, "MIXED", split(6.1))).order.paymentStatus).toBe("SUCCEEDED");
  expect(await check()).toMatchObject({
    valid: false,
    message: "Cet avoir a déjà été utilisé",
    creditNote: { remainingAmount: 0, status: "USED" },
  });
  // The tea was paid with the note, so its 3.90 goes back onto it, and a note that was used up
  // becomes valid again.
  await owner("POST", `/api/admin/orders/${tea.id}/refund`, {});
  expect(await check()).toMatchObject({ valid: true, creditNote: { remainingAmount: 3.9 } });
});

describe("a deposit", () => {
  // Adds up the payments of these orders whatever their method. Rounding to the cent at each step
  // keeps floating point errors from building up.
  const cashLegs = (orderIds: string[]) =>
    kinds(server.context.store)
      .payments.list(COMPTOIR.id, { state: orderIds })
      .reduce((sum, leg) => Math.round((sum + leg.amount) * 100) / 100, 0);
  const take = (orderId: string, amount: number, more: object = {}) =>
    cashier("POST", "/api/admin/cash/deposits", { orderId, amount, deviceId: "till-1", ...more });
  const balanceOf = async (...ids: string[]) =>
    (await cashier("GET", `/api/admin/cash/deposits?orderIds=${ids.join(",")}`)).body.balances;

  it("leaves something to pay, is returned whole, and is taken off the bill", async () => {
    const { id } = await order("bavette", { paymentDeferred: true });
    expect((await take(id, 19.9)).body.code).toBe("DEPOSIT_TOO_HIGH");
    expect((await take(id, 5)).body.balance).toBe(5);
    // 5 and 14.90 make the full 19.90. The limit applies to the sum of the deposits, not to each
    // one.
    expect((await take(id, 14.9)).status).toBe(400);
    // An unknown order is left out of the answer, without an error and without a zero.
    expect(await balanceOf(id, "inconnue")).toEqual({ [id]: 5 });
    const giveBack = () => owner("POST", `/api/admin/cash/deposits/${id}/refund`, { deviceId: "till-1" });
    expect((await giveBack()).body).toEqual({ refunded: 5 });
    expect((await giveBack()).body.code).toBe("NO_DEPOSIT");
    await take(id, 4);
    await pay(id);
    // The 5 that were given back no longer count: the deposit of 4 and the 15.90 paid at the end
    // make 19.90. A paid order has no deposit balance left.
    expect([cashLegs([id]), await balanceOf(id)]).toEqual([19.9, {}]);
    expect((await take(id, 1)).body.code).toBe("ORDER_PAID");
  });

  it("is the cash that a table had already given, not more of it", async () => {
    const orders = [await order("the"), await order("bavette")].map(({ id }: { id: string }) => id);
    const [tea = "", meat = ""] = orders;
    await cashier("POST", "/api/admin/cash/table-partials", {
      orderId: tea,
      amount: 12,
      tableName: null,
      deviceId: "till-1",
    });
    expect(cashLegs(orders)).toBe(12);
    // 3.89 and 8.11 share out exactly the 12 already in the till, so the total must not move, even
    // with both calls at once. The tea gets one cent less than its price because a deposit has to
    // leave something to pay.
    await Promise.all([
      take(tea, 3.89, { tablePartialOrderIds: orders }),
      take(meat, 8.11, { tablePartialOrderIds: orders }),
    ]);
    expect([cashLegs(orders), await balanceOf(...orders)]).toEqual([12, { [tea]: 3.89, [meat]: 8.11 }]);
    await pay(tea);
    await pay(meat);
    // The remaining 0.01 and 11.79 bring the 12 up to 23.80, the price of both dishes.
    expect(cashLegs(orders)).toBe(23.8);
  });
});

// This server was started without messengers, so even a customer who can be reached gives
// NO_CHANNEL. A paid order and an unknown one are both simply not due.
it("sends no reminder that nobody would get, and says so", async () => {
  const due = await order("the", { customerId: "camille-roux", paymentDeferred: true });
  const paid = await sell("the");
  expect(
    (await cashier("POST", "/api/admin/customer-reminders", { orderIds: [due.id, paid.id, randomUUID()] })).body,
  ).toEqual({
    sent: 0,
    skipped: [
      { orderId: due.id, reason: "NO_CHANNEL" },
      expect.objectContaining({ reason: "NOT_DUE" }),
      expect.objectContaining({ reason: "NOT_DUE" }),
    ],
  });
});
