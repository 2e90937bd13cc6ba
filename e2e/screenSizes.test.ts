import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { demoClient } from "../server/testing/demoClient";
import { openTill, startTill, type Till } from "./harness";

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
  page = await openTill(till, undefined, { hasTouch: true, viewport: { width: 844, height: 390 } });
});
afterAll(() => till.close());

const go = async (hash: string) => {
  await page.evaluate((next) => {
    window.location.hash = next;
  }, hash);
};

/** Of each thing to touch, how much of it lies on the screen with nothing over it. */
const reachable = (selector: string) =>
  page.evaluate((found) => {
    const parts = [...document.querySelectorAll<HTMLElement>(found)].map((element) => {
      const { left, width, top, height } = element.getBoundingClientRect();
      const isFree = (part: number) =>
        element.contains(document.elementFromPoint(left + width / 3, top + height * part));

      return { top: Math.round(top), height, part: [0.1, 0.3, 0.5, 0.7, 0.9].filter(isFree).length / 5 };
    });
    const rows = new Map<number, number>();
    for (const { top, part } of parts) rows.set(top, Math.max(rows.get(top) ?? 0, part));
    // One row may be all there is.
    if (parts.length > 0 && parts.every(({ part }) => part === 1))
      return { rows: Infinity, lowest: Math.min(...parts.map(({ height }) => height)) };

    return {
      rows: [...rows.values()].reduce((sum, part) => sum + part, 0),
      lowest: Math.min(...parts.map(({ height }) => height)),
    };
  }, selector);

const TILES = '.tile > button:first-child, [class*="container-type:size"] > button';
const TABLES = 'main [dir="ltr"] button:not([title])';

describe("a phone held sideways", () => {
  it.each([
    [844, 390],
    [800, 360],
    [915, 412],
  ])("has rows to touch at %i × %i", async (width, height) => {
    await page.setViewportSize({ width, height });
    await go("#/manual");
    await page.locator(TILES).first().waitFor();

    // With parts of its own, a category has more to say above its tiles.
    for (const category of [/^Plats/i, /^Entrées/i]) {
      await page.getByRole("main").getByRole("button", { name: category }).first().click();
      await expect.poll(async () => (await reachable(TILES)).rows).toBeGreaterThanOrEqual(1.5);
    }

    await go("#/tables");
    await page.locator(TABLES).first().waitFor();
    await expect.poll(async () => (await reachable(TABLES)).rows).toBeGreaterThanOrEqual(1.5);
    expect((await reachable(TABLES)).lowest).toBeGreaterThanOrEqual(38);

    await page.locator(TABLES).first().click();
    const opening = page.getByRole("button", { name: "Ouvrir la table" });
    await expect.poll(async () => (await opening.count()) + (await page.locator(TILES).count())).toBeGreaterThan(0);
    if (await opening.count()) await opening.click();
    await page.locator(TILES).first().waitFor();
    await expect.poll(async () => (await reachable(TILES)).rows).toBeGreaterThanOrEqual(1.5);
  });
});

const placeOnScreen = (element: Locator) =>
  element.evaluate((shown) => {
    const { top, bottom } = shown.getBoundingClientRect();
    return { top, bottom };
  });

/** Whether all of it lies on the screen, with nothing over it. */
const isWhole = (element: Locator) =>
  element.evaluate((shown) => {
    const { left, right, top, bottom } = shown.getBoundingClientRect();
    const corners = [
      [left + 12, top + 3],
      [right - 12, top + 3],
      [left + 12, bottom - 3],
      [right - 12, bottom - 3],
    ] as const;

    return corners.every(([x, y]) => shown.contains(document.elementFromPoint(x, y)));
  });

