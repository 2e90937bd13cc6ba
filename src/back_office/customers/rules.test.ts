import { describe, expect, it } from "vitest";
import type { CustomerOrder } from "@/customers/records";
import { countSmsSegments, validateCampaignDraft, CAMPAIGN_FORM_DEFAULTS } from "./campaigns/campaigns";
import { buildCustomerGroupPayload, describeGroupScope, filterProductGroups, NEW_GROUP } from "./groups/groupForm";
import { cashbackProgress, pointsToCashback } from "./list/cashback";
import { customerSegment } from "./list/segments";
import { validateLoyaltyAdjustment } from "./loyalty/adjustment";
import { listProductGroups } from "./productGroups";
import { buildCustomerPreview } from "./program/customerPreview";
import {
  buildLoyaltySettingsInput,
  type LoyaltyForm,
  needsModeChangeConfirm,
  newRewardRow,
  parseCashbackPercent,
  prepareLoyaltySave,
  rebaseForm,
  toLoyaltyForm,
  validateLoyaltyRewards,
} from "./program/loyaltyForm";
import { normalizeLoyaltySettings } from "./program/loyaltySettings";
import { describeBalanceReset, describeConversionPreview, describeConversionResult } from "./program/loyaltyTexts";
import {
  describeCashbackExample,
  listRewardProducts,
  suggestRewardCost,
  suggestRewards,
} from "./program/rewardSuggestions";
import { customerPayload, toCustomerForm } from "./record/customerForm";
import { computeCustomerOrderStats, customerOrderState, lastVisitText } from "./record/orderStats";
import { stampsProgress } from "./record/stampsProgress";

const product = (id: string, price = 5) => ({ id, name: id, price });
const tarts = { id: "tarts", name: "Tartes", products: [product("citron", 7)] };
const catalogue = [
  { id: "sweets", name: "Desserts", products: [product("fondant", 8)], children: [tarts] },
  // As the server lists them: subcategories stand on their own too.
  tarts,
  { id: "pizza", name: "Pizzas", products: [product("reine", 12)] },
];

describe("a customer group", () => {
  it.each([
    ["12,5", 12.5],
    ["100", 100],
    ["100,01", null],
    ["0", null],
    ["", null],
    ["10 %", 10],
    ["8;5", null],
    ["1,5,5", null],
    ["0,001", null],
  ])("takes %j off as %j percent", (percent, expected) => {
    const check = buildCustomerGroupPayload({ ...NEW_GROUP, name: " Police ", percent });
    expect(check.isValid ? [check.input.name, check.input.discountPercent] : null).toEqual(
      expected === null ? null : ["Police", expected],
    );
  });

  it("is for the whole menu, or for something", () => {
    const chosen = { ...NEW_GROUP, name: "VTC", productIds: ["reine"] };
    expect(buildCustomerGroupPayload(chosen)).toMatchObject({ input: { productIds: [] } });
    expect(buildCustomerGroupPayload({ ...chosen, scope: "SELECTION" })).toMatchObject({
      input: { productIds: ["reine"], categoryIds: [] },
    });
    expect(buildCustomerGroupPayload({ ...chosen, scope: "SELECTION", productIds: [] }).isValid).toBe(false);
    expect(describeGroupScope({ scope: "SELECTION", categoryIds: ["a", "b"], productIds: ["c"] })).toBe(
      "2 categorie(s) + 1 produit(s)",
    );
  });

  it("is offered each category once, and finds by category or product", () => {
    const groups = listProductGroups(catalogue);
    expect(groups.map(({ name }) => name)).toEqual(["Desserts", "Desserts › Tartes", "Pizzas"]);
    expect(filterProductGroups(groups, "PIZZ")).toEqual([{ id: "pizza", name: "Pizzas", products: [] }]);
    expect(filterProductGroups(groups, "fond").map(({ id }) => id)).toEqual(["sweets"]);
  });
});

describe("a correction of a balance", () => {
  it.each([
    ["+50", 50],
    ["-20", -20],
    ["1 000", 1000],
    ["100000", 100_000],
    ["100001", null],
    ["0", null],
    ["-0", null],
    ["2.5", null],
    ["abc", null],
    ["-31", null],
    ["-30", -30],
  ])("reads %j as %j", (points, expected) => {
    const check = validateLoyaltyAdjustment({ points, reason: " ok! " }, 30);
    expect(check.isValid ? check : null).toEqual(
      expected === null ? null : { isValid: true, points: expected, reason: "ok!" },
    );
  });
  it("wants a reason", () =>
    expect(validateLoyaltyAdjustment({ points: "5", reason: " ab " }, 30).isValid).toBe(false));
});

