/** The bridge that the desktop shell puts on the page, area by area. Outside the shell it is absent. */

export interface ShellResult {
  success: boolean;
  error?: string;
}

export interface ShellPrinter {
  path: string;
  name: string;
  type: string;
}

export interface PrinterSearch {
  networkScan?: "full" | "quick";
  ports?: readonly number[];
  timeoutMs?: number;
  deepScan?: boolean;
  extraTargets?: readonly string[];
}

export interface PrinterNetworks {
  networks: string[];
  addresses: string[];
}

export interface ShellConfig {
  /** Only in configurations of earlier versions: the token is moved to the secret store at the first start. */
  token?: string;
  apiUrl?: string;
  autoPreparationEnabled?: boolean | null;
  printerCaisse?: string | null;
  /** The older name of `printerCaisse`. */
  printerPath?: string | null;
  printerKitchen?: string | null;
  autoPrintMode?: string;
  autoPrintKitchen?: boolean | null;
  cashDrawerMode?: string;
  cashDrawerPath?: string | null;
  [field: string]: unknown;
}

export interface VoiceReport {
  text?: string;
  error?: string;
}

export interface ShellDisplayArea {
  open: () => Promise<Partial<ShellResult> | undefined>;
  close: () => Promise<ShellResult>;
  isOpen: () => Promise<boolean>;
  update: (payload: unknown) => Promise<ShellResult>;
  onSyncRequest: (callback: () => void) => (() => void) | void;
  onAction: (callback: (action: unknown) => void) => (() => void) | void;
  /** The four calls of the second-screen window. */
  ready: () => void;
  sendAction: (action: unknown) => void;
  onUpdate: (callback: (payload: unknown) => void) => void;
  offUpdate: () => void;
}

export interface DesktopShell {
  backend?: { getUrl: () => Promise<string> };
  config?: {
    read: () => Promise<ShellConfig>;
    write: (config: ShellConfig) => Promise<unknown>;
  };
  secret?: {
    isAvailable: () => Promise<boolean>;
    has: (key: string) => Promise<boolean>;
    get: (key: string) => Promise<string | null>;
    set: (key: string, value: string) => Promise<{ ok: boolean }>;
    delete: (key: string) => Promise<unknown>;
  };
  system?: { getHardwareId: () => Promise<string> };
  display?: ShellDisplayArea;
  voice?: {
    start: () => Promise<unknown>;
    stop: () => Promise<unknown>;
    /** Audio bytes, each from 0 to 255. */
    sendChunk: (bytes: number[]) => Promise<unknown>;
    onTranscript: (callback: (report: VoiceReport) => void) => () => void;
  };
  printer?: {
    /**
     * A ticket with a number that it had before is not printed again. `handedOverAt`: when an earlier page gave it that
     * number.
     */
    print: (payload: unknown, number?: string, handedOverAt?: number) => Promise<ShellResult>;
    /** Whether it knows tickets by their numbers. */
    remembersPrints?: boolean;
    test: (path: string, message?: string, cutFeedLines?: number) => Promise<ShellResult>;
    detect: (options?: PrinterSearch) => Promise<ShellPrinter[]>;
    scanInfo?: () => Promise<PrinterNetworks>;
    openDrawer: (path: string) => Promise<ShellResult>;
  };
  app?: { restart: () => Promise<unknown>; quit: () => Promise<unknown> };
}

declare global {
  var varnoShell: DesktopShell | undefined;
}

/** Looked up at every call: the shell may install its bridge after this module has loaded. */
export const getDesktopShell = (): DesktopShell | undefined => globalThis.varnoShell;
