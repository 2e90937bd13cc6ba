import { round2 } from "@/core/lib/money";
import { twoDigits } from "@/core/lib/text";
import { shiftDateKey, sortHoursFromDayStart } from "@/core/time";
import type { Row } from "../kernel/row";
import type { Account } from "../kernel/sessions";
import type { Store } from "../kernel/store";
import { kinds } from "../model";
import { CHANNELS, SERVICES } from "../orders/orderWords";
import { QUARTER_MS, statisticsDb } from "./ledger";
import { periodBefore, RestaurantClock, type Span, type StatsQuestion } from "./period";
import { BY_PRODUCT, refundsBy, soldByMethod, soldBySeller, soldLines } from "./soldLines";

interface Totals {
  revenue: number;
  orders: number;
  avgTicket: number;
}

const totalsOf = (cents: number, orders: number): Totals => ({
  revenue: cents / 100,
  orders,
  avgTicket: orders > 0 ? round2(cents / 100 / orders) : 0,
});

const variationOf = (now: number, before: number): number | null =>
  before === 0 ? null : Math.round(((now - before) / before) * 1000) / 10;

const SUMS = "SUM(cents) AS cents, SUM(opens_order) AS orders";
const WHERE = "WHERE restaurant_id = ? AND at >= ? AND at < ?";

/** What was sold in a period, from the movements of money: every figure agrees with the cash reports. */
export class SalesStatistics {
  private readonly db;
  private readonly clock: RestaurantClock;

  constructor(
    private readonly store: Store,
    private readonly restaurantId: string,
  ) {
    this.db = statisticsDb(store);
    this.clock = new RestaurantClock(store, restaurantId);
  }

  private rows(sql: string, { start, end }: Span): Row[] {
    return this.db.prepare(sql).all(this.restaurantId, start, end) as Row[];
  }

  private lines(asked: StatsQuestion, select: string, rest: string): Row[] {
    return soldLines(this.store, this.restaurantId, this.clock.spanOf(asked), select, rest);
  }

  private totals(span: Span, isCounted?: (hour: number) => boolean): Totals {
    if (isCounted) {
      const quarters = this.byQuarter(span).filter(({ hour }) => isCounted(hour));

      return totalsOf(
        quarters.reduce((sum, { cents }) => sum + cents, 0),
        quarters.reduce((sum, { orders }) => sum + orders, 0),
      );
    }

    const [row] = this.rows(`SELECT ${SUMS} FROM stat_sale ${WHERE}`, span);
    return totalsOf(Number(row?.cents ?? 0), Number(row?.orders ?? 0));
  }

  /**
   * What was sold of each dish, by its category at that time. A discount leaves fractions of a cent in the dishes. The
   * larger ones take on those of the smaller ones: in whole cents too, all of them come to the turnover.
   */
  private soldDishes(asked: StatsQuestion) {
    let carried = 0;

    return this.lines(asked, BY_PRODUCT, "GROUP BY product_id, category_id ORDER BY cents").map((row) => {
      const exact = Number(row.cents);
      // What was given away, or came back, costs nothing.
      const cents = Math.abs(exact) < 1 ? 0 : Math.round(exact + carried);
      carried += exact - cents;

      return {
        productId: String(row.product_id),
        name: String(row.name),
        categoryId: String(row.category_id),
        day: Number(row.day),
        quantity: Number(row.quantity),
        cents,
      };
    });
  }

  /** The refunds of a product take it back, so what is left is what was sold. */
  topProducts(asked: StatsQuestion, limit: number) {
    const products = new Map(
      kinds(this.store)
        .products.list(this.restaurantId)
        .map((product) => [product.id, product as { name: string; costPrice?: number | null }] as const),
    );
    const sold = new Map<string, ReturnType<SalesStatistics["soldDishes"]>[number]>();

    for (const dish of this.soldDishes(asked)) {
      const known = sold.get(dish.productId);
      const latest = known && known.day > dish.day ? known : dish;
      sold.set(dish.productId, {
        ...latest,
        quantity: dish.quantity + (known?.quantity ?? 0),
        cents: dish.cents + (known?.cents ?? 0),
      });
    }

    return [...sold.values()]
      .sort((one, other) => other.cents - one.cents)
      .flatMap(({ productId, categoryId, cents, ...dish }) => {
        const quantity = Math.round(dish.quantity);
        const revenue = cents / 100;
        if (quantity === 0 && revenue === 0) return [];

        const { name = dish.name, costPrice: cost = null } = products.get(productId) ?? {};

        return [
          {
            productId,
            name,
            categoryId: categoryId || null,
            quantity,
            revenue,
            hasMargin: cost !== null,
            margin: cost === null ? null : round2(revenue - cost * quantity),
          },
        ];
      })
      .slice(0, limit);
  }

