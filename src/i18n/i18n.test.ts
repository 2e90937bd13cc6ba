import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";

/** The modules read their storage when they load, as at a start of the till. */
async function startWith(stored: Record<string, string> = {}) {
  vi.resetModules();
  localStorage.clear();
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  const texts = await import("@/i18n");
  await texts.i18n.ready();
  return texts;
}

beforeEach(() =>
  vi.doMock("./en", () => ({
    englishTexts: {
      "fr-FR": "en-GB",
      "Prix €": "Price €",
      "Format de l'heure : 24h.": "Time format: 24h.",
      "{{n}} art.": "{{n}} {{n|item|items}}",
      "{{n}} jour": "{{n}} day",
      "{{n}} jours": "{{n}} days",
      " (en pause)": " (paused)",
      "{{p0}} article{{p1}} supprime{{p1}}": "{{p0}} items deleted",
    },
  })),
);
afterEach(() => vi.doUnmock("./en"));

describe("texts", () => {
  it("are English only in English, whole and exact", async () => {
    const { tr, trPlural, dateLocale, i18n } = await startWith();
    expect([tr("Prix €"), dateLocale(), document.documentElement.dir]).toEqual(["Prix €", "fr-FR", "ltr"]);
    await i18n.changeLanguage("en");
    expect(tr("Format de l'heure : 24h.")).toBe("Time format: 24h.");
    expect(tr(" (en pause)")).toBe(" (paused)");
    expect(tr("{{p0}} article{{p1}} supprime{{p1}}", { p0: 2, p1: "s" })).toBe("2 items deleted");
    expect(tr("Texte sans anglais : {{p0}}", { p0: "<b>" })).toBe("Texte sans anglais : <b>");
    expect([0, 1, -1, 0.5, 1.5, 2].map((n) => trPlural(n, "{{n}} jour", "{{n}} jours"))).toEqual([
      "0 days",
      "1 day",
      "-1 day",
      "0.5 days",
      "1.5 days",
      "2 days",
    ]);
    expect(dateLocale()).toBe("en-GB");
    await i18n.changeLanguage("ar");
    expect([tr("Prix €"), dateLocale(), document.documentElement.dir]).toEqual(["Prix €", "fr-FR", "rtl"]);
    expect([0, 1.5].map((n) => trPlural(n, "{{n}} jour", "{{n}} jours"))).toEqual(["0 jour", "1.5 jours"]);
    await i18n.changeLanguage("es");
    expect(document.documentElement.dir).toBe("ltr");
  });

  it("keep the last language chosen, whichever is ready first", async () => {
    const { i18n } = await startWith();
    const heard: string[] = [];
    i18n.onLanguageChanged((code) => heard.push(code));
    await Promise.all([i18n.changeLanguage("en"), i18n.changeLanguage("es")]);
    expect([i18n.language, heard, localStorage.getItem("caisse-language")]).toEqual(["es", ["es"], "es"]);
  });

  it("show the restaurant's currency sign, in values too", async () => {
    const { tr, setCurrency, i18n } = await startWith({ "caisse-currency": "USD" });
    expect(tr("Prix €")).toBe("Prix $");
    expect(tr("Total : {{p0}}", { p0: "3 €" })).toBe("Total : 3 $");
    setCurrency("GBP");
    await i18n.changeLanguage("en");
    expect(tr("Prix €")).toBe("Price £");
    setCurrency("XXX");
    expect([tr("Prix €"), localStorage.getItem("caisse-currency")]).toEqual(["Price €", "EUR"]);
  });

  it("put the right word beside a number where French writes one and many alike", async () => {
    const { tr } = await startWith({ "caisse-language": "en" });
    expect([0, 1, 2].map((n) => tr("{{n}} art.", { n }))).toEqual(["0 items", "1 item", "2 items"]);
  });

  it("by key exist in all four languages", async () => {
    const { i18n } = await startWith({ "caisse-language": "ar" });
    const { keyedText } = await import("./keyed");
    expect([keyedText("settings.dark"), document.documentElement.dir]).toEqual(["داكن", "rtl"]);
    await i18n.changeLanguage("es");
    expect(keyedText("settings.system")).toBe("Sistema");
    await i18n.changeLanguage("de");
    expect(keyedText("settings.light")).toBe("Clair");
  });
});

it("finds a language by its tag", async () => {
  const { getLanguage } = await startWith();
  expect(["en-US", "es-ES", "de", "", undefined, null].map((tag) => getLanguage(tag).code)).toEqual([
    "en",
    "es",
    "fr",
    "fr",
    "fr",
    "fr",
  ]);
});

describe("money", () => {
  it.each([
    [12.5, {}, "12,50 €"],
    [12.5, { compact: true }, "12,50€"],
    [1234.5, {}, "1 234,50 €"],
    [-3, {}, "-3,00 €"],
    [-0.001, {}, "-0,00 €"],
    [0, { sign: "always" }, "+0,00 €"],
    [0, { sign: "exceptZero" }, "0,00 €"],
    [12.5, { currency: "USD" }, "$12.50"],
    ["12.5", {}, "12,50 €"],
    ["12,5", {}, "0,00 €"],
    ["", {}, "0,00 €"],
    [undefined, {}, "0,00 €"],
    [Infinity, {}, "0,00 €"],
  ] as const)("writes %s %o as %s", async (value, options, text) => {
    const { formatMoney } = await startWith();
    expect(formatMoney(value, options)).toBe(text);
  });

  it("writes euros exactly as the browser does", async () => {
    const { formatMoney } = await startWith();
    const browser = new Intl.NumberFormat("fr-FR", { style: "currency", currency: "EUR" });

    for (const amount of [
      0,
      -0,
      0.01,
      -0.05,
      0.1 + 0.2,
      1.005,
      2.675,
      999.99,
      999.995,
      1000,
      -1234.5,
      1234567.89,
      999999999.99,
      1e9,
      1e21,
    ]) {
      expect(formatMoney(amount)).toBe(browser.format(amount).replace(/\s/g, " "));
    }
  });
});

describe("a package's own translator", () => {
  it("works alone, then speaks through the application", async () => {
    await startWith();
    const { createPackageTranslator } = await import("./packageTranslator");
    const own = createPackageTranslator();
    expect(own.tr("{{p0}} article{{p1}}", { p0: 2 })).toBe("2 article");
    expect(own.tr("{{p0}} article{{p1}}")).toBe("{{p0}} article{{p1}}");
    expect([own.trPlural(2, "{{n}} jour", "{{n}} jours"), own.currencySymbol(), own.dateLocale()]).toEqual([
      "2 jours",
      "€",
      "fr-FR",
    ]);
    let symbol = "$";
    own.setTranslator((text) => `«${text}»`);
    own.setCurrencyProvider(() => symbol);
    expect([own.tr("Menu"), own.currencySymbol()]).toEqual(["«Menu»", "$"]);
    symbol = "£";
    expect(own.currencySymbol()).toBe("£");
    const { customerTranslate } = await import("@/customers/i18n");
    expect(customerTranslate("Menu")).toBe("Menu");
  });
});
