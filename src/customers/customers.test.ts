import { describe, expect, it } from "vitest";
import { isValidCustomerEmail } from "@/core/lib/emailAddress";
import type { CustomerApiClient } from "./client/customerApiClient";
import { isValidCustomerPhone, validateCustomerContact } from "./contact";
import { exportCustomerData, exportCustomersCsv, listCustomers, searchCustomers } from "./customerService";
import { formatCustomerAmount, formatLoyaltyCount } from "./format";
import { convertLoyaltyHistory, lookupLoyaltyAccount } from "./loyaltyService";
import { formatCustomerAddressLine, toCustomerRef } from "./records";
import { describeReminderResult } from "./reminders";
import { acquisitionSourceLabel, loyaltyTransactionLabel, loyaltyTransactionTone } from "./vocabulary";

/** Another server than ours: it answers what it likes. */
function serverThat(answers: unknown) {
  const requests: unknown[] = [];

  const answer = async (path: string, ...rest: unknown[]) => {
    requests.push([path, ...rest]);
    return { data: answers };
  };

  const client: CustomerApiClient = { get: answer, post: answer, put: answer, patch: answer, delete: answer };
  return { client, requests };
}

describe("answers of servers that say less", () => {
  it("counts pages that the server does not count", async () => {
    const customers = Array.from({ length: 45 }, (_, id) => ({ id, totalSpent: id === 0 ? "12.5" : undefined }));
    const { client, requests } = serverThat({ data: customers });
    const all = await listCustomers(client);
    expect(all).toMatchObject({ total: 45, page: 1, totalPages: 3 });
    expect(all.customers.slice(0, 2).map(({ totalSpent }) => totalSpent)).toEqual([12.5, 0]);
    await searchCustomers(client, "lé");
    expect(requests).toEqual([
      ["/api/admin/customers", { params: {} }],
      ["/api/admin/customers", { params: { search: "lé", limit: 20 } }],
    ]);
  });

  it("finds a loyalty account under either name, and counts only numbers", async () => {
    expect(await lookupLoyaltyAccount(serverThat({ account: { id: "a" } }).client, "r", "06")).toEqual({ id: "a" });
    expect(await lookupLoyaltyAccount(serverThat({ data: null }).client, "r", "06")).toBeNull();
    const converted = await convertLoyaltyHistory(
      serverThat({ data: { orders: 3, points: "40" }, truncated: true }).client,
      12,
      true,
    );

    expect(converted).toEqual({ orders: 3, customers: 0, points: 0, newAccounts: 0, truncated: true });
  });

  it("makes files of what the transport had decoded", async () => {
    const csv = await exportCustomersCsv(serverThat("a;b").client);
    const json = await exportCustomerData(serverThat({ a: 1 }).client, "x");
    expect([csv.type, await csv.text(), json.type, await json.text()]).toEqual([
      "text/csv",
      "a;b",
      "application/json",
      '{\n  "a": 1\n}',
    ]);
  });
});

it("hands the till what an order needs of a customer", () => {
  const record = { id: "1", name: "Léa", phone: null, email: "", notes: "allergique", totalSpent: 4 };
  expect(toCustomerRef(record)).toEqual({ id: "1", name: "Léa", email: "", customerGroupId: null });
  expect(
    [
      { addressLine1: "3 rue Haute", city: "Lyon" },
      { postalCode: "69001" },
      { postalCode: "69001", city: "Lyon" },
      {},
    ].map(formatCustomerAddressLine),
  ).toEqual(["3 rue Haute, Lyon", "69001", "69001 Lyon", null]);
});

it("tells a number and an address from a typing error", () => {
  expect(["+33 6 12 34 56 78", "(04) 72.00-00", "123456"].filter(isValidCustomerPhone)).toHaveLength(3);
  expect(["12345", "1".repeat(21), "06 12 34 AB", "33+612345"].filter(isValidCustomerPhone)).toEqual([]);
  expect(["a@b.c", " jo.do@mail.example.com "].filter(isValidCustomerEmail)).toHaveLength(2);
  expect(["a@b", "a@.b", "a b@c.d", "a@b@c.d", "@b.c", "a@b."].filter(isValidCustomerEmail)).toEqual([]);
  expect(Object.keys(validateCustomerContact(" ", "12", "x"))).toEqual(["name", "phone", "email"]);
  expect(validateCustomerContact("Léa", "  ", "")).toEqual({});
});

it("writes amounts, balances and movements", () => {
  expect([formatCustomerAmount(12.5), formatCustomerAmount(0), formatCustomerAmount(-0.125)]).toEqual([
    "12.50 €",
    "0.00 €",
    "-0.13 €",
  ]);
  expect([
    formatLoyaltyCount(1500),
    formatLoyaltyCount(-1, "stamps"),
    formatLoyaltyCount(50, "points", true),
    formatLoyaltyCount(0, "points", true),
  ]).toEqual(["1\u202f500 pts", "-1 tampon", "+50 pts", "0 pts"]);
  expect([
    loyaltyTransactionLabel("REDEEM_REFUND", "stamps"),
    loyaltyTransactionLabel("constructor"),
    loyaltyTransactionTone("BONUS"),
  ]).toEqual(["Tampons rendus", "constructor", "muted"]);
  expect([acquisitionSourceLabel("MANUAL"), acquisitionSourceLabel("IMPORT")]).toEqual([null, "Importé"]);
});

it.each([
  [0, ["NO_CHANNEL"], "error", "Aucune relance envoyée : clients sans téléphone ou e-mail, ou envoi non configuré."],
  [0, ["NOT_DUE"], "error", "Aucune relance envoyée."],
  [1, [], "success", "1 relance envoyée"],
  [3, ["NO_CHANNEL", "NO_CHANNEL"], "warning", "3 relances envoyées · 2 clients sans contact joignable"],
])("says what became of %i reminders sent and %j skipped", (sent, reasons, tone, text) => {
  expect(describeReminderResult({ sent, skipped: reasons.map((reason) => ({ reason })) })).toEqual({ tone, text });
});
