import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { keepAim, keepStrayPressesOut } from ".";

let stop: () => void;
let now = 0;
/** What lies under the finger. */
let there: Element;
const heard: string[] = [];

const control = (id: string): HTMLElement => {
  const found = document.getElementById(id);
  if (!found) throw new Error(id);
  return found;
};

beforeEach(() => {
  document.body.innerHTML = `<main id="page"><button id="pay"><b>Encaisser</b><i></i></button><button id="tile">Limonade</button><label id="label">TVA<input id="box" type="checkbox"></label><form id="form"><input id="amount" type="number"><input id="note"></form></main>`;
  document.elementFromPoint = () => there;
  there = control("pay");
  stop = keepStrayPressesOut();
  now += 10_000;
  heard.length = 0;
  for (const type of ["pointerdown", "pointerup", "mousedown", "click"])
    control("page").addEventListener(type, (event) => heard.push(`${type} ${(event.target as Element).id}`));
});
afterEach(() => stop());

/** True unless the browser is to leave out what it does by itself. */
function send(target: Element, event: Event, isTrusted = true): boolean {
  Object.defineProperties(event, { timeStamp: { value: now }, isTrusted: { value: isTrusted } });
  return target.dispatchEvent(event);
}

interface Tap {
  x?: number;
  held?: number;
  pointerId?: number;
  /** What has come under the finger before it was lifted. */
  endsOn?: Element;
}

function tap(target: Element, { x = 100, held = 60, pointerId = 1, endsOn = target }: Tap = {}): void {
  const at = { bubbles: true, cancelable: true, clientX: x, clientY: 300, detail: 1 };
  there = target;
  send(target, new PointerEvent("pointerdown", { ...at, pointerId }));
  there = endsOn;
  now += held;
  send(endsOn, new PointerEvent("pointerup", { ...at, pointerId }));
  for (const type of ["mousedown", "mouseup", "click"]) send(endsOn, new MouseEvent(type, at));
}

const clicks = () => heard.filter((line) => line.startsWith("click")).map((line) => line.slice(6));

it("leaves a second press undone, from its beginning to its end, where another control has come under the finger", () => {
  tap(control("pay"), { held: 400 });
  heard.length = 0;
  now += 940;
  tap(control("tile"), { x: 110 });
  expect(heard).toEqual([]);
  // What was dropped does not make them wait longer.
  now += 200;
  tap(control("tile"));
  expect(clicks()).toEqual(["tile"]);
});

it("lets who has closed a dialog by a touch beside it press what had shone through, but for a double tap", () => {
  control("page").insertAdjacentHTML("beforeend", `<div id="beside"></div>`);
  tap(control("beside"));
  now += 240;
  tap(control("tile"));
  now += 300;
  tap(control("tile"));
  expect(clicks()).toEqual(["beside", "tile"]);
});

it("goes on with those who choose by heart, until the last choice has closed its dialog", () => {
  control("page").innerHTML =
    `<div data-taps="choose"><button id="dish"></button></div><div id="options" data-taps="choose"><button id="glass"></button><button id="add"></button></div><button id="pay"></button><div data-taps="type"><button id="5"></button></div>`;

  const choose = (...ids: string[]) => {
    heard.length = 0;

    for (const id of ids) {
      tap(control(id));
      now += 140;
    }

    return clicks();
  };

  expect(choose("dish", "glass", "add")).toEqual(["dish", "glass", "add"]);
  control("options").remove();
  now += 700;
  expect(choose("dish")).toEqual([]);
  now += 400;
  // What they choose leads to no payment, and a digit is never missing.
  expect(choose("dish", "pay", "5")).toEqual(["dish", "5"]);
});

it("goes on by heart from a dish's options to the next step of its menu, and sells nothing more once that is added", () => {
  control("page").innerHTML =
    `<div data-taps="choose"><button id="dish"></button></div><div id="menu" aria-modal="true" data-taps="choose"><button id="next"></button></div><div id="options" aria-modal="true" data-taps="choose"><button id="done"></button></div>`;
  tap(control("done"));
  control("options").remove();
  now += 200;
  tap(control("next"));
  control("menu").remove();
  now += 200;
  tap(control("dish"));
  expect(clicks()).toEqual(["done", "next"]);
});

