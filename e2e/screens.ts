import axe from "axe-core";
import type { Locator, Page } from "playwright-core";
import { englishTexts } from "../src/i18n/en";

/** A screen that every check of all screens goes to. */
export interface Screen {
  name: string;
  /** What stands behind "#" in the address. */
  address: string;
  /** What is pressed there to reach it: a tab, a record, a dialog. */
  open?: (page: Page) => Promise<void>;
}

const escaped = (text: string) => text.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`);

/** A control by its French name, on a till that speaks any language. */
export function control(page: Page, role: "button" | "tab" | "radio" | "switch", french: string): Locator {
  const names = [french, englishTexts[french]].filter((name) => name !== undefined).map(escaped);
  const found = page.getByRole(role, { name: new RegExp(`^(${names.join("|")})`) });
  // A panel's own tabs come after those of its page.
  return role === "tab" ? found.last() : found.first();
}

/** Presses controls one after the other, each named in French. */
export const press =
  (...names: Array<[role: "button" | "tab" | "radio" | "switch", french: string]>) =>
  async (page: Page): Promise<void> => {
    for (const [role, french] of names) await control(page, role, french).click();
  };

const QUIET_MS = 250;

/** Resolves when what was loading is there and nothing has moved for a moment. */
const settled = (page: Page) =>
  page.evaluate(
    (quiet) =>
      new Promise<void>((resolve) => {
        const isLoading = () =>
          document.querySelector('main :is([aria-busy="true"], .animate-spin, .animate-pulse)') !== null;
        const end = Date.now() + 8000;
        let last = Date.now();
        const observer = new MutationObserver(() => {
          last = Date.now();
        });

        observer.observe(document.body, { subtree: true, childList: true, attributes: true });
        const timer = setInterval(() => {
          if (Date.now() < end && (isLoading() || Date.now() - last < quiet)) return;
          clearInterval(timer);
          observer.disconnect();
          resolve();
        }, 50);
      }),
    QUIET_MS,
  );

/** Goes there by way of another page, so that nothing of the screen before is left over. */
export async function visit(page: Page, { address, open }: Screen): Promise<void> {
  await page.evaluate(() => {
    window.location.hash = "#/about";
  });
  await page.getByRole("heading", { level: 1, name: new RegExp(`^(A propos|${englishTexts["A propos"]})$`) }).waitFor();
  await page.evaluate((hash) => {
    window.location.hash = hash;
  }, address);
  await settled(page);
  if (!open) return;

  await open(page);
  await settled(page);
}

/**
 * What somebody with poor sight, a screen reader or no mouse would stumble over on the screen that is shown, light and
 * dark.
 */
export async function findViolations(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in window))) {
    await page.evaluate(axe.source);
    await page.evaluate(() => {
      // The other theme's colours would arrive one element after the other.
      const still = new CSSStyleSheet();
      still.replaceSync("*, ::before, ::after { transition: none !important }");
      document.adoptedStyleSheets.push(still);
    });
  }

  return page.evaluate(async () => {
    const { axe: checker } = window as unknown as { axe: typeof axe };
    const everything: axe.RunOptions = {
      runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"],
      // A picker is named after its field, and described by the value that it shows.
      rules: { "label-content-name-mismatch": { enabled: false } },
    };
    const { classList } = document.documentElement;
    const own = await checker.run(document, everything);
    classList.toggle("dark");
    const other = await checker.run(document, { runOnly: ["color-contrast"] });
    classList.toggle("dark");

    return [...own.violations, ...other.violations]
      .filter(({ impact }) => impact === "serious" || impact === "critical")
      .flatMap(({ id, nodes }) =>
        nodes.map(({ html, any }) => `${id}: ${html.slice(0, 200)} ${any[0]?.message ?? ""}`),
      );
  });
}
