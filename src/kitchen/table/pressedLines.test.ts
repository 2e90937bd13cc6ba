import { expect, it } from "vitest";
import type { TableLine } from "@/tables/store/tableData";
import { planPress } from "./pressedLines";

type Dishes = Record<string, number>;

const lines = (dishes: Dishes) =>
  Object.entries(dishes).map(([id, quantity]) => ({ id, menuItemId: id, quantity }) as TableLine);
const send = (dishes: Dishes) => ({ items: lines(dishes) });

it.each<[what: string, pressed: Dishes, open: Dishes[], left: Dishes[], goesOut: string[], leftSends: string]>([
  ["what no send has", { soup: 2 }, [], [], ["2 soup"], ""],
  [
    "one more of a dish on its way, as a line of its own",
    { soup: 3, tea: 1 },
    [{ soup: 2 }],
    [],
    ["1 soup*", "1 tea"],
    "",
  ],
  ["nothing that is on its way", { soup: 2 }, [{ soup: 1 }, { soup: 1 }], [], [], ""],
  [
    "a send that was left, with all that it had, and what is new apart from it",
    { soup: 1, tea: 1 },
    [],
    [{ soup: 1 }],
    ["1 tea"],
    "taken up",
  ],
  [
    "what is wanted of a send that was left, and not the rest",
    { soup: 1 },
    [],
    [{ soup: 1, tea: 1 }],
    ["1 soup"],
    "dropped",
  ],
])("sends %s", (_what, pressed, open, left, goesOut, leftSends) => {
  const { added, takenUp, dropped } = planPress(lines(pressed), open.map(send), left.map(send));

  expect(added.map(({ line, isSplit }) => `${line.quantity} ${line.id}${isSplit ? "*" : ""}`)).toEqual(goesOut);
  expect([takenUp.length > 0 && "taken up", dropped.length > 0 && "dropped"].filter(Boolean).join()).toBe(leftSends);
});