it("shows what is asked for by heart as soon as it is there, and not by the second tap of a gesture", () => {
  control("page").innerHTML =
    `<button id="table"></button><div data-taps="choose"><div data-taps="look"><button id="coffees"></button></div><button id="espresso"></button></div>`;
  tap(control("table"));
  now += 400;
  tap(control("coffees"));
  now += 200;
  tap(control("coffees"));
  tap(control("espresso"));
  expect(clicks()).toEqual(["table", "coffees", "espresso"]);
});

it("presses the dish that was touched before the page had drawn its category", () => {
  control("page").innerHTML =
    `<div data-taps="choose"><div data-taps="look"><button id="coffees"></button></div><button id="cake"></button></div>`;
  const at = { bubbles: true, cancelable: true, clientX: 100, clientY: 300, detail: 1 };
  send(control("coffees"), new PointerEvent("pointerdown", { ...at, clientX: 20 }));
  there = control("cake");
  send(there, new PointerEvent("pointerdown", at));
  send(control("coffees"), new MouseEvent("click", at));
  there.outerHTML = `<button id="espresso"></button>`;
  there = control("espresso");
  send(there, new MouseEvent("click", at));
  expect(clicks()).toEqual(["coffees", "espresso"]);
});

it("presses what a finger has tapped, though the next one is down before the browser clicks", () => {
  const at = { bubbles: true, cancelable: true, clientX: 100, clientY: 300, detail: 1 };
  send(control("pay"), new PointerEvent("pointerdown", { ...at, pointerId: 2 }));
  send(control("tile"), new PointerEvent("pointerdown", { ...at, clientX: 20, pointerId: 3 }));
  // The second control has moved from under its finger.
  there = control("page");
  send(control("pay"), new PointerEvent("click", { ...at, pointerId: 2 }));
  send(control("pay"), new PointerEvent("click", { ...at, pointerId: 3 }));
  expect(clicks()).toEqual(["pay"]);

  // What the first finger has tapped is gone by then, and the control under the second one is still there.
  now += 2000;
  send(control("pay"), new PointerEvent("pointerdown", { ...at, pointerId: 4 }));
  control("pay").outerHTML = `<button id="sell"></button>`;
  there = control("tile");
  send(there, new PointerEvent("pointerdown", { ...at, clientX: 20, pointerId: 5 }));
  send(control("sell"), new PointerEvent("click", { ...at, pointerId: 4 }));
  send(there, new PointerEvent("click", { ...at, pointerId: 5 }));
  expect(clicks()).toEqual(["pay", "tile"]);
});

it("opens each category that was touched while the till stood still, though the browser forgot whose clicks they are", () => {
  control("page").innerHTML =
    `<div data-taps="choose"><div data-taps="look"><button id="coffees"></button><button id="desserts"></button></div><button id="cola"></button></div>`;
  const at = { bubbles: true, cancelable: true, clientY: 300, detail: 1 };

  for (const [finger, id] of ["coffees", "cola", "desserts", "cola"].entries()) {
    const place = { ...at, clientX: 100 * finger, pointerId: finger };
    now += 200;
    send(control(id), new PointerEvent("pointerdown", place));
    send(control(id), new PointerEvent("pointerup", place));
  }

  there = control("cola");
  now -= 800;

  for (const [finger, id] of ["coffees", "espresso", "desserts", "cake"].entries()) {
    // Each category has its dish where the one before had another.
    if (!document.getElementById(id)) {
      there.outerHTML = `<button id="${id}"></button>`;
      there = control(id);
    }

    now += 200;
    send(control(id), new PointerEvent("click", { ...at, pointerId: 10 + finger }));
  }

  expect(clicks()).toEqual(["coffees", "espresso", "desserts", "cake"]);
});

