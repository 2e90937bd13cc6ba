import { afterEach, beforeEach, expect, it } from "vitest";
import { countEachFinger, keepStrayPressesOut } from ".";

/** What a browser makes of the tap of one finger among several. */
interface Browser {
  clicks: "never" | "at once" | "when the next finger is down" | "after the next tap";
  /** It can be kept from it. */
  heeds?: boolean;
}

let now = 0;
let browser: Browser;
const stops: (() => void)[] = [];
const heard: string[] = [];
const fingers = new Map<number, Touch>();
/** When and where each of them came down. */
let begun: Record<number, { since: number; x: number; target: HTMLElement }>;
let wereSeveral: boolean;
/** Once one of them scrolls, the browser tells of no pointer any more until all have left. */
let arePointersTold: boolean;
/** Clicks that the browser has still to make. */
let late: (() => void)[];
/** It hears of all touches before it makes any. */
let isFrozen: boolean;

const control = (id: string): HTMLElement => {
  const found = document.getElementById(id);
  if (!found) throw new Error(id);
  return found;
};

const controls = (): Element[] => [...document.querySelectorAll("#page [id]")];

beforeEach(() => {
  document.body.innerHTML = `<main id="page"><button id="tea"></button><button id="pay"></button><button id="edge"></button><input id="price"></main>`;
  // Each control lies a hundred pixels further to the right.
  document.elementFromPoint = (x) => controls()[Math.floor(x / 100)] ?? null;
  now += 10_000;
  browser = { clicks: "never" };
  heard.length = 0;
  fingers.clear();
  late = [];
  isFrozen = false;
  begun = {};
  arePointersTold = true;
  stops.push(keepStrayPressesOut(), countEachFinger());
  for (const type of ["pointerdown", "pointerup", "click"])
    control("page").addEventListener(type, ({ target }) => heard.push(`${type} ${(target as Element).id}`));
});
afterEach(() => stops.splice(0).forEach((stop) => stop()));

function send(target: EventTarget, event: Event, more = {}): void {
  for (const [name, value] of Object.entries({ timeStamp: now, isTrusted: true, ...more }))
    Object.defineProperty(event, name, { value });
  target.dispatchEvent(event);
}

const POINTERS = { start: "pointerdown", move: "pointermove", end: "pointerup" };

const indexOf = (id: string): number => controls().indexOf(control(id));

/** Each control has a finger of its own, where no other is named. */
function touch(type: keyof typeof POINTERS, id: string, moved = 0, finger = indexOf(id)): void {
  // By its end, the control may have left the page.
  if (type === "start") begun[finger] = { since: now, x: indexOf(id) * 100 + 50, target: control(id) };
  const { since, x, target } = begun[finger] ?? { since: now, x: 0, target: control(id) };
  const at = { bubbles: true, cancelable: browser.heeds ?? false, clientX: x + moved, clientY: 0 };
  // Some browsers number them anew each time, and far up.
  const changed = { ...at, identifier: finger - 1_900_000_000, target } as unknown as Touch;
  if (type === "end") fingers.delete(finger);
  else fingers.set(finger, changed);

  if (type === "start") wereSeveral = fingers.size > 1;

  const isDue = !isFrozen && type === (browser.clicks === "after the next tap" ? "end" : "start");
  const overdue = isDue ? late.splice(0) : [];
  if (arePointersTold)
    send(target, new PointerEvent(POINTERS[type], { ...at, pointerId: finger + 2, pointerType: "touch" }));
  const event = new Event(`touch${type}`, at);
  send(target, event, { touches: [...fingers.values()], changedTouches: [changed] });
  for (const click of overdue) click();
  const isTap = type === "end" && moved < 15 && now - since < 500;
  if (!isTap || event.defaultPrevented || (wereSeveral && browser.clicks === "never")) return;

  const clicked = (moved > 0 && document.elementFromPoint(at.clientX, 0)) || target;
  const click = () => send(clicked, new MouseEvent("click", { ...at, cancelable: true, detail: 1 }));
  if (isFrozen || (wereSeveral && browser.clicks !== "at once")) late.push(click);
  else click();
}

function tap(id: string, held = 60, moved = 0): void {
  touch("start", id);
  now += held;
  touch("end", id, moved);
  now += 200;
}

const clicks = () => heard.splice(0).flatMap((line) => (line.startsWith("click") ? [line.slice(6)] : []));

it.each<Browser>([
  { clicks: "never" },
  { clicks: "at once" },
  { clicks: "when the next finger is down" },
  { clicks: "after the next tap", heeds: true },
])("counts every tap once, in a browser that clicks for one of several $clicks", (kind) => {
  browser = kind;
  tap("tea");
  touch("start", "edge");
  now += 900;
  for (const id of ["tea", "tea", "pay", "tea"]) tap(id);
  touch("end", "edge");
  for (const click of late.splice(0)) click();
  expect(clicks()).toEqual(["tea", "tea", "tea", "pay", "tea"]);

  send(control("tea"), new PointerEvent("pointerdown", { bubbles: true, pointerType: "mouse" }));
  send(control("tea"), new MouseEvent("click", { bubbles: true, detail: 1 }));
  expect(clicks()).toEqual(["tea"]);

  for (const type of ["start", "end"] as const) for (const id of ["tea", "pay"]) touch(type, id);
  now += 200;
  tap("pay");
  tap("pay");
  expect(clicks()).toEqual(["tea", "pay", "pay", "pay"]);
});