it.each([
  [1024, 768],
  [1280, 800],
])(
  "shows each dish of an order of six lines, and then all of them with their total, at %i × %i",
  async (width, height) => {
    const counter = await openTill(till, undefined, { hasTouch: true, viewport: { width, height } });
    const press = (name: string | RegExp) => counter.getByRole("button", { name }).first().tap();

    for (const [category, dish] of [
      ["Entrées", "Soupe"],
      ["Plats", "Plat du jour"],
      ["Plats", "Curry"],
      ["Burgers", "Burger du Comptoir"],
      ["Desserts", "Dame blanche"],
      ["Boissons", "Thé glacé"],
    ] as const) {
      await press(new RegExp(`^${category}`, "i"));
      const tile = counter.locator("main .tile").filter({ hasText: dish });
      await tile.waitFor();
      expect([dish, await isWhole(tile)]).toEqual([dish, true]);
      await tile.tap({ position: { x: 20, y: 30 } });
      if (category !== "Burgers") continue;

      await press(/^À point/);
      await press(/^Ajouter au panier/);
    }

    const cart = counter.locator("section", { has: counter.getByRole("heading", { name: /^Panier/ }) });
    const lines = cart.locator("article");
    await expect.poll(() => lines.count()).toBe(6);
    await expect.poll(async () => Promise.all((await lines.all()).map(isWhole))).toEqual(Array(6).fill(true));
    expect(await isWhole(cart.getByText(/^\d+,\d\d\s?€$/).last())).toBe(true);
    await counter.context().close();
  },
);

it("fills a card with the name of an article that has no photo, and covers no price with a long one", async () => {
  const ask = demoClient(till.server);
  const { body } = await ask("GET", "/api/admin/products");
  const names = ["Bo bun", "Burger de canard confit aux figues et au fromage de brebis des Pyrénées, frites"];
  const burgers = body.products.filter(({ name }: { name: string }) => name.startsWith("Burger"));
  for (const [index, name] of names.entries())
    await ask("PUT", `/api/admin/products/${burgers[index].id}`, { name, image: null });

  for (const [width, height] of [
    [390, 780],
    [1280, 800],
  ] as const) {
    const counter = await openTill(till, undefined, { hasTouch: true, viewport: { width, height } });
    await counter.getByRole("button", { name: /^Burgers/i }).tap();

    for (const name of names) {
      const card = await placeOnScreen(counter.locator("main .tile").filter({ hasText: name }));
      const text = await placeOnScreen(counter.getByText(name, { exact: true }));
      const price = await placeOnScreen(counter.locator("main .tile").filter({ hasText: name }).getByText(/€/));
      expect(text.top - card.top).toBeLessThan((card.bottom - card.top) / 2);
      expect(price.top - text.bottom).toBeLessThan((card.bottom - card.top) / 2);
      expect(price.top).toBeGreaterThanOrEqual(text.bottom);
    }

    await counter.context().close();
  }
});

it.each([
  [768, 1024, "table-8"],
  [1024, 768, "table-10"],
])("says what is new over no button of the plan or of a table at %i × %i", async (width, height, table) => {
  const message = page.locator(".toasts > *");

  const leavesFree = async (...names: string[]) => {
    const buttons = names.map((name) => page.getByRole("button", { name }));
    await buttons[0]?.waitFor();
    const order = { id: `${table} ${names[0]}`, source: "CLICK_COLLECT", customerName: "Jeanne Martin", items: [] };
    till.server.context.realtime.emit(COMPTOIR.id, "order:created", order);
    await message.waitFor();
    expect(await Promise.all(buttons.map(isWhole))).toEqual(names.map(() => true));
    await message.getByRole("button", { name: "Fermer" }).tap();
    await message.waitFor({ state: "detached" });
  };

  await page.setViewportSize({ width, height });
  await go("#/tables");
  await leavesFree("Historique des tables", "Editer le plan");
  await page.locator(`#table-${table}`).tap();
  await page.getByRole("button", { name: "Ouvrir la table" }).tap();
  await leavesFree("Changer de table", "Fermer la table");
});