  categorySales(asked: StatsQuestion) {
    const categories = new Map(
      kinds(this.store)
        .categories.list(this.restaurantId)
        .map((category) => [category.id, category] as const),
    );
    const sold = new Map<string, { quantity: number; cents: number; products: number }>();

    for (const { categoryId, quantity, cents } of this.soldDishes(asked)) {
      const known = sold.get(categoryId) ?? { quantity: 0, cents: 0, products: 0 };
      sold.set(categoryId, {
        quantity: known.quantity + quantity,
        cents: known.cents + cents,
        products: known.products + 1,
      });
    }

    return [...sold]
      .sort(([, one], [, other]) => other.cents - one.cents)
      .map(([categoryId, { quantity, cents, products }]) => {
        const category = categories.get(categoryId);
        const parent = category?.parentId ? categories.get(category.parentId) : undefined;

        return {
          categoryId: category?.id ?? null,
          name: category?.name ?? "Hors catégorie",
          parentId: parent?.id ?? null,
          parentName: parent?.name ?? null,
          quantity: Math.round(quantity),
          revenue: cents / 100,
          products,
        };
      });
  }

  paymentMethods(asked: StatsQuestion) {
    return Object.fromEntries(
      soldByMethod(this.store, this.restaurantId, this.clock.spanOf(asked)).map((row) => [
        String(row.method),
        { total: Number(row.cents) / 100, count: Number(row.orders), uses: Number(row.uses) },
      ]),
    );
  }

  private byQuarter(span: Span) {
    const isWhole = span.start % QUARTER_MS === 0 && span.end % QUARTER_MS === 0;
    const rows = isWhole
      ? this.rows(
          "SELECT quarter, cents, orders FROM stat_quarter WHERE restaurant_id = ? AND quarter >= ? AND quarter < ?",
          { start: span.start / QUARTER_MS, end: span.end / QUARTER_MS },
        )
      : this.rows(`SELECT at / ${QUARTER_MS} AS quarter, ${SUMS} FROM stat_sale ${WHERE} GROUP BY quarter`, span);

    return rows.map((row) => ({
      ...this.clock.hourOf(Number(row.quarter)),
      cents: Number(row.cents),
      orders: Number(row.orders),
    }));
  }

  revenueByHour(asked: StatsQuestion) {
    const hours = Array.from({ length: 24 }, (_, hour) => ({ hour, cents: 0, orders: 0 }));

    for (const { hour, cents, orders } of this.byQuarter(this.clock.spanOf(asked))) {
      const row = hours[hour];
      if (!row) continue;
      row.cents += cents;
      row.orders += orders;
    }

    return hours.map(({ hour, cents, orders }) => ({ hour, revenue: cents / 100, orders }));
  }

  heatmap(asked: StatsQuestion) {
    const matrix = Array.from({ length: 7 }, () =>
      Array.from({ length: 24 }, (_, hour) => ({ hour, revenue: 0, orders: 0 })),
    );

    for (const { weekday, hour, cents, orders } of this.byQuarter(this.clock.spanOf(asked))) {
      const cell = matrix[weekday]?.[hour];
      if (!cell) continue;
      cell.revenue = round2(cell.revenue + cents / 100);
      cell.orders += orders;
    }

    return { matrix };
  }

  private totalsOfDay = (day: string) => this.totals(this.clock.spanOf({ from: day, to: day }));

  dailyComparison(date: string) {
    const day = (ago: number) => this.totalsOfDay(shiftDateKey(date, ago));
    return { date, today: day(0), yesterday: day(1), lastWeekSameDay: day(7) };
  }

