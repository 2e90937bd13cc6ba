import { isRecord } from "@/core/lib/json";
import { windowRole } from "@/core/lib/windowRole";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { type DisplayBridge, getEmbeddedDisplayBridge } from "./displayBridges";
import type { CustomerDisplayAction, CustomerDisplayMode, DisplayEnvelope } from "./displayMessages";

export const DISPLAY_CHANNEL_NAME = "varno-customer-display";
export const DISPLAY_WINDOW_NAME = "varno-customer-display";
export const DISPLAY_PING_TIMEOUT_MS = 400;

/**
 * The link between the till and the customer's screen. Whatever carries the messages (the desktop shell, an
 * Android plugin, an embedding app, another window of the browser), both sides use these calls. A screen that is
 * absent, closed or broken never holds up a sale: sending fails silently.
 */

/**
 * What carries the messages; `undefined` means another window of this browser. The shell is looked up each time: it may
 * arrive late.
 */
export const getDisplayBridge = (): DisplayBridge | undefined =>
  getDesktopShell()?.display ?? getEmbeddedDisplayBridge();

let channel: BroadcastChannel | undefined;

export function getDisplayChannel(): BroadcastChannel | undefined {
  if (!channel && typeof BroadcastChannel === "function") channel = new BroadcastChannel(DISPLAY_CHANNEL_NAME);
  return channel;
}

type EnvelopeListener = (envelope: DisplayEnvelope) => void;

const ownListeners = new Set<EnvelopeListener>();

export function postDisplayMessage(envelope: DisplayEnvelope): void {
  try {
    getDisplayChannel()?.postMessage(envelope);
  } catch {
    // The content cannot travel between windows: the display keeps what it shows.
  }

  // A till without a second screen shows the customer's in its own window, which a channel never speaks to.
  queueMicrotask(() => ownListeners.forEach((listener) => listener(envelope)));
}

export function subscribeDisplayChannel(callback: EnvelopeListener): () => void {
  const target = getDisplayChannel();

  const listener = (event: MessageEvent<unknown>) => {
    if (isRecord(event.data)) callback(event.data as DisplayEnvelope);
  };

  target?.addEventListener("message", listener);
  ownListeners.add(callback);

  return () => {
    target?.removeEventListener("message", listener);
    ownListeners.delete(callback);
  };
}

/** Bridges of outside programs may fail at once, later, or answer nothing at all. */
async function quietly(call: () => unknown): Promise<void> {
  try {
    await call();
  } catch {
    // See above: the sale goes on.
  }
}

export function sendDisplayUpdate(data: unknown): void {
  // The queue board holds a cart too, as old as its window: the till alone speaks to the display.
  if (windowRole !== "till") return;
  const bridge = getDisplayBridge();
  if (bridge) void quietly(() => bridge.update(data));
  else postDisplayMessage({ type: "update", data });
}

// ── The till's side ─────────────────────────────────────────────────────────────────────────────────────────

let displayMode: CustomerDisplayMode = "display";
const syncListeners = new Set<() => void>();
const actionListeners = new Set<(action: unknown) => void>();
let isListening = false;

/** The upsell offer and the product on show. Nobody sends them again when a display starts in the middle of them. */
const onShow = new Map<string, unknown>();

const requestSync = () => {
  syncListeners.forEach((listener) => listener());
  for (const payload of onShow.values()) sendDisplayUpdate(payload);
};

const takeAction = (action: unknown) => actionListeners.forEach((listener) => listener(action));

function ensureDisplayListeners(): void {
  if (isListening || windowRole !== "till") return;

  isListening = true;
  const bridge = getDisplayBridge();

  if (bridge) {
    void quietly(() => bridge.onSyncRequest(requestSync));
    void quietly(() => bridge.onAction(takeAction));
    return;
  }

  subscribeDisplayChannel((envelope) => {
    if (envelope.type === "ready") requestSync();
    if (envelope.type === "action") takeAction(envelope.action);
  });
}

export const sendDisplayCart = (state: unknown): void =>
  sendDisplayUpdate(isRecord(state) ? { ...state, mode: displayMode } : state);
export const sendDisplayCatalog = (categories: unknown): void => sendDisplayUpdate({ kind: "catalog", categories });
export const sendDisplayUpsell = (offer: unknown): void => show({ kind: "upsell", offer }, offer !== null);
export const sendDisplayPreview = (product: unknown): void => show({ kind: "preview", product }, product !== null);

function show<Payload extends { kind: string }>(payload: Payload, isOpen: boolean): void {
  if (isOpen) onShow.set(payload.kind, payload);
  else onShow.delete(payload.kind);
  sendDisplayUpdate(payload);
}

/** A change of mode asks the till for its content again, so that the display receives it with the new mode. */
export function setDisplayMode(mode: CustomerDisplayMode): void {
  if (mode === displayMode) return;
  displayMode = mode;
  requestSync();
}

/** Calls back whenever a display has started and shows nothing yet. */
export function onDisplaySyncRequest(listener: () => void): () => void {
  ensureDisplayListeners();
  syncListeners.add(listener);
  return () => void syncListeners.delete(listener);
}

export function onDisplayAction(listener: (action: unknown) => void): () => void {
  ensureDisplayListeners();
  actionListeners.add(listener);
  return () => void actionListeners.delete(listener);
}

/** Whether a customer's screen is there to answer. Silence and failures mean no. */
export async function isDisplayOpen(): Promise<boolean> {
  const bridge = getDisplayBridge();

  if (bridge) {
    try {
      return (await bridge.isOpen()) === true;
    } catch {
      return false;
    }
  }

  if (!getDisplayChannel()) return false;

  const id = Math.random().toString(36).slice(2);

  return new Promise((resolve) => {
    const answer = (isOpen: boolean) => {
      clearTimeout(timer);
      stop();
      resolve(isOpen);
    };

    const stop = subscribeDisplayChannel((envelope) => {
      if (envelope.type === "pong" && envelope.id === id) answer(true);
    });
    const timer = setTimeout(() => answer(false), DISPLAY_PING_TIMEOUT_MS);
    postDisplayMessage({ type: "ping", id });
  });
}

/** Opens the customer's screen as a window of this browser; false when the browser refused the window. */
export function openDisplayWindow(): boolean {
  const { pathname, search } = globalThis.location;
  const opened = globalThis.open(`${pathname}${search}#/display`, DISPLAY_WINDOW_NAME, "popup,width=1280,height=800");
  opened?.focus();
  return opened !== null;
}

// ── The display's side ──────────────────────────────────────────────────────────────────────────────────────

export function onDisplayUpdate(listener: (data: unknown) => void): () => void {
  const bridge = getDisplayBridge();

  if (bridge) {
    void quietly(() => bridge.onUpdate(listener));
    return () => void quietly(() => bridge.offUpdate());
  }

  return subscribeDisplayChannel((envelope) => {
    if (envelope.type === "update") listener(envelope.data);
    if (envelope.type === "ping") postDisplayMessage({ type: "pong", id: envelope.id });
  });
}

export function sendDisplayReady(): void {
  const bridge = getDisplayBridge();
  if (bridge) void quietly(() => bridge.ready());
  else postDisplayMessage({ type: "ready" });
}

export function sendDisplayAction(action: CustomerDisplayAction): void {
  const bridge = getDisplayBridge();
  if (bridge) void quietly(() => bridge.sendAction(action));
  else postDisplayMessage({ type: "action", action });
}