it("shows all keys for the cash of an order on a phone, with the one that ends the payment", async () => {
  await page.setViewportSize({ width: 390, height: 780 });
  const items = [{ productId: "curry", quantity: 1 }];
  const sent = { restaurantId: COMPTOIR.id, items, serviceMode: "DINE_IN", kitchenNote: "Table 3" };
  const { body } = await demoClient(till.server)("POST", "/api/orders", sent);
  kinds(till.server.context.store).orders.patch(COMPTOIR.id, body.order.id, { status: "PREPARING" });

  for (const [address, order] of [
    ["#/", page.getByRole("article").filter({ hasText: "Curry" }).getByRole("button").first()],
    ["#/history", page.getByRole("row").filter({ hasText: "À régler" })],
  ] as const) {
    await go(address);
    await order.tap({ position: { x: 20, y: 10 } });
    await page.getByRole("complementary").getByRole("button", { name: "Espèces" }).tap();
    const end = page.getByRole("button", { name: /^Confirmer/ });
    await end.waitFor();
    expect([address, await isWhole(end)]).toEqual([address, true]);
  }
});

/** What is under one of these at the end of the page, where no scrolling brings it out. */
const coveredAtEnd = (floatingSelector: string) =>
  page.evaluate((selector) => {
    for (const element of document.querySelectorAll("main *"))
      if (element.scrollHeight > element.clientHeight) element.scrollTop = element.scrollHeight;
    const floating = [...document.querySelectorAll(selector)].map((element) => ({
      element,
      box: element.getBoundingClientRect(),
    }));

    return [...document.querySelectorAll<HTMLElement>("main :is(button, a, td, strong)")].flatMap((element) => {
      const box = element.getBoundingClientRect();
      const isUnder = floating.some(({ element: over, box: bar }) => {
        const [left, right] = [Math.max(box.left, bar.left), Math.min(box.right, bar.right)];
        const [top, bottom] = [Math.max(box.top, bar.top), Math.min(box.bottom, bar.bottom)];

        return (
          !over.contains(element) &&
          right - left > 3 &&
          bottom - top > 3 &&
          document.elementsFromPoint((left + right) / 2, (top + bottom) / 2).includes(element)
        );
      });

      return isUnder ? [element.innerText || element.ariaLabel] : [];
    });
  }, floatingSelector);
const FLOATING = ".caisse-floating, .caisse-bottom-nav";

it.each([
  [390, 844],
  [768, 1024],
  [1280, 800],
])("leaves the end of every page free of what floats at %i × %i", async (width, height) => {
  await page.setViewportSize({ width, height });

  for (const address of ["#/manual", "#/history", "#/cash-reports", "#/kiosks", "#/stats"]) {
    await go(address);
    await page.waitForTimeout(1000);
    await expect.poll(() => coveredAtEnd(FLOATING), { message: address }).toEqual([]);
  }
});

it.each([
  [390, 780],
  [768, 1024],
])("leaves the button for new tables free in the editor of the plan at %i × %i", async (width, height) => {
  await page.setViewportSize({ width, height });
  await go("#/tables");
  await page.getByRole("button", { name: "Editer le plan" }).click();
  await page.getByRole("button", { name: "Decor" }).waitFor();
  await expect.poll(() => coveredAtEnd(FLOATING)).not.toContain("Decor");
  await page.getByRole("button", { name: "Terminer" }).click();
});

