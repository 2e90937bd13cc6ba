/*
 * Registers the read-only statistics. `figures` covers those that share a permission, a question
 * read from the query and a `data` envelope; the others are written out because they differ in one
 * of these. Sales figures come from a `SalesStatistics` made for each request and bound to the
 * caller's restaurant, while the record kinds are set up once, at registration.
 */
import type { RouteFamily } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import { kinds } from "../model";
import { Desk } from "../orders/rights/desk";
import { customerStatistics } from "../stats/customers";
import { SalesStatistics } from "../stats/figures";
import { type ImportedReport, satisfaction } from "../stats/imported";
import { offerStatistics } from "../stats/offers";
import { readQuestion } from "../stats/period";

const MOST_PRODUCTS = 1000;
const SEES = { permission: "access_stats" } as const;

/** What the restaurant earned, and how. */
export const statsRoutes: RouteFamily = (api, context) => {
  const { store } = context;
  const shared = kinds(store);
  // Dates each imported report by the start of its period.
  const reports = store.kind<ImportedReport>("imported-report", { at: (report) => report.periodFrom });

  // Hands `read` the raw query beside the parsed question, for parameters that are not part of the
  // period, such as the limit of the top products.
  const figures = (
    path: string,
    read: (
      statistics: SalesStatistics,
      asked: ReturnType<typeof readQuestion>,
      query: Readonly<Record<string, string | undefined>>,
    ) => unknown,
  ) =>
    api.longGet(`/api/admin/stats/${path}`, SEES, ({ restaurantId, query }) => ({
      data: read(new SalesStatistics(store, restaurantId), readQuestion(query), query),
    }));

  // A bad limit is corrected, not refused: a missing one, "abc" and "0" give 20, "-5" gives 1 and
  // "5000" gives 1000.
  figures("top-products", (statistics, asked, { limit }) =>
    statistics.topProducts(asked, Math.min(MOST_PRODUCTS, Math.max(1, Number(limit) || 20))),
  );
  figures("category-sales", (statistics, asked) => statistics.categorySales(asked));
  figures("period-comparison", (statistics, asked) => statistics.periodComparison(asked));
  figures("hourly-heatmap", (statistics, asked) => statistics.heatmap(asked));
  figures("revenue-by-hour", (statistics, asked) => statistics.revenueByHour(asked));
  figures("payment-methods", (statistics, asked) => statistics.paymentMethods(asked));

  // The team's screens show the takings of each member too.
  api.longGet(
    "/api/admin/stats/operational",
    { permission: ["access_stats", "manage_employees"] },
    ({ restaurantId, query }) => ({ data: new SalesStatistics(store, restaurantId).operational(readQuestion(query)) }),
  );

  api.longGet("/api/admin/stats/daily-comparison", SEES, ({ restaurantId, query }) => {
    // The one date is passed as both ends, so it goes through the same reading as any period; only
    // the start is used.
    const { from } = readQuestion({ from: query.date, to: query.date });
    return { data: new SalesStatistics(store, restaurantId).dailyComparison(from) };
  });

  api.longGet("/api/admin/stats/customers", SEES, ({ restaurantId, query, now }) => {
    // Unlike the limit above, a wrong value is refused. Missing means 30; "abc" becomes NaN and
    // "7.5" is no whole number, so both fail, as do 0 and 367.
    const days = Number(query.days ?? 30);
    if (!Number.isInteger(days) || days < 1 || days > 366)
      throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
    return customerStatistics(store, restaurantId, days, now);
  });

  api.longGet("/api/admin/stats/offers", SEES, (call) =>
    offerStatistics(Desk.of(call, context, shared), readQuestion(call.query)),
  );
  api.longGet("/api/admin/stats/satisfaction", SEES, ({ restaurantId, query }) =>
    satisfaction(store, restaurantId, readQuestion(query)),
  );
  api.longGet("/api/admin/stats/legacy-reports", SEES, ({ restaurantId }) => ({ data: reports.list(restaurantId) }));
  api.longGet("/api/admin/stats", SEES, ({ restaurantId, query }) => ({
    revenueByDay: new SalesStatistics(store, restaurantId).revenueByDay(readQuestion(query)),
  }));
};
