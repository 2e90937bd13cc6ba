import { z } from "zod";
import { foldText } from "@/core/lib/text";
import { isValidCustomerEmail } from "@/customers/contact";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { type CustomerRecord, type Kinds, phoneDigits } from "../model";
import { indexOrder } from "../orders/search";
import { ordersOf } from "./ordersOf";

const text = (most: number) =>
  z
    .string()
    .trim()
    .max(most)
    .transform((value) => value || null)
    .nullable();
const day = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}/)
  .transform((value) => value.slice(0, 10));

const contact = {
  phone: text(30),
  email: text(200).refine((value) => value === null || isValidCustomerEmail(value), "Adresse e-mail invalide"),
  addressLine1: text(200),
  addressLine2: text(200),
  postalCode: text(20),
  city: text(100),
  notes: text(2000),
  birthDate: day.nullable(),
  allergens: z.array(z.string().max(100)).max(100),
  customerGroupId: z.string().min(1).nullable(),
};

export const customerChanges = z.object({ name: z.string().trim().min(1).max(200), ...contact }).partial();
export const newCustomer = customerChanges.required({ name: true }).extend({ consentGiven: z.boolean().default(false) });

/** Without the leading zero or the country's prefix: "06 12…" and "+33 6 12…" are one number. */
const subscriberDigits = (typed: string) => (phoneDigits(typed.trim().replace(/^(\+|00)\s*33/, "0")) ?? "").slice(-9).replace(/^0+/, "");

/** Everybody whose name, e-mail or number holds what was typed. Who comes most often stands first. */
export function searchCustomers(customers: readonly CustomerRecord[], search: string): CustomerRecord[] {
  const words = foldText(search).split(/\s+/).filter(Boolean);
  const digits = /^[\d\s.+()-]+$/.test(search) ? subscriberDigits(search) : "";
  return customers
    .filter((customer) => {
      if (digits && phoneDigits(customer.phone)?.includes(digits)) return true;
      const own = foldText(`${customer.name} ${customer.email ?? ""}`);
      return words.every((word) => own.includes(word));
    })
    .sort((a, b) => b.orderCount - a.orderCount || a.name.localeCompare(b.name, "fr"));
}

const NOTHING_KNOWN = { phone: null, email: null, addressLine1: null, addressLine2: null, postalCode: null, city: null, notes: null, birthDate: null, allergens: [], customerGroupId: null };

/** The customers of one restaurant. */
export class Customers {
  constructor(
    private readonly store: Store,
    private readonly kinds: Kinds,
    private readonly restaurantId: string,
    private readonly now: Date,
  ) {}

  private get all(): CustomerRecord[] {
    return this.kinds.customers.list(this.restaurantId, { order: "newest" });
  }

  find({ search, source }: { search?: string | undefined; source?: string | undefined }): CustomerRecord[] {
    const known = source ? this.all.filter(({ acquisitionSource }) => acquisitionSource === source) : this.all;
    return search?.trim() ? searchCustomers(known, search) : known;
  }

  /** A customer as screens get it, with the group and the balance that belong to it. */
  shown(customer: CustomerRecord) {
    const { restaurantId, kinds } = this;
    const group = customer.customerGroupId ? kinds.customerGroups.find(restaurantId, customer.customerGroupId) : undefined;
    const digits = phoneDigits(customer.phone);
    const account = digits ? kinds.loyaltyAccounts.findByRef(digits, restaurantId)?.record : undefined;
    return { ...customer, customerGroup: group ? { name: group.name } : null, loyaltyPoints: account?.points ?? null };
  }

  create({ consentGiven, ...fields }: z.infer<typeof newCustomer>): CustomerRecord {
    this.check(fields);
    const createdAt = this.now.toISOString();
    return this.kinds.customers.create(this.restaurantId, {
      ...NOTHING_KNOWN,
      ...fields,
      orderCount: 0,
      totalSpent: 0,
      consentGiven,
      consentDate: consentGiven ? createdAt : null,
      anonymizedAt: null,
      acquisitionSource: "MANUAL",
      createdAt,
    });
  }

  update(id: string, changes: z.infer<typeof customerChanges>): CustomerRecord {
    const before = this.kinds.customers.get(this.restaurantId, id);
    this.check(changes, id);
    const after = this.kinds.customers.put(this.restaurantId, { ...before, ...changes });
    this.moveAccount(before, after);
    return after;
  }

  setConsent(id: string, consentGiven: boolean): CustomerRecord {
    return this.kinds.customers.patch(this.restaurantId, id, { consentGiven, consentDate: consentGiven ? this.now.toISOString() : null });
  }

  /** Forgets who it was. Orders stay for the books, without a name. */
  anonymize(id: string): void {
    const { kinds, restaurantId, store } = this;
    const customer = kinds.customers.get(restaurantId, id);
    const account = kinds.loyaltyAccounts.findByRef(phoneDigits(customer.phone) ?? "", restaurantId)?.record;
    if (account) {
      for (const transaction of kinds.loyaltyTransactions.list(restaurantId, { state: account.id })) kinds.loyaltyTransactions.remove(restaurantId, transaction.id);
      kinds.loyaltyAccounts.remove(restaurantId, account.id);
    }
    for (const order of ordersOf(store, restaurantId, id)) {
      const { customerName: _n, customerPhone: _p, customerEmail: _e, deliveryAddress: _a, deliveryAddressComplement: _c, deliveryInstructions: _i, loyaltyRedeem: _l, ...rest } = order;
      kinds.orders.put(restaurantId, rest);
      indexOrder(store, restaurantId, rest);
    }
    for (const note of kinds.creditNotes.list(restaurantId)) if (note.customer?.id === id) kinds.creditNotes.put(restaurantId, { ...note, customer: null });
    kinds.customers.put(restaurantId, {
      ...customer,
      ...NOTHING_KNOWN,
      name: "Client anonymisé",
      consentGiven: false,
      consentDate: null,
      anonymizedAt: this.now.toISOString(),
    });
  }

  private check({ phone, email, customerGroupId }: z.infer<typeof customerChanges>, id?: string): void {
    const digits = phoneDigits(phone);
    const address = email?.toLowerCase();
    const isTaken = (digits || address) && this.all.some((other) => other.id !== id && ((digits && phoneDigits(other.phone) === digits) || (address && other.email?.toLowerCase() === address)));
    if (isTaken) throw new ApiError(409, "CUSTOMER_EXISTS", "Un client avec ce telephone ou cet email existe deja");
    if (customerGroupId) this.kinds.customerGroups.get(this.restaurantId, customerGroupId);
  }

  /** Points belong to a number. A customer who changes theirs keeps the points. */
  private moveAccount(before: CustomerRecord, after: CustomerRecord): void {
    const [from, to] = [phoneDigits(before.phone), phoneDigits(after.phone)];
    if (!from || !to || !after.phone) return;
    const { loyaltyAccounts } = this.kinds;
    const account = loyaltyAccounts.findByRef(from, this.restaurantId)?.record;
    if (account && (from === to || !loyaltyAccounts.findByRef(to, this.restaurantId))) {
      loyaltyAccounts.put(this.restaurantId, { ...account, phone: after.phone, customerName: after.name, updatedAt: this.now.toISOString() });
    }
  }
}