it("lets who has gone to the total press what lies there as soon as they see it, and not by the same gesture", () => {
  control("page").insertAdjacentHTML("beforeend", `<div id="jump" data-taps="look"><button id="total"></button></div>`);
  tap(control("total"));
  control("jump").remove();
  now += 240;
  tap(control("pay"));
  now += 300;
  tap(control("pay"));
  expect(clicks()).toEqual(["total", "pay"]);
});

it.each<[string, () => void, string[]]>([
  [
    "the same control, however often, also when it is drawn anew inside",
    () => {
      for (const inside of ["b", "i", "b"]) tap(control("pay").querySelector(inside) ?? control("pay"));
    },
    ["", "", ""],
  ],
  ["another place", () => tap(control("tile"), { x: 160 }), ["tile"]],
  ["after a scroll", () => (send(control("tile"), new WheelEvent("wheel")), tap(control("tile"))), ["tile"]],
  [
    "after typing",
    () => (send(control("note"), new KeyboardEvent("keydown", { key: "5", bubbles: true })), tap(control("tile"))),
    ["tile"],
  ],
  ["a click of the till itself", () => (there = control("tile")).click(), ["tile"]],
])("does what is meant at once after a press: %s", (_name, act, expected) => {
  tap(control("pay"));
  heard.length = 0;
  now += 100;
  act();
  expect(clicks()).toEqual(expected);
});

it("neither turns back what the first tap has set, nor does twice what it has begun", async () => {
  const button = (id: string) => control(id) as HTMLButtonElement;
  const [fold, tile] = [button("pay"), button("tile")];
  fold.setAttribute("aria-expanded", "false");
  fold.addEventListener("click", () =>
    fold.setAttribute("aria-expanded", String(fold.getAttribute("aria-expanded") === "false")),
  );
  tap(fold);
  now += 200;
  tap(fold);
  expect(clicks()).toEqual(["pay"]);
  now += 600;
  tap(fold);
  expect(clicks()).toEqual(["pay", "pay"]);
  heard.length = 0;
  tile.addEventListener("click", () => {
    tile.disabled = true;
    setTimeout(() => (tile.disabled = false), 5);
  });
  const again = () => new Promise((resolve) => setTimeout(resolve, 20));
  tap(tile, { x: 300 });
  await again();
  now += 200;
  tap(tile, { x: 300 });
  expect(clicks()).toEqual(["tile"]);
  now += 1100;
  tap(tile, { x: 300 });
  await again();
  expect(clicks()).toEqual(["tile", "tile"]);
});

it("counts every tap where each of them means one more, whatever state the button shows", () => {
  const tile = control("tile");
  tile.dataset.meaning = "one more";
  tile.addEventListener("click", () => tile.setAttribute("aria-pressed", "true"));
  for (let taps = 0; taps < 3; taps++) tap(tile);
  expect(clicks()).toEqual(["tile", "tile", "tile"]);
});

it("lets a small control beside the one that was pressed, and the box of a label, be pressed at once", () => {
  tap(control("label"));
  expect((control("box") as HTMLInputElement).checked).toBe(true);
  heard.length = 0;
  const at = { bubbles: true, clientX: 110, clientY: 300, detail: 1 };
  send(control("tile"), new PointerEvent("pointerdown", { ...at, pointerId: 1 }));
  send(control("tile"), new MouseEvent("click", at));
  expect(clicks()).toEqual(["tile"]);
});

it("does not let a touch end on what has moved under it, and leaves another finger alone", () => {
  tap(control("pay"), { endsOn: control("tile") });
  expect(clicks()).toEqual([]);
  now += 1000;
  const at = { bubbles: true, clientX: 100, clientY: 300 };
  there = control("pay");
  send(control("pay"), new PointerEvent("pointerdown", { ...at, pointerId: 1 }));
  there = control("tile");
  heard.length = 0;
  for (const type of ["pointerdown", "pointerup"])
    send(control("tile"), new PointerEvent(type, { ...at, pointerId: 2 }));
  // A control that has heard of the beginning hears of the end.
  send(control("pay"), new PointerEvent("pointerup", { ...at, pointerId: 1 }));
  expect(heard).toEqual(["pointerup pay"]);
});

