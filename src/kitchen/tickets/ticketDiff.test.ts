import { describe, expect, it } from "vitest";
import { buildKitchenModificationLines } from "@/core/kitchen/modificationLines";
import { type KitchenLine, kitchenLineKey } from "@/core/kitchen/ticketDiff";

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
});
