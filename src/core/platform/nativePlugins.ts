import type { PrinterNetworks, PrinterSearch, ShellPrinter, ShellResult } from "./desktopShell";

/** What the phone and tablet app puts on the page. In a browser and in the desktop shell it is absent. */
export interface NativePlugins {
  KeloSecureStorage: {
    isAvailable: () => Promise<{ available: boolean }>;
    set: (entry: { key: string; value: string }) => Promise<{ ok: boolean }>;
    get: (entry: { key: string }) => Promise<{ value?: string | null }>;
    remove: (entry: { key: string }) => Promise<unknown>;
  };
  RazodoVuve: {
    request: (request: {
      url: string;
      method: string;
      headers: Record<string, string>;
      data?: unknown;
      connectTimeout: number;
      readTimeout: number;
    }) => Promise<{ data: unknown; status: number; headers?: Record<string, string> }>;
  };
  KeloHardware: {
    printRaw: (job: { printerPath: string; data: string }) => Promise<ShellResult>;
    detect: (options?: PrinterSearch) => Promise<{ printers?: ShellPrinter[] }>;
    scanInfo: () => Promise<PrinterNetworks>;
    openDrawer: (drawer: { printerPath: string }) => Promise<ShellResult>;
  };
  KeloTpe: {
    sumupAvailable: () => Promise<{ available: boolean }>;
    sumupPaymentSwitch: (payment: {
      amountCents: number;
      currency: string;
      affiliateKey: string;
      appId: string;
      title: string;
      foreignTransactionId: string;
    }) => Promise<{
      success: boolean;
      transactionId?: string;
      providerPaymentId?: string;
      cardBrand?: string;
      cardLast4?: string;
      errorMessage?: string;
      status?: string;
    }>;
  };
  VarnoCustomerDisplay: {
    open: () => Promise<Partial<ShellResult> | undefined>;
    close: () => Promise<unknown>;
    isOpen: () => Promise<{ open: boolean }>;
    send: (message: { message: string }) => Promise<unknown>;
    addListener: (
      event: "message",
      listener: (event: { data: string }) => void,
    ) => Promise<{ remove: () => Promise<void> }>;
  };
  preferences: {
    get: (key: string) => Promise<string | null>;
    set: (key: string, value: string) => Promise<void>;
    remove: (key: string) => Promise<void>;
  };
  haptics: {
    impact: (strength: "light" | "medium") => Promise<void>;
    notify: (pattern: "success" | "error") => Promise<void>;
  };
  screen: {
    lockOrientation: (orientation: "landscape") => Promise<void>;
    setStatusBarStyle: (style: "dark") => Promise<void>;
  };
  notifications: {
    permission: () => Promise<"granted" | "denied" | "ask">;
    askPermission: () => Promise<"granted" | "denied">;
    /** Without a time it is shown at once. */
    show: (notification: { id: number; title: string; body: string; sound: "default"; at?: Date }) => Promise<void>;
  };
  speech: {
    isAvailable: () => Promise<boolean>;
    askPermission: () => Promise<boolean>;
    /** The matches of each partial result, best first. */
    onPartialResults: (listener: (matches: string[]) => void) => Promise<void>;
    removeListeners: () => Promise<void>;
    start: (options: { language: string; partialResults: boolean; popup: boolean }) => Promise<void>;
    stop: () => Promise<void>;
  };
  files: {
    /** Writes into the app's cache and answers the file's address. */
    write: (file: { name: string; text: string } | { name: string; base64: string }) => Promise<string>;
    share: (sheet: { title: string; dialogTitle: string; files: string[] }) => Promise<void>;
  };
}

export interface NativeBridge {
  isNative: () => boolean;
  getPlatform: () => string;
  plugins: Partial<NativePlugins>;
}

declare global {
  var varnoNative: NativeBridge | undefined;
}

export const getNativeBridge = (): NativeBridge | undefined => globalThis.varnoNative;

export const nativePlugin = <Name extends keyof NativePlugins>(name: Name): NativePlugins[Name] | undefined =>
  getNativeBridge()?.plugins[name];

/** The plugin, or an error that says which one the device lacks. */
export function requireNativePlugin<Name extends keyof NativePlugins>(name: Name): NativePlugins[Name] {
  const plugin = nativePlugin(name);
  if (!plugin) throw new Error(`${name} is not available on this device`);
  return plugin as NativePlugins[Name];
}
