import type { Active, Over } from "@dnd-kit/core";
import { expect, it } from "vitest";
import { dragWords } from "./dragWords";

it("tells a drag by the names of things, and says nothing about itself", () => {
  const names: Record<string, string> = { "product:1": "Steak", "product:1 again": "Steak", "zone:2": "Desserts" };
  const { announcements } = dragWords(({ id }) => names[id]);
  const at = (active: string, over?: string) => ({
    active: { id: active } as Active,
    over: over === undefined ? null : ({ id: over } as Over),
  });

  expect(announcements?.onDragStart(at("product:1"))).toBe("Steak : déplacement commencé");
  expect([
    announcements?.onDragOver(at("product:1", "zone:2")),
    announcements?.onDragOver(at("product:1", "product:1 again")),
    announcements?.onDragOver(at("product:1")),
  ]).toEqual(["Steak : au-dessus de Desserts", undefined, undefined]);
  expect([announcements?.onDragEnd(at("product:1", "zone:2")), announcements?.onDragEnd(at("product:1"))]).toEqual([
    "Steak : déposé sur Desserts",
    "Steak : reposé à sa place",
  ]);
});
