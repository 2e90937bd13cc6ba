import { gzipSync } from "node:zlib";
import type { BrowserContext, Page, Response } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { COMPTOIR, demoPassword } from "../server/demo/signIn";
import { englishTexts } from "../src/i18n/en";
import { keptOnDevice, openCash, openTill, scan, signIn, startTill, type Till, unlock, watchErrors } from "./harness";

const [CLAIRE] = COMPTOIR.members;
if (!CLAIRE) throw new Error("The demo restaurant has no owner");

let till: Till;
let isInMaintenance = false;
beforeAll(async () => {
  till = await startTill({
    demo: "quick",
    extend: (app) =>
      void app.addHook("onRequest", async (_request, reply) => {
        if (isInMaintenance) return reply.type("text/html").send("<!doctype html><h1>Maintenance</h1>");
      }),
  });
});
afterAll(() => till.close());
// A till left open goes on drawing and asking its server, and slows the next ones down.
beforeEach(async () => {
  for (const device of till.browser.contexts()) await device.close();
});

const coldStart = async (device?: Parameters<Till["newDevice"]>[0]) => {
  const page = await (await till.newDevice(device)).newPage();
  await page.goto(till.server.url);
  return page;
};

describe("from a cold start to the inner pages", () => {
  it("with fingers only", async () => {
    const page = await coldStart({ hasTouch: true, viewport: { width: 1024, height: 768 } });
    const errors = watchErrors(page);

    // The system's keyboard types into whatever has the focus.
    const fill = async (label: string, text: string) => {
      await page.getByLabel(label, { exact: true }).first().tap();
      await page.locator("[data-keyboard-editor]").waitFor();
      await page.waitForFunction(() => document.activeElement?.hasAttribute("data-keyboard-editor"));
      await page.keyboard.insertText(text);
      await page.getByRole("button", { name: "Terminer" }).tap();
    };

    await fill("Email", CLAIRE.email);
    await fill("Mot de passe", demoPassword());
    await page.getByRole("button", { name: "Se connecter" }).tap();
    await page.getByRole("button", { name: "Claire" }).first().tap();
    for (const digit of CLAIRE.pin) await page.getByRole("button", { name: digit, exact: true }).tap();
    const opening = page.getByRole("dialog", { name: "Ouverture de caisse" });
    await opening.getByRole("button", { name: "100 €" }).tap();
    await opening.getByRole("button", { name: /^Ouvrir la caisse — 100,00/ }).tap();
    await opening.waitFor({ state: "detached" });
    await page.getByRole("button", { name: "Plus", exact: true }).tap();
    await page.getByRole("heading", { name: "Modules" }).waitFor();
    // The only one without the navigation bar.
    await page.getByRole("button", { name: "Borne" }).tap();
    await page.getByRole("link", { name: "Retour" }).tap();
    await page.getByRole("heading", { name: "Modules" }).waitFor();
    expect(errors.filter((error) => !error.includes("404"))).toEqual([]);
  });

  it("with a physical keyboard only", async () => {
    const page = await coldStart();
    const { keyboard } = page;

    const focusOn = async (name: RegExp) => {
      for (let step = 0; step < 40; step += 1) {
        await keyboard.press("Tab");
        // Past the last control the page itself has the focus, and its text holds every name.
        const focused = await page.evaluate(() => {
          const { activeElement: element } = document;

          return element && element !== document.body
            ? `${element.getAttribute("aria-label") ?? ""} ${element.textContent}`
            : "";
        });

        if (name.test(focused)) return;
      }

      throw new Error(`Tab never reaches ${String(name)}`);
    };

    await page.getByLabel("Email").waitFor();
    await keyboard.type(CLAIRE.email);
    await keyboard.press("Tab");
    await keyboard.type(demoPassword());
    await keyboard.press("Enter");
    await page.getByRole("button", { name: "Claire" }).first().waitFor();
    await focusOn(/Claire/);
    await keyboard.press("Enter");
    await page.getByText("Tapez votre code PIN", { exact: true }).waitFor();
    expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Code PIN");
    await keyboard.type(CLAIRE.pin);
    const opening = page.getByRole("dialog", { name: "Ouverture de caisse" });
    await opening.waitFor();
    // Nobody has put that much into the drawer: it was a scanner, and its Enter opens nothing.
    await scan(page, "3017620422003");
    await keyboard.type("120,5");
    await opening.getByRole("button", { name: /120,50/ }).waitFor();
    await focusOn(/120,50/);
    await keyboard.press("Enter");
    await opening.waitFor({ state: "detached" });
    await focusOn(/Plus/);
    await keyboard.press("Enter");
    await page.getByRole("heading", { name: "Modules" }).waitFor();
  });

  it("past the header, straight to what a page is about", async () => {
    const page = await openTill(till);
    const focused = () => page.evaluate(() => (document.activeElement as HTMLElement | null)?.innerText ?? "");
    const firstDish = page.locator("main .tile > button").first();
    await page.reload();
    await firstDish.waitFor();
    await page.keyboard.press("Tab");
    expect(await focused()).toBe("Aller au contenu");
    // The Enter that ends a scan is not that of a hand.
    await scan(page, "3017620422003");
    expect(await focused()).toBe("Aller au contenu");
    // No hand is there as fast as the end of a scan.
    await page.waitForTimeout(300);
    await page.keyboard.press("Enter");
    await page.keyboard.press("Tab");
    expect(await focused()).toBe(await firstDish.innerText());
    await page.keyboard.press("Enter");
    await page.keyboard.press("F12");
    await page.getByRole("dialog").waitFor();
  });

  it("with the till's own keyboard only", async () => {
    const page = await coldStart();
    await page.getByRole("button", { name: "Afficher le clavier a l'ecran" }).click();
    const keys = page.getByRole("group", { name: "Clavier a l'ecran" });
    const press = (name: string) => keys.getByRole("button", { name, exact: true }).click();

    const type = async (text: string) => {
      for (const character of text) {
        const isLetter = /[a-z]/.test(character);
        const [shown, other] = isLetter ? (["?123", "ABC"] as const) : (["ABC", "?123"] as const);
        if ((await keys.getByRole("button", { name: shown, exact: true }).count()) === 0) await press(other);
        await press(character);
      }
    };

    await page.getByLabel("Email").click();
    await type(CLAIRE.email);
    await page.getByLabel("Mot de passe", { exact: true }).click();
    await type(demoPassword());
    await press("Masquer le clavier");
    await page.getByRole("button", { name: "Se connecter" }).click();
    await unlock(page, CLAIRE);
    await openCash(page);
  });
});

