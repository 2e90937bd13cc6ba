import type { BrowserContext, Page } from "playwright-core";

/**
 * One thing that a cashier does on the screen. Names are regular expressions over what a control says; only the
 * dialog in front is within reach. With `at`, only the part of the screen that says this: a line, a card, a panel.
 */
export type Touch =
  /** Touches a control, as soon as it can be touched. */
  (
    | { tap: string; times?: number }
    /** Touches a control that says an amount, and notes it: the first group of its name. */
    | { press: string }
    /** Touches a control if it can be touched now: a dish may be sold out. */
    | { try: string }
    /** Writes into a field, found by its label or its hint. */
    | { write: string; text: string }
    /** Waits for a text, and notes what its first group holds. */
    | { read: string }
  ) & { at?: string };

interface Hands {
  work: (touches: readonly Touch[], patienceMs: number) => Promise<string[]>;
}

/** Runs in the page: there a touch costs a millisecond, and an evening of them a minute. */
function growHands(): void {
  const hands: Hands = { work: async () => [] };
  (globalThis as unknown as { hands: Hands }).hands = hands;

  const textOf = (element: Element) => (element.textContent ?? "").replace(/\s+/g, " ").trim();
  const nameOf = (element: Element) =>
    element.getAttribute("aria-label") ??
    element.getAttribute("title") ??
    (element instanceof HTMLInputElement ? element.placeholder : textOf(element));
  const inFront = (): Element =>
    [...document.querySelectorAll("[role=dialog], [role=alertdialog]")].at(-1) ?? document.body;
  const isShown = (element: Element) => element.getClientRects().length > 0 && !element.closest("[aria-hidden=true]");
  const PARTS = "aside, section, article, li, tr";
  /** As it is laid out: a number does not run into what stands below it. */
  const saidBy = (part: HTMLElement) =>
    `${part.getAttribute("aria-label") ?? ""} ${part.innerText}`.replace(/\s+/g, " ").trim();

  const isAt = (element: Element, at: string): boolean => {
    const part = element.parentElement?.closest<HTMLElement>(PARTS);
    return part ? new RegExp(at, "i").test(saidBy(part)) || isAt(part, at) : false;
  };

  const find = (kind: string, name: string, at?: string) => {
    const wanted = new RegExp(name, "i");

    return [...inFront().querySelectorAll<HTMLElement>(kind)].find(
      (element) =>
        !element.matches(":disabled") && wanted.test(nameOf(element)) && isShown(element) && (!at || isAt(element, at)),
    );
  };

  const textAt = (at?: string): string => {
    if (!at) return textOf(inFront());

    return (
      [...inFront().querySelectorAll<HTMLElement>(PARTS)]
        .map(saidBy)
        .findLast((text) => new RegExp(at, "i").test(text)) ?? ""
    );
  };

  const attempt = (touch: Touch): string | boolean => {
    if ("read" in touch) {
      const found = new RegExp(touch.read, "i").exec(textAt(touch.at));
      return found ? (found[1] ?? found[0]) : false;
    }

    if ("tap" in touch) {
      const control = find("button", touch.tap, touch.at);
      control?.click();
      return control !== undefined;
    }

    if ("press" in touch) {
      const control = find("button", touch.press, touch.at);
      const amount = control && new RegExp(touch.press, "i").exec(nameOf(control))?.[1];
      control?.click();
      return amount ?? false;
    }

    if ("try" in touch) {
      find("button", touch.try, touch.at)?.click();
      return true;
    }

    const field = find("input, textarea", touch.write, touch.at);
    if (!field) return false;

    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field) as object, "value") ?? {};
    set?.call(field, touch.text);
    field.dispatchEvent(new Event("input", { bubbles: true }));
    return true;
  };

  const PAUSE_MS = 4;
  const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS));

  hands.work = async (touches, patienceMs) => {
    const read: string[] = [];

    for (const touch of touches) {
      const times = "tap" in touch ? (touch.times ?? 1) : 1;

      for (let left = times; left > 0; left -= 1) {
        // Counted in looks, not by the clock: a machine that stands still for a while uses up no patience.
        let looks = patienceMs / PAUSE_MS;

        for (;;) {
          const done = attempt(touch);
          if (typeof done === "string") read.push(done);
          if (done !== false) break;

          looks -= 1;
          if (looks < 0)
            throw new Error(
              `Nothing to ${JSON.stringify(touch)} in: ${"read" in touch ? textAt(touch.at) || saidBy(inFront() as HTMLElement) : [...inFront().querySelectorAll("button, input")].filter(isShown).map(nameOf).join(" | ")}`,
            );

          await pause();
        }

        await pause();
      }
    }

    return read;
  };

  const tell = (globalThis as unknown as { tellCashier: (text: string) => void }).tellCashier;
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) {
      for (const node of addedNodes)
        if (node instanceof HTMLElement && node.closest(".z-90") && node.matches("[role=alert], [role=status]"))
          tell(textOf(node));
    }
  }).observe(document, { childList: true, subtree: true });
}

/** To be called once for a device, before its pages open. `hear` gets everything that the till says in its toasts. */
export async function giveHands(device: BrowserContext, hear: (text: string) => void): Promise<void> {
  await device.exposeFunction("tellCashier", hear);
  // The compiler wraps named functions in a helper that the page does not have.
  await device.addInitScript("globalThis.__name = (named) => named");
  await device.addInitScript(growHands);
}

/** Does all of it at the speed of the till. Fails when a control does not come within the patience. */
export const touch = (page: Page, touches: readonly Touch[], patienceMs = 10_000): Promise<string[]> =>
  page.evaluate(([list, patience]) => (globalThis as unknown as { hands: Hands }).hands.work(list, patience), [
    touches,
    patienceMs,
  ] as const);
