import { fileURLToPath } from "node:url";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { createOrder } from "../../server/orders/create";
import { newOrder } from "../../server/orders/requests";
import { Desk } from "../../server/orders/rights/desk";
import { orderAnswer } from "../../server/orders/wire";
import { startServer } from "../../server/server";
import { playPlain } from "../../server/testing/plain/plainServer";
import { SIMULATOR_SETTING, type SimulatorSetting } from "../../server/tpe/simulator";
import { desktopShell } from "../../shell/desktopShell";
import { wallClock } from "./clock";
import { IS_PLAIN } from "./serverKind";

// The back end with its printers as a process of its own, so that it can be killed like one.
const dataDir = process.env.DATA_DIR ?? "";
const webDir = fileURLToPath(new URL("../../dist", import.meta.url));
const { url } = await startServer({
  dataDir,
  now: wallClock(dataDir),
  webDir,
  port: Number(process.env.PORT),
  demo: "quick",
  extend: async (app, context) => {
    if (IS_PLAIN) playPlain(app, context, { missed: [], isPlain: () => true });
    const setTerminal = (setting: SimulatorSetting) =>
      context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, ...setting });

    setTerminal({ outcome: "accept" });
    app.post("/terminal", (request) => {
      setTerminal(request.body as SimulatorSetting);
      return {};
    });
    const shared = kinds(context.store);

    // The cellar lasts the evening.
    for (const product of shared.products.list(COMPTOIR.id)) {
      if (typeof product.stock?.quantity === "number")
        shared.products.put(COMPTOIR.id, { ...product, stock: { ...product.stock, quantity: 100_000 } });
    }

    // What a guest orders with the code on the table reaches a restaurant through its own server.
    for (const account of shared.loyaltyAccounts.list(COMPTOIR.id)) {
      if (account.points > 0) continue;
      const at = context.now().toISOString();
      shared.loyaltyTransactions.put(COMPTOIR.id, {
        id: `welcome-${account.id}`,
        accountId: account.id,
        type: "ADJUST",
        unit: "points",
        points: 5000,
        note: null,
        createdAt: at,
      });
      shared.loyaltyAccounts.put(COMPTOIR.id, { ...account, points: 5000 });
    }

    app.post("/guests/order", (request) => {
      const { store, realtime, now } = context;
      const desk = new Desk({
        store,
        kinds: shared,
        restaurantId: COMPTOIR.id,
        now: now(),
        actor: null,
        emit: () => undefined,
      });
      const order = store.transaction(() =>
        shared.orders.put(COMPTOIR.id, { ...createOrder(desk, newOrder.parse(request.body)), source: "TABLE_QR" }),
      );

      realtime.emit(COMPTOIR.id, "order:created", orderAnswer(desk, order));
      return { id: order.id };
    });
    // What the played people look up to see whether something is done: a plain server's own list says less.
    app.get("/books/orders", () => {
      const { store, now } = context;
      const desk = new Desk({
        store,
        kinds: shared,
        restaurantId: COMPTOIR.id,
        now: now(),
        actor: null,
        emit: () => undefined,
      });

      return {
        orders: shared.orders
          .list(COMPTOIR.id, { order: "newest", limit: 100 })
          .map((order) => orderAnswer(desk, order)),
      };
    });
    await desktopShell({ dataDir, webDir, printerPort: 0 })(app);
  },
});

console.log(url);
