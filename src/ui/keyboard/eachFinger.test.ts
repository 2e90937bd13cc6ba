import { afterEach, beforeEach, expect, it } from "vitest";
import { countEachFinger, keepStrayPressesOut } from ".";

let now = 0;
const stops: (() => void)[] = [];
const heard: string[] = [];
/** What the fingers on the glass have touched. */
const down = new Set<string>();
/** Once one of them scrolls, the browser tells of no pointer any more until all have left. */
let arePointersTold: boolean;

const control = (id: string): HTMLElement => {
  const found = document.getElementById(id);
  if (!found) throw new Error(id);
  return found;
};

beforeEach(() => {
  document.body.innerHTML = `<main id="page"><button id="tea"></button><button id="pay"></button><button id="edge"></button><input id="price"></main>`;
  // Each control lies a hundred pixels further to the right.
  document.elementFromPoint = (x) => document.querySelectorAll("#page > *")[Math.floor(x / 100)] ?? null;
  now += 10_000;
  heard.length = 0;
  down.clear();
  arePointersTold = true;
  stops.push(keepStrayPressesOut(), countEachFinger());
  for (const type of ["pointerdown", "pointerup", "click"])
    control("page").addEventListener(type, ({ target }) => heard.push(`${type} ${(target as Element).id}`));
});
afterEach(() => stops.splice(0).forEach((stop) => stop()));

function send(id: string, event: Event, more = {}): void {
  for (const [name, value] of Object.entries({ timeStamp: now, isTrusted: true, ...more }))
    Object.defineProperty(event, name, { value });
  control(id).dispatchEvent(event);
}

const POINTERS = { start: "pointerdown", move: "pointermove", end: "pointerup" };

function touch(type: keyof typeof POINTERS, id: string, { moved = 0 } = {}): void {
  const identifier = [...control("page").children].indexOf(control(id));
  const at = { bubbles: true, cancelable: true, clientX: identifier * 100 + 50 + moved };
  if (type === "end") down.delete(id);
  else down.add(id);
  if (arePointersTold) send(id, new PointerEvent(POINTERS[type], { ...at, pointerId: identifier + 2 }));
  const changedTouches = [{ identifier, target: control(id), clientX: at.clientX, clientY: 0 }];
  send(id, new Event(`touch${type}`, at), { touches: [...down], changedTouches });
}

function tap(id: string, held = 60, moved = 0): void {
  touch("start", id);
  now += held;
  touch("end", id, { moved });
  now += 200;
}

const clicks = () => heard.splice(0).flatMap((line) => (line.startsWith("click") ? [line.slice(6)] : []));

it("clicks what each of two fingers taps, and leaves a lone one to the browser", () => {
  tap("tea");
  expect(clicks()).toEqual([]);
  touch("start", "tea");
  now += 40;
  touch("start", "pay");
  now += 40;

  for (const id of ["tea", "pay"]) {
    touch("end", id);
    // A browser may make a click of it after all.
    send(id, new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
  }

  expect(clicks()).toEqual(["tea", "pay"]);
});

it("clicks nothing for a thumb that holds the device, a drag, a pinch or the second tap of a double tap", () => {
  touch("start", "edge");
  now += 500;
  touch("start", "tea");
  // It shifts a little.
  touch("move", "edge", { moved: 20 });
  touch("end", "tea");
  expect(clicks()).toEqual(["tea"]);
  tap("tea", 500);
  tap("tea", 60, 30);
  touch("start", "tea");
  touch("start", "pay");
  touch("move", "pay", { moved: 30 });
  touch("end", "tea");
  touch("end", "pay", { moved: 30 });
  expect(clicks()).toEqual([]);

  tap("pay");
  control("pay").dataset.meaning = "pay what is there now";
  tap("pay");
  tap("tea");
  expect(clicks()).toEqual(["pay", "tea"]);
  touch("end", "edge");
  expect(clicks()).toEqual([]);
});

it("tells of the pointers too where the browser has stopped to, after a scroll beside the thumb", () => {
  touch("start", "edge");
  send("edge", new PointerEvent("pointercancel", { bubbles: true }));
  arePointersTold = false;
  heard.length = 0;
  tap("pay");
  expect(heard).toEqual(["pointerdown pay", "pointerup pay", "click pay"]);
  control("pay").dataset.meaning = "pay what is there now";
  tap("pay");
  tap("tea");
  expect(clicks()).toEqual(["pay", "tea"]);
});

it("leaves the field that is being typed before the button does its work", () => {
  control("price").addEventListener("blur", () => heard.push("saved"));
  control("price").focus();
  touch("start", "edge");
  heard.length = 0;
  tap("pay");
  expect(heard).toEqual(["pointerdown pay", "pointerup pay", "saved", "click pay"]);
});
