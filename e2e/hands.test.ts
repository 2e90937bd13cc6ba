import type { Locator, Route } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { playCustomers } from "../server/demo/onlineOrders";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { centreOf, hasComeIn, openTill, type Place, placeOf, placesOf, startTill, tap, type Till } from "./harness";

const WIDE = { width: 1280, height: 1000 };
const DESK = { width: 1280, height: 800 };
const TABLET = { width: 1024, height: 768 };
const UPRIGHT = { width: 768, height: 1024 };
const PHONE = { width: 390, height: 780 };

let till: Till;
let page: Awaited<ReturnType<typeof openTill>>;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  const { formulas } = kinds(till.server.context.store);
  const deal = formulas.get(COMPTOIR.id, "menu-enfant");
  const groups = [
    ["chevre-chaud", "nicoise"],
    ["cola", "limonade"],
    ["tarte-citron", "crepes"],
  ].map((productIds, index) => ({ ...deal.groups[index], name: `Étape ${index + 1}`, productIds }));

  formulas.put(COMPTOIR.id, { ...deal, id: "marche", name: "Menu du marché", groups } as typeof deal);
  page = await openTill(till, undefined, { viewport: WIDE, hasTouch: true });
});
afterAll(() => till.close());

const orders = () =>
  kinds(till.server.context.store)
    .orders.list(COMPTOIR.id)
    .sort((a, b) => a.receivedAt.localeCompare(b.receivedAt));
const soldLast = () =>
  orders()
    .at(-1)
    ?.items.map(({ productId, quantity }) => `${quantity} ${productId}`);

/** Whoever is sent on before the register is drawn does not leave the page on which they are. */
async function toRegister(): Promise<void> {
  await page.evaluate(() => void (location.hash = "#/manual"));
  await page.locator("nav [aria-current=page]").filter({ hasText: "Caisse" }).waitFor({ state: "attached" });
}

let before = 0;
beforeEach(async () => {
  before = orders().length;
  await page.setViewportSize(WIDE);
  await toRegister();
});

const button = (name: string | RegExp, within: Pick<Locator, "getByRole"> = page) =>
  within.getByRole("button", { name }).first();
const dialog = (name: string) => page.getByRole("dialog", { name });
const tiles = () => page.locator("main .tile > button:not(.tile-info)").filter({ hasNotText: "Options" });

const ring = async (...dishes: string[]) => {
  await button(/^Desserts/i).click();
  for (const dish of dishes) await tiles().filter({ hasText: dish }).click();
};

/** When the hands touch the screen next. They are quicker than the machine, and their time never runs back. */
let moment = 0;

const rest = async () => {
  moment = Math.max(await page.evaluate(() => performance.now()), moment + 3000);
};

const drawn = () =>
  page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(null)))));

/** As hands do that know the way: one place after the other, without a look at what has come there. */
async function tapByHeart(pace: number, ...places: readonly Place[]): Promise<void> {
  await rest();

  for (const place of places) {
    await tap(page, place, moment);
    moment += pace;
    await drawn();
  }
}

/** As hands do that tap twice to be sure: what the first tap brings is there before the second one. */
async function tapTwice(control: Locator, brings: () => Promise<unknown>, pace = 280): Promise<void> {
  const place = await placeOf(control);
  await rest();
  await tap(page, place, moment);
  await brings();
  moment += pace;
  await tap(page, place, moment);
  await drawn();
}

/** Whatever the moves before have left in the cart is sold to this one too. */
async function sellToNextCustomer(): Promise<void> {
  const known = orders().length;
  await ring("Dame blanche");
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().length).toBe(known + 1);
  expect(soldLast()).toEqual(["1 dame-blanche"]);
  await page.getByText("Panier vide").waitFor();
}

// First of all: later the hands are ahead of the machine's time, which says when the message has left.
it("changes nothing of the cart when a message leaves just before its cross is touched", async () => {
  await page.setViewportSize(TABLET);
  await sellToNextCustomer();
  const messages = page.locator(".toasts > *");
  await expect.poll(() => messages.count(), { timeout: 20_000 }).toBe(0);

  let goOn = () => {};
  const isOver = new Promise<void>((resolve) => (goOn = resolve));
  await page.route("**/api/orders", (route) => isOver.then(() => route.continue()));
  await ring("Crêpes");
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await ring("Dame blanche", "Tarte", "Café gourmand", "Crème", "Crêpes");
  goOn();
  await messages.waitFor();
  await page.unroute("**/api/orders");
  const cross = await placeOf(button("Fermer", messages));
  const leftAt = await messages.evaluate(
    (message) =>
      new Promise<number>((resolve) => {
        const look = () => (message.isConnected ? requestAnimationFrame(look) : resolve(performance.now()));
        look();
      }),
  );

  await tap(page, cross, leftAt + 200);
  await drawn();
  expect(await page.getByRole("dialog").count()).toBe(0);
  // A line's discount lies there.
  await tap(page, cross, leftAt + 3000);
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  expect(await sell()).toHaveLength(5);
});

/** The till says what to give back, while the next customer orders. */
async function sellForCash(): Promise<void> {
  await button(/^Encaisser/).click();
  await button(/^Espèces/, dialog("Encaisser")).click();
  await button("50€", dialog("Calculatrice espèces")).click();
  await button("Valider le paiement espèces").click();
  await page.getByText(/€ à rendre · Commande encaissee/).waitFor();
}

it("serves the next customer by heart while the till still says what to give back to the one before", async () => {
  await page.setViewportSize(TABLET);
  await button(/^Vins/i).click();
  const wine = await placeOf(button(/^Saint-v/));
  await button(/^Saint-v/).click();
  const options = dialog("Options du produit");
  const bottle = await placeOf(button(/^Bouteille/, options));
  const add = await placeOf(button(/^Ajouter au panier/, options));
  await button(/^Ajouter au panier/, options).click();
  const more = await placeOf(button("Un de plus"));
  await sellForCash();
  const message = page.locator(".toasts > *").filter({ hasText: "à rendre" });
  const stands = await message.boundingBox();
  const client = await button("Client").boundingBox();
  expect((stands?.y ?? 0) + (stands?.height ?? 0)).toBeLessThan(client?.y ?? 0);
  await tapByHeart(300, wine, bottle, add, more);
  await button(/^Encaisser.*55/).waitFor();
  await sell();

  await page.setViewportSize(PHONE);
  await ring("Dame blanche");
  const dish = await placeOf(tiles().filter({ hasText: "Dame blanche" }));
  const cart = await placeOf(button(/^Panier/));
  await button(/^Panier/).click();
  const moreOnPhone = await placeOf(button("Un de plus"));
  await sellForCash();
  await tapByHeart(300, dish, cart, moreOnPhone);
  await page.setViewportSize(TABLET);
  expect(await sell()).toEqual(["2 dame-blanche"]);
});

it("opens a phone's cart at what was chosen last", async () => {
  await page.setViewportSize(PHONE);
  await ring("Crème brûlée", "Fondant", "Tarte au citron", "Crêpes", "Café gourmand", "Dame blanche");
  await button(/^Panier/).click();
  const last = page.getByRole("article", { name: "Dame blanche" });
  const isInView = async () =>
    last.evaluate((line, { x, y }) => line.contains(document.elementFromPoint(x, y)), await centreOf(last));

  await expect.poll(isInView).toBe(true);
  await button("Vider").click();
  await page.setViewportSize(TABLET);
});

it("has every way of serving under the same finger in an outage", async () => {
  const away = /\/api\/|\/health/;
  const modes = ["Sur place", "A emporter", "Livraison"];
  const placesNow = () => placesOf(modes.map((mode) => button(mode)));
  const under = (places: readonly Place[]) =>
    page.evaluate(
      (spots) => spots.map(({ x, y }) => document.elementFromPoint(x, y)?.closest("button")?.title),
      places,
    );

  const show = async (size: typeof TABLET) => {
    await page.setViewportSize(size);
    await drawn();
  };

  await show(UPRIGHT);
  const upright = await placesNow();
  await show(DESK);
  const desk = await placesNow();
  await show(TABLET);
  const places = await placesNow();
  await ring("Dame blanche");
  await page.route(away, (route) => route.abort());
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await page.getByTitle("1 hors-ligne").waitFor();
  await drawn();
  expect(await under(places)).toEqual(modes);
  await show(DESK);
  expect(await under(desk)).toEqual(modes);
  // What there is to say covers none of them.
  await show({ width: 1100, height: 768 });
  const ends = await Promise.all(modes.map((mode) => button(mode).boundingBox()));
  expect(await under(ends.map((box) => ({ x: (box?.x ?? 0) + (box?.width ?? 0) - 3, y: places[0]?.y ?? 0 })))).toEqual(
    modes,
  );
  // Only the icons have room there: none of them stands where another way of serving was.
  await show(UPRIGHT);
  expect((await under(upright)).filter((title = "") => modes.includes(title))).toEqual(["Sur place"]);
  await page.unroute(away);
  await expect.poll(() => orders().length, { timeout: 20_000 }).toBe(before + 1);
});

