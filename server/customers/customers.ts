/*
 * Validates and keeps the customer records of one restaurant. The schemas turn raw input into
 * clean fields, and `Customers` applies them to the store for a given moment `now`. Changes to an
 * existing record first go through `known`, which refuses anonymized customers, and edited
 * contacts through `check`, which refuses duplicates. As loyalty points are filed under a phone
 * number and not under the customer, `update` also has to move the account when the number
 * changes.
 */
import { z } from "zod";
import { isValidCustomerEmail } from "@/core/lib/emailAddress";
import { editOf, overCurrent } from "../kernel/edits";
import { ApiError } from "../kernel/errors";
import type { Page } from "../kernel/paging";
import type { Store } from "../kernel/store";
import { id } from "../menu/fields";
import { type CustomerRecord, type Kinds, phoneDigits } from "../model";
import { joinAccounts } from "../orders/money/loyalty";
import { renumberShares } from "../orders/money/tableShares";
import { type CustomerSearch, findCustomers, isContactTaken } from "./search";

/**
 * Blank input becomes null, so "nothing known" has a single form in the store. The length is
 * measured after trimming.
 */
const text = (most: number) =>
  z
    .string()
    .trim()
    .max(most)
    .transform((value) => value || null)
    .nullable();
/**
 * Accepts a full timestamp as well and keeps its date: "1990-05-17T00:00:00Z" becomes
 * "1990-05-17".
 */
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
  customerGroupId: id.nullable(),
};

const fields = z.object({ name: z.string().trim().min(1).max(200), ...contact });
export const customerChanges = editOf(fields);
/**
 * Everything but the name may be left out; `create` fills the gaps from `NOTHING_KNOWN`. Consent
 * counts as refused unless it is given explicitly.
 */
export const newCustomer = fields
  .partial()
  .required({ name: true })
  .extend({ consentGiven: z.boolean().default(false) });

export const NOTHING_KNOWN = {
  phone: null,
  email: null,
  addressLine1: null,
  addressLine2: null,
  postalCode: null,
  city: null,
  notes: null,
  birthDate: null,
  allergens: [],
  customerGroupId: null,
};

/** The customers of one restaurant. */
export class Customers {
  constructor(
    readonly store: Store,
    readonly kinds: Kinds,
    readonly restaurantId: string,
    readonly now: Date,
  ) {}

  /** One page of those who match. */
  find(query: CustomerSearch, part: Page) {
    const { ids, ...count } = findCustomers(this.store, this.restaurantId, query, part);
    return { customers: ids.map((id) => this.shown(this.kinds.customers.get(this.restaurantId, id))), ...count };
  }

  /** A customer as screens get it, with the group and the balance that belong to it. */
  shown(customer: CustomerRecord) {
    const { restaurantId, kinds } = this;
    const group = customer.customerGroupId
      ? kinds.customerGroups.find(restaurantId, customer.customerGroupId)
      : undefined;
    const digits = phoneDigits(customer.phone);
    // Null points mean that there is no account for this number, while 0 is an account that is
    // empty.
    const account = digits ? kinds.loyaltyAccounts.findByRef(digits, restaurantId)?.record : undefined;
    return { ...customer, customerGroup: group ? { name: group.name } : null, loyaltyPoints: account?.points ?? null };
  }

  create({ consentGiven, ...fields }: z.infer<typeof newCustomer>): CustomerRecord {
    this.check(fields);
    const createdAt = this.now.toISOString();

    // The order of the spreads matters: the defaults come first so that the given fields replace
    // them.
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
    // Read before the write, since `moveAccount` needs the former number to find the points.
    const before = this.known(id);
    // The customer's own id is passed along so that keeping their own number or address is no
    // conflict.
    this.check(changes, id);
    // Two colleagues may each note an allergy: neither is lost.
    const after = this.kinds.customers.put(this.restaurantId, { ...before, ...overCurrent(changes, before) });
    this.moveAccount(before, after);
    return after;
  }

  setConsent(id: string, consentGiven: boolean): CustomerRecord {
    // The date belongs to the current consent: withdrawing clears it, and agreeing again sets a
    // new one.
    return this.kinds.customers.put(this.restaurantId, {
      ...this.known(id),
      consentGiven,
      consentDate: consentGiven ? this.now.toISOString() : null,
    });
  }

  /** Whoever was forgotten stays forgotten: a till that still shows the old record must not bring it back. */
  private known(id: string): CustomerRecord {
    const customer = this.kinds.customers.get(this.restaurantId, id);
    if (customer.anonymizedAt)
      throw new ApiError(
        400,
        "CUSTOMER_ANONYMIZED",
        "Ce client a été anonymisé : sa fiche ne peut plus être modifiée.",
      );
    return customer;
  }

  private check({ phone, email, customerGroupId }: z.infer<typeof customerChanges>, id?: string): void {
    if (isContactTaken(this.store, this.restaurantId, { phone, email }, id))
      throw new ApiError(409, "CUSTOMER_EXISTS", "Un client avec ce telephone ou cet email existe deja");
    // The result is not used: the call is there to fail on a group that does not exist.
    if (customerGroupId) this.kinds.customerGroups.get(this.restaurantId, customerGroupId);
  }

  /**
   * Points belong to a number. A customer who changes theirs keeps the points, and adds them to those that wait there.
   */
  private moveAccount(before: CustomerRecord, after: CustomerRecord): void {
    const [from, to] = [phoneDigits(before.phone), phoneDigits(after.phone)];
    // When a number is removed or entered for the first time there is no pair to move between, so
    // an existing account stays where it is.
    if (!from || !to || !after.phone) return;

    const { restaurantId } = this;
    const { loyaltyAccounts } = this.kinds;
    const account = loyaltyAccounts.findByRef(from, restaurantId)?.record;
    // Without the test for equal numbers, an account would be found twice and joined to itself.
    const there = from === to ? undefined : loyaltyAccounts.findByRef(to, restaurantId)?.record;
    if (from !== to) renumberShares(this, from, after.phone);
    // With 10 points here and 18 there, joining gives 28. Otherwise the account is rewritten with
    // the new number and name, which also covers a mere change of name or of the number's
    // spelling.
    if (account && there) joinAccounts(this, account, there);
    else if (account) loyaltyAccounts.put(restaurantId, { ...account, phone: after.phone, customerName: after.name });
  }
}
