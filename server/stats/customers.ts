import { round2 } from "@/core/lib/money";
import { allGuests, type Guest } from "../customers/search";
import { manyRows } from "../kernel/row";
import type { Store } from "../kernel/store";
import { restaurantInfo } from "../settings/restaurantInfo";
import { DAY_MS } from "./ledger";
import { RestaurantClock } from "./period";
import { distanceKm, placeOf } from "./places";
import { countVisits, type Visit, visitsOf } from "./visits";

const SEGMENTS = ["new", "occasional", "regular"] as const;
type Segment = (typeof SEGMENTS)[number];
const segmentOf = (orders: number): Segment => (orders >= 3 ? "regular" : orders === 2 ? "occasional" : "new");

const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 100) : 0);

interface Visits {
  customer: Guest;
  orders: Visit[];
}

const pointsByNumber = (store: Store, restaurantId: string): Map<string, number> =>
  new Map(
    manyRows<[digits: string, points: number]>(
      store.db,
      "ref, json_extract(body, '$.points')",
      "FROM records WHERE restaurant_id = ? AND kind = 'loyalty-account' AND ref IS NOT NULL",
      restaurantId,
    ),
  );

function zonesOf(customers: readonly Guest[], address: string) {
  const homeCode = /\b\d{5}\b/.exec(address)?.[0];
  const home = homeCode ? placeOf(homeCode) : null;
  const counts = new Map<string, { city: string | null; customers: number }>();

  for (const { postalCode, city } of customers) {
    if (!postalCode) continue;
    const zone = counts.get(postalCode);
    counts.set(postalCode, {
      city: zone?.city ?? city ?? placeOf(postalCode)?.city ?? null,
      customers: (zone?.customers ?? 0) + 1,
    });
  }

  const postalCodes = [...counts]
    .map(([code, zone]) => {
      const place = placeOf(code);

      return {
        code,
        ...zone,
        lat: place?.lat ?? null,
        lng: place?.lng ?? null,
        distanceKm: home && place ? distanceKm(home, place) : null,
      };
    })
    .sort((a, b) => b.customers - a.customers || a.code.localeCompare(b.code));
  const distances = postalCodes
    .flatMap((zone) =>
      zone.distanceKm === null ? [] : Array.from({ length: zone.customers }, () => zone.distanceKm ?? 0),
    )
    .sort((a, b) => a - b);
  const nearKm = 3;

  return {
    postalCodes,
    origin: home ? { lat: home.lat, lng: home.lng } : null,
    reach:
      distances.length > 0
        ? {
            nearKm,
            nearShare: percent(distances.filter((km) => km <= nearKm).length, distances.length),
            medianKm: distances[Math.floor(distances.length / 2)] ?? null,
          }
        : null,
  };
}

/** Who came in the last days, from where, and who has stopped coming. */
export function customerStatistics(store: Store, restaurantId: string, days: number, now: Date) {
  const since = new Date(now.getTime() - days * DAY_MS).toISOString();
  const known = allGuests(store, restaurantId);
  const visits = new Map<string, Visits>();

  for (const order of visitsOf(store, restaurantId, since)) {
    const customer = known.get(order.customerId);
    if (!customer) continue;
    const visit = visits.get(order.customerId);
    if (visit) visit.orders.push(order);
    else visits.set(order.customerId, { customer, orders: [order] });
  }

  const all = [...visits.values()];
  const segments = SEGMENTS.map((id) => {
    const members = all.filter((visit) => segmentOf(visit.orders.length) === id);
    const bought = members.flatMap((visit) => visit.orders);
    const revenue = round2(bought.reduce((sum, { kept }) => sum + kept, 0));

    return {
      id,
      customers: members.length,
      share: percent(members.length, all.length),
      revenue,
      avgBasket: bought.length > 0 ? round2(revenue / bought.length) : 0,
    };
  });
  const absent = [...known].flatMap(([id, customer]) =>
    !visits.has(id) && customer.orderCount > 0 && !customer.isForgotten ? customer : [],
  );
  const points = pointsByNumber(store, restaurantId);
  const [topZone] = zonesOf(absent, "").postalCodes;

  return {
    totalOrders: countVisits(store, restaurantId, since),
    identifiedOrders: all.reduce((sum, visit) => sum + visit.orders.length, 0),
    identifiedCustomers: all.length,
    segments,
    ...zonesOf(
      all.map(({ customer }) => customer),
      restaurantInfo(store, restaurantId).address,
    ),
    trend: trendOf(store, restaurantId, all, days, now),
    inactive: {
      customers: absent.length,
      days,
      loyaltyPoints: absent.reduce((sum, { digits }) => sum + (points.get(digits ?? "") ?? 0), 0),
      topZone: topZone ? { customers: topZone.customers, code: topZone.code } : null,
    },
  };
}

/** How many of each kind came on each day. */
function trendOf(store: Store, restaurantId: string, visits: readonly Visits[], days: number, now: Date) {
  const clock = new RestaurantClock(store, restaurantId);
  const today = clock.dayNumberOf(now.getTime());
  const trend = Array.from({ length: days }, (_, index) => ({
    date: new Date((today - days + 1 + index) * DAY_MS).toISOString().slice(0, 10),
    new: 0,
    occasional: 0,
    regular: 0,
  }));

  for (const { orders } of visits) {
    const segment = segmentOf(orders.length);
    let counted = -1;

    for (const { at } of orders) {
      const day = clock.dayNumberOf(Date.parse(at)) - today + days - 1;
      const row = trend[day];
      if (!row || day === counted) continue;

      row[segment] += 1;
      counted = day;
    }
  }

  return trend;
}
