import { isRecord, isSameJson, type JsonRecord } from "@/core/lib/json";
import { conversationsIn } from "../assistant/conversations";
import { eraseAtStop } from "../kernel/erasure";
import type { Step } from "../kernel/longWork";
import type { Store } from "../kernel/store";
import { type CustomerRecord, type Kinds, type OrderRecord, phoneDigits } from "../model";
import { accountOf } from "../orders/money/loyalty";
import { forgetInShare, sharesPaidBy } from "../orders/money/tableShares";
import { indexOrder } from "../orders/search";
import { NOTHING_KNOWN } from "./customers";
import { ordersOf, ordersWithPhone } from "./ordersOf";
import { reservationsOf } from "./reservationsOf";

/* A customer's right to be forgotten. Their orders stay for the books, without a name. */

const ANONYMOUS = "Client anonymisé";

/** What somebody is found by once their record says nothing any more. */
export interface Person extends Pick<CustomerRecord, "id" | "email" | "name"> {
  digits: string | null;
}

export const personOf = ({ id, phone, email, name }: CustomerRecord): Person => ({
  id,
  digits: phoneDigits(phone),
  email,
  name,
});

interface Place {
  store: Store;
  kinds: Kinds;
  restaurantId: string;
}

const IN_AN_ORDER = [
  "customerName",
  "customerPhone",
  "customerEmail",
  "deliveryAddress",
  "deliveryAddressComplement",
  "deliveryInstructions",
  "loyaltyRedeem",
] as const;

const isNumberOf = ({ digits }: Person, phone: unknown): boolean =>
  digits !== null && typeof phone === "string" && phoneDigits(phone) === digits;
const isAddressOf = ({ email }: Person, address: unknown): boolean =>
  typeof address === "string" && address.toLowerCase() === email?.toLowerCase();

/**
 * A customer, an order, a reservation or an account of theirs. What was ordered by telephone carries the number alone.
 */
const isAbout = (person: Person, { id, customerId, phone, customerPhone, email, customerEmail }: JsonRecord): boolean =>
  [id, customerId].includes(person.id) ||
  [phone, customerPhone].some((each) => isNumberOf(person, each)) ||
  [email, customerEmail].some((each) => isAddressOf(person, each));

function orderWithout(person: Person, order: OrderRecord): OrderRecord {
  const rest = { ...order };
  if (isAbout(person, { ...order })) for (const field of IN_AN_ORDER) delete rest[field];
  // Their points paid for somebody else's order.
  else if (isNumberOf(person, order.loyaltyRedeem?.phone)) delete rest.loyaltyRedeem;
  return rest;
}

/** What stands in the place of their data in a copy, by the name of the field. */
const BLANK: JsonRecord = {
  ...Object.fromEntries(IN_AN_ORDER.map((field) => [field, null])),
  ...NOTHING_KNOWN,
  name: ANONYMOUS,
  customerName: ANONYMOUS,
  customer: null,
  shareKey: "",
};

/** Fields that name somebody without saying more of them, such as the holder of a credit note. */
const NAMING = /\.(customerName|customer\.name)$/;
/** What the assistant was asked and said. */
const TALK = /\.said\.content$/;

/** A copy of any shape without them. It stays usable: a repeated call still gets it as its answer. */
function copyWithout(person: Person, value: unknown, path = ""): unknown {
  if (Array.isArray(value)) return value.map((entry) => copyWithout(person, entry, path));

  if (typeof value === "string") {
    if (person.digits && path.endsWith(".shareKey"))
      return value
        .split(":")
        .filter((part) => !isNumberOf(person, part))
        .join(":");
    if (!person.name) return value;
    const isNamed = TALK.test(path) ? value.includes(person.name) : NAMING.test(path) && value === person.name;
    return isNamed ? ANONYMOUS : value;
  }

  if (!isRecord(value)) return value;

  const isTheirs = isAbout(person, value);

  return Object.fromEntries(
    Object.entries(value).map(([field, inner]) => [
      field,
      isTheirs && inner && Object.hasOwn(BLANK, field) ? BLANK[field] : copyWithout(person, inner, `${path}.${field}`),
    ]),
  );
}

