import { getClient } from "@/core/http/client";
import { asList } from "@/core/lib/json";
import type { LegacyReport } from "./legacyReport";

export interface StatsTimeFilter {
  fromTime?: string | undefined;
  toTime?: string | undefined;
}

export interface StatsRange extends StatsTimeFilter {
  from: string;
  to: string;
}

export interface SalesTotals {
  revenue: number;
  orders: number;
}

export interface TopProductRow {
  productId: string;
  name: string;
  quantity: number;
  revenue: number;
  categoryId: string | null;
  hasMargin: boolean;
  margin: number | null;
}

export interface HourlyRevenueRow extends SalesTotals {
  hour: number;
}

/** `count` has each order once, `uses` each order that the method paid a part of. */
export type PaymentMethodTotals = Readonly<Record<string, { total: number; count: number; uses?: number }>>;

export interface DailyComparison {
  date: string;
  today: SalesTotals & { avgTicket: number };
  yesterday: SalesTotals;
  lastWeekSameDay: SalesTotals;
}

export interface PeriodTotals extends SalesTotals {
  from: string;
  to: string;
  avgTicket: number;
}

export interface PeriodComparison {
  current: PeriodTotals;
  previous: PeriodTotals;
  /** In percent; null with nothing to compare against. */
  variation: { revenue: number | null; orders: number | null; avgTicket: number | null };
}

/** A row a weekday, Sunday first, of a cell an hour. */
export interface HourlyHeatmap {
  matrix: ReadonlyArray<readonly HourlyRevenueRow[]>;
}

export interface OperationalRow extends SalesTotals {
  /** The member, in the rows by employee. */
  id?: string;
  label: string;
  avgTicket: number;
  avgPreparationMinutes?: number;
  refundCount?: number;
}

export interface OperationalStatsData {
  summary: SalesTotals & { avgTicket: number; avgOrderTakingMinutes: number; avgPreparationMinutes: number };
  byEmployee: OperationalRow[];
  byChannel: OperationalRow[];
  byServiceMode: OperationalRow[];
  rushByHour: OperationalRow[];
}

export interface CategorySalesRow {
  categoryId: string | null;
  name: string;
  parentId: string | null;
  parentName: string | null;
  quantity: number;
  revenue: number;
  products: number;
}

export interface SatisfactionStats {
  total: number;
  percent: number | null;
  up: number;
  down: number;
  compliments: Array<{ tag: string; count: number }>;
  improvements: Array<{ tag: string; count: number }>;
  dishes: Array<{ name: string; percent: number | null; up: number; down: number }>;
}

export interface OfferBalanceRow {
  uses: number;
  revenue: number;
  cost: number;
  roi: number | null;
}

export interface GiftedLine {
  orderId?: string;
  orderNumber: string;
  productName: string;
  quantity: number;
  by?: string | null;
  at: string;
  cost: number;
}

export interface OfferStatsData {
  totals: { cost: number; uses: number };
  gifted?: { lines: GiftedLine[]; quantity: number; cost: number; orders?: number };
  offers: Array<OfferBalanceRow & { id: string; name: string }>;
  promos: Array<OfferBalanceRow & { code: string }>;
  activeOffers: number;
}

export type CustomerSegmentId = "new" | "occasional" | "regular";

export interface PostalCodeZone {
  code: string;
  city: string | null;
  customers: number;
  lat: number | null;
  lng: number | null;
  distanceKm: number | null;
}

export interface CustomerStatsData {
  totalOrders: number;
  identifiedOrders: number;
  identifiedCustomers: number;
  segments: Array<{ id: CustomerSegmentId; customers: number; share: number; revenue: number; avgBasket: number }>;
  postalCodes: PostalCodeZone[];
  origin: { lat: number; lng: number } | null;
  reach: { nearKm: number; nearShare: number; medianKm: number | null } | null;
  trend: Array<{ date: string } & Record<CustomerSegmentId, number>>;
  inactive: { customers: number; days: number; loyaltyPoints: number; topZone: { customers: number; code: string } | null };
}

export interface RevenueDayRow {
  date: string;
  revenue: number;
  orders?: number;
}

const PATH = "/api/admin/stats";

export const statsTimeQuery = ({ fromTime, toTime }: StatsTimeFilter = {}): string => `${fromTime ? `&fromTime=${fromTime}` : ""}${toTime ? `&toTime=${toTime}` : ""}`;

const body = async <T>(path: string): Promise<T> => (await getClient().get<T>(`${PATH}${path}`)).data;
const data = async <T>(path: string): Promise<T> => (await body<{ data: T }>(path)).data;
const days = (from: string, to: string) => `?from=${from}&to=${to}`;

export const fetchTopProducts = (from: string, to: string, limit: number, times?: StatsTimeFilter) => data<TopProductRow[]>(`/top-products${days(from, to)}&limit=${limit}${statsTimeQuery(times)}`);
export const fetchCategorySales = (from: string, to: string, times?: StatsTimeFilter) => data<CategorySalesRow[]>(`/category-sales${days(from, to)}${statsTimeQuery(times)}`);
export const fetchPeriodComparison = (from: string, to: string, times?: StatsTimeFilter) => data<PeriodComparison>(`/period-comparison${days(from, to)}${statsTimeQuery(times)}`);
export const fetchHourlyHeatmap = (from: string, to: string, times?: StatsTimeFilter) => data<HourlyHeatmap>(`/hourly-heatmap${days(from, to)}${statsTimeQuery(times)}`);
export const fetchRevenueByHour = (from: string, to: string, times?: StatsTimeFilter) => data<HourlyRevenueRow[]>(`/revenue-by-hour${days(from, to)}${statsTimeQuery(times)}`);
export const fetchPaymentMethods = (from: string, to: string, times?: StatsTimeFilter) => data<PaymentMethodTotals>(`/payment-methods${days(from, to)}${statsTimeQuery(times)}`);
export const fetchDailyComparison = (date: string) => data<DailyComparison>(`/daily-comparison?date=${date}`);
export const fetchOperationalStats = (from: string, to: string, times?: StatsTimeFilter) => data<OperationalStatsData>(`/operational${days(from, to)}${statsTimeQuery(times)}`);
export const fetchSatisfactionStats = (from: string, to: string) => body<SatisfactionStats>(`/satisfaction${days(from, to)}`);

export const fetchCustomerStats = async (period = 30): Promise<CustomerStatsData> => (await getClient().get<CustomerStatsData>(`${PATH}/customers`, { params: { days: period } })).data;

export const fetchOfferStats = async ({ from, to, fromTime, toTime }: StatsRange): Promise<OfferStatsData> =>
  (await getClient().get<OfferStatsData>(`${PATH}/offers`, { params: { from, to, ...(fromTime ? { fromTime } : {}), ...(toTime ? { toTime } : {}) } })).data;

/** Most restaurants have none: without an answer the history stays hidden. */
export const fetchLegacyReports = (): Promise<LegacyReport[]> => data<unknown>("/legacy-reports").then((reports) => asList(reports) as LegacyReport[], () => []);

export const fetchRevenueByDay = async (from: string, to: string): Promise<RevenueDayRow[]> => asList((await body<{ revenueByDay?: unknown }>(days(from, to))).revenueByDay) as RevenueDayRow[];