it("sells what quick fingers tap: six dishes in two seconds, and one of them three times more", async () => {
  await button(/^Desserts/i).click();
  const places = [];
  for (let index = 0; index < 6; index += 1) places.push(await placeOf(tiles().nth(index)));
  await tapByHeart(330, ...places);
  await tapByHeart(150, ...places.slice(5), ...places.slice(5), ...places.slice(5));
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().length).toBe(before + 1);
  expect(
    orders()
      .at(-1)
      ?.items.map(({ quantity }) => quantity),
  ).toEqual([1, 1, 1, 1, 1, 4]);
  await page.getByText("Panier vide").waitFor();
});

/** One step after the other, a finger comes to a place or moves there; without a place it leaves the screen. */
async function touchWithSeveral(...steps: [later: number, finger: number, place?: Place][]): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const opened = await page.evaluate(() => performance.timeOrigin);
  const down = new Map<number, Place & { id: number }>();
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", touchPoints: (Place & { id: number })[]) =>
    screen.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: (opened + moment) / 1000 });

  await rest();

  for (const [later, id, place] of steps) {
    moment += later;
    const known = down.get(id);

    if (place) {
      down.set(id, { ...place, id });
      await touch(known ? "touchMove" : "touchStart", [...down.values()]);
    } else if (known) {
      down.delete(id);
      await touch("touchEnd", [known]);
    }

    await drawn();
  }

  await screen.detach();
}

it("counts what two hands tap at once, and all that is tapped while a thumb holds the tablet by its edge", async () => {
  await page.setViewportSize(TABLET);
  await button(/^Desserts/i).click();
  const [crepes, tart, sundae] = await placesOf(
    ["Crêpes", "Tarte", "Dame blanche"].map((name) => tiles().filter({ hasText: name })),
  );

  await touchWithSeveral([0, 1, crepes], [70, 2, tart], [20, 1], [60, 2]);
  await touchWithSeveral(
    [0, 1, { x: 2, y: 400 }],
    [900, 2, sundae],
    [60, 2],
    [300, 2, crepes],
    [60, 2],
    [300, 2, { x: 300, y: 500 }],
    [20, 2, { x: 300, y: 470 }],
    [20, 2, { x: 300, y: 440 }],
    [300, 2],
    [300, 2, sundae],
    [60, 2],
    [300, 1],
  );

  await button(/^Encaisser/).click();
  await button(/^Espèces/, dialog("Encaisser")).click();
  const [five, zero] = await placesOf(
    ["5", "0"].map((digit) => dialog("Calculatrice espèces").getByRole("button", { name: digit, exact: true })),
  );

  // The thumb that came first leaves last.
  await touchWithSeveral([0, 1, five], [70, 2, zero], [20, 2], [60, 1]);
  await button("Valider le paiement espèces").click();
  await expect.poll(() => orders().slice(before)).toMatchObject([{ paymentMethod: "CASH", cashReceived: 50 }]);
  expect(soldLast()).toEqual(["2 crepes", "1 tarte-citron", "2 dame-blanche"]);
  await page.getByText("Panier vide").waitFor();
});

it("sells the dish of the category that the other thumb is still leaving", async () => {
  await page.setViewportSize(TABLET);
  await button(/^Salades/i).click();
  const [salads, salad] = await placesOf([button(/^Salades/i), tiles().filter({ hasText: "niçoise" })]);
  await button(/^Desserts/i).click();
  await touchWithSeveral([0, 1, salads], [100, 2, salad], [40, 1], [60, 2]);
  expect(await sell()).toEqual(["1 nicoise"]);
});

it("scrolls the list under the finger beside a thumb that holds the tablet, and enlarges nothing", async () => {
  await page.setViewportSize(TABLET);
  await ring("Crème", "Fondant", "Tarte", "Crêpes", "Café gourmand", "Dame blanche");
  const first = page.getByRole("article").first();
  const top = () => first.evaluate((line) => line.getBoundingClientRect().top);
  await first.scrollIntoViewIfNeeded();
  const before = await top();

  const swipe = (thumb: Place, { x, y }: Place, way: number) =>
    touchWithSeveral(
      [0, 1, thumb],
      [900, 2, { x, y }],
      ...Array.from({ length: 10 }, (_, step): [number, number, Place] => [
        20,
        2,
        { x, y: y + (way * (step + 1)) / 10 },
      ]),
      [100, 2],
      [300, 1],
    );

  await swipe({ x: 2, y: 400 }, { x: 870, y: 300 }, -50);
  expect(await top()).toBeCloseTo(before - 50);
  await swipe({ x: 2, y: 500 }, { x: 400, y: 620 }, -370);
  expect(await page.evaluate(() => window.visualViewport?.scale)).toBe(1);
  await button("Vider").click();
});

it("stays where it is when quick thumbs tap far apart, which the browser takes for a swipe", async () => {
  await page.setViewportSize(TABLET);
  await page.evaluate(() => void (location.hash = "#/"));
  await toRegister();
  await button(/^Desserts/i).click();
  const [left, right] = await placesOf(["Crème", "Crêpes"].map((name) => tiles().filter({ hasText: name })));
  await touchWithSeveral([0, 1, left], [58, 2, left], [10, 1], [43, 1, right], [20, 2], [60, 1]);
  expect(await sell()).toEqual(["2 creme-brulee", "1 crepes"]);

  await page.evaluate(() => void (location.hash = "#/tables"));
  const [first, fifth] = await placesOf([1, 5].map((table) => page.locator(`#table-table-${table}`)));
  await touchWithSeveral([0, 1, first], [40, 2, fifth], [30, 1], [40, 2]);
  await button("Annuler", dialog("Ouverture de table")).click();
});

/** What is in the cart is paid, and what was sold. */
async function sell(): Promise<readonly string[] | undefined> {
  const known = orders().length;
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().length).toBe(known + 1);
  await page.getByText("Panier vide").waitFor();
  return soldLast();
}

const PACES = [200, 400, 600];

it.each(PACES)(
  "sells the formula, the bottle and the eight beers that are tapped by heart, one tap every %i ms",
  async (pace) => {
    await button(/^Menu enfant/i).click();
    const formula = await placeOf(button("Formule Menu du marché"));
    await button("Formule Menu du marché").click();
    const steps = dialog("Formule Menu du marché");
    const [first, second, add] = [
      await placeOf(button(/^Salade de chèvre/, steps)),
      await placeOf(button(/^Salade niçoise/, steps)),
      await placeOf(button(/^Ajouter au panier/, steps)),
    ];

    await button("Retour", steps).click();
    await tapByHeart(pace, formula, second, second, first, add);
    expect(await sell()).toEqual(["1 nicoise", "1 limonade", "1 tarte-citron"]);

    await page.setViewportSize(PHONE);
    await button(/^Vins/i).click();
    const bottle = dialog("Options du produit");
    await button(/^Saint-v/).click();
    const [dish, option, done] = [
      await placeOf(button(/^Saint-v/)),
      await placeOf(button(/^Bouteille/, bottle)),
      await placeOf(button(/^Ajouter au panier/, bottle)),
    ];

    await button("Retour", bottle).click();
    await tapByHeart(pace, { ...dish, y: option.y }, option, done);
    await button(/^Panier/).click();
    await button(/^Encaisser.*27,50/).waitFor();
    await page.setViewportSize(TABLET);
    await sell();

    await button(/^Bi.res/i).click();
    await tiles().first().click();
    const more = await placeOf(button("Un de plus"));
    await tapByHeart(pace, ...Array.from({ length: 7 }, () => more));
    expect(await sell()).toEqual([expect.stringMatching(/^8 /)]);
  },
);