describe("without a network", () => {
  const goOffline = async (device: BrowserContext, isOffline = true) => device.setOffline(isOffline);

  it("opens after one visit, and sells before it has seen its server", async () => {
    const device = await till.newDevice();
    const page = await device.newPage();
    await page.goto(till.server.url);
    await signIn(page);
    await unlock(page, CLAIRE);
    await keptOnDevice(page);
    await page.getByRole("dialog", { name: "Ouverture de caisse" }).waitFor();

    await goOffline(device);
    await page.reload();
    await page.getByRole("banner").first().waitFor();
    await page.getByText("Hors ligne").waitFor();
    await page.waitForTimeout(500);
    expect(await page.getByRole("dialog").count()).toBe(0);

    await goOffline(device, false);
    await openCash(page, 200);
  });

  it("opens although its provider answers with a page about its maintenance", async () => {
    const page = await coldStart();
    await signIn(page);
    await unlock(page, CLAIRE);
    await keptOnDevice(page);
    isInMaintenance = true;

    try {
      for (let opening = 0; opening < 2; opening += 1) {
        await page.reload();
        await page.getByRole("banner").first().waitFor();
      }
    } finally {
      isInMaintenance = false;
    }
  });

  it("keeps a page that cannot be loaded to its own place", async () => {
    // The worker would have the page: a tablet on plain HTTP has none.
    const device = await till.newDevice({ serviceWorkers: "block" });
    const page = await device.newPage();
    await page.route(/AboutPage/, (route) => route.abort());
    await page.goto(till.server.url);
    await signIn(page);
    await unlock(page, CLAIRE);
    await page.goto(`${till.server.url}#/about`);
    const retry = page.getByRole("button", { name: "Reessayer" });
    await retry.waitFor();
    expect(await page.getByRole("banner").first().isVisible()).toBe(true);
    await page.unroute(/AboutPage/);
    await retry.click();
    await page.getByText("Logiciels libres utilises").waitFor();
  });
});

