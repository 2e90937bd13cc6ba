import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { chanceOf } from "./testing/chance";
import { newOrders, openTillPage } from "./testing/tillPage";

/**
 * Whatever guests and waiters do, and however many answers are lost: what was handed over is what the server has, and
 * nobody's dish is forgotten.
 */

const restaurantId = COMPTOIR.id;
const TABLES = ["table-1", "table-2", "table-3", "table-4"] as const;
const DISHES = [
  { menuItemId: "soupe-oignon", name: "Soupe", price: 8.9 },
  { menuItemId: "saumon", name: "Saumon", price: 21.9 },
  { menuItemId: "risotto", name: "Risotto", price: 17.5 },
  { menuItemId: "cola", name: "Cola", price: 4.2 },
];
const LOST_ANSWERS = 0.15;
const STEPS = 50;

let backEnd: BackEnd;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
  const { products } = kinds(backEnd.context.store);
  // Nothing runs out this evening.
  for (const { stock: _stock, ...product } of products.list(restaurantId)) products.put(restaurantId, product);
});
beforeEach(() => localStorage.clear());
afterAll(() => backEnd.dispose());

// Zero may come out as minus zero.
const cents = (amounts: readonly number[]) => Math.round(amounts.reduce((sum, amount) => sum + amount, 0) * 100) + 0;

it.each([
  [2, "plain guests"],
  [10, "plain guests"],
  [17, "plain guests"],
  [6, "generous ones"],
])(
  "loses no cent and no dish in a wild evening (%i, %s)",
  async (seed, guests) => {
    const shared = kinds(backEnd.context.store);
    const isNew = newOrders(backEnd);
    const { next, upTo, pick } = chanceOf(seed);
    let page = await openTillPage(backEnd);
    const handedOver: number[] = [];
    const openIds = () => Object.keys(page.store().sessions);

    const payUnits = async (id: string, isChosen: () => boolean) => {
      if (page.session(id)?.booking) return;
      const { outcome, amount } = await page.payUnits(id, isChosen, pick(["CASH", "COUNTER"]) ?? "CASH");
      // Refused after it was written down: the guest has paid, and only the server does not know.
      if (outcome !== "refused" || page.session(id)?.booking) handedOver.push(amount);
    };

    const lineAt = (id: string) =>
      pick(page.session(id)?.items.filter(({ sent, quantity, paidQuantity }) => sent && paidQuantity < quantity) ?? []);
    const steps: Array<(id: string, other: string) => Promise<unknown>> = [
      async (id) => {
        page.store().addLinesToTable(
          id,
          [1, 2].map(() => ({ ...(pick(DISHES) ?? DISHES[0]!), quantity: upTo(3) })),
        );
        await page.send(() => true, id);
      },
      async (id) => {
        const line = lineAt(id);
        if (!line || page.session(id)?.booking) return;

        const { stageLineCancel, sendTableModifications } = await import("@/kitchen/table/tableChanges");
        stageLineCancel(id, line, upTo(line.quantity - line.paidQuantity), "Erreur de saisie");
        await sendTableModifications(id);
      },
      async (id, other) => {
        const line = lineAt(id);
        if (!line || id === other || page.session(id)?.booking || page.session(other)?.booking) return;
        await (
          await import("@/tables/server/moveLine")
        ).transferTableLine(id, line, upTo(line.quantity - line.paidQuantity), other, other);
      },
      async (id, other) => {
        const { mergeTables, transferTable } = await import("./table/actions/moveTable");
        await (page.session(other) ? mergeTables(id, other) : transferTable(id, other));
      },
      (id) => payUnits(id, () => next() < 0.5),
      async (id) => {
        const left = await page.left(id);
        if (left < 5 || !page.session(id)?.items.length) return;
        const amount = upTo(Math.floor(left) - 1);
        if ((await page.payAmount(amount, "CASH", id)) !== "refused") handedOver.push(amount);
      },
      async () => {
        page = await openTillPage(backEnd);
      },
    ];

    const generousSteps: typeof steps = [
      async (id) => {
        const session = page.session(id);
        if (!session?.items.length || session.booking) return;
        const { givenTip } = await import("@/tables/rules/tips");
        page.store().setSessionTip(id, givenTip(session) + upTo(6) - 1);
      },
      async (id) => {
        const session = page.session(id);
        if (!session?.items.length || session.payments.length > 0) return;
        page
          .store()
          .setSessionDiscount(id, pick([null, { type: "percent", value: 10 }, { type: "amount", value: 5 }]) ?? null);
        await (await import("./shared/tellPrices")).tellPrices();
      },
    ];

    if (guests === "generous ones") steps.push(...generousSteps);

    // A chance of its own: how many calls there are depends on the machine, and what the guests do must not.
    const { next: nextCall } = chanceOf(seed + 100);
    backEnd.faults.dropAnswer = ({ method }) => method !== "GET" && nextCall() < LOST_ANSWERS;

    for (let count = 0; count < STEPS; count += 1) {
      const free = TABLES.find((id) => !page.session(id));
      if (free && next() < 0.3) page.store().openSession(free, upTo(4));
      const id = pick(openIds());
      if (id) await pick([...steps, ...steps.slice(0, 1)])?.(id, pick(TABLES) ?? id);
    }

    backEnd.faults.dropAnswer = () => false;
    page = await openTillPage(backEnd);
    const [{ resumeTableSends }, { resumeTableBookings }, { cancelTable }, { sendTableModifications }] =
      await Promise.all([
        import("@/kitchen/table/sendTableItems"),
        import("./settlement/service/resumeBookings"),
        import("./table/actions/closeTable"),
        import("@/kitchen/table/tableChanges"),
      ]);

    await resumeTableSends();
    await resumeTableBookings();

    for (let round = 0; round < 4; round += 1) {
      for (const id of openIds()) {
        await sendTableModifications(id);
        await page.send(() => true, id);

        if (page.session(id)?.items.length) await payUnits(id, () => true);
        else {
          handedOver.push(
            ...(page.session(id)?.payments ?? []).flatMap(({ legs }) => legs.map(({ amount }) => -amount)),
          );
          await cancelTable(id);
        }
      }
    }

    expect(openIds()).toEqual([]);
    const orders = shared.orders.list(restaurantId).filter(({ id }) => isNew(id));
    expect(
      orders.filter(({ status, paymentStatus }) => status !== "CANCELLED" && paymentStatus !== "SUCCEEDED"),
    ).toEqual([]);
    expect(orders.some(({ tip, discountAmount }) => tip > 0 && discountAmount > 0)).toBe(guests === "generous ones");
    const legs = () => shared.payments.list(restaurantId).filter(({ orderId }) => isNew(orderId));
    expect(cents(legs().flatMap(({ kind, amount }) => (kind === "SALE" ? [amount] : [])))).toBe(cents(handedOver));
    await vi.waitFor(() =>
      expect(cents(legs().flatMap(({ kind, amount }) => (kind === "SALE" ? [] : [amount])))).toBe(0),
    );
  },
  120_000,
);
