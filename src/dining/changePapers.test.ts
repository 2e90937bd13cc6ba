import "fake-indexeddb/auto";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { replayAdminMutations, updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { listAdminMutations } from "@/core/adminQueue/adminOfflineDb";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { onSaleSent } from "@/core/connection/sentSales";
import { getClient } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RequestLine } from "@/core/orders/service/orderRequest";
import {
  adjustOrder,
  createOrder,
  fetchOrder,
  fireOrderItem,
  updateOrderItems,
} from "@/core/orders/service/orderService";
import { orderFrom } from "@/core/orders/service/saidDishes";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { resumeKitchenChanges, tellTakenBack, withKitchenPaper } from "@/kitchen/changes/kitchenChanges";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { reprintKitchenTicket } from "@/kitchen/queue/kitchenBacklog";
import { hearOfChangedOrder, processKitchenRetryQueue } from "@/kitchen/queue/kitchenRetries";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { doubtedTicket } from "@/kitchen/queue/printTicket";
import { giveUpTicket } from "@/kitchen/queue/ticketsToCheck";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendTableModifications, stageLineCancel, stageLineOptions } from "@/kitchen/table/tableChanges";
import { ordersStore } from "@/orders/ordersStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { CartStore } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { saveEditWithoutPayment } from "@/register/checkout/edits/saveEdit";
import { processOrder } from "@/register/checkout/processOrder";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadOrderIntoCart } from "@/register/page/editedOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { transferTableLine, transferTableLines } from "@/tables/server/moveLine";
import { externalActions } from "@/tables/store/externalActions";
import { tableStore } from "@/tables/store/tableStore";
import { followTableOrder } from "@/tables/sync/followOrders";
import { fetchActiveTableBills } from "@/tables/sync/tableBills";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { cancelTable } from "./table/actions/closeTable";
import { mergeTables, transferTable, withSettledLines } from "./table/actions/moveTable";
import { callKeptDish } from "./table/cart/callKeptDish";

/** Every change gives its paper, once, whoever writes the ticket. */