it("hands the till over, and shows a customer's screen nothing of the staff", async () => {
  const page = await openTill(till);
  await page.getByRole("button", { name: "Deconnexion" }).click();
  await page.getByText("Qui est à la caisse ?").waitFor();
  await page.reload();
  await page.getByText("Qui est à la caisse ?").waitFor();
  const calls: string[] = [];
  const screen = await page.context().newPage();
  screen.on("request", (request) => calls.push(request.url()));
  await screen.goto(`${till.server.url}#/display`);
  await screen.waitForTimeout(1000);
  expect(calls.filter((url) => /\/(health|formulas|sales-rules|handoffs|me)$/.test(url))).toEqual([]);
  expect(await screen.getByRole("button", { name: "Afficher le clavier a l'ecran" }).count()).toBe(0);
});

it("records cash taken out of the drawer", async () => {
  const page = await openTill(till);
  await page.getByRole("button", { name: "Mouvement" }).click();
  const dialog = page.getByRole("dialog", { name: "Mouvements de caisse" });
  await dialog.getByRole("button", { name: "Fournitures" }).click();
  const amount = dialog.getByLabel("Montant");
  // The comma of a French keyboard, in a browser that counts with points.
  await amount.pressSequentially("12,5");
  expect(await amount.inputValue()).toBe("12.5");
  await amount.fill("");
  await page.getByRole("button", { name: "Afficher le clavier a l'ecran" }).click();
  const keys = page.getByRole("group", { name: "Clavier a l'ecran" });
  await amount.click();
  for (const name of ["1", "2", "?123", ",", "7", "Effacer", "5", "Masquer le clavier"])
    await keys.getByRole("button", { name, exact: true }).click();
  await dialog.getByLabel("Note").fill("serviettes");
  await dialog.getByRole("button", { name: "Enregistrer · sortie de caisse" }).click();
  await page.getByText("-12,50 € retire du fond").waitFor();
  expect(await dialog.getByRole("listitem").allInnerTexts()).toEqual([
    expect.stringMatching(/Fournitures — serviettes\s+-12\.50€/),
  ]);
});

it("meets no French on a walk through its screens in English", async () => {
  const device = await till.newDevice();
  await device.addInitScript(() => localStorage.setItem("caisse-language", "en"));
  const page = await device.newPage();
  const english = new Set(Object.values(englishTexts));
  const french: string[] = [];

  const read = async () => {
    const texts = await page.evaluate(() => {
      const named = [...document.querySelectorAll("[aria-label], [title], [placeholder]")].flatMap((element) =>
        ["aria-label", "title", "placeholder"].map((name) => element.getAttribute(name)),
      );

      return [...document.body.innerText.split("\n"), ...named];
    });

    // Only what the till itself says in French: the names of dishes and people are data.
    french.push(
      ...texts.filter((text): text is string =>
        Boolean(text && Object.hasOwn(englishTexts, text) && englishTexts[text] !== text && !english.has(text)),
      ),
    );
  };

  const press = (name: string | RegExp) => page.getByRole("button", { name }).first().click();

  await page.goto(till.server.url);
  await page.getByLabel("Email").fill(CLAIRE.email);
  await read();
  await page.getByLabel("Password", { exact: true }).fill(demoPassword());
  await press("Sign in");
  await page.getByText("Who is at the register?").waitFor();
  await read();
  await press("Claire");
  await read();
  for (const digit of CLAIRE.pin) await press(digit);
  await page.getByRole("dialog", { name: "Open the register" }).waitFor();
  await read();
  await press(/^150 €/);
  await press(/^Open the register — /);
  await page.getByRole("dialog").waitFor({ state: "detached" });

  for (const [path, heading] of [
    ["manual", "Cart"],
    ["more", "Modules"],
    ["help", "Help"],
    ["about", "About"],
    ["sales", "Sales"],
    ["cash-reports", "Official Z reports"],
  ] as const) {
    await page.goto(`${till.server.url}#/${path}`);
    await page.getByRole("main").getByText(heading).first().waitFor();
    await read();
  }

  for (const picker of await page.locator("main [aria-haspopup=dialog]").all()) {
    await picker.click();
    await read();
    await page.keyboard.press("Escape");
  }

  expect(french).toEqual([]);
});

