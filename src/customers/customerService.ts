import { findsNewRecord } from "@/core/http/newRecord";
import { overColleagues } from "@/core/http/overColleagues";
import type { Edit } from "@/core/lib/edits";
import { asList, asRecord, toNumber, withNumbers } from "@/core/lib/json";
import type { CustomerApiClient } from "./client/customerApiClient";
import {
  type Customer,
  type CustomerGroup,
  type CustomerOrder,
  type CustomerReservation,
  normalizeCustomer,
} from "./records";

const CUSTOMERS = "/api/admin/customers";
const GROUPS = "/api/admin/customer-groups";
const SEARCH_LIMIT = 20;

export interface CustomerListQuery {
  search?: string;
  limit?: number;
  page?: number;
  source?: string;
}

interface Paging {
  total: number;
  page: number;
  totalPages: number;
}

export interface CustomerListResult extends Paging {
  customers: Customer[];
}

export interface CustomerOrdersResult extends Paging {
  orders: CustomerOrder[];
}

export interface NewCustomer {
  name: string;
  phone?: string;
  email?: string;
  addressLine1?: string;
  addressLine2?: string;
  postalCode?: string;
  city?: string;
  consentGiven: boolean;
}

/** Null clears a field; a field that is not named stays. */
export type CustomerChanges = Partial<
  Pick<
    Customer,
    | "name"
    | "phone"
    | "email"
    | "notes"
    | "birthDate"
    | "allergens"
    | "addressLine1"
    | "addressLine2"
    | "postalCode"
    | "city"
    | "customerGroupId"
  >
>;

export type CustomerGroupBody = Omit<CustomerGroup, "id" | "customerCount">;

/** A category of the menu with its products, to choose from. */
export interface CustomerCatalogCategory {
  id: string;
  name: string;
  products: Array<{ id: string; name: string; price: number; active?: boolean }>;
  children?: CustomerCatalogCategory[];
}

const customerOf = (data: unknown): Customer => normalizeCustomer(asRecord(data).customer);

export async function listCustomers(
  client: CustomerApiClient,
  query: CustomerListQuery = {},
): Promise<CustomerListResult> {
  const { data } = await client.get(CUSTOMERS, { params: { ...query } });
  const answer = asRecord(data);
  const customers = asList(answer.customers ?? answer.data).map(normalizeCustomer);

  return {
    customers,
    total: toNumber(answer.total, customers.length),
    page: toNumber(answer.page, query.page ?? 1),
    totalPages: toNumber(answer.totalPages, Math.max(1, Math.ceil(customers.length / (query.limit ?? SEARCH_LIMIT)))),
  };
}

/** For whoever attaches one to an order: a customer who was forgotten is nobody any more. */
export const searchCustomers = async (client: CustomerApiClient, search: string): Promise<Customer[]> =>
  (await listCustomers(client, { search, limit: SEARCH_LIMIT })).customers.filter(({ anonymizedAt }) => !anonymizedAt);

/** No server takes a telephone number or an e-mail twice: who cannot be found by theirs may be sent again. */
export async function createCustomer(client: CustomerApiClient, body: NewCustomer): Promise<Customer> {
  const contact = body.phone ?? body.email;

  const plan = findsNewRecord(
    () => searchCustomers(client, contact ?? "").catch(() => []),
    ({ name, phone, email }) => name === body.name && (phone === contact || email === contact),
    (customer) => customer && { customer },
  );

  return customerOf(
    (await client.post(CUSTOMERS, body, { once: { about: "customer" }, plan: contact ? plan : {} })).data,
  );
}

export const updateCustomer = async (
  client: CustomerApiClient,
  id: string,
  changes: CustomerChanges,
): Promise<Customer> => customerOf((await client.put(`${CUSTOMERS}/${id}`, changes)).data);

export const getCustomer = async (client: CustomerApiClient, id: string): Promise<Customer> =>
  customerOf((await client.get(`${CUSTOMERS}/${id}`)).data);

export async function listCustomerOrders(
  client: CustomerApiClient,
  id: string,
  page = 1,
  limit = 20,
): Promise<CustomerOrdersResult> {
  const { data } = await client.get(`${CUSTOMERS}/${id}/orders`, { params: { page, limit } });
  const answer = asRecord(data);
  const orders = (asList(answer.data) as CustomerOrder[]).map((order) => ({
    ...withNumbers(order, "refundedAmount"),
    total: toNumber(order.total),
    items: asList(order.items).map((item) => withNumbers(item as CustomerOrder["items"][number], "unitPrice")),
  }));

  return {
    orders,
    total: toNumber(answer.total, orders.length),
    page: toNumber(answer.page, page),
    totalPages: toNumber(answer.totalPages, 1),
  };
}

export const listCustomerReservations = async (client: CustomerApiClient, id: string): Promise<CustomerReservation[]> =>
  asList(asRecord((await client.get(`${CUSTOMERS}/${id}/reservations`)).data).data) as CustomerReservation[];

export async function exportCustomersCsv(client: CustomerApiClient): Promise<Blob> {
  const { data } = await client.get(`${CUSTOMERS}/export/csv`, { responseType: "blob" });
  return data instanceof Blob ? data : new Blob([String(data)], { type: "text/csv" });
}

/** Everything kept about one customer, as they may ask for it. */
export async function exportCustomerData(client: CustomerApiClient, id: string): Promise<Blob> {
  const { data } = await client.get(`${CUSTOMERS}/${id}/export`, { responseType: "blob" });
  return data instanceof Blob ? data : new Blob([JSON.stringify(data, null, 2)], { type: "application/json" });
}

export async function anonymizeCustomer(client: CustomerApiClient, id: string): Promise<void> {
  await client.delete(`${CUSTOMERS}/${id}`, { timeout: 0 });
}

export const setCustomerConsent = async (
  client: CustomerApiClient,
  id: string,
  consentGiven: boolean,
): Promise<Customer> => customerOf((await client.patch(`${CUSTOMERS}/${id}/consent`, { consentGiven })).data);

const readGroup = (group: unknown): CustomerGroup => withNumbers(group as CustomerGroup, "discountPercent");

export const listCustomerGroups = async (client: CustomerApiClient): Promise<CustomerGroup[]> =>
  asList(asRecord((await client.get(GROUPS)).data).data).map(readGroup);

export async function createCustomerGroup(client: CustomerApiClient, body: CustomerGroupBody): Promise<CustomerGroup> {
  const plan = findsNewRecord(
    () => listCustomerGroups(client),
    ({ name }) => name === body.name,
    (data) => data && { data },
  );

  return readGroup(asRecord((await client.post(GROUPS, body, { once: { about: "customer-group" }, plan })).data).data);
}

export async function updateCustomerGroup(
  client: CustomerApiClient,
  id: string,
  body: Edit<CustomerGroupBody>,
): Promise<CustomerGroup> {
  const readNow = async () => (await listCustomerGroups(client)).find((group) => group.id === id);
  return readGroup(asRecord((await client.put(`${GROUPS}/${id}`, await overColleagues(body, readNow))).data).data);
}

export async function deleteCustomerGroup(client: CustomerApiClient, id: string): Promise<void> {
  await client.delete(`${GROUPS}/${id}`);
}

export const listMenuCategories = async (client: CustomerApiClient): Promise<CustomerCatalogCategory[]> =>
  asList(asRecord((await client.get("/api/admin/categories")).data).categories) as CustomerCatalogCategory[];
