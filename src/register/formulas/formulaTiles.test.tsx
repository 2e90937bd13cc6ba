import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { flushSync } from "react-dom";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import type { Formula } from "@/pricing/formulaEngine";
import { formulasStore } from "@/pricing/formulasStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { type FormulaRecord, kinds } from "../../../server/model";
import { CartStore, cartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { formulaComposer } from "../lazyParts";
import { OptionsModal } from "../options/OptionsModal";
import { RegisterCatalog } from "../page/RegisterCatalog";
import { useProductPicker } from "../page/useProductPicker";
import { visibleFormulaTiles } from "./formulaPicks";

let backEnd: BackEnd;

const group = (name: string, productIds: string[], rules: Partial<FormulaRecord["groups"][number]> = {}) => ({
  role: "COMPONENT" as const,
  name,
  quantity: 1,
  categoryIds: [],
  productIds,
  ...rules,
});

const addFormula = (id: string, price: number, groups: FormulaRecord["groups"], categoryId = "enfants") => {
  const { formulas } = kinds(backEnd.context.store);
  const [pattern] = formulas.list(COMPTOIR.id).filter((formula) => formula.kind === "FIXED_PRICE");
  if (pattern) formulas.put(COMPTOIR.id, { ...pattern, id, name: id, price, groups, categoryId });
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  addFormula("Duo", 15, [
    group("Plat", ["plat-du-jour", "curry"]),
    group("À côté", ["frites", "legumes", "expresso"], { optional: true, quantity: 2, addOnPrice: 3 }),
    group("Café", ["the", "expresso"]),
  ]);
  addFormula("Sirops", 3, [group("Deux sirops", ["sirop-enfant"], { quantity: 2 })]);
  const [owner] = COMPTOIR.members;
  const { token, user } = await loginWithPassword("", owner?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  await formulasStore.getState().load();
  // The register fetches it before anybody needs it.
  await formulaComposer.load();
});
afterAll(() => backEnd.dispose());
beforeEach(() => {
  CartStore.getState().clear();
  serviceModeStore.getState().setMode("DINE_IN");
});
afterEach(cleanup);

/** The catalogue with the way into the cart, as the register has them. */
function Counter() {
  const { picked, addCatalogProduct, closePicker, confirmOptions } = useProductPicker();

  return (
    <>
      <RegisterCatalog
        onAddItem={addCatalogProduct}
        onShowItemInfo={() => undefined}
        onSelectCombo={() => undefined}
        isPicking={picked !== null}
      />
      {picked && (
        <OptionsModal
          item={picked.product}
          onClose={closePicker}
          onConfirm={(options, price) => confirmOptions(picked, options, price)}
        />
      )}
    </>
  );
}

async function open(formula: string) {
  const user = userEvent.setup();
  render(<Counter />);
  await user.type(await screen.findByPlaceholderText("Rechercher un article..."), formula);
  await user.click(await screen.findByRole("button", { name: `Formule ${formula}` }));
  const dialog = screen.getByRole("dialog", { name: `Formule ${formula}` });

  return {
    tap: async (...names: RegExp[]) => {
      for (const name of names) await user.click(within(dialog).getByRole("button", { name }));
    },
    choose: async (...names: RegExp[]) => {
      for (const name of names) await user.click(screen.getByRole("button", { name }));
    },
    add: () => within(dialog).getByRole<HTMLButtonElement>("button", { name: /^Ajouter au panier/ }),
  };
}

it("shows no find any more as soon as the search is emptied: a hand goes on to the categories", async () => {
  render(<Counter />);
  const search = await screen.findByPlaceholderText("Rechercher un article...");
  const found = () => screen.queryAllByRole("button", { name: /^(Formule Duo|Moules)/ }).length;

  for (const word of ["Duo", "Moules"]) {
    fireEvent.change(search, { target: { value: word } });
    expect(found()).toBe(1);
    act(() => {
      flushSync(() => screen.getByRole("button", { name: "Effacer la recherche" }).click());
      expect([found(), screen.queryAllByRole("button", { name: /^Desserts/ }).length]).toEqual([0, 1]);
    });
  }
});

it("charges what it shows, add-ons and takeaway prices included", async () => {
  serviceModeStore.getState().setMode("TAKEAWAY");
  const { tap, add } = await open("Duo");
  await tap(/^Curry/);
  // The optional group was passed over: it is reached from the side.
  await tap(/^Thé/, /^.*À côté/, /^Frites/);
  expect(add().disabled).toBe(true);
  await tap(/^Expresso/);
  const shown = add().textContent;
  await tap(/^Ajouter au panier/);
  expect(CartStore.getState().items.map(({ menuItemId, price }) => [menuItemId, price])).toEqual([
    ["curry", 13.9],
    ["frites", 4.5],
    ["expresso", 1.8],
    ["the", expect.any(Number)],
  ]);
  // The fries cost the add-on; the coffee costs less than that anyway.
  expect(cartTotals().total).toBe(19.8);
  expect(shown).toContain("19,80");
});

it("opens the options of each product in turn, also after one was given up", async () => {
  const { tap, choose, add } = await open("Sirops");
  await tap(/^Sirop à l'eau/, /^Sirop à l'eau/, /^Retirer un Sirop/);
  expect(add().disabled).toBe(true);
  await tap(/^Sirop à l'eau/, /^Ajouter au panier/);
  await choose(/^Retour/);
  await choose(/^Menthe/, /^Ajouter au panier/);
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(
    CartStore.getState().items.map(({ quantity, selectedOptions }) => [quantity, selectedOptions?.[0]?.name]),
  ).toEqual([[1, "Menthe"]]);
});

it("promises the price of a formula only with dishes that it takes: one on offer is outside", async () => {
  const { products } = kinds(backEnd.context.store);
  products.patch(COMPTOIR.id, "curry", { isPromo: true, promoPrice: 12 });
  addFormula("Curry seul", 11, [group("Plat", ["curry"])]);
  await formulasStore.getState().load();
  await catalogStore.getState().loadMenu();
  const { tap } = await open("Duo");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: /^Curry.*hors formule/ }).disabled).toBe(true);
  await tap(/^Retour/);
  const user = userEvent.setup();
  await user.clear(screen.getByPlaceholderText("Rechercher un article..."));
  await user.type(screen.getByPlaceholderText("Rechercher un article..."), "curry");
  expect((await screen.findByRole("button", { name: "Formule Curry seul" })).textContent).toContain("Indisponible");
  products.patch(COMPTOIR.id, "curry", { isPromo: false });
  kinds(backEnd.context.store).formulas.remove(COMPTOIR.id, "Curry seul");
  await Promise.all([formulasStore.getState().load(), catalogStore.getState().loadMenu()]);
});

