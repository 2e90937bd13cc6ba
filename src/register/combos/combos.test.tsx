/*
 * Tests the combo composer through its buttons, as a cashier would use it, and the text helpers of
 * comboSteps directly. The builders below make products, steps and a combo priced at 12, and open
 * renders the composer with spies for its callbacks. The expected picks and prices therefore come
 * from the same path of taps, options and confirmation that the screen takes.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import type { Combo, ComboStep, Product } from "@/core/menu/menu";
import type { ComboChoice } from "@/core/orders/service/orderRequest";
import { testProduct } from "@/core/testing/testProduct";
import { ComboComposer, type ComboComposerProps } from "./ComboComposer";
import { comboDishes, comboStepSummaries, selectionRangeHint } from "./comboSteps";

afterEach(cleanup);

/**
 * The price of 99 belongs to the product sold alone: were it ever added to a combo, the totals
 * expected below would be far off. With options, it has one required sauce at 0.5.
 */
const product = (name: string, withOptions = false): Product =>
  testProduct(name, {
    price: 99,
    optionGroups: withOptions
      ? [
          {
            id: "g",
            name: "Sauce",
            type: "SINGLE",
            minSelect: 1,
            maxSelect: 1,
            freeCount: 0,
            items: [
              {
                id: "poivre",
                name: "Poivre",
                price: 0.5,
                isDefault: false,
                image: null,
                productId: null,
                isAvailable: true,
              },
            ],
          },
        ]
      : [],
  });
/**
 * The name doubles as the id, so expected choices can be written with readable step ids. The extra
 * price applies to each product of the step.
 */
const step = (
  name: string,
  order: number,
  minSelect: number,
  maxSelect: number,
  products: Product[],
  extraPrice = 0,
): ComboStep => ({
  id: name,
  name,
  order,
  minSelect,
  maxSelect,
  products: products.map((item) => ({ productId: item.id, extraPrice, product: item })),
});
const combo = (steps: ComboStep[]): Combo => ({
  id: "midi",
  name: "Midi",
  image: null,
  price: 12,
  active: true,
  steps,
});

function open(steps: ComboStep[]) {
  const onConfirm = vi.fn<ComboComposerProps["onConfirm"]>();
  const onClose = vi.fn();
  render(<ComboComposer combo={combo(steps)} onConfirm={onConfirm} onClose={onClose} />);
  const user = userEvent.setup();
  const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name });

  // The taps are awaited in turn, because each button may exist only after the previous tap has
  // been drawn.
  const tap = async (...names: Array<string | RegExp>) => {
    for (const name of names) await user.click(button(name));
  };

  return { onConfirm, onClose, button, tap };
}

// The steps are passed in reverse to show that their order field decides. Steak replaces Curry in
// a step that takes one, the dessert is skipped as its minimum is 0, and the price is 12 + 1.5 +
// 0.5 = 14.
it("walks through the steps and adds up what the choices cost", async () => {
  const { onConfirm, button, tap } = open([
    step("Dessert", 2, 0, 1, [product("Tarte")]),
    step("Plat", 1, 1, 1, [product("Steak", true), product("Curry")], 1.5),
  ]);

  expect(button("Suivant").disabled).toBe(true);
  // The only choice moves to what is tapped last; a product with options goes through its options first.
  await tap(/^Curry/, /^Steak/, /^Poivre/, /^Valider/);
  expect(button(/^Curry/).getAttribute("aria-pressed")).toBe("false");
  // Tapped again it is not taken out: its options open.
  await tap(/^Steak/, "Retour", "Suivant", /^Ajouter/);
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith(
    [{ stepId: "Plat", productId: "Steak", selectedOptions: [expect.objectContaining({ id: "poivre" })] }],
    14,
  );
});