it.each(PACES)("sells the burger menu to a thumb that stays where it goes on, one tap every %i ms", async (pace) => {
  for (const size of [TABLET, PHONE]) {
    await page.setViewportSize(size);
    await button(/^Burgers/i).click();
    const menu = await placeOf(button(/^Formule Menu burger/i));
    await button(/^Formule Menu burger/i).click();
    const steps = dialog("Composition de la formule");
    const options = dialog("Options du produit");
    // Frites and the first drink lie there in their steps.
    const first = await placeOf(button(/^Burger du Comptoir/, steps));
    await button(/^Burger du Comptoir/, steps).click();
    const rare = await placeOf(button(/Saignant/, options));
    const onward = await placeOf(button("Valider", options));
    await button("Retour", options).click();
    await button("Fermer", steps).click();

    await tapByHeart(pace, menu, first, rare, onward, onward, first, onward, first, onward);
    await steps.waitFor({ state: "detached" });
    if (size === PHONE) await button(/^Panier/).click();
    await button(/^Encaisser.*21,00/).waitFor();
    await button("Vider").click();
  }
});

it("adds each extra that is tapped by heart on a phone", async () => {
  await page.setViewportSize(PHONE);
  await button(/^Burgers/i).click();
  await button(/^Burger poulet/i).click();
  const burger = dialog("Options du produit");
  await button("Suppléments", burger).click();
  const extras = [
    await placeOf(button(/Steak haché/, burger)),
    await placeOf(button(/Cheddar/, burger)),
    await placeOf(button(/Bacon/, burger)),
  ];

  await tapByHeart(300, ...extras);
  await burger.getByText("Steak haché, Cheddar, Bacon", { exact: true }).first().waitFor({ timeout: 10_000 });
  await button("Retour", burger).click();
});

it.each(PACES)("is paid by heart after a dish with options, one tap every %i ms", async (pace) => {
  await page.setViewportSize(TABLET);
  await ring("Dame blanche");
  const pay = await placeOf(button(/^Encaisser/));
  await button(/^Encaisser/).click();
  const card = await placeOf(button(/^TPE externe/, dialog("Encaisser")));
  await button("Annuler", dialog("Encaisser")).click();
  await button(/^Vins/i).click();
  const wine = await placeOf(button(/^Saint-v/));
  await button(/^Saint-v/).click();
  const add = await placeOf(button(/^Ajouter au panier/, dialog("Options du produit")));
  await button("Retour", dialog("Options du produit")).click();

  // Were they at one place, the way to the payment would look like a double tap, and the last tap fall on the cart.
  await tapByHeart(pace, wine, { ...add, x: add.x + 80 }, { ...pay, x: pay.x - 80 }, card);
  await expect.poll(() => orders().length).toBe(before + 1);
  expect(soldLast()).toEqual(["1 dame-blanche", "1 saint-veran"]);
  await page.getByText("Panier vide").waitFor();
});

it("asks for the next payment by heart while the one before is still on its way, and changes no dish of it", async () => {
  await page.setViewportSize(TABLET);
  await ring("Dame blanche");
  const more = await placeOf(button("Un de plus"));
  const pay = await placeOf(button(/^Encaisser/));
  await button(/^Encaisser/).click();
  const card = button(/^TPE externe/, dialog("Encaisser"));
  // By heart, the hand goes on to where a way to pay lies over the dishes.
  const overDish = { ...(await placeOf(card)), y: more.y };

  await page.route("**/api/orders", async (route) => {
    await page.waitForTimeout(2000);
    await route.continue();
  });
  await card.click();
  await tiles().filter({ hasText: "Dame blanche" }).click();
  await tapByHeart(400, more, { ...pay, x: pay.x - 80 }, overDish, more);
  await expect.poll(() => orders().length).toBe(before + 1);
  await card.click();
  await expect.poll(() => orders().length).toBe(before + 2);
  await page.unroute("**/api/orders");
  await page.getByText("Panier vide").waitFor();
  expect([orders().at(-2), orders().at(-1)].map((order) => order?.items[0]?.quantity)).toEqual([1, 2]);
});

const onOrder = async (answer: (route: Route) => Promise<void>) => {
  await page.unroute("**/api/orders");
  await page.route("**/api/orders", async (route) => {
    await page.waitForTimeout(1500);
    await answer(route);
  });
};

it("rings up the next customer by heart on a phone while the sale before is on its way, and leads back to one that is refused", async () => {
  await page.setViewportSize(PHONE);
  await button(/^Salades/i).click();
  const salad = tiles().filter({ hasText: "niçoise" });
  const places = [await placeOf(button(/^Salades/i)), await placeOf(salad)];
  await page.getByPlaceholder("Rechercher un article...").fill("dame blanche");
  await tiles().first().click();

  const pay = async () => {
    await button(/^Encaisser/).click();
    await button(/^TPE externe/, dialog("Encaisser")).click();
  };

  await onOrder((route) => route.fulfill({ status: 409, json: { message: "Refusée" } }));
  await button(/^Panier/).click();
  await pay();
  await button(/^Panier/).waitFor();
  await button("Retour au catalogue").waitFor();
  await pay();
  await tapByHeart(400, ...places);
  // Nothing moves for whoever is serving the next customer, whose order is their own.
  await page.getByText(/^Une vente attend/).waitFor();
  await button(/^Panier \(1\) · 15,50/).click();
  await button("Vider").click();
  await button(/^Panier/).click();
  await button(/^Reprendre la vente/).click();

  await onOrder((route) => route.continue());
  await pay();
  await tapByHeart(400, ...places);
  await button(/^Panier \(1\) · 15,50/).waitFor();
  await expect.poll(() => orders().length).toBe(before + 1);
  await page.unroute("**/api/orders");
  expect(soldLast()).toEqual(["1 dame-blanche"]);
  await page.setViewportSize(TABLET);
  expect(await sell()).toEqual(["1 nicoise"]);
});

it("says above the cart's foot how a sale has ended, also where another one waits and the one before is still said", async () => {
  await page.setViewportSize(TABLET);
  const messages = page.locator(".toasts > *");
  await ring("Dame blanche");
  await onOrder((route) => route.fulfill({ status: 409, json: { message: "Refusée" } }));
  await button(/^Encaisser/).click();
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await ring("Tarte");
  await page.getByText(/^Une vente attend/).waitFor();
  await page.unroute("**/api/orders");
  await button("C'est noté").click();
  await expect.poll(() => messages.count(), { timeout: 20_000 }).toBe(0);
  await sellForCash();
  await ring("Crêpes");
  await sell();
  const waiting = button(/^Reprendre la vente/);
  await waiting.waitFor();
  const said = await messages.filter({ hasText: /^Commande encaissee/ }).boundingBox();
  const client = await button("Client").boundingBox();
  expect((said?.y ?? 0) + (said?.height ?? 0)).toBeLessThan(client?.y ?? 0);
  await waiting.click();
  await button("Vider").click();
});

it("leaves a search as it is while the only dish of an order is exchanged", async () => {
  await page.setViewportSize(TABLET);
  await ring("Dame blanche");
  const search = page.getByPlaceholder("Rechercher un article...");
  await search.fill("tarte");
  await button(/^Retirer Dame blanche/).click();
  await page.getByText("Panier vide").waitFor();
  expect(await search.inputValue()).toBe("tarte");
  await button("Effacer la recherche").click();
});

it.each([
  ["desk", WIDE],
  ["tablet", TABLET],
  ["tablet held upright", UPRIGHT],
  ["phone", PHONE],
])("leaves every dish and button where it was on a %s when offers begin", async (_, size) => {
  const { offers } = kinds(till.server.context.store);
  const offer = offers.get(COMPTOIR.id, "retour-du-marche");
  const names = [offer.name, "Deux desserts pour un le mardi", "Soirée du vin chaud"];

  const show = async (count: number) => {
    for (const [index, name] of names.entries())
      offers.put(COMPTOIR.id, { ...offer, id: index === 0 ? offer.id : name, name, active: index < count });
    till.server.context.realtime.emit(COMPTOIR.id, "menu:updated", {});
    const shown = page.getByRole("listitem").filter({ hasText: new RegExp(`^ ?(${names.join("|")})$`) });
    await expect.poll(() => shown.count()).toBe(count);
    return placesOf([...(await tiles().all()), button(/^Cafés/i), button("Article libre")]);
  };

  await page.setViewportSize(size);
  await button(/^Menu enfant/i).click();
  const places = await show(0);
  expect(await show(1)).toEqual(places);
  expect(await show(3)).toEqual(places);
  await show(1);
});

