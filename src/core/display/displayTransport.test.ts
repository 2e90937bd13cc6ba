import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ShellDisplayArea } from "@/core/platform/desktopShell";
import type { DisplayBridge } from "./displayBridges";
import { parseCustomerDisplayCommand } from "./displayCommands";

/** A window of its own: the link chooses its way once a page. */
async function openWindow() {
  vi.resetModules();
  return { ...(await import("./displayTransport")), ...(await import("./cartDisplay")) };
}

const opened: Array<Awaited<ReturnType<typeof openWindow>>> = [];

const open = async () => {
  const window = await openWindow();
  opened.push(window);
  return window;
};

beforeEach(() => {
  globalThis.varnoShell = undefined;
  globalThis.varnoNative = undefined;
  globalThis.VarnoDisplayHost = undefined;
});
afterEach(() => {
  for (const window of opened.splice(0)) if (!globalThis.VarnoDisplayHost) window.getDisplayChannel()?.close();
});

const recorder = () => {
  const seen: unknown[] = [];
  return { seen, take: (value: unknown) => void seen.push(value) };
};

it("links two windows of a browser", async () => {
  const till = await open();
  const cart = {
    items: [{ name: "Café" }],
    total: 2,
    subtotal: 2,
    formulas: [],
    groupDiscount: 0,
    discount: 0,
    tip: 0,
    deliveryFee: 0,
    creditNote: 0,
    loyaltyDiscount: 0,
  };

  till.setDisplayCartSource(() => cart);
  till.onDisplaySyncRequest(till.showCartOnDisplay);
  const actions = recorder();
  const stopActions = till.onDisplayAction(actions.take);
  expect(await till.isDisplayOpen()).toBe(false);

  const display = await open();
  const shown = recorder();
  const stop = display.onDisplayUpdate(shown.take);
  expect(await till.isDisplayOpen()).toBe(true);
  display.sendDisplayReady();
  const sent = { ...cart, prompt: null };
  await vi.waitFor(() => expect(shown.seen).toEqual([{ ...sent, mode: "display" }]));

  till.setDisplayMode("interactive");
  till.setDisplayMode("interactive");
  await vi.waitFor(() => expect(shown.seen).toHaveLength(2));
  expect(shown.seen[1]).toEqual({ ...sent, mode: "interactive" });

  // A burst of changes is one message with the last lines; a cleared cart goes at once and nothing follows it.
  for (const name of ["Thé", "Jus"]) {
    cart.items = [{ name }];
    till.pushCartToDisplay();
  }

  await vi.waitFor(() => expect(shown.seen).toHaveLength(3));
  expect(shown.seen[2]).toMatchObject({ items: [{ name: "Jus" }] });
  till.pushCartToDisplay();
  till.clearDisplayCart();
  till.sendDisplayUpsell(null);
  till.pushCartToDisplay();
  till.thankOnDisplay("12 points");
  await new Promise((resolve) => setTimeout(resolve, 250));
  expect(shown.seen.slice(3)).toEqual([
    { items: [], total: 0, mode: "interactive" },
    { kind: "upsell", offer: null },
    { items: [], total: 0, loyaltyMessage: "12 points", mode: "interactive" },
  ]);

  display.sendDisplayAction({ type: "confirm" });
  await vi.waitFor(() => expect(actions.seen).toEqual([{ type: "confirm" }]));
  stopActions();
  stop();
  expect(await till.isDisplayOpen()).toBe(false);
});