it("clicks nothing for a thumb that holds the device, a drag, a pinch or what is out of use", () => {
  touch("start", "edge");
  now += 900;
  touch("start", "tea");
  // It shifts a little.
  touch("move", "edge", 20);
  touch("end", "tea");
  expect(clicks()).toEqual(["tea"]);
  tap("tea", 700);
  touch("start", "tea");
  touch("move", "tea", 30);
  touch("end", "tea");
  touch("start", "tea");
  touch("start", "pay");
  touch("move", "pay", 30);
  touch("end", "tea");
  touch("end", "pay", 30);
  control("pay").setAttribute("disabled", "");
  tap("pay");
  touch("end", "edge");
  expect(clicks()).toEqual([]);
});

it("keeps the second tap of a double tap out, whatever the other thumb does meanwhile", () => {
  touch("start", "pay");
  touch("start", "edge");
  touch("end", "pay");
  control("pay").dataset.meaning = "pay what is there now";
  now += 200;
  tap("pay");
  expect(clicks()).toEqual(["pay"]);
});

it("tells of each pointer once where the browser has stopped to, after a scroll or two quick thumbs", () => {
  touch("start", "edge");
  now += 900;
  heard.length = 0;
  touch("start", "tea");
  send(control("edge"), new PointerEvent("pointercancel", { bubbles: true }));
  arePointersTold = false;
  touch("end", "tea");
  expect(heard.splice(0)).toEqual(["pointerdown tea", "click tea"]);
  tap("pay");
  expect(heard.splice(0)).toEqual(["pointerdown pay", "pointerup pay", "click pay"]);

  control("pay").dataset.meaning = "pay what is there now";
  tap("pay");
  expect(clicks()).toEqual([]);
  // Both thumbs on the same dish.
  touch("start", "tea");
  now += 50;
  touch("start", "tea", 0, 9);
  now += 50;
  touch("end", "tea");
  now += 10;
  touch("end", "tea", 0, 9);
  expect(clicks()).toEqual(["tea", "tea"]);
});

it("counts both thumbs also after a control has left the page under its finger, as the PIN pad does", () => {
  touch("start", "tea");
  // The browser tells nobody but that control of the end.
  fingers.clear();
  now += 2000;
  touch("start", "tea");
  touch("start", "pay");
  touch("end", "tea");
  touch("end", "pay");
  expect(clicks()).toEqual(["tea", "pay"]);
});

it("does first what the first finger has touched, though it leaves last, and waits for no thumb that holds the device", async () => {
  const drawn = () => new Promise((done) => setTimeout(done));

  const overlap = async () => {
    touch("start", "tea");
    now += 120;
    touch("start", "pay");
    now += 60;
    touch("end", "pay");
    now += 20;
    touch("end", "tea");
    now += 2000;
    await drawn();
  };

  await overlap();
  expect(clicks()).toEqual(["tea", "pay"]);

  // One thumb takes its time.
  touch("start", "tea");
  tap("pay");
  tap("pay");
  now -= 100;
  touch("end", "tea");
  await drawn();
  expect(clicks()).toEqual(["tea", "pay", "pay"]);

  touch("start", "edge");
  now += 100;
  tap("tea");
  await expect.poll(clicks).toEqual(["tea"]);
  now += 1000;
  touch("end", "edge");
  await drawn();
  expect(clicks()).toEqual([]);
});

it.each([
  ["a dish", "tea", "pay"],
  ["a dish", "pay", "tea"],
  ["a part", "tea", "pay"],
  ["a part", "pay", "tea"],
])(
  "presses the dish that a category brings where the other thumb touches %s of the one before, and %s is left first",
  async (touched, ...left) => {
    const tabs = document.createElement("nav");
    tabs.dataset.taps = "look";
    tabs.append(control("tea"), ...(touched === "a part" ? [control("pay")] : []));
    control("page").dataset.taps = "choose";
    control("page").prepend(tabs);
    const cake = document.createElement("button");
    cake.id = "cake";
    control("tea").addEventListener("click", () =>
      queueMicrotask(() => {
        control("pay").remove();
        tabs.after(cake);
      }),
    );
    for (const id of ["tea", "pay"]) touch("start", id);

    for (const id of left) {
      now += 60;
      touch("end", id, 0, ["tea", "pay"].indexOf(id));
      await new Promise((done) => setTimeout(done));
    }

    expect(clicks()).toEqual(["tea", "cake"]);
  },
);

