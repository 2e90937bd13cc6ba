import { expect, it } from "vitest";
import { buildKitchenIdempotencyKey, isNoResponseError } from "./kitchenSendKey";

it("gives the same lines the same key in any order, and other quantities another", () => {
  const [a, b] = [
    { id: "a", quantity: 2 },
    { id: "b", quantity: 1 },
  ];

  expect(buildKitchenIdempotencyKey("t12", [b, a])).toBe("kitchen-t12-a-2-gc0b5n");
  expect(buildKitchenIdempotencyKey("t12", [a, b])).toBe("kitchen-t12-a-2-gc0b5n");
  expect(buildKitchenIdempotencyKey("t12", [a, { ...b, quantity: 2 }])).not.toBe("kitchen-t12-a-2-gc0b5n");
  expect(buildKitchenIdempotencyKey("t".repeat(50), [])).toBe(`kitchen-${"t".repeat(40)}--0-ztntfp`);
  expect(buildKitchenIdempotencyKey("t", [{ id: "x".repeat(300), quantity: 1 }])).toHaveLength(200);
});

it("is sent again only when nobody answered", () => {
  expect([new Error("timeout"), { response: { status: 400 } }, null, "timeout"].map(isNoResponseError)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