it.each([
  [360, 640],
  [1024, 768],
])("hides nothing under the bar that saves at %i × %i", async (width, height) => {
  await page.setViewportSize({ width, height });
  const bar = page.getByRole("region", { name: "Modifications non enregistrées" });
  const edits: ReadonlyArray<readonly [address: string, edit: () => Promise<void>]> = [
    [
      "#/team/members/lea",
      async () => {
        await page.getByRole("tab", { name: "Droits" }).click();
        await page.getByRole("main").getByRole("switch").first().click();
      },
    ],
    ["#/settings?section=borne", () => page.getByLabel("Titre", { exact: true }).fill("Bonjour")],
    [
      "#/kiosks",
      async () => {
        await page.getByRole("tab", { name: "Visuels" }).click();
        await page.getByLabel("Titre", { exact: true }).fill("Bonjour");
      },
    ],
  ];

  for (const [address, edit] of edits) {
    await go(address);
    await edit();
    await bar.waitFor();
    // The page makes room for what floats there a moment later.
    await page.waitForTimeout(500);
    await expect
      .poll(() => coveredAtEnd(`section[aria-label="Modifications non enregistrées"], ${FLOATING}`), {
        message: address,
      })
      .toEqual([]);
    await go("#/about");
    await page.getByRole("button", { name: "Quitter sans enregistrer" }).click();
    await bar.waitFor({ state: "detached" });
  }
});

it("keeps on a small phone what belongs to a dialog or a row in reach", async () => {
  await page.setViewportSize({ width: 360, height: 640 });
  await go("#/history");
  await page.getByRole("button", { name: "Plus de filtres" }).click();
  const filters = page.getByRole("region", { name: "Plus de filtres" });
  expect(
    await filters.evaluate(
      (panel) =>
        [...panel.querySelectorAll("select, input")].filter(
          (field) => field.getBoundingClientRect().right > window.innerWidth - 16,
        ).length,
    ),
  ).toBe(0);

  await go("#/manual");
  await page.getByRole("button", { name: "Mouvement" }).click();
  const dialog = page.getByRole("dialog", { name: "Mouvements de caisse" });
  await dialog.getByRole("button", { name: "Fournitures" }).click();
  await dialog.getByLabel("Montant").fill("5");
  await dialog.getByRole("button", { name: "Enregistrer · sortie de caisse" }).click();
  await page.getByText("-5,00 € retire du fond").waitFor();
  // A press of the mouse meets whatever lies on top there.
  const cross = await dialog.getByRole("button", { name: "Fermer" }).boundingBox();
  await page.mouse.click((cross?.x ?? 0) + 22, (cross?.y ?? 0) + 22);
  await dialog.waitFor({ state: "detached" });

  await go("#/menu?section=articles");
  await page
    .getByRole("button", { name: /^Prix de / })
    .first()
    .click();
  const undo = page.getByRole("region", { name: "Prix modifies" }).getByRole("button", { name: "Annuler" });
  await expect.poll(() => isWhole(undo)).toBe(true);
  await undo.click();

  await page.setViewportSize({ width: 768, height: 1024 });
  await go("#/stats");
  const end = page.getByRole("button", { name: "Heure de fin" });
  await end.waitFor();
  const row = await end.evaluate((field) => field.getBoundingClientRect().top);
  expect(await page.getByText(/^au .* à$/).evaluate((word) => word.getBoundingClientRect().bottom)).toBeGreaterThan(
    row,
  );
});

it("shows no state in the restaurant's own colour, which may be red", async () => {
  await page.setViewportSize({ width: 1280, height: 800 });
  const style = await page.addStyleTag({ content: "html:root { --color-action: #e04848 }" });

  for (const [address, state] of [
    ["#/team", "Actif"],
    ["#/kiosks", "En service"],
    ["#/sales?tab=movements", "Session ouverte"],
  ] as const) {
    await go(address);
    await page.getByText(state).first().waitFor();
    const dots = await page.evaluate(() => {
      const round = [...document.querySelectorAll(".rounded-full")].filter(
        ({ clientWidth, clientHeight }) => clientWidth === clientHeight && clientWidth > 0 && clientWidth < 12,
      );

      return round.map((dot) => getComputedStyle(dot).backgroundColor);
    });

    // Beside that of the connection.
    expect(dots.length).toBeGreaterThan(1);
    expect(dots).not.toContain("rgb(224, 72, 72)");
  }

  await style.evaluate((element) => (element as Element).remove());
});

