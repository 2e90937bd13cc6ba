import { round2 } from "@/core/lib/money";
import type { Store } from "../kernel/store";
import { kinds, type OrderRecord } from "../model";

const TOP_PRODUCTS = 10;

const sum = (orders: readonly OrderRecord[], amount: (order: OrderRecord) => number | undefined) =>
  round2(orders.reduce((total, order) => total + (amount(order) ?? 0), 0));

/** The rows with the highest revenue first. */
function ranked<Row extends { revenue: number }>(rows: Iterable<Row>): Row[] {
  return [...rows].map((row) => ({ ...row, revenue: round2(row.revenue) })).sort((a, b) => b.revenue - a.revenue);
}

function byPaymentMethod(orders: readonly OrderRecord[]) {
  const rows = new Map<string, { method: string; orders: number; revenue: number }>();
  for (const order of orders) {
    const method = order.paymentMethod ?? "OTHER";
    const row = rows.get(method) ?? { method, orders: 0, revenue: 0 };
    rows.set(method, { method, orders: row.orders + 1, revenue: row.revenue + order.total });
  }
  return ranked(rows.values());
}

function topProducts(orders: readonly OrderRecord[]) {
  const rows = new Map<string, { name: string; quantity: number; revenue: number }>();
  for (const line of orders.flatMap((order) => order.items)) {
    const row = rows.get(line.productName) ?? { name: line.productName, quantity: 0, revenue: 0 };
    rows.set(line.productName, { name: line.productName, quantity: row.quantity + line.quantity, revenue: row.revenue + line.subtotal });
  }
  return ranked(rows.values()).slice(0, TOP_PRODUCTS);
}

/** What a member sold, earned in tips and did between two moments. */
export function memberActivity(store: Store, restaurantId: string, memberId: string, from?: string, to?: string) {
  const { orders, traces } = kinds(store);
  const period = { order: "newest", ...(from ? { from } : {}), ...(to ? { to } : {}) } as const;
  const everyone = orders.list(restaurantId, period);
  const own = everyone.filter((order) => order.userId === memberId);
  const sold = own.filter((order) => order.isFinalized);
  const tipped = everyone.filter((order) => order.isFinalized && order.tip > 0 && (order.tipUserId ?? order.userId) === memberId);
  const revenue = sum(sold, (order) => order.total);
  const refunded = sold.filter((order) => (order.refundedAmount ?? 0) > 0);
  return {
    stats: {
      revenue,
      orders: sold.length,
      avgTicket: sold.length > 0 ? round2(revenue / sold.length) : 0,
      itemsSold: sold.reduce((count, order) => count + order.items.reduce((lines, line) => lines + line.quantity, 0), 0),
      discountAmount: sum(sold, (order) => order.discountAmount),
      tips: sum(tipped, (order) => order.tip),
      refundedAmount: sum(refunded, (order) => order.refundedAmount),
      refunds: refunded.length,
      cancelled: own.filter((order) => order.status === "CANCELLED").length,
      byPaymentMethod: byPaymentMethod(sold),
      topProducts: topProducts(sold),
    },
    trace: traces.list(restaurantId, period).filter((entry) => entry.userId === memberId),
    tips: tipped.map((order) => ({
      orderId: order.id,
      orderNumber: order.displayOrderNumber,
      at: order.paidAt ?? order.createdAt,
      amount: order.tip,
      tableName: null,
      source: null,
      paymentMethod: order.paymentMethod ?? null,
    })),
  };
}