it("stays with the next customer while a changed order is saved", async () => {
  await page.setViewportSize(TABLET);
  await ring("Dame blanche");
  const tart = tiles().filter({ hasText: "Tarte" });
  const usualTart = await placeOf(tart);
  await page.route("**/api/payments/counter", (route) => route.fulfill({ status: 409, json: { message: "Refusée" } }));
  await button(/^Encaisser/).click();
  const card = button(/^TPE externe/, dialog("Encaisser"));
  const usual = await placeOf(card);
  await card.click();
  await page.getByText("Panier vide").waitFor();
  await page.unroute("**/api/payments/counter");

  await page.evaluate(() => void (location.hash = "#/history"));
  await page.getByText("À régler", { exact: true }).first().click();
  await button("Modifier la commande").click();
  await button(/^Retirer Dame blanche/).waitFor();
  await ring("Crêpes");
  expect(await placeOf(tart)).toEqual(usualTart);
  await button(/^Encaisser/).click();
  expect(await placeOf(card)).toEqual(usual);
  await button("Annuler", dialog("Encaisser")).click();
  const saved = /\/api\/orders\/.+/;
  await page.route(saved, async (route) => {
    await page.waitForTimeout(800);
    await route.continue();
  });
  await button("Enregistrer sans encaisser").click();
  await ring("Tarte");
  await page.getByText(/^Commande #.+ modifiée$/).waitFor();
  await page.unroute(saved);
  expect(orders().at(-1)?.items).toHaveLength(2);
  expect(await sell()).toEqual(["1 tarte-citron"]);
});

/** The key says itself when it was pressed. */
async function enter(at: number): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  const timestamp = (await page.evaluate(() => performance.timeOrigin)) + at;
  const key = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, timestamp: timestamp / 1000 };
  await keyboard.send("Input.dispatchKeyEvent", { type: "keyDown", text: "\r", ...key });
  await keyboard.send("Input.dispatchKeyEvent", { type: "keyUp", ...key });
  await keyboard.detach();
}

const customers = (...dishes: string[]) =>
  Promise.all(dishes.map((dish) => playCustomers(["counter", dish], { url: till.server.url, say: () => undefined })));

const cancel = async (unpaid: Locator) => {
  await button("Annuler", unpaid).click();
  await button("Annuler la commande", page.getByRole("alertdialog")).click();
};

it.each([250, 600, 1000])("pays, cancels, refunds and sells nothing by a second press after %i ms", async (later) => {
  await ring("Crème");
  await page.setViewportSize(PHONE);
  await button(/^Panier/).click();
  await tapTwice(button(/^Encaisser/), () => dialog("Encaisser").waitFor(), later);
  await page.keyboard.press("F1");
  await button("Valider le paiement espèces").waitFor();
  await page.setViewportSize(WIDE);
  await page.keyboard.type("20", { delay: 100 });
  await rest();
  await enter(moment);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await enter(moment + later);
  await drawn();
  await expect.poll(() => orders().slice(before)).toMatchObject([{ paymentMethod: "CASH", cashReceived: 20 }]);

  // What closes with the last choice lies over the dishes.
  await button(/^Vins/i).click();
  await button(/^Saint-v/).click();
  await tapTwice(
    button(/^Ajouter au panier/, dialog("Options du produit")),
    () => page.getByRole("dialog").waitFor({ state: "detached" }),
    later,
  );
  expect(await sell()).toEqual(["1 saint-veran"]);

  const sold = orders().at(-1);
  await page.setViewportSize(PHONE);
  await page.evaluate(() => void (location.hash = "#/history"));
  await page.locator("main tbody tr").first().click();
  const question = page.getByRole("alertdialog");
  await tapTwice(button("Rembourser la commande"), () => question.waitFor(), later);
  await button("Annuler", question).click();
  expect(orders().find(({ id }) => id === sold?.id)).toMatchObject({ paymentStatus: "SUCCEEDED" });

  await page.setViewportSize(WIDE);
  await customers("limonade", "expresso", "cola");
  await page.evaluate(() => void (location.hash = "#/"));
  const unpaid = page.getByRole("group", { name: "Paiement à finaliser" });
  await expect.poll(() => unpaid.count()).toBe(3);
  await tapTwice(button("Espèces", unpaid.first()), () => expect.poll(() => unpaid.count()).toBe(2), later);
  await tapTwice(button("Annuler", unpaid.first()), () => question.waitFor(), later);
  await tapTwice(button("Annuler la commande", question), () => expect.poll(() => unpaid.count()).toBe(1), later);
  await cancel(unpaid);
  await expect.poll(() => unpaid.count()).toBe(0);
  const ends = orders()
    .slice(-3)
    .map(({ status, paymentMethod }) => (status === "CANCELLED" ? status : paymentMethod));

  expect(ends.sort()).toEqual(["CANCELLED", "CANCELLED", "CASH"]);
});

it("goes on from the street of a delivery to its floor by heart, and picks no address that comes there just then", async () => {
  await page.setViewportSize(TABLET);
  await page.locator("header").getByText("Livraison").click();
  const delivery = dialog("Livraison");
  await button(/^Attribuer/, delivery).click();
  await page.getByPlaceholder("Nom ou telephone...").fill("David Klein");
  await page.getByRole("dialog").last().getByText("David Klein").click();
  const street = delivery.getByLabel("Adresse", { exact: true });
  const floor = delivery.getByLabel(/^Complément/);
  const suggestion = button("8 Place Bellecour, 69002 Lyon", delivery);

  const held: Route[] = [];
  await page.route("**/api/geocoding/suggest*", (route) => void held.push(route));
  await street.fill("8 place Bellecour");
  await expect.poll(() => held.length).toBe(1);
  const aimedAt = await placeOf(floor);
  const coming = page.evaluate(
    () =>
      new Promise<number>((done) => {
        const watching = new MutationObserver(() => {
          if (!document.body.textContent?.includes("Fermer les suggestions")) return;
          watching.disconnect();
          done(performance.now());
        });

        watching.observe(document.body, { childList: true, subtree: true });
      }),
  );

  await held[0]?.continue();
  await page.unroute("**/api/geocoding/suggest*");
  await tap(page, aimedAt, (await coming) + 100);
  await drawn();
  expect(await street.inputValue()).toBe("8 place Bellecour");

  await rest();
  await tap(page, await placeOf(suggestion), moment);
  await floor.waitFor();
  await tap(page, await placeOf(floor), moment + 500);
  await page.keyboard.type("4e");
  expect([await street.inputValue(), await floor.inputValue()]).toEqual(["8 Place Bellecour", "4e"]);
  await button("Annuler", delivery).click();
  await page.locator("header").getByText("Sur place").click();
});

it("opens the payment on a phone, and does not choose how the customer pays", async () => {
  await ring("Fondant", "Tarte");
  await page.setViewportSize(PHONE);
  await tapTwice(button(/^Panier/), () => button("Retour au catalogue").waitFor());
  await tapTwice(button(/^Encaisser/), () => button(/^Ticket restaurant/, dialog("Encaisser")).waitFor());
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect
    .poll(() =>
      orders()
        .slice(before)
        .map(({ paymentMethod }) => paymentMethod),
    )
    .toEqual(["COUNTER"]);
  await page.setViewportSize(WIDE);
  await page.getByText("Panier vide").waitFor();
});

