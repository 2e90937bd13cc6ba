import { randomUUID } from "node:crypto";
import type { OrderDue } from "@/core/orders/orderActs";
import { readTableNote } from "@/core/orders/texts/tableNote";
import { minutesToTime, wallClockOf } from "@/core/time";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import type { Random } from "../../server/demo/random";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import type { BackEnd } from "./backEnd";
import { TIME_ZONE } from "./clock";
import { REPEATS_SAFELY } from "./serverKind";

export interface ListedOrder {
  id: string;
  displayOrderNumber: string;
  kitchenNote?: string;
  customerName?: string;
  status: string;
  paymentStatus: string;
  totalAmount: number;
  refundedAmount?: number;
  refundedItemIds?: string[];
  due: OrderDue;
  items: Array<{ id: string; productId?: string; quantity: number; isHeld?: boolean }>;
}

/** The figures of a closing that are compared with others. */
export interface Report {
  openedAt: string;
  closedAt: string;
  totalRevenue: number;
  totalCash: number;
  totalCard: number;
  totalOrders: number;
  totalTips: number;
  totalRefunds: number;
  expectedCash: number;
  closingFloat: number;
  cashDifference: number;
  sales: {
    netSales: number;
    deliveryFees: number;
    totalHT: number;
    totalTVA: number;
    grossSales: number;
    discounts: { total: number };
  };
}

/** The manager in the back room, who gives back what guests complain about. */
export class Manager {
  private token = "";
  readonly creditNotes: string[] = [];

  constructor(private readonly backEnd: BackEnd) {}

  /**
   * While the back end is down it is asked again, with the same key: nothing is given back twice. A plain server would
   * do it twice, so it loses none of this.
   */
  private async ask<T>(path: string, body?: unknown, method = "POST"): Promise<T> {
    const headers = {
      "content-type": "application/json",
      ...(REPEATS_SAFELY ? { "idempotency-key": randomUUID() } : {}),
      ...(this.token ? { authorization: `Bearer ${this.token}` } : {}),
    };
    const request = body === undefined ? { headers } : { method, headers, body: JSON.stringify(body) };
    const send = () => this.backEnd.ask(path, request);
    const response = await (REPEATS_SAFELY ? send() : this.backEnd.whileUp(send));
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);

    // A restaurant's own server may send its amounts as texts.
    const readAmount = (_field: string, value: unknown) =>
      typeof value === "string" && /^-?\d+\.\d\d$/.test(value) ? Number(value) : value;

