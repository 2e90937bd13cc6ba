import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RequestLine } from "@/core/orders/service/orderRequest";
import { createOrder, fetchActiveOrders, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { keepReceived } from "@/payments/collect/inHand/moneyInHand";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { parkedSalesStore, resumeParkedSale } from "@/register/editing/parkedSales";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { kinds } from "../../../../server/model";
import { runOrderClock } from "../../../../server/orders/clock";
import { type DemoClient, demoClient } from "../../../../server/testing/demoClient";
import { SIMULATOR_SETTING } from "../../../../server/tpe/simulator";
import { CartStore } from "../../cart/CartStore";
import { catalogStore } from "../../catalog/catalogStore";
import { loadOrderIntoCart } from "../../page/editedOrder";
import { checkoutStore } from "../checkoutStore";
import { processOrder } from "../processOrder";
import { onEditedOrderHeard } from "./followColleague";
import { saveEditWithoutPayment } from "./saveEdit";

/** An order is open in the register while somebody else, or the clock, changes it. */

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  let backEnd: BackEnd;
  let shell: ReturnType<typeof openInShell>;
  /** Another till. */
  let colleague: DemoClient;
  const asked: string[] = [];
  /** What happens while a save is on its way. */
  let beforeSave: (() => Promise<unknown>) | undefined;

  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: (app) =>
        void app.addHook("onRequest", async ({ method, url }) => {
          asked.push(`${method} ${url}`);
          if (url.endsWith("/full-edit")) await beforeSave?.();
        }),
    });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    await catalogStore.getState().loadMenu();
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
    colleague = demoClient(backEnd, "karim", "other-till");
  });
  beforeEach(() => {
    shell = openInShell();
    deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true, printerKitchen: KITCHEN });
    notifStore.setState({ notifs: [] });
  });
  afterEach(() => {
    backEnd.faults.dropAnswer = () => false;
    beforeSave = undefined;
    editingOrderStore.getState().exitEditMode();
    CartStore.getState().clear();
    shell.close();
  });
  afterAll(() => backEnd.dispose());

  const records = () => kinds(backEnd.context.store);
  const saved = ({ id }: Order) => records().orders.get(COMPTOIR.id, id);
  const dishesOf = (order: Order) => saved(order).items.map(({ quantity, productId }) => `${quantity} ${productId}`);
  const inCart = () => CartStore.getState().items.map(({ quantity, menuItemId }) => `${quantity} ${menuItemId}`);
  const moneyOf = ({ id }: Order) =>
    records()
      .payments.list(COMPTOIR.id, { state: id })
      .map(({ method, amount }) => `${method} ${amount}`);
  const charges = ({ id }: Order) =>
    backEnd.context.store
      .kind<{ id: string; orderId: string }>("tpe-payment")
      .list(COMPTOIR.id)
      .filter(({ orderId }) => orderId === id);
  const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

  const tap = (menuItemId: string) => {
    const { name = "", price = 0 } = catalogStore.getState().menuItemById.get(menuItemId) ?? {};
    CartStore.getState().addItem({ menuItemId, name, price });
  };

  /** Being cooked, and open in the register. */
  async function open(...items: RequestLine[]): Promise<Order> {
    const { order } = await createOrder({ restaurantId: COMPTOIR.id, items });
    await colleague("PUT", `/api/admin/kds/${order.id}/status`, { status: "PREPARING" });
    const taken = await fetchOrder(order.id);
    editingOrderStore.getState().enterEditMode(taken);
    loadOrderIntoCart(taken);
    asked.length = 0;
    return taken;
  }

  const frites = { menuItemId: "frites", quantity: 1 };
  const fondant = { menuItemId: "fondant", quantity: 1, isHeld: true, holdDelayMinutes: 10 };

  it.each<[string, () => Promise<unknown>, string[]]>([
    ["saved", saveEditWithoutPayment, []],
    ["collected in cash", () => processOrder("CASH"), ["CASH 14.7"]],
    ["collected by card", () => processOrder("CARD"), ["CARD 14.7"]],
  ])("what a colleague added stays when the order is %s, with nothing changed here", async (_how, end, money) => {
    const order = await open(frites);
    await colleague("PATCH", `/api/orders/${order.id}/items`, { add: [{ productId: "creme-brulee", quantity: 1 }] });
    await end();
    expect([dishesOf(order), moneyOf(order), charges(order), inCart()]).toEqual([
      ["1 frites", "1 creme-brulee"],
      [],
      [],
      ["1 frites", "1 creme-brulee"],
    ]);
    expect(toasts()).toEqual([expect.stringMatching(/^Un collègue a modifié cette commande/)]);
    await end();
    expect([dishesOf(order), moneyOf(order).map((leg) => leg.split(" ")[0])]).toEqual([
      ["1 frites", "1 creme-brulee"],
      money.map((leg) => leg.split(" ")[0]),
    ]);
    expect(shell.tickets(KITCHEN).join()).not.toContain("RETIRE");
  });

  it("what a colleague took off stays off, and what was keyed in here is there", async () => {
    const order = await open(frites, { menuItemId: "cola", quantity: 1 });
    tap("expresso");
    await colleague("POST", `/api/orders/${order.id}/items/${order.items[1]?.id}/cancel`, {
      quantity: 1,
      reason: "Erreur",
    });
    await saveEditWithoutPayment();
    await saveEditWithoutPayment();
    expect(dishesOf(order)).toEqual(["1 frites", "1 expresso"]);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN).join()).toContain("Expresso"));
    expect(shell.tickets(KITCHEN).join()).not.toMatch(/AJOUT:\s+Cola/);
  });

  it.each<[string, (order: Order) => unknown]>([
    ["a colleague sends", (order) => colleague("PATCH", `/api/orders/${order.id}/items/${order.items[1]?.id}/fire`)],
    [
      "whose time comes",
      ({ id }) => {
        const { createdAt } = records().orders.get(COMPTOIR.id, id);
        records().orders.patch(COMPTOIR.id, id, {
          createdAt: new Date(Date.parse(createdAt) - 11 * 60_000).toISOString(),
        });
        runOrderClock(backEnd.context, records());
      },
    ],
  ])("a held dish %s meanwhile is not held again, and nobody is interrupted", async (_who, send) => {
    const order = await open(frites, fondant);
    tap("cola");
    await send(order);
    expect(saved(order).items[1]?.isHeld).toBeFalsy();
    expect(await saveEditWithoutPayment()).toBe(true);
    expect(saved(order).items.map(({ productId, isHeld = false }) => [productId, isHeld])).toEqual([
      ["frites", false],
      ["fondant", false],
      ["cola", false],
    ]);
  });

  const collect = async ({ id }: Order) => {
    await colleague("POST", "/api/payments/counter", { orderId: id });
    await colleague("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH" });
  };

  const cancel = ({ id }: Order) => colleague("POST", "/api/payments/counter/reject", { orderId: id });
  /** As the event channel tells it. */
  const hear = async ({ id }: Order) => onEditedOrderHeard(await fetchOrder(id));

  it.each<[string, (order: Order) => Promise<unknown>, string[]]>([
    ["paid", collect, ["CASH 4.9"]],
    ["cancelled", cancel, []],
  ])("an order that a colleague has %s charges nobody again, and leaves the register", async (_what, settle, money) => {
    const order = await open(frites);
    await settle(order);
    await processOrder("CARD");
    expect([charges(order), moneyOf(order), inCart(), editingOrderStore.getState().editingOrder]).toEqual([
      [],
      money,
      [],
      null,
    ]);
    expect(toasts()).toEqual([expect.stringMatching(/^Commande #\d+ (déjà encaissée|annulée)$/)]);
  });

  it("leaves the register as soon as the till hears that it is paid, but not while this till takes its money", async () => {
    const order = await open(frites);
    const paid = { ...order, status: "PAID", paymentStatus: "SUCCEEDED" } as const;
    checkoutStore.setState({ isProcessing: true });
    onEditedOrderHeard(paid);
    expect(inCart()).toEqual(["1 frites"]);
    checkoutStore.setState({ isProcessing: false, dialog: "payment" });
    onEditedOrderHeard(paid);
    expect([inCart(), editingOrderStore.getState().editingOrder, checkoutStore.getState().dialog]).toEqual([
      [],
      null,
      null,
    ]);
  });

  describe("what is in the register when a colleague ends the order", () => {
    const { setItemNote, removeItem, updateQuantity } = CartStore.getState();
    const line = () => CartStore.getState().items[0]?.cartId ?? "";

    const endWhileSaved = async (order: Order) => {
      beforeSave = () => collect(order);
      expect(await saveEditWithoutPayment()).toBe(false);
    };

    const loseSave = async () => {
      tap("cola");
      backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/full-edit");
      await saveEditWithoutPayment();
      backEnd.faults.dropAnswer = () => false;
      notifStore.setState({ notifs: [] });
    };

    const add = async () => tap("expresso");

    const collectAndHear = async (order: Order) => {
      await collect(order);
      await hear(order);
    };

    const cancelAndHear = async (order: Order) => {
      await cancel(order);
      await hear(order);
    };

    it.each<[string, () => Promise<unknown>, (order: Order) => Promise<unknown>, string[], RegExp]>([
      ["a dish that was added", add, collectAndHear, ["1 expresso"], /encaissée\. Ce qui n'y est pas reste.*vente$/],
      ["one added to a cancelled order", add, cancelAndHear, ["1 expresso"], /annulée\. Ce qui n'y est pas reste/],
      [
        "one added before a payment here",
        add,
        async (order) => collect(order).then(() => processOrder("CASH")),
        ["1 expresso"],
        /reste/,
      ],
      ["one that was being saved", add, endWhileSaved, ["1 expresso"], /reste/],
      ["the third of two", async () => updateQuantity(line(), 3), collectAndHear, ["1 frites"], /reste dans le panier/],
      ["nothing of a dish taken off", async () => removeItem(line()), collectAndHear, [], /encaissée\. Les autres/],
      ["nothing of a changed dish", async () => setItemNote(line(), "Sans sel"), collectAndHear, [], /n'ont pas été/],
      ["nothing when nothing was done", async () => undefined, collectAndHear, [], /encaissée$/],
      ["nothing of a save without an answer", loseSave, collectAndHear, [], /encaissée$/],
      ["only what came after such a save", () => loseSave().then(add), collectAndHear, ["1 expresso"], /vente$/],
    ])("is a sale of its own: %s", async (_what, work, end, left, told) => {
      const order = await open({ menuItemId: "frites", quantity: 2 });
      checkoutStore.setState({ dialog: "payment" });
      await work();
      await end(order);
      expect([inCart(), editingOrderStore.getState().editingOrder, toasts()]).toEqual([
        left,
        null,
        [expect.stringMatching(told)],
      ]);
      if (left.length === 0) return;

      const known = new Set(
        records()
          .orders.list(COMPTOIR.id)
          .map(({ id }) => id),
      );

      await processOrder("CASH");
      const sold = (await fetchActiveOrders()).filter(({ id }) => !known.has(id));
      expect(sold.map(dishesOf)).toEqual([left]);
      expect(moneyOf(order).length).toBeLessThan(2);
    });

    it("waits for nobody else's sale, which comes back when it is asked for", async () => {
      tap("expresso");
      const order = await open(frites);
      await collectAndHear(order);
      expect([inCart(), toasts()]).toEqual([[], [expect.stringMatching(/La vente d'avant attend/)]]);
      tap("cola");
      const [parked] = parkedSalesStore.getState().sales;
      if (parked) resumeParkedSale(parked);
      expect(inCart()).toEqual(["1 cola"]);
      CartStore.getState().clear();
      if (parked) [1, 2].forEach(() => resumeParkedSale(parked));
      expect([inCart(), parkedSalesStore.getState().sales]).toEqual([["1 expresso"], []]);
    });

    it("names the money that guests have paid here, until somebody has closed the message", async () => {
      const order = await open({ menuItemId: "frites", quantity: 2 });
      keepReceived(order.id, [
        { method: "CASH", amount: 4.9 },
        { method: "MEAL_VOUCHER", amount: 1 },
      ]);
      checkoutStore.setState({ dialog: "split-payment" });
      await collectAndHear(order);
      expect([checkoutStore.getState().dialog, toasts()]).toEqual([null, [expect.stringMatching(/5,90.€ reçus ici/)]]);
      expect(storage.get("caisse_money_in_hand")).toContain(order.id);
      notifStore.getState().notifs.forEach(({ id }) => notifStore.getState().removeNotif(id));
      expect(storage.get("caisse_money_in_hand")).toBeNull();
    });
  });

  describe("a save whose answer was lost", () => {
    async function loseSave(): Promise<Order> {
      const order = await open(frites);
      tap("cola");
      backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/full-edit");
      expect(await saveEditWithoutPayment()).toBe(false);
      backEnd.faults.dropAnswer = () => false;
      return order;
    }

    it("is this till's own: pressed again, it is done once", async () => {
      const order = await loseSave();
      expect(await saveEditWithoutPayment()).toBe(true);
      expect(dishesOf(order)).toEqual(["1 frites", "1 cola"]);
    });

    it("keeps its dishes once, though a colleague changed the order since and more was keyed in here", async () => {
      const order = await loseSave();
      await colleague("PATCH", `/api/orders/${order.id}/items`, { add: [{ productId: "creme-brulee", quantity: 1 }] });
      tap("expresso");
      expect(await saveEditWithoutPayment()).toBe(false);
      expect(inCart()).toEqual(["1 frites", "1 cola", "1 creme-brulee", "1 expresso"]);
      expect(await saveEditWithoutPayment()).toBe(true);
      expect(dishesOf(order)).toEqual(["1 frites", "1 cola", "1 creme-brulee", "1 expresso"]);
    });
  });

  it("is not written while the order cannot be read, and what was keyed in stays", async () => {
    const order = await open(frites);
    tap("cola");
    backEnd.faults.dropAnswer = ({ method, url }) => method === "GET" && url.includes(order.id);
    await processOrder("CASH");
    expect([dishesOf(order), moneyOf(order), inCart()]).toEqual([["1 frites"], [], ["1 frites", "1 cola"]]);
    expect(toasts()).toEqual([expect.stringMatching(/^Modification de commande impossible hors-ligne/)]);
  });

  it("costs a person who is alone one small question at most", async () => {
    deviceSettingsStore.setState({ autoPrintKitchen: false });
    const order = await open(frites);
    tap("cola");
    await saveEditWithoutPayment();
    expect(asked.filter((call) => call.includes(order.id))).toHaveLength(2);
  });
});
