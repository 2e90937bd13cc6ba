import { wait } from "@/core/lib/wait";
import type { TableBill } from "@/tables/store/billData";
import { signInToDemo } from "../../server/demo/commands";
import { pick, type Random } from "../../server/demo/random";
import { CARD, CARD_DISHES, type Dish, type House } from "./doors";
import { tap } from "./guests";
import type { Party } from "./parties";
import { BOOKS_WHAT_WAS_ASKED } from "./serverKind";
import { TableService } from "./tableService";

const PERCENT_OFF = 10;
/** What each credit note of the manager is worth, in cents. */
const CREDIT = 150;
const LAST_SECOND_MS = 300;
const MENU_READ_MS = 3000;

/** Two people serve one table at the same second: a cashier, whose till has it open, and a waiter with the app. */
export async function dineTogether(
  { backEnd, cashiers, manager }: House,
  random: Random,
  mark: string,
  table: string,
  ticketsBefore: number,
): Promise<Party> {
  const service = new TableService(pick(random, cashiers), random, mark);
  const served = { dishes: {} as Record<string, number>, percentOff: 0 };
  const steps: string[] = [];
  const { call, readItems, openBill } = await signInToDemo(backEnd.url);
  let sends = 0;

  const wanted = () => CARD_DISHES.filter((dish) => served.dishes[dish]);

  const add = (dish: Dish, count: number) => {
    served.dishes[dish] = (served.dishes[dish] ?? 0) + count;
    if (served.dishes[dish] === 0) delete served.dishes[dish];
  };

  const orderAtTill = async (dish: Dish) => {
    await service.order([tap(`^${CARD[dish].category}`), tap(`^${CARD[dish].name}`, 2)]);
    add(dish, 2);
  };

  const cancelAtTill = async (dish: Dish) => {
    await service.cancelDish(CARD[dish].name);
    add(dish, -1);
  };

  const orderInApp = async (dish: Dish) => {
    const items = await readItems([`2x${dish}=${mark}`]);
    const key = `${mark}-${(sends += 1)}`;

    const send = async () => {
      const { id, discount } = await openBill(table);
      await call("POST", `/api/waiter/bills/${id}/orders`, { items, kitchenNote: mark, idempotencyKey: key });
      if (served.percentOff > 0 && !discount)
        await call("PATCH", `/api/waiter/bills/${id}`, { discount: { type: "percent", value: served.percentOff } });
    };

    // They have paid at this moment, and their bill with them: it is a new one.
    await send().catch(send);
    add(dish, 2);
  };

  const cancelInApp = async (dish: Dish) => {
    const { id, orders } = await openBill(table);
    const found = orders
      .flatMap((order) => (order.status === "CANCELLED" ? [] : (order.items ?? []).map((item) => ({ order, item }))))
      .find(({ item }) => item.productId === dish);

    // What the till has just sent is not on the waiters' bill yet.
    if (!found) return;

    const isDone = await call(
      "POST",
      `/api/waiter/bills/${id}/orders/${found.order.id}/items/${found.item.id}/cancel`,
      { quantity: 1, reason: "Erreur de saisie" },
    ).then(
      () => true,
      // They have just paid for it.
      () => false,
    );

    if (isDone) add(dish, -1);
  };

  await service.seat(table, "Libre");
  await orderAtTill("fondant");
  await orderInApp("cola");

  for (let round = 1 + Math.floor(random() * 3); round > 0; round -= 1) {
    // Each of them has a dish of their own in mind.
    const [mine, yours] = random() < 0.5 ? wanted() : wanted().toReversed();
    if (!mine || !yours) break;

    const [atTill, inApp] = [pick(random, [orderAtTill, cancelAtTill]), pick(random, [orderInApp, cancelInApp])];
    steps.push(`${atTill.name} ${mine} and ${inApp.name} ${yours}`);
    await Promise.all([atTill(mine), inApp(yours)]);
  }

  const way = () => steps.join(", ");

  if (wanted().length === 0) {
    await service.free(table);
    return { mark, sends: 0, paid: 0, tables: [table], served, price: 0, way: way(), ticketsBefore };
  }

  if (random() < 0.4) {
    served.percentOff = PERCENT_OFF;
    steps.push("discount in the app");
    await call("PATCH", `/api/waiter/bills/${(await openBill(table)).id}`, {
      discount: { type: "percent", value: PERCENT_OFF },
    });
  }

  const creditNote = random() < 0.6 ? manager.creditNotes.shift() : undefined;

  if (creditNote) {
    steps.push(`credit note ${creditNote}`);
    await service.useCreditNote(creditNote);
  }

  const [last] = wanted();
  const late =
    last && random() < 0.6 ? pick(random, [orderInApp, BOOKS_WHAT_WAS_ASKED ? cancelInApp : orderInApp]) : undefined;
  const delay = random() * LAST_SECOND_MS;
  if (late) steps.push(`${late.name} ${last} as they pay`);
  // What they have eaten costs what the menu said when they ordered it.
  const isDearer = last !== undefined && !late && random() < 0.5;

  if (isDearer) {
    steps.push(`${last} gets dearer`);
    await manager.changePrice(last, CARD[last].price / 100 + 1);
  }

  let lateWork: Promise<unknown> | undefined;
  let paid = await service.payAll(table, () => {
    lateWork = late && last ? wait(delay).then(() => late(last)) : undefined;
  });
  await lateWork;

  if (isDearer) {
    await manager.changePrice(last, CARD[last].price / 100);
    // The tills read the menu anew: whoever is served in that moment is told of another total.
    await wait(MENU_READ_MS);
  }

  const { data } = await call<{ data: { bills: TableBill[] } }>("GET", "/api/admin/table-bills");
  if (data.bills.some(({ tableName, remainingAmount }) => tableName === table && remainingAmount > 0))
    paid += await service.payAll(table);

  const full = wanted().reduce((sum, dish) => sum + CARD[dish].price * (served.dishes[dish] ?? 0), 0);

  return {
    mark,
    sends: 0,
    paid: paid + (creditNote ? CREDIT : 0),
    tables: [table],
    served,
    price: full - Math.round((full * served.percentOff) / 100),
    way: way(),
    ticketsBefore,
  };
}