it("goes back by heart to the category that the other thumb is still leaving", async () => {
  const tabs = ["tea", "pay"].map(control);
  const show = (shown: Element) => tabs.forEach((tab) => tab.setAttribute("aria-pressed", String(tab === shown)));
  control("page").dataset.taps = "look";
  for (const tab of tabs) tab.addEventListener("click", () => show(tab));
  show(control("tea"));
  for (const type of ["start", "end"] as const) for (const id of ["pay", "tea"]) touch(type, id);
  await new Promise((done) => setTimeout(done));
  // The thumb is quick: the tap before was its last one there.
  for (const type of ["start", "end"] as const) for (const id of ["pay", "tea"]) touch(type, id);
  await new Promise((done) => setTimeout(done));
  expect(clicks()).toEqual(["pay", "tea", "pay", "tea"]);
});

it.each([
  ["a moment", 50, "pay"],
  ["a second", 1000, "pay"],
  ["a second", 1000, "tea"],
])(
  "keeps the order where a page that is busy for %s hears of two thumbs before it clicks for lone fingers",
  async (_how, later, third) => {
    isFrozen = true;
    tap("tea");
    now += later - 200;
    for (const type of ["start", "end"] as const) for (const id of [third, "edge"]) touch(type, id);
    now += 200;
    tap("pay");
    expect(clicks()).toEqual([]);
    // One right after the other.
    for (const click of late.splice(0)) click();
    await expect.poll(() => heard.length).toBe(4);
    expect(clicks()).toEqual(["tea", third, "edge", "pay"]);
  },
);

it("lets no tap wait for a finger that has just come to lie on nothing", () => {
  const rests = control("page");
  send(rests, new PointerEvent("pointerdown", { bubbles: true, pointerType: "touch", pointerId: 8 }));
  const thumb = { identifier: 8, target: rests, clientX: 950, clientY: 0 } as unknown as Touch;
  fingers.set(8, thumb);
  send(rests, new Event("touchstart", { bubbles: true }), { touches: [thumb], changedTouches: [thumb] });
  now += 50;
  touch("start", "tea");
  // Firefox tells each control of both, where they have come down together.
  const both = [...fingers.values()];
  send(rests, new Event("touchstart", { bubbles: true }), { touches: both, changedTouches: both });
  touch("end", "tea");
  expect(clicks()).toEqual(["tea"]);
});

it("counts what has ended before another finger scrolls, or the system takes a palm away", () => {
  const ends = [
    () => touch("move", "edge", 30),
    () => send(control("edge"), new Event("touchcancel", { bubbles: true })),
  ];

  for (const end of ends) {
    touch("start", "edge");
    tap("tea");
    touch("start", "pay");
    end();
    touch("end", "pay");
    touch("end", "edge");
    expect(clicks()).toEqual(["tea"]);
    now += 2000;
  }
});

it("taps what lies beside a list that still rolls, though to the browser that only stops the list", () => {
  control("page").insertAdjacentHTML("beforeend", `<div id="list" style="overflow: auto"></div>`);
  Object.defineProperty(control("list"), "scrollHeight", { value: 900 });
  // It makes no click of any.
  isFrozen = true;

  for (const [flicked, touched] of [
    ["list", "tea"],
    // Nothing rolls.
    ["pay", "pay"],
    ["list", "list"],
    ["list", "price"],
  ] as const) {
    tap(flicked, 60, 25);
    tap(touched);
  }

  expect(clicks()).toEqual(["tea", "pay"]);

  // It had stopped by itself, and the browser cannot be kept from its click.
  isFrozen = false;
  late = [];
  tap("list", 60, 25);
  tap("tea");
  expect(clicks()).toEqual(["tea"]);
});

it("taps the button that stands still at the foot of a list that rolls, and not one that still rolls to its top", () => {
  control("page").style.overflow = "auto";
  Object.defineProperty(control("page"), "scrollHeight", { value: 900 });
  control("price").outerHTML = `<button id="head"></button>`;
  control("head").style.cssText = "position: sticky; top: 0; bottom: auto";
  control("pay").style.cssText = "position: sticky; bottom: 0";
  isFrozen = true;

  for (const touched of ["tea", "head", "pay"]) {
    tap("edge", 60, 25);
    tap(touched);
  }

  expect(clicks()).toEqual(["pay"]);
});

it.each(["never", "at once"] as const)(
  "taps what a finger came down on, though it strays over the border, where the browser clicks beyond it %s",
  (kind) => {
    browser = { clicks: kind };
    // Each tap begins five pixels before the end of its control.
    document.elementFromPoint = (x) => controls()[Math.floor((x + 45) / 100)] ?? null;
    // After a flick, and beside another finger.
    isFrozen = kind === "never";
    tap("edge", 60, 25);
    tap("tea", 60, 10);
    touch("start", "edge");
    now += 900;
    tap("pay", 60, 10);
    expect(clicks()).toEqual(["tea", "pay"]);
  },
);

it("leaves the field that is being typed before the button does its work", () => {
  const price = control("price");
  price.addEventListener("blur", () => heard.push("saved"));
  price.focus();
  touch("start", "edge");
  now += 900;
  heard.length = 0;
  tap("pay");
  expect(heard).toEqual(["pointerdown pay", "pointerup pay", "saved", "click pay"]);
});