it("asks on a phone for the payment as soon as a discount is given, and not by the second tap on giving it", async () => {
  await page.setViewportSize(PHONE);
  await ring("Dame blanche");
  await button(/^Panier/).click();
  const pay = await placeOf(button(/^Encaisser/));
  const apply = button("Appliquer", dialog("Remise sur la commande"));

  const choose = async (percent: string) => {
    await page
      .getByRole("button", { name: /^(Remise|10%)$/ })
      .last()
      .click();
    await button(percent, dialog("Remise sur la commande")).click();
  };

  await choose("10 %");
  await tapTwice(apply, () => apply.waitFor({ state: "detached" }));
  await choose("20 %");
  expect(await dialog("Encaisser").count()).toBe(0);
  // The same thumb goes straight up.
  const { x, y } = await placeOf(apply);
  await tapByHeart(300, { x, y }, { x, y: pay.y });
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().slice(before)).toMatchObject([{ total: 6.56 }]);
  await page.setViewportSize(WIDE);
  await page.getByText("Panier vide").waitFor();
});

/** What the finger does not reach, under a message that is only to be read. */
const missed = () =>
  page.evaluate(() =>
    [...document.querySelectorAll("header button, main button, main input, nav a, nav button")].flatMap((control) => {
      const { x, y, width, height } = control.getBoundingClientRect();
      const there = document.elementFromPoint(x + width / 2, y + height / 2);
      return there?.closest(".toasts") ? [control.textContent || control.outerHTML] : [];
    }),
  );

it("leaves all that is pressed on a phone to the finger while it says how the sale before has ended", async () => {
  await page.setViewportSize(PHONE);
  await ring("Dame blanche");
  const search = await placeOf(page.getByPlaceholder("Rechercher un article..."));
  await button(/^Panier/).click();
  await sellForCash();

  expect(await missed()).toEqual([]);
  await tapByHeart(300, search);
  await page.keyboard.type("crêpes", { delay: 30 });
  await button("Terminer").click();
  await expect.poll(() => tiles().count()).toBe(1);
  await tiles().first().click();
  // The next dish is searched for too.
  await tapByHeart(700, await placeOf(button("Effacer la recherche")), search);
  await button("Terminer").click();
  await page.setViewportSize(WIDE);
  expect(await sell()).toEqual(["1 crepes"]);

  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-9").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await ring("Dame blanche", "Crêpes", "Tarte", "Crème", "Café gourmand");
  const later = await page.getByRole("main").getByRole("button", { name: "Plus tard" }).all();
  for (const hold of later.slice(1).reverse()) await hold.click();
  // What was said of the sales before.
  const message = page.locator(".toasts > *");
  await expect.poll(() => message.count(), { timeout: 20_000 }).toBe(0);
  await button(/^Envoyer en cuisine/).click();
  await message.filter({ hasText: "Bon cuisine non imprimé" }).waitFor();
  const order = { id: "at-once", source: "CLICK_COLLECT", customerName: "Jeanne Martin-Dupont", items: [] };
  till.server.context.realtime.emit(COMPTOIR.id, "order:created", order);
  await expect.poll(() => message.count()).toBe(2);
  await page.setViewportSize(TABLET);
  await drawn();
  // Nobody chooses at a table how the counter serves.
  const ways = ["Sur place", "A emporter", "Livraison"];
  expect((await missed()).filter((control) => !ways.includes(control))).toEqual([]);
  // At the next table, the link of one that has it would lead back to this one, and not to the category.
  const messages = await Promise.all((await message.all()).map((one) => one.boundingBox()));
  const categories = await Promise.all(
    (await page.locator("main [data-taps] button").all()).map((one) => one.boundingBox()),
  );

  expect(Math.min(...categories.map((box) => box?.y ?? 0))).toBeGreaterThan(
    Math.max(...messages.map((box) => (box ? box.y + box.height : Number.NaN))),
  );
  await page.setViewportSize(PHONE);
  expect(await missed()).toEqual([]);
});

it("takes the cash once, and sells nothing to the next customer that nobody has ordered", async () => {
  await ring("Fondant");
  await button(/^Encaisser/).click();
  await button(/^Espèces/, dialog("Encaisser")).click();
  await tapTwice(button("Valider le paiement espèces"), () => page.getByRole("dialog").waitFor({ state: "detached" }));
  await sellToNextCustomer();

  // The tile has the focus again while the key is still down.
  await tapByHeart(0, await placeOf(tiles().filter({ hasText: "Fondant" })));
  await page.keyboard.press("F12");
  await dialog("Encaisser").waitFor();
  await page.keyboard.press("F1");
  await button("Valider le paiement espèces").waitFor();
  await page.keyboard.type("20", { delay: 100 });
  await page.keyboard.press("Enter");
  await expect.poll(() => orders().slice(before + 2)).toMatchObject([{ paymentMethod: "CASH", cashReceived: 20 }]);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await sellToNextCustomer();
});

it("forgets one guest's payment, and not the next one's", async () => {
  await ring("Crêpes", "Tarte", "Crème");
  await button(/^Encaisser/).click();
  await page.keyboard.press("F4");
  const split = dialog("Paiement scindé");

  for (const [index, dish] of [/^Crêpes/, /^Tarte/].entries()) {
    const tile = button(dish, split);
    await tapTwice(tile, () => expect.poll(() => tile.getAttribute("aria-label")).toContain("1 sur 1"));
    await button(/^Espèces/, split).click();
    await split.getByText(`Paiements enregistrés (${index + 1})`).waitFor();
  }

  await tapTwice(button("Supprimer ce paiement", split), () => split.getByText("Paiements enregistrés (1)").waitFor());
  await button("Tout le reste", split).click();
  await button(/^TPE externe/, split).click();
  await button("Valider le paiement", split).click();
  await expect
    .poll(() => orders().slice(before))
    .toMatchObject([{ paymentMethod: "MIXED", paymentStatus: "SUCCEEDED", total: 23.3 }]);
  await page.getByText("Panier vide").waitFor();
});

it.each(PACES)("takes back the payments of the two guests that are pointed at, %i ms apart", async (pace) => {
  await ring("Crêpes", "Tarte", "Dame blanche");
  await button(/^Encaisser/).click();
  await page.keyboard.press("F4");
  const split = dialog("Paiement scindé");

  for (const [index, dish] of [/^Crêpes/, /^Tarte/, /^Dame/].entries()) {
    await button(dish, split).click();
    await button(/^Espèces/, split).click();
    await split.getByText(`Paiements enregistrés (${index + 1})`).waitFor();
  }

  const bins = split.getByRole("button", { name: "Supprimer ce paiement" });
  await tapByHeart(pace, ...(await placesOf([bins.nth(0), bins.nth(1)])));
  await split.getByText("Paiements enregistrés (1)").waitFor();
  expect(await split.getByRole("listitem").innerText()).toContain("8,20");
  await bins.click();
  await button("Annuler", split).click();
  await page.keyboard.press("Escape");
  await sell();
});

it("takes the money for one order of the board, and not for the next one that slides up", async () => {
  for (const dish of ["limonade", "expresso"])
    await playCustomers(["counter", dish], { url: till.server.url, say: () => undefined });
  await page.evaluate(() => void (location.hash = "#/"));
  const unpaid = page.getByRole("group", { name: "Paiement à finaliser" });
  await expect.poll(() => unpaid.count()).toBe(2);
  await tapTwice(button("Espèces", unpaid.first()), () => expect.poll(() => unpaid.count()).toBe(1));
  await cancel(unpaid);
  await expect
    .poll(() =>
      orders()
        .slice(before)
        .map(({ status, paymentMethod }) => (status === "CANCELLED" ? status : paymentMethod))
        .sort(),
    )
    .toEqual(["CANCELLED", "CASH"]);
});

