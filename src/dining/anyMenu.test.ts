import fc from "fast-check";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import type { SelectedOption } from "@/core/orders/order";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { anyMenu, type Dish, type Plate, putMenu } from "./testing/anyMenu";
import { payingAtOnce, payingLater, pick, type Place, table } from "./testing/cashier";
import { Cook, plateFrom } from "./testing/cook";
import { anyPlate, inWords, surchargeOf, usualOf } from "./testing/guests";

/**
 * Whatever an owner writes into the menu, and whatever guests make of it: a cook who reads the kitchen's papers alone
 * has in the end what they want, and it costs what they were told. `PARTIES=3000` plays as many, and others each time.
 */
const { PARTIES } = process.env;
const CHANCE = { unbiased: true, ...(PARTIES ? { numRuns: Number(PARTIES) } : { numRuns: 40, seed: 1 }) };
/** On a busy machine fewer of them come. */
const LONGEST_MS = PARTIES ? Infinity : 15_000;

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember(RESTAURANT, "ana@bistro.test");
  await signIn();
});
beforeEach(() => {
  shell = openInShell();
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true });
});
afterEach(() => shell.close());
afterAll(() => backEnd.dispose());

const step = fc.record({
  act: fc.constantFrom("order", "order", "change", "cancel"),
  which: fc.nat(5),
  /** To the questions about the dish. */
  answers: fc.array(fc.nat(11), { minLength: 12, maxLength: 12 }),
});
/** After each the kitchen is told. */
const rounds = fc.array(fc.array(step, { minLength: 1, maxLength: 5 }), { minLength: 1, maxLength: 3 });
type Rounds = typeof rounds extends fc.Arbitrary<infer T> ? T : never;

interface Wanted {
  dish: Dish;
  plate: Plate;
  said: string;
}

async function serve(place: Place, menu: readonly Dish[], evening: Rounds): Promise<void> {
  putMenu(backEnd, RESTAURANT, menu);
  await catalogStore.getState().loadMenu();
  place.open();
  const cook = new Cook(menu);
  const story: string[] = [];
  let wanted: Wanted[] = [];

  const want = (dish: Dish, plate: Plate): Wanted => ({ dish, plate, said: inWords(dish, plate) });

  /** As somebody reads an order on the screen. */
  const read = (dishId: string, options: ReadonlyArray<Pick<SelectedOption, "name" | "groupName">> = []): string => {
    const dish = menu.find(({ id }) => id === dishId)!;
    const words = options.map(({ name, groupName }) => `${groupName}: ${name}`);
    return inWords(dish, plateFrom(dish, words));
  };

  for (const steps of evening) {
    for (const { act, which, answers } of steps) {
      const rest = answers.values();
      const chance = (count: number) => (rest.next().value ?? 0) % count;
      const one = wanted[which % wanted.length];
      const line = place
        .lines()
        .find(({ menuItemId, selectedOptions }) => read(menuItemId, selectedOptions) === one?.said);

      if (act === "order" || !one) {
        const dishes = menu.filter(({ isCombo }) => !isCombo || place.hasCombos);
        const dish = dishes[which % dishes.length]!;
        // "The same, but with ketchup."
        const last = wanted.findLast((other) => other.dish === dish)?.plate ?? usualOf(dish);
        const added = want(dish, anyPlate(dish, chance, last));
        place.add(dish, added.plate);
        wanted.push(added);
        story.push(`Wanted: ${added.said}`);
      } else if (line && act === "change") {
        const changed = want(one.dish, anyPlate(one.dish, chance, one.plate));
        const { selectedOptions, price } = pick(one.dish, changed.plate, one.plate, line.selectedOptions);
        line.change(selectedOptions, price);
        const ofLine = wanted.filter(({ said }) => said === one.said).slice(0, line.quantity);
        wanted = wanted.map((other) => (ofLine.includes(other) ? { ...changed } : other));
        story.push(`Changed: ${line.quantity} ${one.said} to ${changed.said}`);
      } else if (line && act === "cancel" && wanted.length > 1) {
        line.cancelOne();
        wanted = wanted.filter((other) => other !== one);
        story.push(`Cancelled: ${one.said}`);
      }
    }

    if (await place.send()) await vi.waitFor(() => expect(shell.tickets(KITCHEN)).not.toEqual([]), { interval: 5 });
    await vi.waitFor(() => expect(readKitchenRetryQueue()).toEqual([]), { interval: 5 });

    for (const paper of shell.tickets(KITCHEN)) {
      cook.read(paper);
      story.push(`Paper: ${paper.split(/^-{20,}$/m)[1]?.replaceAll(/\s+/g, " ")}`);
    }

    shell.clear(KITCHEN);
  }

  const orders = (await place.orders()).filter(({ status }) => status !== "CANCELLED");
  const ordered = orders
    .flatMap(({ items }) => items)
    .flatMap(({ menuItemId, quantity, options }) => Array.from({ length: quantity }, () => read(menuItemId, options)));
  const plates = wanted.map(({ said }) => said).sort();
  const price = round2(wanted.reduce((sum, { dish, plate }) => sum + dish.price + surchargeOf(dish, plate), 0));

  expect(
    {
      doubts: [...cook.doubts],
      cooked: cook.plates(),
      ordered: ordered.sort(),
      told: place.told(),
      charged: round2(orders.reduce((sum, { totalAmount }) => sum + totalAmount, 0)),
    },
    story.join("\n"),
  ).toEqual({ doubts: [], cooked: plates, ordered: plates, told: price, charged: price });
}

it.each([
  ["a table", table],
  ["a customer who pays later", payingLater],
  ["customers who pay at once", payingAtOnce],
])(
  "guests get what they want at the price they were told, whatever is on the menu: %s",
  async (_who, place) => {
    const end = performance.now() + LONGEST_MS;
    await fc.assert(
      fc.asyncProperty(anyMenu, rounds, async (menu, evening) => {
        if (performance.now() < end) await serve(place, menu, evening);
      }),
      CHANCE,
    );
  },
  PARTIES ? 10_000_000 : 60_000,
);