it("presses nothing that has come where a finger was aiming at another control, and all that has stayed", () => {
  vi.spyOn(performance, "now").mockImplementation(() => now);
  control("page").innerHTML =
    `<div id="list"><button id="first"></button><button id="second"></button></div><button id="under"></button>`;
  const box = (left: number) => ({ ...new DOMRect(left, 280, 40, 40).toJSON() }) as DOMRect;
  control("first").getBoundingClientRect = () => box(80);
  control("second").getBoundingClientRect = () => box(180);
  document.elementFromPoint = (x) => (x < 150 ? control("first") : there);

  const aim = (after: number, id: string, x: number) => {
    now += 10_000;
    there = control("second");
    keepAim(control("list"));
    now += after;
    heard.length = 0;
    tap(control(id), { x });
    return clicks();
  };

  expect(aim(300, "second", 100)).toEqual([]);
  expect(aim(300, "under", 200)).toEqual([]);
  expect(aim(300, "second", 200)).toEqual(["second"]);
  // Nothing was there before, and whoever has seen the change means what is there now.
  expect(aim(300, "second", 150)).toEqual(["second"]);
  expect(aim(500, "second", 100)).toEqual(["second"]);
  // What lay under a dialog was not aimed at.
  now += 10_000;
  there = control("under");
  keepAim(control("list"));
  heard.length = 0;
  tap(control("under"), { x: 200 });
  expect(clicks()).toEqual(["under"]);
  // The bar below lay over the end of the list all the time.
  control("under").getBoundingClientRect = () => box(110);
  document.elementFromPoint = (x) => control(x < 105 ? "first" : x < 150 ? "under" : "second");
  expect([aim(300, "under", 115), aim(300, "second", 115)]).toEqual([["under"], []]);

  // A busy browser has not clicked yet for the finger before.
  const at = { bubbles: true, cancelable: true, clientY: 300, detail: 1 };
  now += 10_000;
  send(control("under"), new PointerEvent("pointerdown", { ...at, clientX: 115, pointerId: 2 }));
  keepAim(control("list"));
  now += 100;
  send(control("second"), new PointerEvent("pointerdown", { ...at, clientX: 100, pointerId: 3 }));
  heard.length = 0;
  send(control("under"), new PointerEvent("click", { ...at, clientX: 115, pointerId: 2 }));
  send(control("second"), new PointerEvent("click", { ...at, clientX: 100, pointerId: 3 }));
  expect(clicks()).toEqual(["under"]);
  vi.restoreAllMocks();
});

it("gives Enter to what it was pressed on, and not to what has the focus since", () => {
  const key = (type: "keydown" | "keypress", id: string, more: KeyboardEventInit = {}) =>
    send(control(id), new KeyboardEvent(type, { key: "Enter", bubbles: true, cancelable: true, ...more }));

  expect([key("keydown", "amount"), key("keypress", "amount"), key("keypress", "tile")]).toEqual([true, true, false]);
  // Held down, or pressed again before anybody has seen where the focus is.
  now += 300;
  expect([key("keydown", "tile", { repeat: true }), key("keydown", "tile"), key("keydown", "amount")]).toEqual([
    false,
    false,
    true,
  ]);
  now += 1201;
  expect([key("keydown", "tile"), key("keydown", "tile", { repeat: true }), key("keypress", "tile")]).toEqual([
    true,
    true,
    true,
  ]);
  now += 100;
  send(control("note"), new Event("input", { bubbles: true }));
  expect([key("keydown", "note"), key("keypress", "note")]).toEqual([true, true]);
});

it("scrolls the page, and not the amount that is being typed", () => {
  const amount = control("amount");
  amount.focus();
  const onBlur = vi.fn();
  amount.addEventListener("blur", onBlur);
  send(control("note"), new WheelEvent("wheel", { bubbles: true }));
  expect(onBlur).not.toHaveBeenCalled();
  send(amount, new WheelEvent("wheel", { bubbles: true }));
  expect(onBlur).toHaveBeenCalledOnce();
});
