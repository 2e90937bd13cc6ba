/*
 * Plays invented guests through the ordering, kitchen, payment, refund and till code, for the past
 * weeks and for the present moment. DemoSales draws what is ordered and how it is paid, and acts
 * through a Desk built for a given time and member. makePastSales opens a till on each trading
 * day, takes that day's orders from kitchen to payment, then counts the drawer; makeOpenOrders
 * leaves a handful of orders half way. Chance comes from seeded generators whose state moves with
 * each call, so an added or reordered draw changes the sales after it. The products must be stored
 * beforehand.
 */
import { round2 } from "@/core/lib/money";
import type { OptionGroup, OptionItem } from "@/core/menu/menu";
import { businessDateOf, instantOf, shiftDateKey } from "@/core/time";
import { usualItems } from "@/pricing/options";
import { SALES_RULES_DEFAULTS } from "@/pricing/salesRules/salesRules";
import { Till } from "../cash/till";
import type { Context } from "../kernel/api";
import { Catalogue } from "../menu/catalogue";
import type { Kinds, OrderRecord, ProductRecord } from "../model";
import { createOrder } from "../orders/create";
import { moveOrder } from "../orders/kitchen/kitchen";
import { accountOf } from "../orders/money/loyalty";
import { confirmPayment, startPayment } from "../orders/money/payments";
import { refundOrder } from "../orders/money/refund";
import { type ChosenOption, type NewOrderRequest, newOrder } from "../orders/requests";
import { Desk } from "../orders/rights/desk";
import { businessSettings } from "../settings/business";
import type { ImportedReport, ReviewRecord } from "../stats/imported";
import { CUSTOMERS } from "./comptoir";
import { importedReport } from "./importedReport";
import { orderedOptions } from "./options";
import { pick, type Random, randomOf } from "./random";
import { COMPTOIR } from "./signIn";

const DAYS = 21;
const FLOAT = 150;
const TILL = "demo-caisse-1";

/** What one guest orders, by the hour: more coffee in the afternoon, more wine in the evening. */
const COURSES = {
  lunch: [
    ["viandes", "burgers", "salades", "vegetarien", "poissons"],
    ["eaux", "jus"],
    ["desserts", "chauds"],
  ],
  afternoon: [
    ["chauds", "jus"],
    ["glaces", "desserts"],
  ],
  evening: [
    ["entrees", "cocktails", "bieres"],
    ["viandes", "poissons", "burgers", "vegetarien"],
    ["vins", "bieres", "eaux"],
    ["desserts", "glaces", "chauds"],
  ],
} as const;

type Moment = keyof typeof COURSES;

/** How guests order who do not queue at the till. */
const CHANNELS = {
  KIOSK: { kioskId: "borne-entree", kioskName: "Borne entrée" },
  CLICK_COLLECT: {},
  POS: {},
} as const;

const COMPLIMENTS = ["Délicieux", "Bien servi", "Rapide", "Belle présentation"];
const COMPLAINTS = ["Trop salé", "Tiède", "Attente trop longue"];

const VOUCHER_CAP = SALES_RULES_DEFAULTS.mealVoucherDailyCap;
/**
 * Read by methodOf and by pay, which adds the cash handed over below the same limit. Two different
 * values would give cash payments without an amount, or an amount beside another method.
 */
const CASH_SHARE = 0.22;

/**
 * The draw falls into bands: cash below 0.22, voucher below 0.3, counter below 0.62, card from
 * there on. A bill over the voucher cap falls through to the next test, so a draw of 0.25 then
 * gives COUNTER.
 */
function methodOf(draw: number, due: number) {
  if (draw < CASH_SHARE) return "CASH";
  if (draw < 0.3 && due <= VOUCHER_CAP) return "MEAL_VOUCHER";
  return draw < 0.62 ? "COUNTER" : "CARD";
}

/**
 * A takeaway order with a draw of 0.5 or more is past the kiosk's 0.3 as well, so it goes to the
 * till; KIOSK is left to lunches eaten in.
 */
function sourceOf(moment: Moment, isTakeaway: boolean, draw: number) {
  if (isTakeaway && draw < 0.5) return "CLICK_COLLECT";
  return moment === "lunch" && draw < 0.3 ? "KIOSK" : "POS";
}

interface Choice {
  productId: string;
  quantity: number;
  selectedOptions: ChosenOption[];
  lineDiscount?: { type: "free"; value: number };
}

class DemoSales {
  private readonly catalogue: Catalogue;
  private readonly byCategory = new Map<string, ProductRecord[]>();
  /** A series of chances of its own: what is drawn from it changes none of the other sales. */
  private readonly asides = randomOf(11);

