/*
 * Asks the stats endpoints for their figures and checks the answers against a schema before a
 * caller sees them. A fetch function builds its parameters, in many cases with period, and hands
 * them to readData or readBody. Both go through ask and then checkedRecord; they differ in whether
 * the figures lie under data or in the answer itself. The row types are inferred from the schemas,
 * so a schema and its type change together. Whether a gap is read as zero, as null or as not known
 * is chosen field by field, and callers rely on that difference.
 */
import * as z from "zod/mini";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { checkedRecord } from "@/core/lib/validation";
import { figure, figureOrNull, figureOrZero, ifKnown, listOf, orNull, text, textOrEmpty, textOrNull } from "./fields";
import { type LegacyReport, legacyReport } from "./legacyReport";

/**
 * The two times are independent: period turns an empty one into undefined and leaves the other as
 * it is, so a filter may have a start and no end.
 */
export interface StatsTimeFilter {
  fromTime?: string | undefined;
  toTime?: string | undefined;
}

/**
 * Both days are required here and the times stay optional, which lets fetchOfferStats take a whole
 * selection as one object.
 */
export interface StatsRange extends StatsTimeFilter {
  from: string;
  to: string;
}

/**
 * A plain shape and not a schema, so that it can be spread among the other fields of a row.
 */
const sales = { revenue: figureOrZero, orders: figureOrZero };
const salesWithTicket = { ...sales, avgTicket: figureOrZero };

/**
 * A missing or null hasMargin is read as false, so callers get a plain boolean. The margin itself
 * may still be null and has to be tested before it is used in a sum.
 */
const topProduct = z.object({
  productId: textOrEmpty,
  name: textOrEmpty,
  quantity: figureOrZero,
  revenue: figureOrZero,
  categoryId: textOrNull,
  hasMargin: z.pipe(
    z.nullish(z.boolean()),
    z.transform((value) => value ?? false),
  ),
  margin: figureOrNull,
});

export type TopProductRow = z.infer<typeof topProduct>;

const hourlyRevenue = z.object({ hour: figureOrZero, ...sales });
export type HourlyRevenueRow = z.infer<typeof hourlyRevenue>;

/** `count` has each order once, `uses` each order that the method paid a part of. */
const methodTotals = z.object({ total: figureOrZero, count: figureOrZero, uses: ifKnown(figure) });
/**
 * The keys are the method names as the server sends them. No name is sure to be there, so a lookup
 * by name can give undefined although the type does not say so.
 */
export type PaymentMethodTotals = Readonly<Record<string, z.infer<typeof methodTotals>>>;
/** Not as a `record` of the library: what one page uses of it is loaded before the sign-in. */
const paymentMethodTotals = z.pipe(
  z.looseObject({}),
  z.transform((methods): PaymentMethodTotals =>
    Object.fromEntries(Object.entries(methods).map(([name, totals]) => [name, methodTotals.parse(totals)])),
  ),
);

/**
 * The average ticket is read for today alone; the two days it is compared with carry revenue and
 * orders.
 */
const dailyComparison = z.object({
  date: textOrEmpty,
  today: z.object(salesWithTicket),
  yesterday: z.object(sales),
  lastWeekSameDay: z.object(sales),
});

export type DailyComparison = z.infer<typeof dailyComparison>;

const periodTotals = z.object({ from: textOrEmpty, to: textOrEmpty, ...salesWithTicket });
export type PeriodTotals = z.infer<typeof periodTotals>;

/**
 * Both periods and the variation may be null or missing, each on its own, so a reader has to test
 * the one it uses. The variation comes from the server and is not worked out here.
 */
const periodComparison = z.object({
  current: z.nullish(periodTotals),
  previous: z.nullish(periodTotals),
  /** In percent; null with nothing to compare against. */
  variation: z.nullish(z.object({ revenue: figureOrNull, orders: figureOrNull, avgTicket: figureOrNull })),
});

export type PeriodComparison = z.infer<typeof periodComparison>;

/** A row a weekday, Sunday first, of a cell an hour. */
const hourlyHeatmap = z.object({ matrix: listOf(z.array(hourlyRevenue)) });
export type HourlyHeatmap = z.infer<typeof hourlyHeatmap>;

/**
 * One row shape serves the four breakdowns of operationalStats. The fields read with ifKnown exist
 * for some breakdowns and not for others, which must not be shown as a zero.
 */