const idsOf = (records: ReadonlyArray<{ id: string }>): string[] => [...new Set(records.map(({ id }) => id))];

/** Everything that still says who it was. This only reads, and may take seconds. */
export function findMentions(place: Place, person: Person) {
  const { store, kinds, restaurantId } = place;
  const isNamedIn = (copy: unknown) => !isSameJson(copy, copyWithout(person, copy));
  const account = accountOf(place, person.digits ?? undefined);
  const points = account ? kinds.loyaltyTransactions.list(restaurantId, { state: account.id }) : [];
  const others = [
    ...ordersWithPhone(store, restaurantId).flatMap(({ id, phone }) => (isNumberOf(person, phone) ? id : [])),
    ...points.flatMap(({ orderId }) => orderId ?? []),
  ];
  const orders = [
    ...ordersOf(store, restaurantId, person.id),
    ...others.flatMap((id) => kinds.orders.find(restaurantId, id) ?? []),
  ].filter((order) => !isSameJson(order, orderWithout(person, order)));
  const theirOrders = new Set(idsOf(orders.filter((order) => isAbout(person, { ...order }))));

  return {
    answers: store.answersWhere(restaurantId, isNamedIn),
    conversations: idsOf(conversationsIn(store).list(restaurantId).filter(isNamedIn)),
    creditNotes: idsOf(
      kinds.creditNotes
        .list(restaurantId)
        .filter(
          ({ customer, orderId }) => customer && (customer.id ? customer.id === person.id : theirOrders.has(orderId)),
        ),
    ),
    reservations: idsOf(reservationsOf(kinds, restaurantId, { phone: person.digits, email: person.email ?? null })),
    shares: idsOf(sharesPaidBy(place, person.digits)),
    orders: idsOf(orders),
    points: idsOf(points),
  };
}

type Mentions = ReturnType<typeof findMentions>;

/** Another till's sale waits for one step. */
const AT_ONCE = 5;

export async function forgetPerson(
  place: Place,
  person: Person,
  now: Date,
  step: Step,
  find: () => Promise<Mentions>,
): Promise<void> {
  const { store, kinds, restaurantId } = place;
  await step(() => {
    const customer = kinds.customers.get(restaurantId, person.id);
    kinds.customers.put(restaurantId, {
      ...customer,
      ...NOTHING_KNOWN,
      name: ANONYMOUS,
      consentGiven: false,
      consentDate: null,
      anonymizedAt: customer.anonymizedAt ?? now.toISOString(),
    });
    eraseAtStop(store);
  });
  // In this order: after a restart, credit notes are found by the orders, and some orders by the points.
  const forgetIn: Record<keyof Mentions, (id: string) => unknown> = {
    answers: (key) => store.reword(restaurantId, key, (answer) => copyWithout(person, answer)),
    conversations: (id) => conversationsIn(store).remove(restaurantId, id),
    creditNotes: (id) => kinds.creditNotes.patch(restaurantId, id, { customer: null }),
    reservations: (id) =>
      kinds.reservations.find(restaurantId, id) &&
      kinds.reservations.patch(restaurantId, id, {
        customerName: ANONYMOUS,
        customerPhone: null,
        customerEmail: null,
        notes: null,
      }),
    shares: (id) => forgetInShare(place, id),
    orders: (id) =>
      indexOrder(
        store,
        restaurantId,
        kinds.orders.put(restaurantId, orderWithout(person, kinds.orders.get(restaurantId, id))),
      ),
    points: (id) => kinds.loyaltyTransactions.remove(restaurantId, id),
  };
  const mentions = await find();

  for (const [what, forget] of Object.entries(forgetIn)) {
    const ids = mentions[what as keyof Mentions];
    for (let start = 0; start < ids.length; start += AT_ONCE)
      await step(() => ids.slice(start, start + AT_ONCE).forEach((id) => forget(id)));
  }

  await step(() => {
    const account = accountOf(place, person.digits ?? undefined);
    if (!account) return;
    for (const { id } of kinds.loyaltyTransactions.list(restaurantId, { state: account.id })) forgetIn.points(id);
    kinds.loyaltyAccounts.remove(restaurantId, account.id);
  });
}
