import { expect, it } from "vitest";
import { swipeStep } from "./canvas/RoomSwipeNav";
import { fitToViewport, neighbourRoom, planSize, roomRect } from "./geometry";
import { formatElapsed, isTableOverdue } from "./planTexts";

it("shows the whole plan, centred", () => {
  expect(fitToViewport({ width: 600, height: 600 }, { width: 1200, height: 800 })).toEqual({
    zoom: 0.47,
    x: 18,
    y: 112,
  });
  expect(fitToViewport({ width: 0, height: 600 }, { width: 1200, height: 800 })).toEqual({ zoom: 1, x: 0, y: 0 });
  expect(planSize({ canvasWidth: 1500 }, 0.5)).toEqual({ width: 1500, height: 750 });
  expect(planSize(undefined, null)).toEqual({ width: 1200, height: 800 });
  // The picture that was imported is flatter than the room: its second row of tables stands below.
  const secondRow = { x: 40, y: 500, width: 110, height: 110 };
  expect(roomRect(planSize({ canvasWidth: 1200 }, 0.3), [secondRow])).toEqual({ x: 0, y: 0, width: 1200, height: 610 });
});

it("leads from room to room by a short, level swipe", () => {
  expect([
    swipeStep(-80, 20, 300),
    swipeStep(80, 20, 300),
    swipeStep(59, 0, 300),
    swipeStep(80, 51, 300),
    swipeStep(80, 0, 800),
  ]).toEqual([1, -1, null, null, null]);
  const rooms = [{ id: "a" }, { id: "b" }, { id: "c" }];
  expect([neighbourRoom(rooms, "c", 1), neighbourRoom(rooms, "a", -1), neighbourRoom(rooms, "gone", 1)]).toEqual([
    { id: "a" },
    { id: "c" },
    { id: "b" },
  ]);
});

it("counts how long a table has been open", () => {
  const opened = new Date("2026-03-02T19:00:00Z");
  const after = (minutes: number) => new Date(opened.getTime() + minutes * 60_000);
  expect([0.5, 59, 60, 65, 150].map((minutes) => formatElapsed(opened, after(minutes)))).toEqual([
    "Maintenant",
    "59min",
    "1h",
    "1h5",
    "2h30",
  ]);
  expect([89.9, 90].map((minutes) => isTableOverdue(opened, after(minutes)))).toEqual([false, true]);
});