  constructor(
    private readonly context: Context,
    private readonly kinds: Kinds,
    private readonly random: Random,
  ) {
    this.catalogue = new Catalogue(context.store, kinds, COMPTOIR.id);
    for (const product of kinds.products.list(COMPTOIR.id))
      this.byCategory.set(product.categoryId, [...(this.byCategory.get(product.categoryId) ?? []), product]);
  }

  /**
   * A desk holds one moment and one member, so each step of an order asks for a new one. Here can
   * says yes to every right, whatever the member's role.
   */
  desk(now: Date, memberId: string): Desk {
    const { id, name, role } = COMPTOIR.members.find((member) => member.id === memberId) ?? {
      id: "",
      name: "",
      role: "ADMIN" as const,
    };
    const { store } = this.context;

    return new Desk({
      store,
      kinds: this.kinds,
      restaurantId: COMPTOIR.id,
      now,
      actor: { id, name, role, can: () => true },
      deviceId: TILL,
      emit: () => undefined,
      catalogue: this.catalogue,
    });
  }

  /**
   * Each category named in COURSES needs at least one product: from an empty list pick returns
   * undefined, and reading product.id then throws.
   */
  private choice(categoryId: string, now: Date): Choice {
    const product = pick(this.random, this.byCategory.get(categoryId) ?? []);
    return { productId: product.id, quantity: 1, selectedOptions: this.options(product, now) };
  }

  private options(product: ProductRecord, now: Date): ChosenOption[] {
    const { optionGroups } = this.catalogue.sold(product, now);

    // An option that points to a product gets options of its own in the same way, level by level.
    // The descent ends where an option has no productId or its product is not found.
    return orderedOptions(optionGroups, (group) => this.wanted(group)).map((option) => {
      const article = option.productId ? this.catalogue.product(option.productId) : undefined;
      return article ? { ...option, subOptions: this.options(article, now) } : option;
    });
  }

  private wanted(group: OptionGroup): OptionItem[] {
    const usual = usualItems(group);

    // Of a burger's vegetables some guests leave one out.
    if (usual.length > 1 && group.type !== "QUANTITY") {
      const left = this.random() < 0.15 ? pick(this.random, usual) : undefined;
      return usual.filter((item) => item !== left);
    }

    // The product reaches 1 only from a draw of about 0.77, so roughly one guest in four takes an
    // optional item, while minSelect still holds. Without a maxSelect there is no ceiling, and the
    // same item can be picked twice.
    const count = Math.max(group.minSelect, Math.floor(this.random() * 1.3));
    return Array.from({ length: Math.min(count, group.maxSelect ?? count) }, () => pick(this.random, group.items));
  }

  /** Whoever has saved enough takes five euros off a whole meal. */
  private savedPoints(customerId: string | undefined): Partial<NewOrderRequest> {
    // Points are looked up by phone number, so a guest without a customer record redeems nothing.
    // Spending 100 takes an account of at least 200, which leaves 100 or more.
    const phone = customerId && this.kinds.customers.find(COMPTOIR.id, customerId)?.phone;
    const account = phone ? accountOf({ kinds: this.kinds, restaurantId: COMPTOIR.id }, phone) : undefined;
    return phone && account && account.points >= 200 ? { loyaltyRedeem: { phone, points: 100 } } : {};
  }

  /** What a guest said at the kiosk after the meal. */
  private review(order: OrderRecord, now: Date): void {
    // These draws come from the same series as the source of the next order. A change here alters
    // later sources and free coffees, but not the dishes, which are drawn from random.
    const [line] = order.items;
    if (!line || this.asides() < 0.4) return;
    const isGood = this.asides() < 0.86;
    this.context.store.kind<ReviewRecord>("review").create(COMPTOIR.id, {
      dish: line.productName,
      isGood,
      tags: [pick(this.asides, isGood ? COMPLIMENTS : COMPLAINTS)],
      createdAt: new Date(now.getTime() + 40 * 60_000).toISOString(),
    });
  }