const operationalRow = z.object({
  /** The member, in the rows by employee. */
  id: ifKnown(text),
  label: textOrEmpty,
  ...salesWithTicket,
  avgPreparationMinutes: ifKnown(figure),
  refundCount: ifKnown(figure),
});

export type OperationalRow = z.infer<typeof operationalRow>;

/**
 * The summary has to be an object, while its figures have a fallback of their own.
 */
const operationalStats = z.object({
  summary: z.object({ ...salesWithTicket, avgOrderTakingMinutes: figureOrZero, avgPreparationMinutes: figureOrZero }),
  byEmployee: listOf(operationalRow),
  byChannel: listOf(operationalRow),
  byServiceMode: listOf(operationalRow),
  rushByHour: listOf(operationalRow),
});

export type OperationalStatsData = z.infer<typeof operationalStats>;

const categorySales = z.object({
  categoryId: textOrNull,
  name: textOrEmpty,
  parentId: textOrNull,
  parentName: textOrNull,
  quantity: figureOrZero,
  revenue: figureOrZero,
  products: figureOrZero,
});

export type CategorySalesRow = z.infer<typeof categorySales>;

/**
 * Shared by the overall result and by each dish. The percentage can be null where the counts fall
 * back to zero, so that no votes and 0 percent stay two different things.
 */
const votes = { percent: figureOrNull, up: figureOrZero, down: figureOrZero };
const tagCounts = listOf(z.object({ tag: textOrEmpty, count: figureOrZero }));
const satisfactionStats = z.object({
  total: figureOrZero,
  ...votes,
  compliments: tagCounts,
  improvements: tagCounts,
  dishes: listOf(z.object({ name: textOrEmpty, ...votes })),
});

/**
 * Spread into the rows of both offers and promos, which add what identifies them. A null roi means
 * there is no ratio to show, as opposed to a ratio of 0.
 */
const offerBalance = { uses: figureOrZero, revenue: figureOrZero, cost: figureOrZero, roi: figureOrNull };
/**
 * The type is built from the bare shape, since no schema of the balance alone exists to infer it
 * from.
 */
export type OfferBalanceRow = z.infer<z.ZodMiniObject<typeof offerBalance>>;

const giftedLine = z.object({
  orderId: ifKnown(text),
  orderNumber: textOrEmpty,
  productName: textOrEmpty,
  quantity: figureOrZero,
  by: textOrNull,
  at: textOrEmpty,
  cost: figureOrZero,
});

export type GiftedLine = z.infer<typeof giftedLine>;

/**
 * Absent totals become zeros, so callers can read the cost and uses without a test. An absent
 * gifted block stays null or undefined and does need one.
 */
const offerStats = z.object({
  totals: z.pipe(
    z.nullish(z.object({ cost: figureOrZero, uses: figureOrZero })),
    z.transform((totals) => totals ?? { cost: 0, uses: 0 }),
  ),
  gifted: z.nullish(
    z.object({ lines: listOf(giftedLine), quantity: figureOrZero, cost: figureOrZero, orders: ifKnown(figure) }),
  ),
  offers: listOf(z.object({ ...offerBalance, id: textOrEmpty, name: textOrEmpty })),
  promos: listOf(z.object({ ...offerBalance, code: textOrEmpty })),
  activeOffers: figureOrZero,
});

/**
 * These ids have no fallback: a segment with another id does not match. The trend rows in
 * customerStats use the same three words as field names, so a new segment has to be added in both
 * places.
 */
const segmentId = z.enum(["new", "occasional", "regular"]);
export type CustomerSegmentId = z.infer<typeof segmentId>;

/**
 * A zone can be counted without being located: its customers fall back to zero, while the
 * coordinates and the distance stay null.
 */
const postalCodeZone = z.object({
  code: textOrEmpty,
  city: textOrNull,
  customers: figureOrZero,
  lat: figureOrNull,
  lng: figureOrNull,
  distanceKm: figureOrNull,
});

export type PostalCodeZone = z.infer<typeof postalCodeZone>;

/**
 * The origin is either null or a full position, whereas a postal code may lack its coordinates. A
 * distance or a place should therefore be tested zone by zone, even when the origin is there.
 */
