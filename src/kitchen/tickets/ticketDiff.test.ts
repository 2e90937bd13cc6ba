import { describe, expect, it } from "vitest";
import { changePaper } from "@/core/kitchen/changePaper";
import { buildKitchenModificationLines } from "@/core/kitchen/modificationLines";
import { type KitchenLine, kitchenLineKey } from "@/core/kitchen/ticketDiff";
import type { OrderItem } from "@/core/orders/order";

const line = (menuItemId: string, quantity: number, more: Partial<KitchenLine> = {}): KitchenLine => ({
  menuItemId,
  name: menuItemId.toUpperCase(),
  quantity,
  ...more,
});
const option = (name: string, more = {}) => ({ name, price: 0, ...more });

describe("what the kitchen hears of a changed order", () => {
  it("knows a unit by its dish, its choices and its note", () => {
    const options = [
      option("Sauce", { isDefault: true }),
      option("Onion", { isDefault: true, removed: true }),
      option("Bacon"),
    ];

    expect(kitchenLineKey(line("p1", 1, { options, note: " well done " }))).toBe("p1|Bacon|SANS Onion|note:well done");
  });

  it("says a usual choice that is taken twice, or is a dish itself", () => {
    const usual = (name: string, productId?: string) => option(name, { isDefault: true, productId });
    const options = [usual("Sauce"), usual("Steak"), usual("Steak"), usual("Cola", "cola")];
    expect(kitchenLineKey(line("p1", 1, { options }))).toBe("p1|Cola|Steak|Steak|note:");

    const tea = ["Sucre", "Glaçons"].map((groupName) => ({ ...usual("Normal"), groupName }));
    expect(kitchenLineKey(line("p1", 1, { options: tea }))).toBe("p1|note:");

    const sauces = [usual("Blanche"), option("Harissa")].map((sauce) => ({ ...sauce, groupName: "Sauce" }));
    expect(kitchenLineKey(line("p1", 1, { options: sauces }))).toBe("p1|Sauce: Blanche|Sauce: Harissa|note:");
  });

  it("says which of two groups a choice is of, and which usual one comes in the place of another", () => {
    const tea = (sugar: string, ice: string): KitchenLine =>
      line("tea", 1, {
        options: [
          option(sugar, { groupName: "Sucre", isDefault: sugar === "Normal" }),
          option(ice, { groupName: "Glaçons :", isDefault: ice === "Normal" }),
        ],
      });

    expect(
      buildKitchenModificationLines([tea("Peu", "Normal")], [tea("Normal", "Peu")])[0]?.options.map(({ name }) => name),
    ).toEqual(["- Sucre: Peu", "- Glaçons: Normal", "+ Sucre: Normal", "+ Glaçons: Peu"]);
    expect(buildKitchenModificationLines([], [tea("Peu", "Normal")])[0]?.options).toEqual([option("Sucre: Peu")]);
  });

  it("tells changes, then what goes, then what comes, unit by unit", () => {
    const before = [line("burger", 3, { options: [option("Bacon")] }), line("frites", 1), line("eau", 1)];
    const after = [
      line("burger", 1, { options: [option("Bacon")] }),
      line("burger", 2, { options: [option("Cheddar")], note: "vite" }),
      line("eau", 1),
      line("cafe", 2),
    ];

    expect(buildKitchenModificationLines(before, after)).toEqual([
      { name: "BURGER", quantity: 2, options: [option("- Bacon"), option("+ Cheddar"), option("NOTE: vite")] },
      { name: "RETIRE: FRITES", quantity: 1, options: [] },
      { name: "AJOUT: CAFE", quantity: 2, options: [] },
    ]);
    expect(buildKitchenModificationLines(before, before)).toEqual([]);
  });

  const beer = (id: string, size: string, note?: string): OrderItem => ({
    id,
    menuItemId: "blonde",
    name: "Blonde",
    quantity: 1,
    unitPrice: 4,
    totalPrice: 4,
    options: [option(size)],
    isHeld: false,
    firedAt: null,
    courseNumber: null,
    ...(note ? { note } : {}),
  });
  const papers = (had: OrderItem[], ...items: OrderItem[]) =>
    changePaper({ status: "PREPARING", items: had }, { status: "PREPARING", items }).map(({ name, options }) => [
      name,
      ...options.map((said) => said.name),
    ]);

  it("counts what a dish has more than once", () => {
    const cup = (id: string, ...flavours: string[]) => ({
      ...beer(id, ""),
      options: flavours.map((name) => option(name)),
    });
    const had = [cup("1", "Fraise", "Vanille")];
    expect(papers(had, cup("1", "Vanille", "Vanille"))).toEqual([["Blonde", "- Fraise", "+ Vanille"]]);
    expect(papers(had, cup("1", "Fraise", "Vanille", "Vanille"))).toEqual([["Blonde", "+ Vanille"]]);
    const other = cup("2", "Citron", "Fraise");
    expect(papers([...had, other], cup("1", "Vanille", "Vanille"), other)).toEqual([
      ["Blonde", "Vanille", "- Fraise", "+ Vanille"],
    ]);

    const withSteaks = (count: number) => ({
      ...beer("1", ""),
      options: Array.from({ length: count }, () => option("Steak", { isDefault: true })),
    });

    expect(papers([withSteaks(1)], withSteaks(2))).toEqual([["Blonde", "+ Steak"]]);
    expect(papers([withSteaks(2)], withSteaks(1))).toEqual([["Blonde", "- Steak"]]);
    const both = [withSteaks(1), { ...withSteaks(2), id: "2" }];
    expect(papers(both, ...both.slice(1))).toEqual([["RETIRE: Blonde", "AUTRE QUE: 2x Steak"]]);
  });

  it("names the remark that was taken off, and whose it was", () => {
    const had = [beer("1", "Demi"), beer("2", "Pinte", "bien froid")];
    expect(papers(had, beer("1", "Demi"), beer("2", "Pinte"))).toEqual([["Blonde", "Pinte", "- NOTE: bien froid"]]);
    expect(papers(had, beer("1", "Demi"), beer("2", "Pinte", "tiède"))).toEqual([["Blonde", "Pinte", "NOTE: tiède"]]);
  });

  it("tells the dish without a remark from the one that has an allergy", () => {
    const allergic = beer("2", "Demi", "ALLERGIE gluten");
    const had = [beer("1", "Demi"), allergic];
    const not = "AUTRE QUE: ALLERGIE gluten";
    expect(papers(had, beer("1", "Pinte"), allergic)).toEqual([["Blonde", not, "- Demi", "+ Pinte"]]);
    expect(papers(had, allergic)).toEqual([["RETIRE: Blonde", not, "Demi"]]);
    expect(papers(had, beer("1", "Demi"))).toEqual([["RETIRE: Blonde", "Demi", "NOTE: ALLERGIE gluten"]]);
  });

  it("tells the plain dish from the one that leaves something out", () => {
    const rare = beer("1", "Saignant");
    const without = { ...rare, id: "2", options: [option("Saignant"), option("Oignons", { removed: true })] };
    const had = [rare, without];
    const not = "AUTRE QUE: SANS Oignons";
    const wellDone = { ...rare, options: [option("Bien cuit")] };
    expect(papers(had, wellDone, without)).toEqual([["Blonde", not, "- Saignant", "+ Bien cuit"]]);
    expect(papers(had, without)).toEqual([["RETIRE: Blonde", not, "Saignant"]]);
  });

  it("says which of two burgers in a menu is made without onions", () => {
    const made = [option("Végétal"), option("Sans oignons", { removed: true }), option("Classique"), option("Bacon")];
    const duo = { ...beer("1", ""), name: "Duo", comboMenuId: "duo", options: made };
    const read = ["Végétal", "SANS oignons", "Classique", "Bacon"];
    expect(papers([], duo)).toEqual([["AJOUT: Duo", ...read]]);
    expect(papers([{ ...duo, isHeld: true }], duo)).toEqual([["Duo", "MAINTENANT", ...read]]);

    const [first, without, second, ...rest] = made as [object, object, object, object];
    const other = { ...duo, id: "2", options: [first, second, without, ...rest] as typeof made };
    const isOther = ["Végétal", "Classique", "SANS oignons", "Bacon"];
    expect(papers([duo], other)).toEqual([["Duo", ...isOther]]);
    expect(papers([duo, other], duo)).toEqual([["RETIRE: Duo", ...isOther]]);
  });
});