describe("the loyalty program", () => {
  const settings = (raw: object = {}) =>
    normalizeLoyaltySettings({ enabled: true, mode: "POINTS", pointsPerEuro: 1, eurosPer100: 5, ...raw });
  const form = (changes: Partial<LoyaltyForm> = {}, raw: object = {}) => ({
    ...toLoyaltyForm(settings(raw)),
    ...changes,
  });

  it("reads what a server leaves out", () => {
    expect(
      normalizeLoyaltySettings({ pointsPerEuro: 2, eurosPer100: 2.5, mode: "?", kioskRedeem: "true" }),
    ).toMatchObject({ cashbackPercent: 5, mode: "POINTS", kioskRedeem: false, enabled: false, rewards: [] });
  });

  it("proposes 5 % after a program of rewards, and one point for an euro after cashback", () => {
    expect(form({}, { mode: "REWARDS", pointsPerEuro: 10 })).toMatchObject({ cashback: "5", pointsPerEuro: "10" });
    expect(form({}, { pointsPerEuro: 3 })).toMatchObject({ cashback: "15", cashbackCustom: true, pointsPerEuro: "1" });
  });

  it.each([
    ["2,5", 2.5],
    ["0,45", null],
    ["50,04", null],
    ["49,96", 50],
    ["", null],
    ["10 %", 10],
    ["8;5", null],
    ["1,5,5", null],
  ])("reads %j as %j percent", (cashback, expected) => expect(parseCashbackPercent({ cashback })).toBe(expected));

  it("sends the values of its own kind, and can always be switched off", () => {
    expect(buildLoyaltySettingsInput(form(), settings())).not.toHaveProperty("value.cashbackPercent");
    expect(buildLoyaltySettingsInput(form(), settings({ mode: "STAMPS" }))).toHaveProperty("value.cashbackPercent", 5);
    const stamps = form({ mode: "STAMPS", collectPhone: true });
    expect(prepareLoyaltySave(stamps, settings())).toEqual({
      isValid: false,
      message: "Choisissez le produit offert.",
    });
    expect(prepareLoyaltySave({ ...stamps, enabled: false }, settings())).toEqual({
      isValid: true,
      value: { enabled: false, collectPhone: true },
    });
  });

  it("checks rewards one after the other", () => {
    const rows = (...pairs: Array<[string, string]>) => pairs.map(([id, cost]) => newRewardRow(id, cost));
    const saved = [{ productId: "gone", name: "Ancien", pointsCost: 5, available: false }];
    expect(validateLoyaltyRewards(rows(["a", "10"], ["", ""], ["b", "007"]), saved)).toEqual({
      isValid: true,
      value: [
        { productId: "a", pointsCost: 10 },
        { productId: "b", pointsCost: 7 },
      ],
    });

    for (const wrong of [
      rows(),
      rows(["a", "0"]),
      rows(["a", "100001"]),
      // A thousand points, and not one.
      rows(["a", "1.000"]),
      rows(["", "5"]),
      rows(["a", "5"], ["a", "6"]),
      rows(["gone", "5"]),
      Array.from({ length: 9 }, (_, id) => newRewardRow(`${id}`, "5")),
    ]) {
      expect(validateLoyaltyRewards(wrong, saved).isValid).toBe(false);
    }
  });

  it("asks before stamps and points replace each other", () => {
    const asks = (from: string, to: LoyaltyForm["mode"], accountsWithBalance = 3) =>
      needsModeChangeConfirm({ mode: to }, settings({ mode: from, accountsWithBalance }));

    expect([
      asks("POINTS", "REWARDS"),
      asks("REWARDS", "STAMPS"),
      asks("STAMPS", "POINTS"),
      asks("STAMPS", "POINTS", 0),
      asks("STAMPS", "STAMPS"),
    ]).toEqual([false, true, true, false, false]);
    expect(describeBalanceReset(3, "STAMPS")).toBe(
      "3 clients ont encore des points. Passer aux visites remettra leurs soldes à zéro.",
    );
    expect(describeBalanceReset(1, "POINTS")).toBe(
      "1 client a encore des tampons. Passer à la cagnotte remettra leurs soldes à zéro.",
    );
  });

  it("keeps what was typed while a save was on its way", () => {
    const sent = form({ cashback: "10" });
    const after = rebaseForm(settings({ cashbackPercent: 10 }), sent, { ...sent, expiryMonths: 12 });
    expect(after).toMatchObject({ cashback: "10", expiryMonths: 12 });
  });

  it("says what a conversion brings", () => {
    const result = { orders: 12_000, customers: 45, points: 1, newAccounts: 12, truncated: false };
    expect(describeConversionPreview(result, "STAMPS")).toBe(
      "12\u00a0000 commandes de 45 clients → 1 tampon (12 nouveaux comptes)",
    );
    expect(describeConversionResult({ ...result, customers: 1 }, "POINTS")).toBe(
      "Conversion terminée : 1 point crédité à 1 client.",
    );
    expect(describeConversionResult({ ...result, orders: 0 }, "POINTS")).toContain("déjà converti");
  });

  it.each([
    [10, "10 € dépensés = 1 € offert"],
    [3, "100 € dépensés = 3 € offert"],
    [7.5, "20 € dépensés = 1,50 € offert"],
    [0.5, "100 € dépensés = 0,50 € offert"],
  ])("explains %d %%", (percent, text) => expect(describeCashbackExample(percent)).toBe(text));

  it("suggests rewards from the menu", () => {
    expect([4.5, 12, 0.2, 27].map((price) => suggestRewardCost(price, 1))).toEqual([50, 100, 10, 250]);
    const products = listRewardProducts([
      ...listProductGroups(catalogue),
      { id: "again", name: "", products: [product("reine")] },
    ]);

    expect(products.map(({ id }) => id)).toEqual(["fondant", "citron", "reine"]);
    expect(
      suggestRewards([...products, product("offert", 0), product("eau", 1), product("vin", 30)], 1).map(
        ({ productId }) => productId,
      ),
    ).toEqual(["eau", "fondant", "vin"]);
    expect(suggestRewards([product("seul")], 1)).toHaveLength(1);
  });

  const example = {
    mode: "POINTS" as const,
    cashbackPercent: 5,
    stampsRequired: 10,
    pointsPerEuro: 1,
    rewardName: "Café",
    rewardCost: 100,
  };

  it.each([
    [{ mode: "STAMPS" as const }, "5 / 10 visites", "Encore 5 visites avant Café", 50],
    [
      { mode: "STAMPS" as const, stampsRequired: 3, rewardName: null },
      "2 / 3 visites",
      "Encore 1 visite avant le produit offert",
      67,
    ],
    [{ mode: "REWARDS" as const }, "60 pts", "Encore 40 pts avant Café", 60],
    [{ mode: "REWARDS" as const, pointsPerEuro: 2 }, "120 pts", "Café est disponible", 100],
    [{}, "3,00 €", "Encore 1,00 € avant le prochain euro offert", 67],
    [{ cashbackPercent: 2.5 }, "1,50 €", "Encore 0,50 € avant le prochain euro offert", 75],
    [{ cashbackPercent: 0 }, "0,00 €", "Encore 1,00 € avant le prochain euro offert", 0],
  ])("shows the customer of %j", (input, headline, progressText, percent) => {
    const preview = buildCustomerPreview({ ...example, ...input });
    expect([preview.headline, preview.progressText, Math.round(preview.progress * 100)]).toEqual([
      headline,
      progressText,
      percent,
    ]);
  });
});

