import { beforeEach, expect, it } from "vitest";
import { sessionOf, tableStore } from "@/tables/store/tableStore";
import { addOneMore, takeOneLess } from "./oneMore";

const lines = () => sessionOf("1")?.items ?? [];
const shown = () => lines().map(({ quantity, price, note }) => `${quantity} × ${price} ${note}`);

const press = (act: typeof addOneMore, at = 0) => {
  const line = lines()[at];
  if (line) act("1", line);
};

beforeEach(() => {
  const { openSession, addLinesToTable } = tableStore.getState();
  tableStore.setState({ sessions: {} });
  openSession("1", 2);
  const lineDiscount = { type: "free", value: 0, grantedBy: "karim" } as const;
  addLinesToTable("1", [
    { menuItemId: "blonde", name: "Blonde", price: 4, quantity: 1, note: "sans mousse", lineDiscount },
  ]);
});

it("sells one more of a beer that a colleague has offered, and takes that one back first", () => {
  press(addOneMore);
  press(addOneMore);
  expect(shown()).toEqual(["1 × 0 sans mousse", "2 × 4 sans mousse"]);
  press(takeOneLess);
  press(takeOneLess);
  expect(shown()).toEqual(["1 × 0 sans mousse"]);
  press(takeOneLess);
  expect(shown()).toEqual([]);
});