describe("the header, however much there is to say", () => {
  const WIDTHS = [390, 768, 1024, 1280];
  const update = {
    updateAvailable: true,
    allowed: true,
    version: "12.10.100",
    downloadUrl: "https://varno.example",
    mandatory: false,
  };
  /** A sale of another restaurant waits for its own: nothing sends it off while we look. */
  const sale = {
    id: "offline-1",
    payload: { restaurantId: "elsewhere", items: [] },
    paymentMethod: "CASH",
    createdAt: "2026-01-05T12:00:00Z",
  };

  /** The controls of the header that something else covers. What its strip has scrolled away is not covered. */
  const coveredControls = (page: Page) =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>("header button")].flatMap((button) => {
        const box = button.getBoundingClientRect();
        const strip = button.closest("[data-strip]")?.getBoundingClientRect();
        const x = box.left + box.width / 2;
        if (box.width === 0 || (strip && (box.left < strip.left - 2 || box.right > strip.right + 2))) return [];

        const top = document.elementFromPoint(x, box.top + box.height / 2);
        return button.contains(top) ? [] : [button.title];
      }),
    );

  it.each([
    ["fr", ["Sur place", "Livraison", "Mouvement", "Cloture", "Deconnexion"]],
    ["en", ["Dine-in", "Delivery", "Movement", "Closing", "Sign out"]],
    ["ar", ["Sur place", "Livraison", "Mouvement", "Cloture", "Deconnexion"]],
  ])("keeps its controls in sight and apart in %s", async (language, controls) => {
    const page = await openTill(till, CLAIRE, { serviceWorkers: "block" });
    await page.route("**/api/admin/app-update/check*", (route) => route.fulfill({ json: update }));
    await page.route("**/api/admin/tpe/status*", (route) =>
      route.fulfill({ json: { data: { provider: "sumup", displayName: "SumUp", connected: false } } }),
    );
    await page.evaluate(
      ([code, queue]) => {
        localStorage.setItem("caisse-language", code);
        localStorage.setItem("caisse_offline_queue", queue);
        localStorage.setItem("caisse_training_mode", "true");
      },
      [language, JSON.stringify([sale])] as const,
    );
    await page.reload();
    const header = page.getByRole("banner").first();
    await header.getByTitle(/12\.10\.100/).waitFor();
    await header.getByTitle(language === "en" ? "Payment terminal down" : "TPE HS").waitFor();

    const look = async () => {
      for (const width of WIDTHS) {
        await page.setViewportSize({ width, height: 800 });

        for (const name of controls) {
          const control = header.getByRole("button", { name });
          await expect
            .poll(
              () =>
                control.evaluate((element) => {
                  const box = element.getBoundingClientRect();

                  return element.contains(
                    document.elementFromPoint(box.left + box.width / 2, box.top + box.height / 2),
                  );
                }),
              { message: `${name} at ${width}` },
            )
            .toBe(true);
        }

        expect([width, await coveredControls(page)]).toEqual([width, []]);
      }
    };

    await look();
    await page.context().setOffline(true);
    await header
      .getByText(language === "en" ? "Offline" : "Hors ligne", { exact: true })
      .waitFor({ state: "attached" });
    await look();
  });
});

it("loads within its budget before the sign-in screen", async () => {
  const page = await (await till.newDevice({ serviceWorkers: "block" })).newPage();
  // Bodies are read at the end, and only those that count: others may still be on their way when the page closes.
  const scripts = new Map<string, Response>();
  page.on("response", (response) => {
    if (response.url().endsWith(".js")) scripts.set(response.url(), response);
  });
  // What the sign-in screen asks for once it is there comes too late to delay it.
  await page.addInitScript(() => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector("input[type=email]")) return;
      observer.disconnect();
      performance.mark("sign-in shown");
    }).observe(document, { childList: true, subtree: true });
  });
  await page.goto(till.server.url);
  await page.getByLabel("Email").waitFor();
  const needed = await page.evaluate(() => {
    const shownAt = performance.getEntriesByName("sign-in shown")[0]?.startTime ?? 0;

    return performance
      .getEntriesByType("resource")
      .filter((entry) => entry.startTime < shownAt)
      .map((entry) => entry.name);
  });
  const total = (
    await Promise.all(needed.map(async (url) => gzipSync((await scripts.get(url)?.body()) ?? "").length))
  ).reduce((sum, size) => sum + size, 0);

  expect(total).toBeGreaterThan(50_000);
  expect(total).toBeLessThan(180_000);
});