  order(now: Date, moment: Moment, more: Partial<NewOrderRequest> = {}): OrderRecord {
    const { random } = this;
    const guests = moment === "afternoon" ? 1 + Math.floor(random() * 2) : 1 + Math.floor(random() * 4);
    // Each guest takes each course with a chance of 0.72, so a small table may end up with
    // nothing; the request below then holds a single article from chauds.
    const items = Array.from({ length: guests }, () =>
      COURSES[moment].filter(() => random() < 0.72).map((course) => this.choice(pick(random, course), now)),
    ).flat();
    const isTakeaway = moment === "lunch" && random() < 0.2;
    // Some come every other day, others came once.
    const [customerId] = random() < 0.25 ? (CUSTOMERS[Math.floor(random() ** 2 * CUSTOMERS.length)] ?? []) : [];
    const draw = this.asides();
    const source = sourceOf(moment, isTakeaway, draw);
    // A coffee on the house, for whoever waited.
    if (source === "POS" && moment === "evening" && draw < 0.06)
      items.push({ productId: "expresso", quantity: 1, selectedOptions: [], lineDiscount: { type: "free", value: 0 } });
    // Later spreads win: what the caller passes in more replaces the drawn customer, discount or
    // service mode. The source was settled before and does not follow it.
    const request = newOrder.parse({
      restaurantId: COMPTOIR.id,
      items: items.length > 0 ? items : [this.choice("chauds", now)],
      applyFormulas: true,
      serviceMode: isTakeaway ? "TAKEAWAY" : "DINE_IN",
      ...(customerId ? { customerId } : {}),
      ...(items.length > 2 ? this.savedPoints(customerId) : {}),
      ...(random() < 0.04 ? { discount: { type: "percent", value: 10 } } : {}),
      ...(moment === "evening" && random() < 0.15 ? { tip: 2 + Math.floor(random() * 5) } : {}),
      ...more,
    });
    const order = createOrder(
      this.desk(now, pick(random, ["lea", "lea", "hugo", "karim"])),
      request,
      source,
      CHANNELS[source],
    );

    if (source === "KIOSK") this.review(order, now);
    return order;
  }

  /**
   * The tip is part of what is due. For 37.40 a cash guest hands over 40, the next multiple of
   * five. A shared bill is split into a rounded half and the remainder, so the two parts add up to
   * the total even with an odd cent. One draw cannot be below 0.22 and above 0.93, so the two sets
   * of paymentDetails never meet.
   */
  pay(order: OrderRecord, now: Date): void {
    const desk = this.desk(now, order.userId);
    const due = round2(order.total + order.tip);
    const draw = this.random();
    const cash = draw < CASH_SHARE;
    const isShared = draw > 0.93 && due > 10;
    const half = round2(due / 2);
    confirmPayment(desk, {
      orderId: order.id,
      paymentMethod: isShared ? "MIXED" : methodOf(draw, due),
      ...(cash ? { paymentDetails: { cashAmount: Math.ceil(due / 5) * 5 } } : {}),
      ...(isShared
        ? {
            paymentDetails: {
              payments: [
                { method: "CASH", amount: half },
                { method: "CARD", amount: round2(due - half) },
              ],
            },
          }
        : {}),
      deviceId: TILL,
    });
  }
}

interface Sale {
  at: Date;
  moment: Moment;
}

/** How much busier or quieter than others some days are; 0 is Sunday. */
const BUSY_DAYS: Readonly<Record<number, number>> = { 1: 0.6, 5: 1.5, 6: 1.5 };

/** When guests came on one day: two services and a quiet afternoon, busier towards the end of the week. */
function salesOfDay(random: Random, day: string, timeZone: string): Sale[] {
  // Noon UTC on the day gives its weekday whatever zone the machine runs in.
  const weekday = new Date(`${day}T12:00:00Z`).getUTCDay();
  const busy = BUSY_DAYS[weekday] ?? 1;
  const at = (from: number, to: number) => instantOf(day, from + Math.floor(random() * (to - from)), timeZone);
  // The count is scaled, then rounded: on a Monday 8, 3 and 8 visits become 5, 2 and 5, on a
  // Friday 12, 5 and 12.
  const times = (count: number, from: number, to: number, moment: Moment): Sale[] =>
    Array.from({ length: Math.round(count * busy) }, () => ({ at: at(from, to), moment }));

  return [
    ...times(8, 11 * 60 + 45, 14 * 60 + 15, "lunch"),
    ...times(3, 15 * 60, 17 * 60 + 30, "afternoon"),
    ...times(8, 19 * 60, 21 * 60 + 50, "evening"),
  ].sort((a, b) => a.at.getTime() - b.at.getTime());
}

