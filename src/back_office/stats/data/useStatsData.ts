/*
 * Loads seven figures for a period in parallel and publishes them in a single state update, so
 * cards never mix two periods. An effect starts a loud read whenever the period or its times
 * change, and reload lets the page ask again, silently or not. The latest counter is shared by all
 * reads and decides whose answer may be stored. A failed figure does not hold back the others; it
 * is listed in unread instead.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { failedAnswer } from "@/core/http/failures";
import { asText } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { sortHoursFromDayStart } from "@/core/time";
import { tr } from "@/i18n";
import {
  type DailyComparison,
  fetchDailyComparison,
  fetchHourlyHeatmap,
  fetchOperationalStats,
  fetchPaymentMethods,
  fetchPeriodComparison,
  fetchRevenueByHour,
  fetchTopProducts,
  type HourlyHeatmap,
  type HourlyRevenueRow,
  type OperationalStatsData,
  type PaymentMethodTotals,
  type PeriodComparison,
  type TopProductRow,
} from "./statsService";

export interface StatsData {
  topProducts: readonly TopProductRow[];
  hourlyData: readonly HourlyRevenueRow[];
  paymentMethods: PaymentMethodTotals;
  comparison: DailyComparison | null;
  operationalStats: OperationalStatsData | null;
  periodComparison: PeriodComparison | null;
  heatmap: HourlyHeatmap | null;
}

/**
 * Gives the values shown before the first answer and those a figure falls back to when a loud read
 * fails. Its keys also make up FIGURES, so a new figure has to be added here and in results.
 */
const EMPTY_STATS_DATA: StatsData = {
  topProducts: [],
  hourlyData: [],
  paymentMethods: {},
  comparison: null,
  operationalStats: null,
  periodComparison: null,
  heatmap: null,
};
const TOP_PRODUCTS = 20;

const FIGURES = Object.keys(EMPTY_STATS_DATA) as Array<keyof StatsData>;

interface Reading {
  values: StatsData;
  /** What was not read yet, or could not be: an empty card means nothing then. */
  unread: ReadonlyArray<keyof StatsData>;
  isLoading: boolean;
}

/** The seven figures of a period, read together and shown together. */
export function useStatsData(from: string, to: string, fromTime = "", toTime = "") {
  const [reading, setReading] = useState<Reading>({ values: EMPTY_STATS_DATA, unread: FIGURES, isLoading: true });
  const dayStartMinutes = useStore(businessStore, (state) => state.dayStartMinutes);
  // Number of the newest read. It is a ref because changing it must not render anything.
  const latest = useRef(0);

  const read = useCallback(
    async (silent: boolean) => {
      // With reads 1 and 2 under way, latest is 2, so the answer of read 1 finds another number
      // and is dropped, even if it comes last.
      const ticket = ++latest.current;
      const times = { fromTime, toTime };
      // The names must stand in the order of the requests below. allSettled waits for all of them
      // and does not reject, so one failure leaves six usable results. The daily comparison takes
      // the last day of the period and ignores the times.
      const [topProducts, hourlyData, paymentMethods, comparison, operationalStats, periodComparison, heatmap] =
        await Promise.allSettled([
          fetchTopProducts(from, to, TOP_PRODUCTS, times),
          fetchRevenueByHour(from, to, times),
          fetchPaymentMethods(from, to, times),
          fetchDailyComparison(to),
          fetchOperationalStats(from, to, times),
          fetchPeriodComparison(from, to, times),
          fetchHourlyHeatmap(from, to, times),
        ]);

      if (ticket !== latest.current) return;

      const results = {
        topProducts,
        hourlyData,
        paymentMethods,
        comparison,
        operationalStats,
        periodComparison,
        heatmap,
      };
      // One failure is enough for the message: several failed figures still give a single toast.
      const failure = Object.values(results).find((result) => result.status === "rejected");
      // Works from the state at the time of the update, since it may have changed while the
      // requests ran. After a silent read a failed figure keeps its known value and is unread only
      // if it already was; after a loud read it is emptied and marked unread.
      setReading(({ values: known, unread }) => {
        const others = silent ? known : EMPTY_STATS_DATA;
        const values = Object.fromEntries(
          Object.entries(results).map(([name, result]) => [
            name,
            result.status === "fulfilled" ? result.value : others[name as keyof StatsData],
          ]),
        ) as unknown as StatsData;

        return {
          values,
          unread: FIGURES.filter((name) => results[name].status === "rejected" && (!silent || unread.includes(name))),
          isLoading: false,
        };
      });
      if (failure && !silent)
        toast(
          asText(failedAnswer(failure.reason).body.message) || tr("Certaines statistiques n'ont pas pu etre chargees"),
          "error",
        );
    },
    [from, to, fromTime, toTime],
  );

  const reload = useCallback(
    (silent = false) => {
      // A silent reload leaves the loading mark alone, so the cards do not flicker during a
      // refresh in the background.
      if (!silent) setReading((present) => ({ ...present, isLoading: true }));
      void read(silent);
    },
    [read],
  );

  // The figures of another period stay until the new ones are there, and are known to be on their way.
  const question = [from, to, fromTime, toTime].join();
  const [asked, setAsked] = useState(question);

  // Setting state while rendering makes React render again at once, before the old figures appear
  // as if they were settled. The test is what stops this from looping: asked equals question on
  // the next pass.
  if (asked !== question) {
    setAsked(question);
    setReading({ ...reading, isLoading: true });
  }

  useEffect(() => {
    void read(false);
    // oxlint-disable-next-line react/exhaustive-deps -- an answer that comes later is dropped
    return () => void latest.current++;
  }, [read]);

  const { values, unread, isLoading } = reading;
  const hourlyData = useMemo(
    () => sortHoursFromDayStart(values.hourlyData, dayStartMinutes),
    [values.hourlyData, dayStartMinutes],
  );

  // The sorted hours have to follow the spread, or the unsorted ones from values would replace
  // them.
  return { ...values, hourlyData, unread, isLoading, reload };
}
