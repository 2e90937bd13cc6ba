import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { getPresetRange } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { fetchOperationalStats, fetchRevenueByDay, fetchTopProducts, type RevenueDayRow } from "../data/statsService";
import { useAsyncData } from "../data/useAsyncData";
import { type NamedRevenue, shiftDate, trimLeadingEmptyDays } from "./comparison";

export interface OwnSalesSinceImport {
  days: readonly RevenueDayRow[];
  products: readonly NamedRevenue[];
  staff: readonly NamedRevenue[];
}

const NOTHING: OwnSalesSinceImport = { days: [], products: [], staff: [] };
const OWN_SALES_MAX_DAYS = 400;
const OWN_PRODUCTS_LIMIT = 200;

async function loadOwnSales(latestImportedDay: string, yesterday: string): Promise<OwnSalesSinceImport> {
  const floor = shiftDate(yesterday, 1 - OWN_SALES_MAX_DAYS);
  const after = shiftDate(latestImportedDay, 1);
  const start = after > floor ? after : floor;
  if (start > yesterday) return NOTHING;

  const days = trimLeadingEmptyDays(await fetchRevenueByDay(start, yesterday));
  const [first] = days;
  if (!first) return NOTHING;

  const [products, operations] = await Promise.all([
    fetchTopProducts(first.date, yesterday, OWN_PRODUCTS_LIMIT),
    fetchOperationalStats(first.date, yesterday).catch(() => undefined),
  ]);

  return {
    days,
    products,
    staff: (operations?.byEmployee ?? []).map(({ label: name, revenue }) => ({ name, revenue })),
  };
}

/** What was sold here after the imported history, up to yesterday. */
export function useOwnSalesSinceImport(latestImportedDay: string) {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStart = useStore(businessStore, (state) => state.dayStartMinutes);

  return useAsyncData(
    () => loadOwnSales(latestImportedDay, getPresetRange("yesterday", currentTime(), timeZone, dayStart)[0]),
    [latestImportedDay, timeZone, dayStart],
  );
}