describe("while a timed menu shows one dish of a category", () => {
  beforeAll(() => {
    const { menus } = kinds(backEnd.context.store);
    const [pattern] = menus.list(COMPTOIR.id);

    menus.put(COMPTOIR.id, {
      ...(pattern as NonNullable<typeof pattern>),
      id: "curry seul",
      name: "Curry",
      active: true,
      scheduleEnabled: true,
      scheduleFrom: "00:00",
      scheduleTo: "00:00",
      scheduleDays: [],
      categoryIds: [],
      overrides: [{ id: "o", productId: "curry", priceOverride: null, isVisible: true }],
    });
  });
  afterAll(() => kinds(backEnd.context.store).menus.remove(COMPTOIR.id, "curry seul"));

  it("offers the dish by its own category", async () => {
    addFormula("Assiette", 9, [group("Plat", [], { categoryIds: ["plats"] })]);
    await formulasStore.getState().load();
    const { tap, add } = await open("Assiette");
    await tap(/^Curry/);
    expect(add().textContent).toContain("9,00");
  });

  it("keeps the formulas of that category in sight, and no others", async () => {
    addFormula("Midi", 12, [group("Plat", ["curry"])], "plats");
    await formulasStore.getState().load();
    render(<Counter />);
    await screen.findByRole("button", { name: /^Curry de légumes/ });
    const tiles = screen.getAllByRole("button", { name: /^Formule/ }).map(({ textContent }) => textContent);
    expect(tiles).toEqual([expect.stringContaining("Midi"), expect.stringContaining("Formule déjeuner")]);
  });
});

describe("the formulas on show", () => {
  const formula = (changes: Partial<Formula>): Formula => ({
    id: "f",
    name: "Été",
    kind: "FIXED_PRICE",
    price: 10,
    stackable: true,
    autoApply: true,
    active: true,
    availableDays: [],
    categoryId: "plats",
    groups: [],
    ...changes,
  });
  // Noon in Paris is midnight in Auckland.
  const at = { categoryId: "plats", search: "", now: new Date("2026-01-05T11:00:00Z"), timeZone: "Europe/Paris" };

  it.each([
    ["in its category", {}, {}, true],
    ["not in the category above", { categoryId: "viandes" }, {}, false],
    ["wherever its name is searched", { categoryId: null }, { search: " ÉTÉ " }, true],
    ["not without a category", { categoryId: null }, { categoryId: null }, false],
    ["during its hours where the restaurant is", { availableFrom: "11:30", availableTo: "14:00" }, {}, true],
    ["not outside them", { availableFrom: "11:30", availableTo: "14:00" }, { timeZone: "Pacific/Auckland" }, false],
    ["not when it does not apply by itself", { autoApply: false }, {}, false],
    ["not when it is another kind of deal", { kind: "PERCENT" as const }, {}, false],
  ])("are there %s", (_, changes, moment, isShown) => {
    expect(visibleFormulaTiles([formula(changes)], { ...at, ...moment })).toHaveLength(isShown ? 1 : 0);
  });
});