/** Three weeks of trade through the real order and cash code, so that every figure agrees with every other. */
export function makePastSales(context: Context, kinds: Kinds): void {
  const { timeZone } = businessSettings(context.store, COMPTOIR.id);
  // Guests' choices, arrival times, refunds and miscounts all draw from this one generator, so the
  // run repeats only while the days and the menu stay the same too.
  const random = randomOf(20_240_613);
  const sales = new DemoSales(context, kinds, random);
  const today = businessDateOf(context.now(), timeZone);
  context.store
    .kind<ImportedReport>("imported-report", { at: ({ periodFrom }) => periodFrom })
    .create(COMPTOIR.id, importedReport(shiftDateKey(today, DAYS)));

  for (let ago = DAYS; ago > 0; ago--) {
    const day = shiftDateKey(today, ago);
    const weekday = new Date(`${day}T12:00:00Z`).getUTCDay();
    // Sunday is skipped, as in the opening hours that the seed saves, which leaves 18 trading days
    // out of 21.
    if (weekday === 0) continue;

    // Opened at 11:00, before the first guest can come at 11:45, so that the day's cash has a
    // session to go into.
    new Till(sales.desk(instantOf(day, 11 * 60, timeZone), "karim")).open(TILL, FLOAT);

    for (const { at, moment } of salesOfDay(random, day, timeZone)) {
      const order = sales.order(at, moment);
      // Guests pay 35 minutes after ordering, 70 in the evening. The last evening order comes
      // before 21:50, so even a refund five minutes after payment is over by 23:05, ahead of the
      // count at 23:40.
      const paidAt = new Date(at.getTime() + (moment === "evening" ? 70 : 35) * 60_000);
      const minutesIn = (minutes: number) => new Date(at.getTime() + minutes * 60_000);
      moveOrder(sales.desk(minutesIn(2), order.userId), order.id, "PREPARING");
      moveOrder(
        sales.desk(minutesIn(moment === "afternoon" ? 7 : 10 + order.items.length), order.userId),
        order.id,
        "READY",
      );
      moveOrder(sales.desk(minutesIn(30), order.userId), order.id, "COMPLETED");
      sales.pay(order, paidAt);
      if (random() < 0.012)
        refundOrder(sales.desk(new Date(paidAt.getTime() + 300_000), "karim"), order.id, {
          reason: "Plat renvoyé en cuisine",
        });
    }

    const closing = sales.desk(instantOf(day, 23 * 60 + 40, timeZone), "karim");
    const till = new Till(closing);
    const session = till.openSession(TILL);
    if (!session) continue;

    // About one day in seven the drawer is up to two euros over or short; on the others it is
    // counted exactly as expected.
    const miscount = random() < 0.15 ? round2(random() * 4 - 2) : 0;
    till.close(session, round2(till.figures(session).expectedCash + miscount));
  }
}

/** Orders under way at this moment, so that the kitchen board and the list of unpaid orders have something to show. */
export function makeOpenOrders(context: Context, kinds: Kinds): void {
  const sales = new DemoSales(context, kinds, randomOf(7));
  const now = context.now().getTime();
  const { timeZone, dayStartMinutes } = businessSettings(context.store, COMPTOIR.id);
  const dayStart = instantOf(
    businessDateOf(new Date(now), timeZone, dayStartMinutes),
    dayStartMinutes,
    timeZone,
  ).getTime();
  // Yesterday's drawer is counted. In the first half hour of a day the orders move closer together, to stay in it.
  const minuteMs = Math.min(60_000, (now - dayStart) / 30);
  // Ten minutes into the day a minute shrinks to 20 seconds, so ago(24) is 8 real minutes back.
  // Offsets must stay below 30 to fall within the day.
  const ago = (minutes: number) => new Date(now - minutes * minuteMs);
  const hoursAgo = (hours: number) => new Date(now - hours * 3_600_000);

  // An order is started and paid one step after it is placed, and marked READY at two, so minutes
  // must be above 3 to keep the steps in order.
  const kitchen = (minutes: number, status: "PREPARING" | "READY", more: Partial<NewOrderRequest> = {}) => {
    const order = sales.order(ago(minutes), "lunch", more);
    moveOrder(sales.desk(ago(minutes - 1), "lea"), order.id, "PREPARING");
    sales.pay(order, ago(minutes - 1));
    if (status === "READY") moveOrder(sales.desk(ago(2), "hugo"), order.id, "READY");
  };

  kitchen(24, "READY", { serviceMode: "TAKEAWAY" });
  kitchen(17, "PREPARING");
  kitchen(9, "PREPARING", { kitchenNote: "Allergie aux noix" });
  const justPaid = sales.order(ago(4), "lunch");
  startPayment(sales.desk(ago(3), "lea"), { orderId: justPaid.id });
  sales.pay(justPaid, ago(3));
  // Payment is started but not confirmed here, so this order keeps a payment under way, unlike
  // justPaid.
  startPayment(sales.desk(ago(6), "lea"), { orderId: sales.order(ago(7), "afternoon").id });
  const [customerId, customerName] = CUSTOMERS[5] ?? [];
  const deferred = sales.order(hoursAgo(26), "lunch", {
    paymentDeferred: true,
    deferReason: "Carte refusée, repassera",
    ...(customerId ? { customerId, customerName } : {}),
  });

  // Completed an hour after it was ordered, without a call to pay, so it is still owed.
  moveOrder(sales.desk(hoursAgo(25), "karim"), deferred.id, "COMPLETED");
}
