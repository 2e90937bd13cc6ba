import { existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { Till } from "../../server/cash/till";
import { COMPTOIR } from "../../server/demo/signIn";
import type { Context } from "../../server/kernel/api";
import { Catalogue } from "../../server/menu/catalogue";
import { type CustomerRecord, kinds, type Kinds, LOYALTY_SETTING, type ProductRecord } from "../../server/model";
import { createOrder } from "../../server/orders/create";
import { moveOrder } from "../../server/orders/kitchen/kitchen";
import { confirmPayment, startPayment } from "../../server/orders/money/payments";
import { refundOrder } from "../../server/orders/money/refund";
import { newOrder } from "../../server/orders/requests";
import { Desk } from "../../server/orders/rights/desk";
import { startServer } from "../../server/server";

/* Three years of a busy restaurant, each day played through the real code. */

const DAYS = 1095;
const ORDERS_A_DAY = 280;
const CUSTOMERS = 20_000;
const DAY_MS = 86_400_000;
/**
 * The loyalty program came when the restaurant was open for a year and a half: the orders of before wait to be taken
 * in.
 */
const LOYALTY_SINCE = 547;
const TILL = "years-till";
const SELLERS = ["lea", "hugo", "karim"] as const;

export const customerId = (index: number): string => `client-${index % CUSTOMERS}`;

/** The same years at every run. */
function chance(seed: number): () => number {
  let state = seed;

  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 4_294_967_296;
  };
}

class Years {
  private readonly shared: Kinds;
  private readonly catalogue: Catalogue;
  private readonly products: readonly ProductRecord[];
  private readonly random = chance(1);

  constructor(private readonly context: Context) {
    this.shared = kinds(context.store);
    // Nobody restocks here.
    for (const entry of this.shared.optionCatalog.list(COMPTOIR.id))
      this.shared.optionCatalog.put(COMPTOIR.id, { ...entry, stock: null });
    this.catalogue = new Catalogue(context.store, this.shared, COMPTOIR.id);
    this.products = this.shared.products
      .list(COMPTOIR.id)
      .filter(({ active, stock }) => active && typeof stock?.quantity !== "number");
  }

  private desk(time: number, memberId: string): Desk {
    const { id, name, role } = COMPTOIR.members.find((member) => member.id === memberId) ?? {
      id: "",
      name: "",
      role: "ADMIN" as const,
    };

    return new Desk({
      store: this.context.store,
      kinds: this.shared,
      restaurantId: COMPTOIR.id,
      now: new Date(time),
      actor: { id, name, role, can: () => true },
      deviceId: TILL,
      emit: () => undefined,
      catalogue: this.catalogue,
    });
  }

  addCustomers(since: number): void {
    const blank: Omit<CustomerRecord, "id" | "name" | "phone" | "email" | "postalCode"> = {
      addressLine1: "1 rue du Lac",
      addressLine2: null,
      city: "Lyon",
      notes: null,
      birthDate: null,
      allergens: [],
      customerGroupId: null,
      orderCount: 0,
      totalSpent: 0,
      consentGiven: true,
      consentDate: null,
      anonymizedAt: null,
      acquisitionSource: "MANUAL",
      createdAt: new Date(since).toISOString(),
    };

    for (let index = 0; index < CUSTOMERS; index++) {
      const phone = `06${String(10_000_000 + index)}`;
      this.shared.customers.put(COMPTOIR.id, {
        ...blank,
        id: customerId(index),
        name: `Client ${index}`,
        phone,
        email: `client${index}@mail.example`,
        postalCode: `690${String((index % 9) + 1).padStart(2, "0")}`,
      });
    }
  }

  private line() {
    const product = this.products[Math.floor(this.random() * this.products.length)] as ProductRecord;
    const selectedOptions = this.catalogue
      .groupsOf(product)
      .flatMap((group) => group.items.slice(0, group.minSelect).map(({ id }) => ({ id })));
    const isGift = this.random() < 0.01;

    return {
      productId: product.id,
      quantity: 1 + Math.floor(this.random() * 1.3),
      selectedOptions,
      ...(isGift ? { lineDiscount: { type: "free", value: 0 } } : {}),
    };
  }

  private sell(time: number): void {
    const { random } = this;
    const seller = SELLERS[Math.floor(random() * SELLERS.length)] as string;
    const at = (minutes: number) => this.desk(time + minutes * 60_000, seller);
    const isOffline = random() < 0.02;
    const order = createOrder(
      at(0),
      newOrder.parse({
        restaurantId: COMPTOIR.id,
        items: Array.from({ length: 1 + Math.floor(random() * 6) }, () => this.line()),
        // Some come every week, others came once.
        ...(random() < 0.3 ? { customerId: customerId(Math.floor(random() ** 3 * CUSTOMERS)) } : {}),
        ...(random() < 0.04 ? { discount: { type: "percent", value: 10 } } : {}),
        ...(random() < 0.1 ? { tip: 2 } : {}),
        ...(isOffline ? { offlineCreatedAt: new Date(time - 600_000).toISOString(), offlineUserId: seller } : {}),
      }),
    );

    startPayment(at(1), { orderId: order.id });
    const draw = random();
    confirmPayment(at(1), {
      orderId: order.id,
      paymentMethod:
        draw < 0.25
          ? "CASH"
          : draw < 0.3 && order.total + order.tip <= 25
            ? "MEAL_VOUCHER"
            : draw < 0.5
              ? "COUNTER"
              : "CARD",
      deviceId: TILL,
    });
    moveOrder(at(2), order.id, "PREPARING");
    moveOrder(at(12), order.id, "READY");
    moveOrder(at(20), order.id, "COMPLETED");
    if (random() < 0.01) refundOrder(at(30), order.id, { reason: "Plat renvoyé" });
  }

  playDay(morning: number): void {
    new Till(this.desk(morning, "karim")).open(TILL, 150);
    for (let index = 0; index < ORDERS_A_DAY; index++) this.sell(morning + 600_000 + index * 150_000);
    const evening = new Till(this.desk(morning + 13 * 3_600_000, "karim"));
    const session = evening.openSession(TILL);
    if (session) evening.close(session, evening.figures(session).expectedCash);
  }
}

/**
 * Makes the folder, unless it is there from an earlier run. It takes a while, so it only gets its name when it is
 * whole.
 */
export async function makeYears(folder: string): Promise<void> {
  if (existsSync(folder)) return;

  const draft = `${folder}.part`;
  rmSync(draft, { recursive: true, force: true });
  mkdirSync(draft, { recursive: true });
  const server = await startServer({ dataDir: draft, port: 0, demo: "quick" });
  const { store } = server.context;
  const loyalty = store.setting(COMPTOIR.id, LOYALTY_SETTING, {});
  store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, { ...loyalty, enabled: false });
  // Safe writing is switched off: after a power cut the measurement is simply started again.
  store.db.exec("PRAGMA synchronous = OFF; PRAGMA cache_size = -400000");
  const first = Math.floor(Date.now() / DAY_MS - DAYS) * DAY_MS + 9 * 3_600_000;
  const years = new Years(server.context);
  store.transaction(() => years.addCustomers(first));
  const started = Date.now();

  for (let day = 0; day < DAYS; day++) {
    if (day === LOYALTY_SINCE) store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, loyalty);
    store.transaction(() => years.playDay(first + day * DAY_MS));
    if (day % 100 === 99)
      console.log(`Three years of sales: day ${day + 1} of ${DAYS}, ${Math.round((Date.now() - started) / 1000)} s`);
  }

  await server.close();
  renameSync(draft, folder);
}