  /** `isCounted`: only these hours of each day, such as the lunches of a month. */
  periodComparison(asked: StatsQuestion, isCounted?: (hour: number) => boolean) {
    const before = periodBefore(asked);
    const current = this.totals(this.clock.spanOf(asked), isCounted);
    const previous = this.totals(this.clock.spanOf(before), isCounted);

    return {
      current: { from: asked.from, to: asked.to, ...current },
      previous: { from: before.from, to: before.to, ...previous },
      variation: {
        revenue: variationOf(current.revenue, previous.revenue),
        orders: variationOf(current.orders, previous.orders),
        avgTicket: variationOf(current.avgTicket, previous.avgTicket),
      },
    };
  }

  revenueByDay({ from, to }: StatsQuestion) {
    const days: Array<{ date: string; revenue: number; orders: number }> = [];

    for (let date = from; date <= to; date = shiftDateKey(date, -1)) {
      const { revenue, orders } = this.totalsOfDay(date);
      days.push({ date, revenue, orders });
    }

    return days;
  }

  operational(asked: StatsQuestion) {
    const span = this.clock.spanOf(asked);
    const kitchen = new Map(
      this.rows(
        `SELECT seller_id, COUNT(*) AS orders, SUM(taking_ms) AS taking, SUM(preparation_ms) AS preparation FROM stat_kitchen ${WHERE} GROUP BY seller_id`,
        span,
      ).map(
        (row) =>
          [
            String(row.seller_id),
            { orders: Number(row.orders), taking: Number(row.taking), preparation: Number(row.preparation) },
          ] as const,
      ),
    );
    const minutes = (sum: number, orders: number) => (orders > 0 ? Math.round(sum / orders / 6000) / 10 : 0);
    const all = [...kitchen.values()].reduce(
      (sum, row) => ({
        orders: sum.orders + row.orders,
        taking: sum.taking + row.taking,
        preparation: sum.preparation + row.preparation,
      }),
      { orders: 0, taking: 0, preparation: 0 },
    );
    const sales = soldBySeller(this.store, this.restaurantId, span);
    const sum = (column: "cents" | "orders") => sales.reduce((total, row) => total + Number(row[column]), 0);

    const grouped = (column: "seller_id" | "source" | "service_mode") => {
      const groups = new Map<string, { name: string; cents: number; orders: number }>();

      for (const row of sales) {
        const key = String(row[column]);
        const known = groups.get(key);
        groups.set(key, {
          name: known?.name ?? String(row.seller_name),
          cents: (known?.cents ?? 0) + Number(row.cents),
          orders: (known?.orders ?? 0) + Number(row.orders),
        });
      }

      return [...groups].sort(([, one], [, other]) => other.cents - one.cents);
    };

    const labelled = (column: "source" | "service_mode", words: Readonly<Record<string, string>>) =>
      grouped(column).map(([key, { cents, orders }]) => ({ label: words[key] ?? key, ...totalsOf(cents, orders) }));
    const sellers = grouped("seller_id");
    const sold = new Set(sellers.map(([id]) => id));
    // Who gave money back may have sold nothing.
    const others = this.store
      .kind<Account>("account")
      .list(this.restaurantId)
      .filter(({ id }) => !sold.has(id) && refundsBy(this.store, this.restaurantId, span, id).orders > 0)
      .map(({ id, name, email }) => [id, { name: name || email, cents: 0, orders: 0 }] as const);

    return {
      summary: {
        ...totalsOf(sum("cents"), sum("orders")),
        avgOrderTakingMinutes: minutes(all.taking, all.orders),
        avgPreparationMinutes: minutes(all.preparation, all.orders),
      },
      // By the member's id: two people of one name stay apart.
      byEmployee: [...sellers, ...others].map(([id, { name, cents, orders }]) => {
        const work = kitchen.get(id);

        return {
          id,
          label: name,
          ...totalsOf(cents, orders),
          avgPreparationMinutes: work ? minutes(work.preparation, work.orders) : 0,
          refundCount: refundsBy(this.store, this.restaurantId, span, id).orders,
        };
      }),
      byChannel: labelled("source", CHANNELS),
      byServiceMode: labelled("service_mode", SERVICES),
      rushByHour: sortHoursFromDayStart(this.revenueByHour(asked), this.clock.dayStartMinutes)
        .filter(({ orders }) => orders > 0)
        .map(({ hour, revenue, orders }) => ({
          label: `${twoDigits(hour)}h`,
          ...totalsOf(Math.round(revenue * 100), orders),
        })),
    };
  }
}