it("speaks to an embedding app as its display, and never as a till", async () => {
  const posted: string[] = [];
  globalThis.VarnoDisplayHost = { postMessage: (text) => void posted.push(text) };
  const page = await open();
  const shown = recorder();
  const stop = page.onDisplayUpdate(shown.take);
  page.sendDisplayReady();
  page.sendDisplayAction({ type: "tip", amount: 2 });
  page.sendDisplayCart({ items: [] });
  globalThis.__varnoDisplayReceive?.('{"type":"update","data":{"total":3}}');
  for (const text of ["not JSON", "3", "{}", '{"type":"ready"}']) globalThis.__varnoDisplayReceive?.(text);
  expect(posted).toEqual(['{"type":"ready"}', '{"type":"action","action":{"type":"tip","amount":2}}']);
  expect(shown.seen).toEqual([{ total: 3 }]);
  expect(await page.isDisplayOpen()).toBe(true);
  stop();
  expect(globalThis.__varnoDisplayReceive).toBeUndefined();

  // The shell wins, even over an embedding app, and whatever it does never reaches the sale.
  const updates = recorder();
  const shell = {
    update: (data: unknown) => Promise.reject(updates.take(data)),
    isOpen: () => Promise.reject(new Error("gone")),
  } as unknown as ShellDisplayArea;

  globalThis.varnoShell = { display: shell };
  page.sendDisplayPreview({ name: "Tarte" });
  expect(updates.seen).toEqual([{ kind: "preview", product: { name: "Tarte" } }]);
  expect(await page.isDisplayOpen()).toBe(false);
});

it("drives the second screen of an Android till", async () => {
  const sent: string[] = [];
  let speak: ((event: { data: string }) => void) | undefined;
  const listeners = new Set<typeof speak>();
  const plugin = {
    isOpen: async () => ({ open: true }),
    send: async ({ message }: { message: string }) => void sent.push(message),
    addListener: async (_event: "message", listener: (event: { data: string }) => void) => {
      listeners.add(listener);
      return { remove: async () => void listeners.delete(listener) };
    },
  };

  speak = (event) => listeners.forEach((listener) => listener?.(event));
  globalThis.varnoNative = {
    isNative: () => true,
    getPlatform: () => "android",
    plugins: { VarnoCustomerDisplay: plugin as never },
  };
  const till = await open();
  const actions = recorder();
  const syncs = recorder();
  till.onDisplayAction(actions.take);
  till.onDisplaySyncRequest(() => syncs.take("sync"));
  speak({ data: '{"type":"ready"}' });
  speak({ data: '{"type":"action","action":{"type":"confirm"}}' });
  speak({ data: "noise" });
  till.sendDisplayReady();
  till.sendDisplayCatalog([]);
  expect(syncs.seen).toEqual(["sync"]);
  expect(actions.seen).toEqual([{ type: "confirm" }]);
  expect(sent).toEqual(['{"type":"update","data":{"kind":"catalog","categories":[]}}']);
  expect(await till.isDisplayOpen()).toBe(true);
  const bridge = till.getDisplayBridge() as DisplayBridge;
  const stop = bridge.onAction(() => undefined);
  expect(listeners.size).toBe(3);
  if (stop) stop();
  await vi.waitFor(() => expect(listeners.size).toBe(2));
});

it("takes only sound commands from the customer", () => {
  const options = [
    { name: "without id" },
    ...Array.from({ length: 60 }, (_, index) => ({ id: `o${index}`, removed: index === 0 ? true : "yes", price: -5 })),
  ];
  const added = parseCustomerDisplayCommand({ type: "add-item", menuItemId: "p1", options, upsell: "true", price: 0 });
  expect(added).toMatchObject({ type: "add-item", menuItemId: "p1" });
  expect(added).not.toHaveProperty("upsell");
  expect(added?.type === "add-item" && [added.options.length, added.options[0], added.options[1]]).toEqual([
    50,
    { id: "o0", removed: true },
    { id: "o1" },
  ]);
  const quantities = [35, -2, 2.5, "3"].map((quantity) =>
    parseCustomerDisplayCommand({ type: "set-quantity", cartId: "c", quantity }),
  );

  expect(quantities.map((command) => command?.type === "set-quantity" && command.quantity)).toEqual([
    20,
    0,
    false,
    false,
  ]);
  for (const refused of [null, "add-item", { type: "add-item", menuItemId: "" }, { type: "tip", amount: 5 }])
    expect(parseCustomerDisplayCommand(refused)).toBeUndefined();
});