it("shows the whole page under a field after a tablet was turned or its window made smaller", async () => {
  const inset = () => page.evaluate(() => document.documentElement.style.getPropertyValue("--keyboard-inset"));
  await go("#/customers");
  const search = page.getByRole("main").getByRole("textbox").first();

  for (const [width, height] of [
    [768, 1024],
    [1024, 768],
    [1024, 600],
  ] as const) {
    await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
    // The blur is heard a moment later.
    await page.waitForTimeout(150);
    await page.setViewportSize({ width, height });
    // The page hears of its new size with the next frame: a field that has the keys before would take it for a
    // keyboard.
    await page.waitForFunction((wanted) => window.innerHeight === wanted, height);
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
    await search.focus();
    await page.waitForTimeout(150);
    expect([width, height, await inset()]).toEqual([width, height, "0px"]);
  }

  // What now covers half of the window is a keyboard.
  await page.setViewportSize({ width: 1024, height: 300 });
  await expect.poll(inset).toBe("300px");
  // Turned with the field in use.
  await page.setViewportSize({ width: 600, height: 1024 });
  await expect.poll(inset).toBe("0px");
});

it("shows all of a large table's total on a tablet, also while the end of its order is out of sight", async () => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await go("#/tables");
  await page.locator("#table-table-9").click();
  await page.getByRole("button", { name: "Ouvrir la table" }).click();
  await page
    .getByRole("button", { name: /^Plats/i })
    .first()
    .click();
  for (const dish of [/saumon/i, /Moules/i, /cabillaud/i, /Risotto/i, /Linguine/i, /Curry/i])
    await page.locator("main .tile").filter({ hasText: dish }).first().click();

  await page.getByRole("button", { name: "Aller au total" }).getByText("Total restant").waitFor();
  const total = page.getByText(/^112,00\s€$/).last();
  const lines = await total.evaluate((shown) => {
    const text = document.createRange();
    text.selectNodeContents(shown);
    return text.getClientRects().length;
  });

  expect(lines).toBe(1);
});

it("shows on a phone what a guest of a table pays, and the ways to pay it, under the dishes", async () => {
  await page.setViewportSize({ width: 390, height: 780 });
  await go("#/tables/table-9");
  await page.getByRole("button", { name: /^Table 9 · / }).click();
  await page.getByRole("button", { name: /^Envoyer en cuisine/ }).click();
  await page.getByRole("button", { name: "Appeler l'addition" }).first().click();
  const bill = page.getByRole("dialog", { name: "Addition de la table" });
  for (const dish of [/saumon/, /Moules/, /cabillaud/, /Risotto/, /Linguine/, /Curry/])
    await bill.getByRole("button", { name: dish }).first().click();
  expect(await isWhole(bill.getByText("Cette personne paie"))).toBe(true);
  expect(await isWhole(bill.getByRole("button", { name: /^Espèces/ }))).toBe(true);
  await bill.getByRole("button", { name: "Fermer" }).click();
});

it("names the way to the tables to collect on a tablet, and not only their number", async () => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await go("#/tables");
  await page.getByRole("button", { name: /^Tables à encaisser/ }).waitFor();
});

it("shows all ways to pay on a laptop whose browser leaves little height", async () => {
  await page.setViewportSize({ width: 1280, height: 585 });
  await go("#/manual");
  await page
    .getByRole("main")
    .getByRole("button", { name: /^Desserts/i })
    .first()
    .click();
  await page.locator(TILES).filter({ hasText: "Tarte" }).click();
  await page.keyboard.press("F12");
  const payment = page.getByRole("dialog", { name: "Encaisser" });
  for (const way of ["Espèces", "Carte bancaire", "TPE externe", "Paiement séparé", "Ticket restaurant"])
    expect([way, await isWhole(payment.getByRole("button", { name: new RegExp(`^${way}`) }))]).toEqual([way, true]);
  await payment.getByRole("button", { name: "Annuler" }).click();
  await page.getByRole("button", { name: "Vider" }).click();
});

