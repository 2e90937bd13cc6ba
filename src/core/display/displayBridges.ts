import type { ShellDisplayArea } from "@/core/platform/desktopShell";
import { nativePlugin, type NativePlugins } from "@/core/platform/nativePlugins";
import { getNativePlatformName, isNativePlatform } from "@/core/platform/platform";
import { type DisplayEnvelope, parseDisplayEnvelope } from "./displayMessages";

export const DISPLAY_OK = { success: true } as const;

/** What carries messages between the till and a second screen. Operations of the other side do nothing. */
export type DisplayBridge = ShellDisplayArea;

/** The object that an app which embeds the customer's screen puts on its page. */
interface DisplayHost {
  postMessage: (text: string) => void;
}

declare global {
  var VarnoDisplayHost: DisplayHost | undefined;
  /** How the embedding app delivers messages to the page. */
  var __varnoDisplayReceive: ((text: string) => void) | undefined;
}

const nothing = () => undefined;
const done = () => Promise.resolve(DISPLAY_OK);

/** A second screen attached to an Android till. This page is always the till's side. */
export function createPluginDisplayBridge(plugin: NativePlugins["VarnoCustomerDisplay"]): DisplayBridge {
  const listen = (callback: (envelope: DisplayEnvelope) => void): (() => void) => {
    const listening = plugin.addListener("message", (event) => {
      const envelope = parseDisplayEnvelope(event.data);
      if (envelope) callback(envelope);
    });

    listening.catch(nothing);
    return () => void listening.then((handle) => handle.remove()).catch(nothing);
  };

  return {
    open: () => plugin.open(),
    close: async () => {
      await plugin.close();
      return DISPLAY_OK;
    },
    isOpen: async () => (await plugin.isOpen()).open,
    update: async (data) => {
      const message: DisplayEnvelope = { type: "update", data };
      await plugin.send({ message: JSON.stringify(message) });
      return DISPLAY_OK;
    },
    onSyncRequest: (callback) => listen((envelope) => envelope.type === "ready" && callback()),
    onAction: (callback) => listen((envelope) => envelope.type === "action" && callback(envelope.action)),
    ready: done,
    sendAction: done,
    onUpdate: nothing,
    offUpdate: nothing,
  };
}

/** A host app that shows the customer's screen. This page is always the display's side. */
export function createHostDisplayBridge(host: DisplayHost): DisplayBridge {
  const post = async (envelope: DisplayEnvelope) => {
    host.postMessage(JSON.stringify(envelope));
    return DISPLAY_OK;
  };

  return {
    open: done,
    close: done,
    isOpen: () => Promise.resolve(true),
    update: done,
    onSyncRequest: nothing,
    onAction: () => nothing,
    ready: () => post({ type: "ready" }),
    sendAction: (action) => post({ type: "action", action }),
    onUpdate: (callback) => {
      globalThis.__varnoDisplayReceive = (text) => {
        const envelope = parseDisplayEnvelope(text);
        if (envelope?.type === "update") callback(envelope.data);
      };
    },
    offUpdate: () => {
      delete globalThis.__varnoDisplayReceive;
    },
  };
}

let embedded: DisplayBridge | null | undefined;

function chooseEmbeddedBridge(): DisplayBridge | null {
  const host = globalThis.VarnoDisplayHost;
  if (host) return createHostDisplayBridge(host);
  const plugin =
    isNativePlatform() && getNativePlatformName() === "android" ? nativePlugin("VarnoCustomerDisplay") : undefined;

  return plugin ? createPluginDisplayBridge(plugin) : null;
}

/** Chosen once: what the page runs in does not change while it is open. */
export function getEmbeddedDisplayBridge(): DisplayBridge | undefined {
  if (embedded === undefined) embedded = chooseEmbeddedBridge();
  return embedded ?? undefined;
}