describe("a campaign", () => {
  // With accents outside the alphabet of text messages each of them holds less than half as much.
  it.each([
    ["", 0],
    ["a".repeat(160), 1],
    ["é".repeat(161), 2],
    ["a".repeat(1000), 7],
    ["€".repeat(80), 1],
    ["€".repeat(81), 2],
    [`ê${"a".repeat(69)}`, 1],
    [`ê${"a".repeat(70)}`, 2],
    [`’${"a".repeat(159)}`, 3],
  ])("is billed by its characters (%#)", (text, count) => expect(countSmsSegments(text)).toBe(count));

  it("names the first thing that is missing", () => {
    const draft = { ...CAMPAIGN_FORM_DEFAULTS, name: "Rentrée" };
    expect([validateCampaignDraft(draft, 3), validateCampaignDraft({ ...draft, channel: "SMS" }, 3)]).toEqual([
      "Ajoute un objet à l’e-mail.",
      "Écris le message.",
    ]);
    const ready = { ...draft, subject: "x", message: "x" };
    expect([validateCampaignDraft(ready, null), validateCampaignDraft(ready, 2)]).toEqual([null, null]);
    expect(validateCampaignDraft(ready, 0)).toContain("Aucun client");
  });
});

describe("a customer's record", () => {
  it("sorts by orders and counts balances as money", () => {
    expect([0, 1, 2, 3, 12].map((orderCount) => customerSegment({ orderCount }))).toEqual([
      "inactive",
      "new",
      "occasional",
      "regular",
      "regular",
    ]);
    expect([pointsToCashback(268, 2), pointsToCashback(-4, 2), pointsToCashback(null, 2)]).toEqual([5.36, 0, 0]);
    expect(cashbackProgress({ mode: "POINTS", points: 268, eurosPer100: 2, pointsPerEuro: 10 })).toEqual({
      balance: 5.36,
      fraction: 0.36,
      spendToNext: 3.2,
    });
    expect(cashbackProgress({ mode: "STAMPS", points: 2, eurosPer100: 2, pointsPerEuro: 1 })).toBeNull();
    expect([
      stampsProgress({ mode: "STAMPS", points: 23, stampsRequired: 10 }),
      stampsProgress({ mode: "STAMPS", points: 23, stampsRequired: 0 }),
    ]).toEqual([{ current: 3, required: 10, rewards: 2 }, null]);
  });

  it("knows the favourite dish and the last visit", () => {
    const now = Date.parse("2026-03-10T08:00:00Z");
    const order = (createdAt: string, productName: string, quantity: number) =>
      ({
        id: createdAt,
        orderNumber: "1",
        createdAt,
        total: 10,
        items: [{ productName, quantity, unitPrice: 1 }],
      }) satisfies CustomerOrder;
    const stats = computeCustomerOrderStats([order("?", "Soupe", 3), order("2026-03-09T02:00:00Z", "Tarte", 3)], now);
    expect(stats).toEqual({ averageBasket: 10, favoriteProduct: "Soupe", daysSinceLastOrder: 1 });
    const others = [
      { paymentStatus: "PENDING" },
      { paymentStatus: "PENDING", status: "CANCELLED" },
      { paymentStatus: "REFUNDED", status: "CANCELLED" },
    ];
    const paid = { ...order("2026-03-01T08:00:00Z", "Tarte", 1), paymentStatus: "SUCCEEDED", refundedAmount: 4 };
    expect(
      computeCustomerOrderStats(
        [...others.map((state) => ({ ...order("2026-03-10T07:00:00Z", "Soupe", 9), ...state })), paid],
        now,
      ),
    ).toEqual({ averageBasket: 6, favoriteProduct: "Tarte", daysSinceLastOrder: 9 });
    expect(computeCustomerOrderStats([], now)).toEqual({
      averageBasket: 0,
      favoriteProduct: null,
      daysSinceLastOrder: null,
    });
    expect([null, 0, 1, 4].map(lastVisitText)).toEqual(["Jamais commande", "Aujourd'hui", "Hier", "Il y a 4 jours"]);
  });

  it("calls an order paid only when the server says so", () => {
    const order = { id: "1", orderNumber: "1", createdAt: "", total: 72.9, items: [] } satisfies CustomerOrder;
    const told = [
      {},
      { paymentStatus: "SUCCEEDED" },
      { paymentStatus: "PENDING" },
      { status: "CANCELLED" },
      { status: "CANCELLED", paymentStatus: "REFUNDED" },
    ];

    expect(told.map((state) => customerOrderState({ ...order, ...state }))).toEqual([
      null,
      "paid",
      "unpaid",
      "cancelled",
      "refunded",
    ]);
  });

  it("sends only what was edited", () => {
    const before = toCustomerForm({
      name: "Léa",
      phone: "06 39 98 01 01",
      city: "Lyon",
      birthDate: "1990-05-01T00:00:00Z",
      allergens: ["lait"],
    } as Parameters<typeof toCustomerForm>[0]);

    expect(customerPayload({ ...before, phone: "  ", name: "Léa " })).toEqual({
      ...customerPayload(before),
      phone: null,
    });
    expect(customerPayload({ ...before, allergens: [], notes: " Terrasse " })).toEqual({
      ...customerPayload(before),
      allergens: [],
      notes: "Terrasse",
    });
  });
});