const customerStats = z.object({
  totalOrders: figureOrZero,
  identifiedOrders: figureOrZero,
  identifiedCustomers: figureOrZero,
  segments: listOf(
    z.object({
      id: segmentId,
      customers: figureOrZero,
      share: figureOrZero,
      revenue: figureOrZero,
      avgBasket: figureOrZero,
    }),
  ),
  postalCodes: listOf(postalCodeZone),
  origin: orNull(z.object({ lat: figure, lng: figure })),
  reach: orNull(z.object({ nearKm: figureOrZero, nearShare: figureOrZero, medianKm: figureOrNull })),
  trend: listOf(z.object({ date: textOrEmpty, new: figureOrZero, occasional: figureOrZero, regular: figureOrZero })),
  inactive: z.object({
    customers: figureOrZero,
    days: figureOrZero,
    loyaltyPoints: figureOrZero,
    topZone: orNull(z.object({ customers: figureOrZero, code: textOrEmpty })),
  }),
});

export type CustomerStatsData = z.infer<typeof customerStats>;

/**
 * The date has no fallback because days are looked up and sorted by it. In mergeDaySeries an empty
 * date would sort first and end the loop before it starts, leaving no series at all.
 */
const revenueDay = z.object({ date: z.string(), revenue: figureOrZero, orders: ifKnown(figure) });
export type RevenueDayRow = z.infer<typeof revenueDay>;

/**
 * Undefined is allowed as a value so that period can always return the same four keys, set or not.
 */
type Question = Readonly<Record<string, string | number | undefined>>;

/**
 * The answer is returned as unknown on purpose: it has no usable type until a schema has been
 * applied. A failed request rejects, and that rejection reaches the caller of the fetch function
 * unless it is caught there, as fetchLegacyReports does.
 */
async function ask(path: string, params: Question): Promise<unknown> {
  return (await getClient().get<unknown>(`/api/admin/stats${path}`, { params })).data;
}

/**
 * For answers that hold their figures at the top level. The path also goes into the label given to
 * checkedRecord, which tells the endpoints apart.
 */
const readBody = async <Schema extends z.ZodMiniType>(path: string, schema: Schema, params: Question) =>
  checkedRecord(`Statistiques ${path}`, schema, await ask(path, params));

/** Most answers hold their figures in `data`. */
const readData = async <Schema extends z.ZodMiniType>(path: string, schema: Schema, params: Question) =>
  checkedRecord(`Statistiques ${path}`, schema, asRecord(await ask(path, params)).data);

/** An empty time is none. */
const period = (from: string, to: string, { fromTime, toTime }: StatsTimeFilter = {}) => ({
  from,
  to,
  fromTime: fromTime || undefined,
  toTime: toTime || undefined,
});

export const fetchTopProducts = (from: string, to: string, limit: number, times?: StatsTimeFilter) =>
  readData("/top-products", z.array(topProduct), { ...period(from, to, times), limit });
export const fetchCategorySales = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/category-sales", z.array(categorySales), period(from, to, times));
export const fetchPeriodComparison = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/period-comparison", periodComparison, period(from, to, times));
export const fetchHourlyHeatmap = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/hourly-heatmap", hourlyHeatmap, period(from, to, times));
export const fetchRevenueByHour = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/revenue-by-hour", z.array(hourlyRevenue), period(from, to, times));
export const fetchPaymentMethods = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/payment-methods", paymentMethodTotals, period(from, to, times));
/**
 * Takes one day and no times; the server picks the days to compare it with.
 */
export const fetchDailyComparison = (date: string) => readData("/daily-comparison", dailyComparison, { date });
export const fetchOperationalStats = (from: string, to: string, times?: StatsTimeFilter) =>
  readData("/operational", operationalStats, period(from, to, times));
export const fetchSatisfactionStats = (from: string, to: string) =>
  readBody("/satisfaction", satisfactionStats, period(from, to));
/**
 * Counts in days and not between two dates, so it does not follow the period that the other
 * figures are asked for.
 */
export const fetchCustomerStats = (days = 30) => readBody("/customers", customerStats, { days });
/**
 * What is left after from and to is the time filter, which goes through period like the positional
 * times of the other functions.
 */
export const fetchOfferStats = ({ from, to, ...times }: StatsRange) =>
  readBody("/offers", offerStats, period(from, to, times));

/** Most restaurants have none: without an answer the history stays hidden. */
export const fetchLegacyReports = (): Promise<LegacyReport[]> =>
  readData("/legacy-reports", z.array(legacyReport), {}).catch(() => []);

/**
 * The empty path asks the stats root itself. Of that answer the schema keeps the list of days
 * alone, and the list is unwrapped for the caller.
 */
export const fetchRevenueByDay = async (from: string, to: string) =>
  (await readBody("", z.object({ revenueByDay: listOf(revenueDay) }), period(from, to))).revenueByDay;
