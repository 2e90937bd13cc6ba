import { round2 } from "@/core/lib/money";
import { businessDateOf, shiftDateKey } from "@/core/time";
import type { Store } from "../kernel/store";
import { type CustomerRecord, kinds, type OrderRecord, phoneDigits } from "../model";
import { businessSettings } from "../settings/business";
import { restaurantInfo } from "../settings/restaurantInfo";
import { distanceKm, placeOf } from "./places";

const SEGMENTS = ["new", "occasional", "regular"] as const;
type Segment = (typeof SEGMENTS)[number];
const segmentOf = (orders: number): Segment => (orders >= 3 ? "regular" : orders === 2 ? "occasional" : "new");

const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 100) : 0);

interface Visits {
  customer: CustomerRecord;
  orders: OrderRecord[];
}

function zonesOf(customers: readonly CustomerRecord[], address: string) {
  const homeCode = /\b\d{5}\b/.exec(address)?.[0];
  const home = homeCode ? placeOf(homeCode) : null;
  const counts = new Map<string, { city: string | null; customers: number }>();
  for (const { postalCode, city } of customers) {
    if (!postalCode) continue;
    const zone = counts.get(postalCode);
    counts.set(postalCode, { city: zone?.city ?? city ?? placeOf(postalCode)?.city ?? null, customers: (zone?.customers ?? 0) + 1 });
  }
  const postalCodes = [...counts]
    .map(([code, zone]) => {
      const place = placeOf(code);
      return { code, ...zone, lat: place?.lat ?? null, lng: place?.lng ?? null, distanceKm: home && place ? distanceKm(home, place) : null };
    })
    .sort((a, b) => b.customers - a.customers || a.code.localeCompare(b.code));
  const distances = postalCodes.flatMap((zone) => (zone.distanceKm === null ? [] : Array.from({ length: zone.customers }, () => zone.distanceKm ?? 0))).sort((a, b) => a - b);
  const nearKm = 3;
  return {
    postalCodes,
    origin: home ? { lat: home.lat, lng: home.lng } : null,
    reach: distances.length > 0 ? { nearKm, nearShare: percent(distances.filter((km) => km <= nearKm).length, distances.length), medianKm: distances[Math.floor(distances.length / 2)] ?? null } : null,
  };
}

/** Who came in the last days, from where, and who has stopped coming. */
export function customerStatistics(store: Store, restaurantId: string, days: number, now: Date) {
  const { orders, customers, loyaltyAccounts } = kinds(store);
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  const since = new Date(now.getTime() - days * 86_400_000).toISOString();
  const sold = orders.list(restaurantId, { from: since }).filter((order) => order.isFinalized && order.paymentStatus !== "REFUNDED");
  const known = new Map(customers.list(restaurantId).map((customer) => [customer.id, customer] as const));
  const visits = new Map<string, Visits>();
  for (const order of sold) {
    const customer = order.customerId ? known.get(order.customerId) : undefined;
    if (!customer) continue;
    const visit = visits.get(customer.id) ?? { customer, orders: [] };
    visit.orders.push(order);
    visits.set(customer.id, visit);
  }
  const all = [...visits.values()];
  const segments = SEGMENTS.map((id) => {
    const members = all.filter((visit) => segmentOf(visit.orders.length) === id);
    const bought = members.flatMap((visit) => visit.orders);
    const revenue = round2(bought.reduce((sum, order) => sum + order.total - (order.refundedAmount ?? 0), 0));
    return { id, customers: members.length, share: percent(members.length, all.length), revenue, avgBasket: bought.length > 0 ? round2(revenue / bought.length) : 0 };
  });
  const dayOf = (order: OrderRecord) => businessDateOf(new Date(order.createdAt), timeZone, dayStartMinutes);
  const today = businessDateOf(now, timeZone, dayStartMinutes);
  const trend = Array.from({ length: days }, (_, index) => ({ date: shiftDateKey(today, days - 1 - index), new: 0, occasional: 0, regular: 0 }));
  const rowOf = new Map(trend.map((row) => [row.date, row] as const));
  for (const visit of all) {
    for (const date of new Set(visit.orders.map(dayOf))) {
      const row = rowOf.get(date);
      if (row) row[segmentOf(visit.orders.length)] += 1;
    }
  }
  const absent = [...known.values()].filter((customer) => !visits.has(customer.id) && customer.orderCount > 0 && !customer.anonymizedAt);
  const points = absent.reduce((sum, { phone }) => sum + (loyaltyAccounts.findByRef(phoneDigits(phone) ?? "", restaurantId)?.record.points ?? 0), 0);
  const [topZone] = zonesOf(absent, "").postalCodes;
  return {
    totalOrders: sold.length,
    identifiedOrders: all.reduce((sum, visit) => sum + visit.orders.length, 0),
    identifiedCustomers: all.length,
    segments,
    ...zonesOf(
      all.map(({ customer }) => customer),
      restaurantInfo(store, restaurantId).address,
    ),
    trend,
    inactive: { customers: absent.length, days, loyaltyPoints: points, topZone: topZone ? { customers: topZone.customers, code: topZone.code } : null },
  };
}