    return JSON.parse(await response.text(), readAmount) as T;
  }

  /** What a guest orders with the code on the table. Gives back the mark by which the order is found. */
  async orderAtTable(mark: string): Promise<string> {
    await this.ask("/guests/order", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "linguine", quantity: 2 }],
      kitchenNote: mark,
      idempotencyKey: mark,
    });
    return mark;
  }

  async signIn(deviceId: string): Promise<void> {
    const { token } = await this.ask<{ token: string }>("/api/auth/login", {
      email: COMPTOIR.members[0]?.email,
      password: demoPassword(),
      clientApp: "caisse-app",
      deviceId,
    });

    this.token = token;
  }

  /** By its mark. */
  async find(mark: string): Promise<ListedOrder | undefined> {
    const { orders } = await this.ask<{ orders: ListedOrder[] }>("/books/orders");
    return orders.find(({ kitchenNote }) => readTableNote(kitchenNote).rest === mark);
  }

  /** The unpaid orders of these guests, the oldest first. */
  async unpaid(mark: string): Promise<ListedOrder[]> {
    const { orders } = await this.ask<{ orders: ListedOrder[] }>("/books/orders");
    const isTheirs = ({ kitchenNote }: ListedOrder) => readTableNote(kitchenNote).rest === mark;
    return orders.filter((order) => isTheirs(order) && order.status !== "CANCELLED" && order.due.left > 0);
  }

  /** The kitchen has it ready, whatever is being done with it at a till. */
  async serve(mark: string): Promise<void> {
    const order = await this.find(mark);
    if (order?.status === "PREPARING") await this.ask(`/api/admin/kds/${order.id}/status`, { status: "READY" }, "PUT");
  }

  /** The guests of a table pay what it ordered. False as long as the order has not arrived. */
  async collectAtTable(mark: string, deviceId: string): Promise<boolean> {
    const order = await this.find(mark);
    // The till gives the table its deals before it has the kitchen begin.
    if (order?.status !== "PREPARING") return false;

    // A till may have the table open: then it is paid there. The other one takes it over by sending it a dish.
    const { payAt } = order.due;
    const place = { deviceId: payAt?.deviceId ?? deviceId, tableId: payAt?.tableId };
    await this.ask("/api/payments/counter", { orderId: order.id, ...place });
    await this.ask("/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "COUNTER", ...place });
    return true;
  }

  /** Owes a guest a part of what they have paid. */
  async apologize(mark: string): Promise<void> {
    const order = await this.find(mark);
    if (order?.paymentStatus !== "SUCCEEDED" || order.totalAmount < 2) return;
    const { creditNote } = await this.ask<{ creditNote: { code: string } }>("/api/admin/credit-notes", {
      orderId: order.id,
      amount: 1.5,
      reason: "Trop cuit",
    });

    this.creditNotes.push(creditNote.code);
  }

  /** Gives money back for an order, or for one of its dishes, or owes the guest a part of it. */
  async settleComplaint(mark: string, deviceId: string, random: Random): Promise<void> {
    const order = await this.find(mark);
    if (order?.paymentStatus !== "SUCCEEDED" || order.totalAmount < 2) return;

    const [dish] = order.items;
    const way = random();
    if (way < 0.5) await this.apologize(mark);
    else
      await this.ask(`/api/admin/orders/${order.id}/refund`, {
        deviceId,
        ...(way < 0.75 && dish ? { itemIds: [dish.id] } : {}),
      });
  }

  /** What a till says of its open drawer, and how to get its closing afterwards. */
  async countDrawer(deviceId: string): Promise<{ x: Report; readClosing: () => Promise<Report> }> {
    const { session } = await this.ask<{ session: { sessionId: string } }>(
      `/api/admin/cash/current-session?deviceId=${deviceId}`,
    );
    const { xReport } = await this.ask<{ xReport: Report }>(`/api/admin/cash/x-report?sessionId=${session.sessionId}`);
    return { x: xReport, readClosing: () => this.findClosing(xReport.openedAt) };
  }

  private async findClosing(openedAt: string): Promise<Report> {
    const { data } = await this.ask<{ data: Report[] }>("/api/admin/cash/closures?level=SESSION&limit=30");
    const found = data.find((report) => Date.parse(report.openedAt) === Date.parse(openedAt));
    if (!found) throw new Error(`There is no closing of ${openedAt}`);
    return found;
  }

  /** In the middle of the service, while the dish lies in carts. */
  async changePrice(productId: string, price: number): Promise<void> {
    await this.ask(`/api/admin/products/${productId}`, { price }, "PUT");
  }

  /** In two minutes a dish is dearer again, and a round of beers full price: both while they lie in carts. */
  async beginHappyHour(now: Date): Promise<void> {
    const { minutes } = wallClockOf(now, TIME_ZONE);
    const hours = { availableFrom: minutesToTime(minutes + 1380), availableTo: minutesToTime(minutes + 2) };
    await this.ask("/api/admin/offers", {
      name: "Heure du poulet",
      discountType: "PERCENT",
      discountValue: 20,
      productIds: ["burger-poulet"],
      endsAt: now.toISOString(),
      ...hours,
    });
    await this.limitDeal("tournee", hours);
  }

  endHappyHour(): Promise<void> {
    return this.limitDeal("tournee", { availableFrom: null, availableTo: null });
  }

  private async limitDeal(id: string, hours: object): Promise<void> {
    const { data } = await this.ask<{ data: Array<{ id: string }> }>("/api/admin/formulas");
    await this.ask(
      `/api/admin/formulas/${id}`,
      { ...BLANK_FORMULA, ...data.find((deal) => deal.id === id), ...hours },
      "PUT",
    );
  }

  async countStock(productId: string, quantity: number): Promise<void> {
    await this.ask(`/api/admin/stock/${productId}`, { quantity, isAvailable: true }, "PUT");
  }

  async reserve(tableId: string, customerName: string, date: Date): Promise<void> {
    await this.ask("/api/admin/reservations", { customerName, date: date.toISOString(), partySize: 3, tableId });
  }
}