it("takes the money of the next guest who is pointed at, long after the first one's order has gone", async () => {
  await customers("limonade", "expresso", "cola");
  await page.evaluate(() => void (location.hash = "#/"));
  const unpaid = page.getByRole("group", { name: "Paiement à finaliser" });
  await expect.poll(() => unpaid.count()).toBe(3);
  const numbers = () =>
    unpaid.evaluateAll((all) => all.map((one) => one.closest("article, li")?.textContent?.match(/#\d+/)?.[0]));
  const [, , third] = await numbers();
  const [first, second] = [
    await placeOf(button("Espèces", unpaid.first())),
    await placeOf(button("Espèces", unpaid.nth(1))),
  ];

  await tapByHeart(0, first);
  await page.waitForTimeout(2000);
  await tapByHeart(0, second);
  await expect.poll(() => unpaid.count()).toBe(1);
  expect(third).toBeDefined();
  expect(await numbers()).toEqual([third]);
  await cancel(unpaid);
  await expect.poll(() => unpaid.count()).toBe(0);
});

it("opens a table, and presses nothing there", async () => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-5").click();
  await tapTwice(button("Ouvrir la table", dialog("Ouverture de table")), () => tiles().first().waitFor());
  await ring("Crêpes", "Tarte");
  // Sent now, the kitchen would make it with the rest.
  await button("Plus tard").click({ trial: true });
  await tapTwice(button("Plus tard"), () => button("Envoyer maintenant").waitFor());
  await button("Envoyer en cuisine (1)").click();
  await expect.poll(soldLast).toEqual(["1 tarte-citron"]);
});

it("has the next course of a large table at hand while its guests eat, and not before it is chosen", async () => {
  await page.setViewportSize(TABLET);
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-4").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await tiles().first().click();
  await ring("Dame blanche", "Crêpes", "Tarte", "Crème", "Café gourmand");
  const later = await page.getByRole("main").getByRole("button", { name: "Plus tard" }).all();
  // One after the other: what sends them comes under none of these fingers.
  await tapByHeart(300, ...(await Promise.all(later.slice(-3).map(centreOf))));
  // Tapped twice at its left, where the button for the rest has come by then.
  const next = button("Envoyer les 3 en attente");
  const send = await button("Envoyer en cuisine (3)").boundingBox();
  const atLeft = { x: (send?.x ?? 0) + 40, y: (send?.y ?? 0) + 30 };
  await rest();
  await tap(page, atLeft, moment);
  await next.and(page.locator(":enabled")).waitFor();
  await expect.poll(async () => (await next.boundingBox())?.x).toBe(send?.x);
  moment += 600;
  await tap(page, atLeft, moment);
  await drawn();
  expect(soldLast()).toHaveLength(3);
  await next.waitFor();

  const isAtHand = () =>
    next.evaluate((shown) => {
      const { x, y, width, height } = shown.getBoundingClientRect();
      return shown.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    });

  for (const size of [TABLET, DESK, { width: 1280, height: 585 }, { width: 780, height: 390 }]) {
    await page.setViewportSize(size);
    await drawn();
    expect([size, await isAtHand()]).toEqual([size, true]);
  }

  await page.setViewportSize(PHONE);
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.getByRole("heading", { name: "Plan de salle" }).waitFor();
  await page.evaluate(() => void (location.hash = "#/tables/table-4"));
  await button(/^Table 4 · /).click();
  await tapByHeart(0, await centreOf(next));
  await expect.poll(soldLast).toEqual(["1 tarte-citron", "1 creme-brulee", "1 cafe-gourmand"]);
});

it("opens a table by heart, however much all have said who may sit down there", async () => {
  const { reservations } = kinds(till.server.context.store);
  const opening = dialog("Ouverture de table");

  const places = async () => {
    await toRegister();
    await page.evaluate(() => void (location.hash = "#/tables"));
    await button(/^3.*Libre/).click();
    return placesOf(["Un couvert de plus", "Ouvrir la table"].map((name) => button(name, opening)));
  };

  await page.setViewportSize(PHONE);
  const free = await places();
  await button("Annuler", opening).click();
  const date = new Date().toISOString();
  const booked = Array.from({ length: 15 }, (_, number) =>
    reservations.create(COMPTOIR.id, {
      customerName: `Martin ${number}`,
      customerPhone: null,
      customerEmail: null,
      date,
      partySize: 4,
      status: "CONFIRMED",
      source: "PHONE",
      notes: "Allergie aux noix",
      tableId: null,
      createdAt: date,
    }),
  );
  const busy = await places();
  await opening.getByText(/Martin 14 : Allergie aux noix/).waitFor();
  await button("Annuler", opening).click();
  for (const { id } of booked) reservations.remove(COMPTOIR.id, id);
  expect(busy).toEqual(free);
});

it("opens a table, and serves there by heart from the category that is touched in its place", async () => {
  await page.setViewportSize(TABLET);
  const table = page.locator("#table-table-5");
  const category = page.locator("main").getByRole("button", { name: /^Cafés et thés/ });

  const toPlan = async () => {
    await page.evaluate(() => void (location.hash = "#/tables"));
    await table.waitFor();
  };

  await toPlan();
  await table.click();
  const opening = button("Ouvrir la table", dialog("Ouverture de table"));
  await opening.or(category).first().waitFor();
  if (await opening.isVisible()) await opening.click();
  await category.click();
  const espresso = await placeOf(tiles().filter({ hasText: "Expresso" }));
  const above = await placeOf(category);
  await button(/^Entrées/).click();
  await toPlan();
  // Wherever the plan has it: what matters is that the finger stays.
  const way = await table.evaluate((drawn, { x, y }) => {
    const box = drawn.getBoundingClientRect();
    const scale = box.width / (drawn as HTMLElement).offsetWidth;
    const [left, top] = [x - box.x - box.width / 2, y - box.y - box.height / 2];
    return `${left / scale}px ${top / scale}px`;
  }, above);
  // The plan may draw the table anew before the finger comes.
  const moved = await page.addStyleTag({ content: `#table-table-5 { translate: ${way} }` });
  await tapByHeart(650, above, above, espresso);
  await moved.evaluate((style) => (style as Element).remove());
  await button("Envoyer en cuisine (1)").click();
  await expect.poll(soldLast).toEqual(["1 expresso"]);
});

it("asks for the bill as soon as the kitchen has the coffee, and not by the second tap on sending it", async () => {
  await page.setViewportSize(TABLET);
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-6").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await button(/^Cafés et thés/i).click();
  await tiles().filter({ hasText: "Expresso" }).click();
  const bill = dialog("Addition de la table");
  const place = await placeOf(button(/^Envoyer en cuisine/));
  await rest();
  await tap(page, place, moment);
  const pressedAt = performance.now();
  await tap(page, place, (moment += 250));
  const next = page.getByRole("button", { name: "Appeler l'addition", exact: true });
  await next.and(page.locator(":enabled")).waitFor();
  // Whoever goes on pressing to send takes so long to press again, and the table would ask for its bill.
  expect(performance.now() - pressedAt).toBeGreaterThan(700);
  expect(await bill.count()).toBe(0);
  await tap(page, place, (moment += 500));
  await bill.waitFor();
  await page.keyboard.press("Escape");

  // The guests are still there: they have only changed their mind.
  await page
    .locator("main")
    .getByRole("button", { name: /^Annuler/ })
    .first()
    .click();
  await button(/^Annuler 1 article/, dialog("Annuler un article")).click();
  await tapTwice(button(/^Envoyer les modifications/), () => button("Libérer la table").waitFor(), 350);
  await page.waitForTimeout(300);
  expect(await button("Libérer la table").isVisible()).toBe(true);

  // Who wants the bill at once does not rest between two presses.
  await tiles().filter({ hasText: "Expresso" }).click();
  const sending = await placeOf(button(/^Envoyer en cuisine/));
  await rest();

  await expect
    .poll(
      async () => {
        if ((await bill.count()) === 0) await tap(page, sending, (moment += 400));
        return bill.count();
      },
      { interval: 400 },
    )
    .toBe(1);
  await page.keyboard.press("Escape");
});

it("leaves the ways to pay where they were when a tip is chosen, at the counter and at a table", async () => {
  const moves = async (asked: string, tip: string) => {
    const cash = button(/^Espèces/, dialog(asked));
    const place = await placeOf(cash);
    await button(tip, dialog(asked)).click();
    await page.getByText(/^(Total avec pourboire|pour Claire)$/).waitFor();
    expect(await placeOf(cash)).toEqual(place);
  };

  await page.setViewportSize(TABLET);
  await ring("Dame blanche");
  await button(/^Encaisser/).click();
  await moves("Encaisser", "2€");
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await page.getByText("Panier vide").waitFor();

  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-8").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await ring("Dame blanche");
  await button(/^Envoyer en cuisine/).click();
  await button("Appeler l'addition").click();
  await button("Tout sélectionner", dialog("Addition de la table")).click();
  await moves("Addition de la table", "5 €");
  await page.keyboard.press("Escape");
});

it.each([
  ["tablet", TABLET],
  ["phone", PHONE],
])("has each note and digit in one place on a %s, whatever the order costs", async (_, size) => {
  const pad = dialog("Calculatrice espèces");
  const places = [];

  // 7.50, 15 and 52.50; the last one costs more than any note.
  for (const crepes of [1, 2, 7]) {
    await page.setViewportSize(TABLET);
    await ring(...Array.from({ length: crepes }, () => "Crêpes"));
    await page.setViewportSize(size);
    await page.keyboard.press("F12");
    await page.keyboard.press("F1");
    await hasComeIn(pad);
    places.push(
      await pad.getByRole("button").evaluateAll((keys) =>
        keys.map((key) => {
          const { x, y } = key.getBoundingClientRect();
          return `${key.textContent} ${x} ${y}`;
        }),
      ),
    );
    await button("Annuler", pad).click();
    await page.setViewportSize(TABLET);
    await button("Vider").click();
  }

  expect(places[1]).toEqual(places[0]);
  expect(places[2]).toEqual(places[0]);
});

it("leaves the ways to pay where they were when a guest's dishes are touched, at the counter and at a table", async () => {
  const beforeAndAfter = async (asked: string, ...controls: readonly RegExp[]) => {
    const split = dialog(asked);
    const places = () => placesOf(controls.map((name) => button(name, split)));
    const before = await places();
    await button(/^Crêpes/, split).click();
    await button(/^Tarte/, split).click();
    await button("Effacer", split).waitFor();
    return [before, await places()];
  };

  await page.setViewportSize(TABLET);
  await ring("Crêpes", "Tarte");
  await button(/^Encaisser/).click();
  await page.keyboard.press("F4");
  const counter = await beforeAndAfter("Paiement scindé", /^Espèces/, /^Ticket-restaurant/);
  await button("Annuler", dialog("Paiement scindé")).click();
  await button("Vider").click();

  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-10").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await ring("Crêpes", "Tarte");
  await button(/^Envoyer en cuisine/).click();
  // Upright there is less room beside the dishes.
  await page.setViewportSize(UPRIGHT);
  await button("Appeler l'addition").click();
  const table = await beforeAndAfter("Addition de la table", /^Espèces/, /^Paiement mixte/, /^Identifier/, /^Tarte/);
  await page.keyboard.press("Escape");
  expect([counter[1], table[1]]).toEqual([counter[0], table[0]]);
});

it("leaves free what the next guest's payment is touched by, whatever is said of the one before", async () => {
  await page.setViewportSize(TABLET);
  const messages = page.locator(".toasts > *");
  // What is given back stays for 20 seconds when nobody presses anything.
  const allSaid = () => expect.poll(() => messages.count(), { timeout: 25_000 }).toBe(0);
  await allSaid();
  await ring("Dame blanche");
  await sellForCash();
  await ring("Dame blanche");
  await button(/^Encaisser/).click();
  await button(/^Espèces/, dialog("Encaisser")).click();
  const pad = await dialog("Calculatrice espèces").boundingBox();
  const { x = 0, width = 0 } = (await messages.filter({ hasText: "à rendre" }).boundingBox()) ?? {};
  expect(x + width).toBeLessThanOrEqual(pad?.x ?? 0);
  await button("50€", dialog("Calculatrice espèces")).click();
  await button("Valider le paiement espèces").click();

  await allSaid();
  await ring("Dame blanche");
  await sellForCash();
  await ring("Dame blanche");
  await button(/^Encaisser/).click();
  await button(/^Paiement séparé/, dialog("Encaisser")).click();
  const split = dialog("Paiement scindé");
  await hasComeIn(split);
  expect(await messages.filter({ hasText: "à rendre" }).count()).toBeGreaterThan(0);

  for (const size of [TABLET, DESK, PHONE]) {
    await page.setViewportSize(size);
    await drawn();
    for (const name of ["Par montant", "Tout le reste", "Annuler", "Fermer"])
      await button(name, split).click({ trial: true, timeout: 1000 });
  }

  await page.setViewportSize(TABLET);
  await button("Annuler", split).click();
  await button("Vider").click();

  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-7").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await ring("Crêpes", "Tarte");
  await button(/^Envoyer en cuisine/).click();
  await button("Appeler l'addition").click();
  await page.setViewportSize(PHONE);
  const bill = dialog("Addition de la table");
  const all = await placeOf(button("Tout sélectionner", bill));
  await allSaid();
  await button(/^Crêpes/, bill).click();
  await button(/^Espèces/, bill).click();
  await button("50€").click();
  await button("Valider le paiement espèces").click();
  await page.getByText("42,50 € à rendre en espèces").waitFor();
  await bill.getByText("1 part payée").waitFor();
  await tapByHeart(300, all);
  await button(/^TPE externe/, bill).click();
  await bill.waitFor({ state: "detached" });
});

it("leaves the ways to pay free on a phone, whatever is still said of the sale before", async () => {
  await page.setViewportSize(PHONE);
  const payment = dialog("Encaisser");
  let goOn = () => {};
  const isOver = new Promise<void>((resolve) => (goOn = resolve));
  await page.route("**/api/orders", (route) => isOver.then(() => route.continue()));
  await ring("Crêpes");
  await button(/^Panier/).click();
  await button(/^Encaisser/).click();
  await button(/^Espèces/, payment).click();
  await button("50€", dialog("Calculatrice espèces")).click();
  await button("Valider le paiement espèces").click();

  // The next customer is served meanwhile.
  await ring("Tarte");
  await button(/^Panier/).click();
  await button("Traitement...").click();
  goOn();
  await page.getByText(/€ à rendre/).waitFor();
  await page.unroute("**/api/orders");
  for (const name of [/^Espèces/, /^Carte/, /^TPE externe/, /^Ticket/])
    await button(name, payment).click({ trial: true, timeout: 1000 });
  await button(/^TPE externe/, payment).click();
  await expect.poll(() => orders().length).toBe(before + 2);
  expect(soldLast()).toEqual(["1 tarte-citron"]);
  await page.setViewportSize(TABLET);
  await page.getByText("Panier vide").waitFor();
});

it("takes a dish off sale, and does not put it back with the second tap", async () => {
  await page.evaluate(() => void (location.hash = "#/stock?section=overview&sub=articles"));
  await page.getByLabel("Rechercher un produit ou un composant").fill("fondant");
  await button(/^Fondant/).click();
  // The customers before may have had the last one.
  await button("+1").click();
  await tapTwice(button("Mettre en rupture"), () => button("Remettre en stock").waitFor());
  const isOnSale = () => kinds(till.server.context.store).products.get(COMPTOIR.id, "fondant").stock?.isAvailable;
  await page.waitForTimeout(500);
  expect(isOnSale()).toBe(false);
  await button("Remettre en stock").click();
  await expect.poll(isOnSale).toBe(true);
});

it("copies a menu once, although the copy is there before the second tap", async () => {
  const menus = () => kinds(till.server.context.store).menus.list(COMPTOIR.id).length;
  await page.evaluate(() => void (location.hash = "#/menu?section=menus&subtab=menus"));
  await button(/^Dupliquer/).waitFor();
  const known = menus();
  await tapTwice(button(/^Dupliquer/), () => page.getByText(/^".*" duplique$/).waitFor());
  await button("Simuler").click();
  await expect.poll(menus).toBe(known + 1);
});

it.each(PACES)(
  "takes out the two dishes that are pointed at, %i ms apart, and says what the beers cost",
  async (pace) => {
    // Tall enough for three lines: the cart scrolls to show a new one, and would take the others from under the finger.
    await ring("Fondant", "Tarte", "Crème");
    const bins = [button(/^Retirer Fondant/), button(/^Retirer Tarte/)];
    await tapByHeart(pace, ...(await placesOf(bins)));
    expect(await sell()).toEqual(["1 creme-brulee"]);

    await button(/^Bi.res/i).click();
    const bottle = tiles().filter({ hasText: "Blanche" });
    for (let count = 0; count < 4; count += 1) await bottle.click();
    const deal = page.getByRole("region", { name: "Formule La tournée" });
    await deal.getByText("20,80", { exact: false }).first().waitFor();
    await tapByHeart(pace, await placeOf(button("Un de moins")));
    expect(await deal.locator("header").innerText()).toMatch(/15,60/);
    expect(await deal.locator("header s").count()).toBe(0);
    await sell();
  },
);

it.each([...PACES, 1000, 1500])(
  "takes out the two dishes of a table that are pointed at, %i ms apart",
  async (pace) => {
    await page.evaluate(() => void (location.hash = "#/tables"));
    await page.locator("#table-table-1").click();
    await button("Ouvrir la table", dialog("Ouverture de table")).click();
    await ring("Fondant", "Tarte", "Crème");
    const bins = page.getByRole("button", { name: "Retirer" });
    await tapByHeart(pace, ...(await placesOf([bins.nth(0), bins.nth(1)])));
    await button(/^Envoyer en cuisine \(1\)/).waitFor();
    await page.getByRole("article", { name: "Crème brûlée" }).getByRole("button", { name: "Retirer" }).click();
    await button("Libérer la table").click();
    await page.locator("#table-table-1").waitFor();
  },
);

it("goes on counting up the dish of a table that is pointed at, long after another one was taken out", async () => {
  await page.evaluate(() => void (location.hash = "#/tables"));
  await page.locator("#table-table-1").click();
  await button("Ouvrir la table", dialog("Ouverture de table")).click();
  await ring("Fondant", "Tarte", "Crème");
  const line = (dish: string) => page.getByRole("article", { name: dish });
  const [bin, more] = await placesOf([
    button("Retirer", line("Fondant")),
    line("Tarte").getByRole("button", { name: "Plus", exact: true }),
  ]);

  if (!bin || !more) throw new Error("The lines have no buttons");

  await tapByHeart(0, bin);

  // In the machine's own time: after three seconds without a touch the lines close up.
  for (let count = 0; count < 9; count += 1) {
    await page.waitForTimeout(500);
    moment += 500;
    await tap(page, more, moment);
  }

  await line("10× Tarte").waitFor();
  await expect.poll(async () => (await centreOf(button("Moins", line("Tarte")))).y).toBeLessThan(more.y - 50);

  for (const dish of ["Tarte", "Crème"]) {
    const less = button(/^(Moins|Retirer)$/, line(dish));
    while (await less.isVisible()) await less.click();
  }

  await button("Libérer la table").click();
  await page.locator("#table-table-1").waitFor();
});

it.each(PACES)("seats the two parties that are pointed at, %i ms apart", async (pace) => {
  const { reservations } = kinds(till.server.context.store);
  const booked = ["Alice", "Bob", "Chloé"].map((customerName, second) =>
    reservations.create(COMPTOIR.id, {
      customerName,
      customerPhone: null,
      customerEmail: null,
      date: new Date(Date.now() + second * 1000).toISOString(),
      partySize: 4,
      status: "CONFIRMED",
      source: "PHONE",
      notes: null,
      tableId: null,
      createdAt: new Date().toISOString(),
    }),
  );

  await page.setViewportSize(UPRIGHT);
  await page.evaluate(() => void (location.hash = "#/reservations"));
  await button(/^Confirme/).click();
  const seats = page.getByRole("button", { name: "Installer" });
  await tapByHeart(pace, ...(await placesOf([seats.nth(0), seats.nth(1)])));
  await expect.poll(() => seats.count()).toBe(1);
  expect(booked.map(({ id }) => reservations.get(COMPTOIR.id, id).status)).toEqual(["SEATED", "SEATED", "CONFIRMED"]);
  for (const { id } of booked) reservations.remove(COMPTOIR.id, id);
});

it.each([
  ["days that the restaurant is closed", "#/settings?section=etablissement", /: fermé$/],
  ["rights of a cashier", "#/team/members/hugo?tab=rights", /^(Appliquer|Offrir|Article libre|Mettre en|Annuler)/],
])("switches all the %s, and not the bar that saves them", async (_, address, names) => {
  await page.setViewportSize(TABLET);
  await page.evaluate((hash) => void (location.hash = hash), address);
  const switches = page.getByRole("switch", { name: names });
  await switches.first().waitFor();
  // What is still being read above them would push them from under the finger.
  await expect.poll(() => page.getByRole("status", { name: "Chargement" }).count()).toBe(0);
  const states = () => switches.evaluateAll((each) => each.map((one) => one.getAttribute("aria-checked") === "true"));
  const wanted = (await states()).map((isOn) => !isOn);
  // The last ones are where the bar comes.
  await switches.last().evaluate((last) => last.scrollIntoView({ block: "center" }));
  const top = () => switches.first().evaluate((first) => first.getBoundingClientRect().top);
  const hidden = await top();
  await page.mouse.move(700, 400);
  await page.mouse.wheel(0, -200);
  // On a busy machine the page takes its time. Until then the first one lies under the button that locks the till.
  await expect.poll(top).toBeCloseTo(hidden + 200);
  // All of them are in view. A scroll to the last would put the first there again.
  const places = await Promise.all((await switches.all()).map(centreOf));
  await tapByHeart(300, ...places);
  expect(await states()).toEqual(wanted);
  await button("Enregistrer", page.getByRole("region", { name: "Modifications non enregistrées" })).click();
  await page.getByText(/enregistrés$/).waitFor();
  await page.reload();
  await switches.first().waitFor();
  expect(await states()).toEqual(wanted);
});

it("selects three articles of a list, and deletes none", async () => {
  await page.setViewportSize({ width: 768, height: 1024 });
  await page.evaluate(() => void (location.hash = "#/menu?section=articles"));
  const signs = page.getByRole("button", { name: /^Selectionner les articles : / });
  await signs.first().waitFor();
  // The bar with what can be done lies over the last ones that the tablet shows.
  await tapByHeart(330, ...(await placesOf([5, 6, 4].map((index) => signs.nth(index)))));
  await page.getByText("3 sélectionnés").waitFor();
  await button("Vider la selection").click();
});

it.each([TABLET, PHONE])("sets up the three stations that are pointed at, at %o", async (screen) => {
  await page.setViewportSize(screen);
  await page.evaluate(() => void (location.hash = "#/settings?section=zones"));
  await button(/^Assistant de configuration/).click();
  const wizard = dialog("Assistant de configuration");
  await button("Suivant", wizard).click();
  const stations = ["Cuisine", "Bar", "Desserts"].map((name) => wizard.getByRole("button", { name, exact: true }));
  await tapByHeart(700, ...(await placesOf(stations)));
  const made = wizard.getByRole("list").last().getByRole("listitem");
  expect(await made.allInnerTexts()).toEqual(["Cuisine", "Bar", "Desserts"]);
  await button("Quitter sans enregistrer", wizard).click();
});

it("ticks the three that are pointed at, though the first one brings something above the list", async () => {
  await page.setViewportSize(TABLET);

  const tickThree = async (list: Pick<Locator, "getByRole">) => {
    const boxes = list.getByRole("checkbox");
    await boxes.first().waitFor();
    await tapByHeart(330, ...(await placesOf([0, 1, 2].map((index) => boxes.nth(index)))));
    expect(await boxes.evaluateAll((each) => each.slice(0, 4).map((box) => (box as HTMLInputElement).checked))).toEqual(
      [true, true, true, false],
    );
  };

  await page.evaluate(() => void (location.hash = "#/menu?section=customizations&tab=groups"));
  await button("Creer une personnalisation").click();
  await page.getByRole("tab", { name: "Articles", exact: true }).click();
  await button("Par article").click();
  await tickThree(page);
  await button("Enregistrer les assignations").click();
  await page.getByText("Assignation mise a jour").waitFor();

  await page.evaluate(() => void (location.hash = "#/menu?section=formulas"));
  await button("Nouvelle formule").click();
  await tickThree(dialog("Nouvelle formule"));
  await button("Annuler", dialog("Nouvelle formule")).click();
  await button("Quitter sans enregistrer").click();
});

it("scrolls the page over an amount, and not the amount", async () => {
  await ring("Crêpes");
  await button(/^Encaisser/).click();
  const tip = page.getByLabel(/^Pourboire \(/);
  await tip.fill("3");
  await tip.hover();
  for (let turn = 0; turn < 3; turn += 1) await page.mouse.wheel(0, 100);
  await button(/^TPE externe/, dialog("Encaisser")).click();
  await expect.poll(() => orders().slice(before)).toMatchObject([{ tip: 3 }]);
});