const restaurantId = COMPTOIR.id;
const T1 = "default-t1";
const T2 = "default-t2";
const option = (id: string, name: string) => ({ id, name, price: 0, groupName: "Cuisson" });
const BURGER = {
  menuItemId: "burger-comptoir",
  name: "Burger du Comptoir",
  price: 16.5,
  quantity: 1,
  selectedOptions: [option("saignant", "Saignant")],
};
const FRITES = { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 3 };
const TEA = { menuItemId: "the", name: "Thé ou infusion", price: 3.5, quantity: 1 };
const COLA = { menuItemId: "cola", name: "Cola", price: 3.9, quantity: 1 };

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  let backEnd: BackEnd;
  let shell: ReturnType<typeof openInShell>;
  let holdAnswer = (_url: string): Promise<void> => Promise.resolve();
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: async (app) => void app.addHook("onSend", ({ url }) => holdAnswer(url)),
    });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    await catalogStore.getState().loadMenu();
  });
  afterAll(() => backEnd.dispose());
  beforeEach(() => {
    holdAnswer = () => Promise.resolve();
    shell = openInShell();
    deviceSettingsStore.setState({
      autoPrintMode: "none",
      autoPrintKitchen: true,
      printerKitchen: KITCHEN,
      kitchenPrinterRoutes: [],
    });
    tableStore.setState({ sessions: {} });
    notifStore.setState({ notifs: [] });
  });
  afterEach(() => shell.close());

  const loseAnswers = (isLost: (url: string) => boolean = () => false) =>
    void (backEnd.faults.dropAnswer = ({ url }) => isLost(url));

  /** Once the server has done this, its answers are lost. */
  const loseAnswersAfter = (what: string) => {
    let isDone = false;
    loseAnswers((url) => (isDone ||= url.endsWith(what)));
  };

  const printed = async () => {
    await vi.waitFor(() => expect(readKitchenRetryQueue()).toEqual([]));
    return shell.tickets(KITCHEN).map((ticket) => ticket.replaceAll(/\s+/g, " "));
  };

  /** All that comes out, up to and with what a till does when the server is back. */
  async function papers(): Promise<string[]> {
    loseAnswers();
    ConnectionStore.getState().markServerReachable();
    await catchUpWaiterKitchenTickets();
    await resumeKitchenChanges();
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).not.toEqual([]));
    return printed();
  }

  async function cooking(items: RequestLine[]): Promise<Order> {
    const { order } = await createOrder({ restaurantId, items });
    await updateKdsStatus(order.id, "PREPARING");
    return fetchOrder(order.id);
  }

  /** A burger with an option that is a dish itself, made without onions. */
  function composedDish() {
    const { optionGroups } = kinds(backEnd.context.store);
    const sauces = optionGroups.get(restaurantId, "sauces");
    const items = sauces.items.map((item) => ({ ...item, productId: "burger-vegetal", includedFree: true }));
    optionGroups.put(restaurantId, { ...sauces, items });
    const withoutOnions = { ...option("i-oignon", "Sans Oignons"), removed: true };
    const part = { ...option("s-mayo", "Mayonnaise · Sans Oignons"), subOptions: [withoutOnions] };
    return { part, dish: { ...BURGER, selectedOptions: [part] } };
  }

  it("the cook of a dish that is an option reads what it is made without, from the counter and from a table", async () => {
    const { part, dish } = composedDish();

    CartStore.getState().addItem(dish);
    await processOrder("COUNTER");
    tableStore.getState().openSession(T1, 2);
    const lines = tableStore.getState().addLinesToTable(T1, [dish]);
    await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: lines });
    const reads = expect.stringMatching(/1x Burger du Comptoir > Sauces: Mayonnaise · Sans Oignons/);
    expect(await papers()).toEqual([reads, reads]);
    shell.clear(KITCHEN);

    // Whoever reads the order later: its panel and board, a copy of its ticket, the paper of its cancellation.
    const [line] = tableStore.getState().sessions[T1]?.items ?? [];
    const order = await fetchOrder(line?.backendOrderId ?? "");
    expect(order.items[0]?.options?.map(({ name }) => name)).toEqual(["Mayonnaise · Sans Oignons"]);
    followTableOrder(order);
    expect(tableStore.getState().sessions[T1]?.items).toMatchObject([{ selectedOptions: [part] }]);
    await reprintKitchenTicket(order);
    expect(await cancelTable(T1)).toBe(true);
    expect(await papers()).toEqual([reads, expect.stringMatching(/RETIRE: Burger .*Mayonnaise · Sans Oignons/)]);
  });

  // A till of our back end says the remark with the dish.
  it.runIf(plain)("a dish to which another till gives other options keeps its remark here", async () => {
    const order = await cooking([{ ...BURGER, note: "ALLERGIE ail" }]);
    const colleague = demoClient(backEnd);
    const { menuItemId: productId, quantity } = BURGER;

    const change = async (selectedOptions: object[]) => {
      const remove = (await fetchOrder(order.id)).items.map(({ id }) => id);
      const add = [{ productId, quantity, selectedOptions }];
      expect(await colleague("PATCH", `/api/orders/${order.id}/items`, { remove, add })).toMatchObject({ status: 200 });
      return (await fetchOrder(order.id)).items.map(({ note }) => note);
    };

    const rare = [option("bleu", "Bleu")];
    expect(await change(rare)).toEqual(["ALLERGIE ail"]);
    await reprintKitchenTicket(await fetchOrder(order.id));
    expect(await papers()).toEqual([expect.stringMatching(/Bleu .*ALLERGIE ail/)]);
    // With the same options, somebody has taken the remark off.
    expect(await change(rare)).toEqual([undefined]);
  });

  describe("an order that is edited in the register", () => {
    async function edit(): Promise<Order> {
      const order = await cooking([FRITES, { menuItemId: "custom-1", name: "Plat du chef", price: 9, quantity: 1 }]);
      editingOrderStore.getState().enterEditMode(order);
      loadOrderIntoCart(order);
      const { items, updateQuantity, addItem } = CartStore.getState();
      updateQuantity(items[0]?.cartId ?? "", 2);
      addItem(TEA);
      return order;
    }

    const withLostAnswer = async () => {
      loseAnswers((url) => url.endsWith("/full-edit"));
      expect(await saveEditWithoutPayment()).toBe(false);
      loseAnswers();
    };

    it.each<[string, () => Promise<unknown>]>([
      ["saved", saveEditWithoutPayment],
      ["paid", () => processOrder("CASH")],
      ["saved again after a lost answer", () => withLostAnswer().then(saveEditWithoutPayment)],
      ["left alone after a lost answer", withLostAnswer],
    ])("%s", async (_how, end) => {
      const order = await edit();
      await end();
      const out = (await papers()).filter((paper) => !paper.includes("tiroir-caisse"));
      expect(out).toEqual([
        expect.stringMatching(
          new RegExp(`N° ${getDisplayOrderNumber(order)} .*1x RETIRE: Frites maison .*1x AJOUT: Thé`),
        ),
      ]);
      expect(out[0]).not.toContain("Plat du chef");
    });

    it("says in the end what an added dish is made without, though the first answer was lost", async () => {
      const { dish } = composedDish();
      const order = await edit();
      CartStore.getState().addItem(dish);
      await withLostAnswer();
      expect(await saveEditWithoutPayment()).toBe(true);
      expect((await papers()).at(-1)).toContain("Mayonnaise · Sans Oignons");
      expect((await fetchOrder(order.id)).items.flatMap(({ options = [] }) => options.map(({ name }) => name))).toEqual(
        ["Mayonnaise · Sans Oignons"],
      );
    });

    it("for a dish that is wanted at another time than its ticket says", async () => {
      const order = await cooking([{ ...BURGER, isHeld: true, holdDelayMinutes: 5 }, FRITES]);

      const change = async (delay?: number) => {
        editingOrderStore.getState().enterEditMode(await fetchOrder(order.id));
        loadOrderIntoCart(await fetchOrder(order.id));
        const { items, setItemHold, addItem } = CartStore.getState();
        const { cartId } = items.find(({ menuItemId }) => menuItemId === BURGER.menuItemId) ?? { cartId: "" };
        if (delay) setItemHold(cartId, true, delay);
        else addItem(TEA);
        if (delay) await withLostAnswer();
        expect(await saveEditWithoutPayment()).toBe(true);
      };

      const retimed = expect.stringMatching(/1x Burger du Comptoir > Dans 45 min/);
      await change(45);
      expect(await papers()).toEqual([retimed]);
      await change();
      await vi.waitFor(async () =>
        expect(await papers()).toEqual([retimed, expect.stringMatching(/^(?!.*Burger).*AJOUT: Thé/)]),
      );
    });

    it("for a dish whose time the guests take back, and once", async () => {
      const order = await cooking([
        { ...BURGER, isHeld: true, holdDelayMinutes: 45 },
        { ...TEA, isHeld: true },
      ]);

      const save = async (change: (cartId: string) => void) => {
        editingOrderStore.getState().enterEditMode(await fetchOrder(order.id));
        loadOrderIntoCart(await fetchOrder(order.id));
        const { items } = CartStore.getState();
        change(items.find(({ menuItemId }) => menuItemId === BURGER.menuItemId)?.cartId ?? "");
        expect(await saveEditWithoutPayment()).toBe(true);
      };

      const untimed = expect.stringMatching(/1x Burger du Comptoir > Plus tard \(envoi manuel\) -/);
      await save((cartId) => {
        CartStore.getState().setItemHold(cartId, false);
        CartStore.getState().setItemHold(cartId, true);
      });
      expect(await papers()).toEqual([untimed]);
      await save(() => CartStore.getState().addItem(COLA));
      await vi.waitFor(async () =>
        expect(await papers()).toEqual([untimed, expect.stringMatching(/^(?!.*Burger).*AJOUT: Cola/)]),
      );
    });

    it("says nothing of the dish that a colleague has added meanwhile", async () => {
      const order = await edit();
      await updateOrderItems(order.id, { add: [{ productId: "cola", quantity: 1 }] }, uuid());
      expect(await saveEditWithoutPayment()).toBe(false);
      expect(await saveEditWithoutPayment()).toBe(true);
      expect((await papers()).join()).not.toMatch(/RETIRE: Cola/);
    });
  });

  describe("at a table", () => {
    beforeEach(async () => {
      const { openSession, addLinesToTable } = tableStore.getState();
      openSession(T1, 2);
      for (const line of [{ ...BURGER, note: "sans sel" }, FRITES])
        await sendTableItemsToKitchen({
          tableId: T1,
          tableName: "T1",
          restaurantId,
          items: addLinesToTable(T1, [line]),
        });
      await printed();
      shell.clear(KITCHEN);
    });

    const lineOf = (tableId: string, id: string | undefined) =>
      tableStore.getState().sessions[tableId]?.items.find((line) => line.id === id);

    const stage = () => {
      const [burger, frites] = tableStore.getState().sessions[T1]?.items ?? [];
      if (!burger || !frites) throw new Error("The table is empty");
      stageLineOptions(T1, burger, [option("bleu", "Bleu")], 16.5);
      stageLineCancel(T1, frites, 1, "Froides");
    };

    const CHANGES = [
      /TABLE T1/,
      /1x RETIRE: Frites maison > Motif: Froides/,
      /1x Burger du Comptoir > - Cuisson: Saignant > \+ Cuisson: Bleu/,
    ];

    it("changed and cancelled dishes stand on one ticket", async () => {
      stage();
      expect(await sendTableModifications(T1)).toBe(2);
      const [paper, ...more] = await papers();
      for (const change of CHANGES) expect(paper).toMatch(change);
      expect(more).toEqual([]);
    });

    it("leaves an allergy with the dish that gets another cooking, and says which of two that is", async () => {
      const items = tableStore.getState().addLinesToTable(T1, [BURGER, { ...BURGER, note: "ALLERGIE sésame" }]);
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
      await printed();
      shell.clear(KITCHEN);

      for (const [id, name] of [
        ["bleu", "Bleu"],
        ["bien-cuit", "Bien cuit"],
      ] as const) {
        const burger = lineOf(T1, items[1]?.id);
        if (burger) stageLineOptions(T1, burger, [option(id, name)], 16.5);
        await sendTableModifications(T1);
      }

      const [first, second] = await papers();
      expect(first).toMatch(/1x Burger du Comptoir > ALLERGIE sésame > - Cuisson: Saignant > \+ Cuisson: Bleu -/);
      expect(second).toMatch(/1x Burger du Comptoir > - Cuisson: Bleu > \+ Cuisson: Bien cuit/);
      expect(second).not.toContain("- NOTE");

      // Its ticket is wanted once more, also where the guest has sat down elsewhere.
      const [, allergic] = items;
      if (allergic) await transferTableLine(T1, { ...allergic, ...lineOf(T1, allergic.id) }, 1, T2, "T2");
      shell.clear(KITCHEN);
      const [moved] = tableStore.getState().sessions[T2]?.items ?? [];
      const order = await fetchOrder(moved?.backendOrderId ?? "");
      followTableOrder(order);
      await reprintKitchenTicket(order);
      expect(await papers()).toEqual([expect.stringMatching(/1x Burger du Comptoir .*ALLERGIE sésame/)]);
      expect(tableStore.getState().sessions[T2]?.items).toMatchObject([{ note: "ALLERGIE sésame" }]);
    });

    it("the board says an allergy of such a dish too, though the server's news of it comes before the answer", async () => {
      const [burger] = tableStore.getState().sessions[T1]?.items ?? [];
      if (burger) stageLineOptions(T1, burger, [option("bleu", "Bleu")], 16.5);
      const orderId = burger?.backendOrderId ?? "";
      ordersStore.setState({ isInitialized: true });

      holdAnswer = async (url) => {
        const record = kinds(backEnd.context.store).orders.get(restaurantId, orderId);
        if (url.endsWith("/items")) ordersStore.getState().onOrderUpdated(orderFrom(record));
      };

      await sendTableModifications(T1);
      const shown = ordersStore.getState().orders.find(({ id }) => id === orderId);
      expect(shown?.items).toMatchObject([{ options: [{ name: "Bleu" }], note: "sans sel" }]);

      // Nor does the answer to a move come before the news of the order that the dish is in now.
      holdAnswer = async (url) => {
        const moved = kinds(backEnd.context.store).orders.list(restaurantId).at(-1);
        if (url.endsWith("/split") && moved) ordersStore.getState().onOrderCreated(orderFrom(moved));
      };

      const [line] = tableStore.getState().sessions[T1]?.items ?? [];
      if (line) await transferTableLine(T1, line, 1, T2, "T2");
      const movedTo = tableStore.getState().sessions[T2]?.items[0]?.backendOrderId;
      expect(ordersStore.getState().orders.find(({ id }) => id === movedTo)?.items).toMatchObject([
        { note: "sans sel" },
      ]);
      ordersStore.setState({ isInitialized: false, orders: [] });
    });

    // Our back end writes that ticket: server/orders/kitchen/kitchenPaper.test.ts.
    it.runIf(plain)("says which of two alike dishes is meant that were ordered one after the other", async () => {
      const items = tableStore.getState().addLinesToTable(T1, [BURGER]);
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
      await printed();
      shell.clear(KITCHEN);
      const [unsalted] = tableStore.getState().sessions[T1]?.items ?? [];
      if (unsalted) stageLineOptions(T1, unsalted, [option("bleu", "Bleu")], 16.5);
      await sendTableModifications(T1);
      expect(await papers()).toEqual([
        expect.stringMatching(/1x Burger du Comptoir > sans sel > - Cuisson: Saignant > \+ Cuisson: Bleu/),
      ]);
    });

    it.each([
      ["its own answers are lost", false],
      ["no answer comes any more once it is done", true],
    ])(
      "a change comes out once when %s, and the waiter presses again",
      async (_how, isSilent) => {
        stage();
        let isDone = false;
        loseAnswers((url) => {
          const isWrite = /\/(items|cancel)$/.test(url);
          isDone ||= isWrite;
          return isWrite || (isSilent && isDone);
        });
        await sendTableModifications(T1);
        loseAnswers();
        await sendTableModifications(T1);
        const out = (await papers()).join();
        expect([out.match(/\dx RETIRE: \w+/g), out.match(/\+ Cuisson: Bleu/g)]).toEqual([
          ["1x RETIRE: Frites"],
          ["+ Cuisson: Bleu"],
        ]);
        expect(out).not.toContain("NOTE");
        const [burger] = tableStore.getState().sessions[T1]?.items ?? [];
        expect((await fetchOrder(burger?.backendOrderId ?? "")).items).toMatchObject([{ note: "sans sel" }]);
      },
      30_000,
    );

    it.each<[string, () => unknown]>([
      ["changed tables", () => transferTable(T1, T2)],
      [
        "joined others",
        () => {
          tableStore.getState().openSession(T2, 2);
          return mergeTables(T1, T2);
        },
      ],
      [
        "took their dishes along",
        async () => {
          for (const line of tableStore.getState().sessions[T1]?.items ?? [])
            await transferTableLine(T1, line, line.quantity, T2, "T2");
          tableStore.getState().closeSession(T1);
        },
      ],
    ])("the cooks find the dishes of guests who %s", async (_how, move) => {
      await move();
      const [burger, frites] = tableStore.getState().sessions[T2]?.items ?? [];
      if (!burger || !frites) throw new Error("Nothing has come to the table");

      stageLineCancel(T2, frites, 1, "Froides");
      expect(await sendTableModifications(T2)).toBe(1);
      expect(await papers()).toEqual([
        expect.stringMatching(/TABLE T2 .*1x RETIRE: Frites maison > Motif: Froides > Bon: TABLE T1/),
      ]);
      shell.clear(KITCHEN);
      // Back where they were, nobody has to look elsewhere.
      await transferTable(T2, T1);
      expect(await cancelTable(T1)).toBe(true);
      const [paper] = await papers();
      expect(paper).toMatch(/TABLE T1 .*RETIRE: Burger/);
      expect(paper).not.toContain("Bon:");
    });

    it("so they do once the counter has changed such a dish", async () => {
      await transferTable(T1, T2);
      const [{ backendOrderId = "", backendLineId = "" } = {}] = tableStore.getState().sessions[T2]?.items ?? [];
      const add = [{ productId: BURGER.menuItemId, quantity: 1, selectedOptions: [option("a-point", "À point")] }];
      followTableOrder(await updateOrderItems(backendOrderId, { remove: [backendLineId], add }, uuid()));
      const burger = tableStore.getState().sessions[T2]?.items.find((line) => line.name === BURGER.name);
      if (burger) stageLineOptions(T2, burger, [option("bleu", "Bleu")], 16.5);
      await sendTableModifications(T2);
      expect((await papers()).join()).toMatch(/- Cuisson: À point > \+ Cuisson: Bleu > Bon: TABLE T1/);
    });

    it("so they do when the waiters' app has moved them before this till took their table", async () => {
      const { bill } = (
        await getClient().post<{ data: { bill: { id: string } } }>("/api/waiter/bills", { tableName: "T1" })
      ).data.data;
      const items = ["frites", "the", "cola"].map((productId) => ({ productId, quantity: 2 }));
      await getClient().post(`/api/waiter/bills/${bill.id}/orders`, { idempotencyKey: uuid(), items });
      await papers();
      shell.clear(KITCHEN);
      await getClient().post(`/api/admin/table-bills/${bill.id}/relocate`, { toTableId: "table-t2" });
      const moved = (await fetchActiveTableBills()).find(({ id }) => id === bill.id);
      tableStore.getState().openSession(T2, 2);
      if (moved) externalActions.adoptExternalOrders(T2, moved);
      const [frites] = tableStore.getState().sessions[T2]?.items ?? [];
      if (frites) stageLineCancel(T2, frites, 1, "Froides");
      expect(await sendTableModifications(T2)).toBe(1);
      expect(await papers()).toEqual([expect.stringMatching(/TABLE T2 .*RETIRE: Frites maison > .*Bon: TABLE T1/)]);
      shell.clear(KITCHEN);
      // Changed where no table is open, it is found there too.
      const { id, items: left } = await fetchOrder(frites?.backendOrderId ?? "");
      const remove = [left[1]?.id ?? ""];
      await withKitchenPaper({ orderIds: [id] }, () => updateOrderItems(id, { remove }, uuid()));
      expect(await papers()).toEqual([expect.stringMatching(/TABLE T2 .*RETIRE: Thé ou infusion > Bon: TABLE T1/)]);
      shell.clear(KITCHEN);
      // Nor does the waiter have to come to the till for it.
      const path = `/api/waiter/bills/${bill.id}/orders/${id}/items/${left[0]?.id}/cancel`;
      await getClient().post(path, { quantity: 1 });
      expect(await papers()).toEqual([expect.stringMatching(/TABLE T2 .*Frites maison > Bon: TABLE T1/)]);
    });

    /** The printer has not answered: the ticket waits for it. */
    const untilLate = (waiting = 1) =>
      vi.waitFor(() =>
        expect(readKitchenRetryQueue().map(({ state }) => state.step)).toEqual(
          Array.from({ length: waiting }, () => "late"),
        ),
      );

    describe("a dish that another till keeps back", () => {
      const burger = () => {
        const lines = Object.values(tableStore.getState().sessions).flatMap(({ items }) => items);
        const line = lines.find(({ menuItemId }) => menuItemId === BURGER.menuItemId);
        if (!line) throw new Error("The burger is on no table");
        return line;
      };

      const follow = async () => followTableOrder(await fetchOrder(burger().backendOrderId ?? ""));

      beforeEach(async () => {
        const { menuItemId: productId, quantity } = BURGER;
        const selectedOptions = BURGER.selectedOptions.map(({ id, name }) => ({ id, name }));
        const items = [{ productId, quantity, selectedOptions, isHeld: true }];
        await getClient().patch(`/api/orders/${burger().backendOrderId}/full-edit`, { items });
        await follow();
        expect(burger().isKeptBack).toBe(true);
      });

      it(plain ? "is made now when its cooking is changed" : "waits on when its cooking is changed", async () => {
        stageLineOptions(T1, burger(), [option("bleu", "Bleu")], 16.5);
        expect(await sendTableModifications(T1)).toBe(1);
        expect(burger().isKeptBack).toBe(!plain);
        const [paper] = await papers();
        expect(paper).toMatch(plain ? /Burger du Comptoir > MAINTENANT .*Bleu/ : /^(?!.*MAINTENANT).*Bleu/);
      });

      it("is called for at the table that it goes to", async () => {
        expect(await transferTableLine(T1, burger(), 1, T2, "T2")).toBe(true);
        await ordersStore.getState().initLoad();
        await callKeptDish(burger());
        expect(burger().isKeptBack).toBe(false);
        await vi.waitFor(async () =>
          expect(await papers()).toContainEqual(expect.stringMatching(/TABLE T2 .*1x Burger du Comptoir > MAINTENANT/)),
        );
      });

      it("goes to the kitchen when its time has come, which is no change that the waiter has to look at", async () => {
        notifStore.setState({ notifs: [] });
        const { backendOrderId, backendLineId } = burger();
        await fireOrderItem(backendOrderId ?? "", backendLineId ?? "");
        await follow();
        expect([burger().isKeptBack, notifStore.getState().notifs]).toEqual([false, []]);
        if (!plain) await papers();
      });
    });

    it("a change comes out after the ticket that waited for its printer, also once the guests have moved", async () => {
      shell.setState(KITCHEN, "off");
      const colas = tableStore.getState().addLinesToTable(T1, [{ ...COLA, quantity: 2 }]);
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: colas });
      await untilLate();
      await transferTable(T1, T2);
      const cola = tableStore.getState().sessions[T2]?.items.find(({ menuItemId }) => menuItemId === "cola");
      if (!cola) throw new Error("The cola has not moved");

      stageLineCancel(T2, cola, 1, "Trop");
      shell.setState(KITCHEN, "ok");
      expect(await sendTableModifications(T2)).toBe(1);
      await papers();
      await vi.waitFor(async () =>
        expect(await printed()).toEqual([expect.stringMatching(/2x Cola/), expect.stringMatching(/1x RETIRE: Cola/)]),
      );
    });

    it("a dish that is cancelled before its ticket came out is not taken from another guest", async () => {
      const send = async (quantity: number) => {
        const [cola] = tableStore.getState().addLinesToTable(T1, [{ ...COLA, quantity }]);
        if (!cola) throw new Error("Nothing was ordered");
        await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: [cola] });
        return cola.id;
      };

      await send(1);
      expect(await papers()).toEqual([expect.stringMatching(/1x Cola/)]);
      shell.setState(KITCHEN, "off");
      const id = await send(2);
      await untilLate();

      for (const waiting of [2, 0]) {
        const others = tableStore.getState().sessions[T1]?.items.find((line) => line.id === id);
        if (!others) throw new Error("The other colas are not on the table");

        stageLineCancel(T1, others, 1, "Trop");
        expect(await sendTableModifications(T1)).toBe(1);
        await vi.waitFor(() => expect(readKitchenRetryQueue()).toHaveLength(waiting), 5000);
        if (waiting > 0) await untilLate(waiting);
      }

      shell.setState(KITCHEN, "ok");
      await processKitchenRetryQueue(Date.now() + 60_000);
      await catchUpWaiterKitchenTickets();
      expect([await printed(), readKitchenRetryQueue()]).toEqual([[expect.stringMatching(/1x Cola/)], []]);
    });

    it("a dish whose paper may be out is called off, though somebody wanted that paper once more in vain", async () => {
      const [cola] = tableStore.getState().addLinesToTable(T1, [COLA]);
      const order =
        cola && (await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: [cola] }));

      if (!order) throw new Error("Nothing was ordered");

      await printed();
      giveUpTicket(doubtedTicket({ ...order, kitchenTableName: "T1" }, "T1"));
      shell.setState(KITCHEN, "off");
      await expect(reprintKitchenTicket(order)).rejects.toThrow("injoignable");
      expect(await cancelTable(T1)).toBe(true);
      shell.setState(KITCHEN, "ok");
      await catchUpWaiterKitchenTickets();
      await processKitchenRetryQueue(Date.now() + 60_000);
      await vi.waitFor(async () => expect((await printed()).join()).toMatch(/1x Cola.*RETIRE: Cola/));
    });

    it("a cancelled table is called off where its papers are, and nowhere else", async () => {
      const zone = (name: string, printerPath: string, productIds: string[]) => ({
        id: name,
        name,
        printerPath,
        productIds,
        categoryIds: [],
        copies: 1,
        enabled: true,
      });

      const kitchenPrinterRoutes = [zone("Cuisine", KITCHEN, ["frites"]), zone("Bar", COUNTER, ["cola"])];
      deviceSettingsStore.setState({ printerKitchen: null, kitchenPrinterRoutes });
      shell.setState(COUNTER, "off");
      const items = tableStore.getState().addLinesToTable(T1, [{ ...COLA, quantity: 2 }, FRITES]);
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
      // The first try still runs.
      expect(await cancelTable(T1)).toBe(true);
      await catchUpWaiterKitchenTickets();
      await vi.waitFor(() => untilLate(2), 10_000);
      shell.setState(COUNTER, "ok");
      await processKitchenRetryQueue(Date.now() + 60_000);
      expect((await printed()).join()).toMatch(/3x Frites.*RETIRE: Frites/);
      expect(shell.tickets(COUNTER)).toEqual([]);
    });

    it.each([
      ["as all of its order", []],
      ["and the rest of its order is cancelled", [/3x RETIRE: Thé/]],
    ])("a dish that waits for its printer is made though it goes to another table, %s", async (_what, rest) => {
      const cancel = async (tableId: string, id: string) => {
        const line = tableStore.getState().sessions[tableId]?.items.find(({ menuItemId }) => menuItemId === id);
        if (!line) throw new Error(`${id} is not on the table`);
        stageLineCancel(tableId, line, line.quantity, "Trop");
        expect(await sendTableModifications(tableId)).toBe(1);
      };

      shell.setState(KITCHEN, "off");
      const teas = rest.length > 0 ? [{ ...TEA, quantity: 3 }] : [];
      const items = tableStore.getState().addLinesToTable(T1, [COLA, ...teas]);
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
      await untilLate();
      const cola = tableStore.getState().sessions[T1]?.items.find(({ menuItemId }) => menuItemId === "cola");
      expect(cola && (await transferTableLine(T1, cola, 1, T2, "T2"))).toBe(true);
      if (rest.length > 0) await cancel(T1, "the");
      await vi.waitFor(() => untilLate(1 + rest.length), 5000);
      shell.setState(KITCHEN, "ok");
      // Somebody there asks for it.
      const { backendOrderId = "" } = tableStore.getState().sessions[T2]?.items[0] ?? {};
      await reprintKitchenTicket(await fetchOrder(backendOrderId ?? ""));
      await processKitchenRetryQueue(Date.now() + 60_000);
      await cancel(T2, "cola");
      await vi.waitFor(async () => {
        await papers();
        const said = [/1x Cola/, ...rest, /1x RETIRE: Cola .*Bon: TABLE T1/];
        expect(await printed()).toEqual(said.map((line) => expect.stringMatching(line)));
      });
    });

    it("a dish that waits for its printer is made though the news of its move comes before the answer", async () => {
      shell.setState(KITCHEN, "off");
      const items = tableStore.getState().addLinesToTable(T1, [COLA]);
      const order = await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
      await untilLate();
      let isMoved = false;
      let isReading = false;

      holdAnswer = async (url) => {
        if (url.endsWith("/split")) {
          isMoved = true;
          hearOfChangedOrder(order?.id ?? "");
          await vi.waitFor(() => expect(isReading).toBe(true));
        } else if (url.endsWith(`/orders/${order?.id}`) && isMoved) {
          isReading = true;
          await vi.waitFor(() => expect(tableStore.getState().sessions[T2]).toBeDefined());
        }
      };

      const cola = tableStore.getState().sessions[T1]?.items.find(({ menuItemId }) => menuItemId === "cola");
      expect(cola && (await transferTableLine(T1, cola, 1, T2, "T2"))).toBe(true);
      shell.setState(KITCHEN, "ok");
      await processKitchenRetryQueue(Date.now() + 60_000);
      expect(await papers()).toEqual([expect.stringMatching(/1x Cola/)]);
    });

    it("a dish that waits for its printer is made though nobody knows yet whether it has moved", async () => {
      shell.setState(KITCHEN, "off");
      const [cola] = tableStore.getState().addLinesToTable(T1, [COLA]);
      if (cola) await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: [cola] });
      await untilLate();
      const line = tableStore.getState().sessions[T1]?.items.find(({ menuItemId }) => menuItemId === "cola");
      loseAnswersAfter("/split");
      expect(line && (await transferTableLine(T1, line, 1, T2, "T2"))).toBe(false);
      loseAnswers();
      shell.setState(KITCHEN, "ok");
      await processKitchenRetryQueue(Date.now() + 60_000);
      expect(await printed()).toEqual([expect.stringMatching(/1x Cola/)]);
    });

    if (!plain)
      it("a dish that waits for its printer is made though another till has the table by now, and moves it", async () => {
        shell.setState(KITCHEN, "off");
        const items = tableStore.getState().addLinesToTable(T1, [COLA, TEA]);
        const order = await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items });
        await untilLate();
        const colleague = demoClient(backEnd, "claire", "till-b");
        const move = async (id = "", itemId = "", toTable = "") =>
          (await colleague("POST", `/api/orders/${id}/items/${itemId}/split`, { quantity: 1, toTable })).body.order;
        const cola = await move(order?.id, order?.items[0]?.id, "T2");
        await move(cola.id, cola.items[0].id, "T3");
        await colleague("POST", "/api/payments/counter/reject", { orderId: order?.id });
        shell.setState(KITCHEN, "ok");
        await processKitchenRetryQueue(Date.now() + 60_000);
        expect(await papers()).toEqual([
          expect.stringMatching(/1x Cola .*1x Thé/),
          expect.stringMatching(/^(?!.*Cola).*1x RETIRE: Thé/),
        ]);
      });

    it("a dish that got no answer and belongs to another table is made once, for that table", async () => {
      const [tea] = tableStore.getState().addLinesToTable(T1, [TEA]);
      if (!tea) throw new Error("Nothing was ordered");

      const move = () =>
        withSettledLines(T1, [{ item: tea, quantity: 1 }], (lines) => transferTableLines(T1, lines, T2, "T2"));

      loseAnswers((url) => url === "/api/orders");
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: [tea] });
      expect(await move()).toBe(false);
      loseAnswers();
      expect(await move()).toBe(true);
      expect(tableStore.getState().sessions[T2]?.items).toMatchObject([{ menuItemId: "the", sent: true }]);
      expect(tableStore.getState().sessions[T1]?.items.map(({ menuItemId }) => menuItemId)).not.toContain("the");
      expect(await papers()).toEqual([expect.stringMatching(/1x Thé ou infusion/)]);
    });

    it("a dish that moves before its send is answered takes along what was added to it, and goes as it was noted since", async () => {
      const [tea, cola] = tableStore.getState().addLinesToTable(T1, [TEA, COLA]);
      if (!tea || !cola) throw new Error("Nothing was ordered");

      loseAnswers((url) => url === "/api/orders");
      await sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId, items: [tea, cola] });
      loseAnswers();
      tableStore.getState().updateItemQty(T1, tea.id, 2);
      tableStore.getState().setItemNote(T1, cola.id, "sans glaçon");
      const selection = [
        { item: tea, quantity: 3 },
        { item: cola, quantity: 1 },
      ];

      expect(await withSettledLines(T1, selection, (lines) => transferTableLines(T1, lines, T2, "T2"))).toBe(true);
      expect(tableStore.getState().sessions[T2]?.items).toMatchObject([
        { menuItemId: "the", quantity: 1, sent: true },
        { menuItemId: "the", quantity: 2, sent: false },
        { menuItemId: "cola", quantity: 1, sent: false, note: "sans glaçon" },
      ]);
      expect(tableStore.getState().sessions[T1]?.items.slice(2)).toMatchObject([
        { menuItemId: "cola", sent: true, pendingCancel: { quantity: 1 } },
      ]);
    });

    it.each([false, true])("a cancelled table takes all its dishes back (answers lost: %s)", async (isLost) => {
      loseAnswers((url) => isLost && url.endsWith("/reject"));
      expect(await cancelTable(T1)).toBe(true);
      const [paper, ...more] = await papers();
      for (const line of [/TABLE T1/, /1x RETIRE: Burger/, /3x RETIRE: Frites maison > Motif: Table annulée/])
        expect(paper).toMatch(line);
      expect(more).toEqual([]);
    });
  });

  describe("a held dish", () => {
    const DISHES = [
      BURGER,
      { ...BURGER, selectedOptions: [option("bleu", "Bleu")], isHeld: true },
      { ...BURGER, selectedOptions: [option("saignant", "Saignant")], note: "sans sel" },
    ];
    const calledFor = (order: Order) => [
      expect.stringMatching(
        new RegExp(`N° ${getDisplayOrderNumber(order)} .*1x Burger du Comptoir > MAINTENANT > Cuisson: Bleu`),
      ),
    ];

    const onBoard = (order: Order) => {
      ordersStore.setState({ isInitialized: true, orders: [order] });
      return order;
    };

    const send = (order: Order) => ordersStore.getState().fireHeldItem(order.id, order.items[1]?.id ?? "");

    const catchUp = async () => {
      loseAnswers();
      ConnectionStore.getState().markServerReachable();
      await ConnectionStore.getState().processOfflineQueue();
      await vi.waitFor(async () => {
        await replayAdminMutations();
        expect(await listAdminMutations()).toEqual([]);
      });
    };

    it.each<[string, () => unknown]>([
      ["with the server", () => undefined],
      ["when the answer is lost", () => loseAnswers((url) => url.endsWith("/fire"))],
      ["while the server is away", () => backEnd.stop()],
    ])("is called for at once and once %s", async (_how, fail) => {
      const order = onBoard(await cooking(DISHES));
      await fail();
      await send(order);
      expect(await printed()).toEqual(calledFor(order));
      await backEnd.restart();
      await catchUp();
      expect(await papers()).toEqual(calledFor(order));
      expect((await fetchOrder(order.id)).items.some(({ isHeld }) => isHeld)).toBe(false);
    });

    it("is called for once, though an earlier change of its order is still to be told", async () => {
      const order = onBoard(await cooking([...DISHES, TEA]));
      const remove = [order.items[3]?.id ?? ""];
      loseAnswersAfter("/adjust");
      const change = withKitchenPaper({ orderIds: [order.id] }, () => adjustOrder(order.id, { remove }, uuid()));
      await expect(change).rejects.toThrow();
      loseAnswers();
      await send(order);
      expect(await papers()).toEqual([
        ...calledFor(order),
        expect.stringMatching(/^(?!.*MAINTENANT).*RETIRE: Thé ou infusion/),
      ]);
    });

    it("of a waiter names the table, as its first ticket did", async () => {
      const { bill } = (
        await getClient().post<{ data: { bill: { id: string } } }>("/api/waiter/bills", { tableName: "21" })
      ).data.data;
      const items = [
        { productId: "frites", quantity: 1 },
        { productId: "creme-brulee", quantity: 1, isHeld: true },
      ];
      const { order } = (
        await getClient().post<{ order: Order }>(`/api/waiter/bills/${bill.id}/orders`, {
          idempotencyKey: "held",
          items,
        })
      ).data;

      await papers();
      shell.clear(KITCHEN);
      await send(onBoard(await fetchOrder(order.id)));
      expect(await papers()).toEqual([expect.stringMatching(/TABLE 21 .*Crème brûlée à la vanille > MAINTENANT/)]);
    });

    it.each(["before", "after"])(
      "of a sale of an outage has the number of its first ticket, %s the sale has arrived",
      async (when) => {
        await backEnd.stop();
        const sale = onBoard(ConnectionStore.getState().addToOfflineQueue({ restaurantId, items: DISHES }, "CASH"));
        if (when === "before") await send(sale);
        await backEnd.restart();
        await catchUp();

        if (when === "after") {
          await ordersStore.getState().initLoad();
          await send(
            ordersStore
              .getState()
              .orders.find(
                ({ status, items }) => status === "PAID" && items[1]?.isHeld && items[2]?.note === "sans sel",
              ) ?? sale,
          );
        }

        expect(await papers()).toEqual(calledFor(sale));
      },
    );

    if (!plain)
      it.each(["its tickets", "its queue"])(
        "whose time came at the server meanwhile is not called for again, when the till goes on with %s",
        async (first) => {
          const order = onBoard(await cooking(DISHES));
          await backEnd.stop();
          await send(order);
          await backEnd.restart();
          await fireOrderItem(order.id, order.items[1]?.id ?? "");
          if (first === "its tickets") await catchUpWaiterKitchenTickets();
          await catchUp();
          expect(await papers()).toEqual(calledFor(order));
        },
      );

    if (!plain)
      it("that a colleague has just called for has their paper only", async () => {
        const order = onBoard(await cooking(DISHES));
        await demoClient(backEnd, "lea", "till-b")(
          "PATCH",
          `/api/orders/${order.id}/items/${order.items[1]?.id}/fire`,
          { printsItself: true },
        );
        await send(order);
        await catchUpWaiterKitchenTickets();
        expect(await printed()).toEqual([]);
      });
  });

  type Act = [what: string, act: (order: Order) => Promise<unknown>, said: RegExp];
  const TAKEN_BACK: Act = ["cancelled", (order) => tellTakenBack(order), /RETIRE: Frites maison/];

  it.each<Act>([
    [
      "changed",
      ({ id, items }) =>
        withKitchenPaper({ orderIds: [id] }, () => adjustOrder(id, { remove: [items[0]?.id ?? ""] }, uuid())),
      /RETIRE: Frites maison/,
    ],
    ...(plain ? [TAKEN_BACK] : []),
    ["printed again", (order) => reprintKitchenTicket(order), /^ \*\*\* DEJA RECU \? .*Frites maison/],
  ])("a sale of an outage that is %s has the number that its cooks know", async (_how, act, said) => {
    await backEnd.stop();
    const sale = ConnectionStore.getState().addToOfflineQueue({ restaurantId, items: [FRITES, TEA] }, "CASH");
    const arrived = new Promise<Order>((resolve) =>
      onSaleSent((localId, order) => localId === sale.id && resolve(order)),
    );

    await backEnd.restart();
    ConnectionStore.getState().markServerReachable();
    await ConnectionStore.getState().processOfflineQueue();
    await act(await fetchOrder((await arrived).id));
    const [paper, ...more] = await papers();
    expect(paper).toMatch(said);
    expect(paper).toContain(`N° ${getDisplayOrderNumber(sale)} `);
    expect(more).toEqual([]);
  });

  it("what is taken off yesterday's order is not left out of today's with its number", async () => {
    const { id, createdAt } = await cooking([FRITES, TEA, COLA]);
    const yesterday = new Date(Date.parse(createdAt) - 86_400_000).toISOString();
    kinds(backEnd.context.store).orders.patch(restaurantId, id, { createdAt: yesterday });

    const takeOff = async (position: number) => {
      const order = await fetchOrder(id);
      const { id: line = "" } = order.items[position] ?? {};
      await withKitchenPaper({ orderIds: [id] }, () => adjustOrder(id, { remove: [line] }, uuid()));
      return getDisplayOrderNumber(order);
    };

    const number = await takeOff(0);
    expect(await papers()).toEqual([
      expect.stringMatching(new RegExp(`N° ${number} \\(\\d\\d/\\d\\d\\) .*RETIRE: Frites`)),
    ]);
    if (!plain) return;

    // Without a printer somebody tells the cooks.
    deviceSettingsStore.setState({ printerKitchen: null });
    await takeOff(0);
    await vi.waitFor(() => expect(notifStore.getState().notifs.at(-1)?.message).toContain("annulé : 1x Thé"));
    expect(notifStore.getState().notifs.at(-1)?.message).toMatch(new RegExp(`^#${number} \\(\\d\\d/\\d\\d\\) : `));
  });

  if (plain) it("was asked for nothing that it does not have", () => expect(backEnd.missed).toEqual([]));
});