it.each([
  [390, 780],
  [360, 640],
])("shows on a phone all ways to pay as soon as it is known what a guest pays, %i × %i", async (width, height) => {
  await page.setViewportSize({ width, height });
  await go("#/manual");
  await page
    .getByRole("main")
    .getByRole("button", { name: /^Desserts/i })
    .first()
    .click();
  for (const dish of ["Crème", "Tarte", "Crêpes", "Café gourmand", "Dame blanche"])
    await page.locator(TILES).filter({ hasText: dish }).click();
  await page.keyboard.press("F12");
  await page.keyboard.press("F4");
  const split = page.getByRole("dialog", { name: "Paiement scindé" });
  const ways = ["Espèces", "Carte", "TPE externe", "Ticket-restaurant"].map((way) =>
    split.getByRole("button", { name: new RegExp(`^${way}`) }),
  );
  const areSeen = () => Promise.all(ways.map(isWhole));
  await split.getByRole("button", { name: /^Tarte/ }).click();
  await expect.poll(areSeen).toEqual([true, true, true, true]);
  await split.getByRole("button", { name: "Par montant" }).click();
  await split.getByRole("button", { name: /^3 parts/ }).click();
  await expect.poll(areSeen).toEqual([true, true, true, true]);
  await split.getByRole("button", { name: "Annuler" }).click();
  await page.setViewportSize({ width: 1024, height: 768 });
  await page.getByRole("button", { name: "Vider" }).click();
});

it.each([360, 768, 834])(
  "has the title of the reservations beside their date, not under it, %i wide",
  async (width) => {
    await page.setViewportSize({ width, height: 1024 });
    await go("#/reservations");
    const date = await page.getByRole("main").getByRole("button", { name: "Date", exact: true }).boundingBox();
    const title = await page.getByRole("heading", { name: "Reservations", level: 1 }).evaluate((heading) => {
      const text = document.createRange();
      text.selectNodeContents(heading);
      const { right, bottom } = text.getBoundingClientRect();
      return { right, bottom };
    });

    expect((date?.x ?? 0) >= title.right || (date?.y ?? 0) >= title.bottom).toBe(true);
  },
);

it("tells tables with long names apart on the plan", async () => {
  const names = ["Table 12", "TERRASSE 3"];
  const { tables } = kinds(till.server.context.store);
  for (const [index, name] of names.entries()) tables.patch(COMPTOIR.id, `table-${index + 4}`, { name });
  const waiter = await openTill(till, undefined, { hasTouch: true, viewport: { width: 1024, height: 768 } });
  await waiter.evaluate(() => {
    window.location.hash = "#/tables";
  });

  for (const name of names) {
    const shown = waiter.getByRole("main").getByText(name, { exact: true });
    await shown.waitFor();
    const cutOff = await shown.evaluate(
      (whole) => [whole, ...whole.children].filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth).length,
    );

    expect([name, cutOff]).toEqual([name, 0]);
  }

  await waiter.context().close();
});

it("says on the board of a tablet held upright who is still to pay, with the whole name", async () => {
  await page.setViewportSize({ width: 768, height: 1024 });
  await go("#/manual");
  const press = (name: string | RegExp) => page.getByRole("button", { name }).first().click();
  await press(/^Desserts/i);
  await page.locator("main .tile").filter({ hasText: "Fondant" }).first().click();
  await press(/^Encaisser/);
  await press(/^Payer plus tard/);
  const search = page.getByRole("dialog", { name: "Rechercher ou créer un client" });
  await search.getByRole("textbox").fill("Nadia");
  await search.getByRole("button", { name: /Nadia Benali/ }).click();
  await press("Remettre la commande");
  await page.getByText("Panier vide").waitFor();
  await go("#/");
  const name = page.getByRole("article").filter({ hasText: "À régler" }).getByText("Nadia Benali");
  await name.waitFor();
  expect(await name.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
});