it("goes back one step at each Escape", async () => {
  const { onClose, tap } = open([step("Plat", 1, 1, 1, [product("Steak", true)])]);
  await tap(/^Steak/);

  // Returns whether the options are still open and how often the composer asked to be closed. The
  // first Escape must close the options alone; only the second reaches the composer.
  const escape = () => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key: "Escape" });
    return [screen.queryByRole("dialog", { name: "Options du produit" }) !== null, onClose.mock.calls.length];
  };

  expect([escape(), escape()]).toEqual([
    [false, 0],
    [false, 1],
  ]);
});

it("says what was chosen, so that two of the same can be told apart", () => {
  const midi = combo([
    step("Plat", 1, 1, 1, [product("Steak", true), product("Curry")]),
    step("Dessert", 2, 0, 1, [product("Tarte")]),
  ]);
  const dishes = (...comboSelections: ComboChoice[]) =>
    comboDishes({ comboMenuId: "midi", comboSelections }, [midi]).join(", ");

  expect(
    dishes(
      { stepId: "Plat", productId: "Steak", selectedOptions: [{ id: "p", name: "Poivre", price: 0.5 }] },
      { stepId: "Dessert", productId: "Tarte" },
    ),
  ).toBe("Steak (Poivre), Tarte");
  // A product that the combo no longer holds is left out instead of leaving a gap in the text.
  expect(dishes({ stepId: "Plat", productId: "Curry" }, { stepId: "Dessert", productId: "gone" })).toBe("Curry");
});

it("takes as many as a step has products when it sets no maximum, and no more than its maximum", async () => {
  const open5 = open([
    step(
      "Tapas",
      0,
      2,
      0,
      ["A1", "B1", "C1"].map((name) => product(name)),
    ),
  ]);

  // One pick is below the minimum of 2. The maximum of 0 then lets all three products in.
  await open5.tap(/^A1/);
  expect(open5.button(/^Ajouter/).disabled).toBe(true);
  await open5.tap(/^B1/, /^C1/, /^Ajouter/);
  expect(open5.onConfirm.mock.calls[0]?.[0]).toHaveLength(3);
  // Without this the first composer would still be on the page, and a search for a single button
  // would find two.
  cleanup();
  // C1 has options, so it reaches the full step by way of the options dialog; confirming them must
  // not push out A1 or B1.
  const full = open([step("Tapas", 0, 1, 2, [product("A1"), product("B1"), product("C1", true)])]);
  await full.tap(/^A1/, /^B1/, /^C1/, /^Poivre/, /^Valider/, /^Ajouter/);
  expect(full.onConfirm.mock.calls[0]?.[0].map(({ productId }) => productId)).toEqual(["A1", "B1"]);
});

// The sold out product stays visible with its reason but is disabled, and the step can still be
// completed with the other one.
it("sells nothing that has run out", async () => {
  const soldOut = { ...product("Tarte"), stock: { quantity: 0, isAvailable: true, temporaryUnavailableUntil: null } };
  const { button, tap } = open([step("Dessert", 0, 1, 1, [soldOut, product("Glace")])]);
  expect(button(/^Tarte.*Rupture/).disabled).toBe(true);
  await tap(/^Glace/);
  expect(button(/^Ajouter/).disabled).toBe(false);
});

it("says how many to choose and what there is to choose from", () => {
  expect([
    selectionRangeHint(1, 1),
    selectionRangeHint(2, 2),
    selectionRangeHint(1, 3),
    selectionRangeHint(0, 0),
  ]).toEqual(["Choisissez 1 article", "Choisissez 2 articles", "Min 1, max 3", "Min 0"]);
  // A step without products gets no summary. Of five names three are shown and the other two are
  // counted.
  const summaries = comboStepSummaries(
    combo([
      step("Vide", 0, 1, 1, []),
      step(
        "Plat",
        1,
        1,
        1,
        ["A", "B", "C", "D", "E"].map((name) => product(name)),
      ),
    ]),
  );

  expect(summaries).toEqual([{ id: "Plat", name: "Plat", visible: ["A", "B", "C"], more: 2 }]);
});
