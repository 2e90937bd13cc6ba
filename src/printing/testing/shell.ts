import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DesktopShell, ShellConfig } from "@/core/platform/desktopShell";
import { ConfigFile } from "../../../shell/configFile";
import { PrinterArea } from "../../../shell/printer/printerArea";
import { VirtualPrinters } from "../../../shell/printer/virtualPrinters";

export const COUNTER = "virtual://comptoir";
export const KITCHEN = "virtual://cuisine";

/** Puts a test's page into a desktop shell with real virtual printers. */
export function openInShell(initial: ShellConfig = {}) {
  const folder = mkdtempSync(join(tmpdir(), "varno-shell-"));
  const printers = new PrinterArea(new VirtualPrinters(folder));
  const config = new ConfigFile(join(folder, "config.json"), initial);
  const shell: DesktopShell = {
    config: { read: async () => config.read(), write: async (changes) => config.write(changes) },
    printer: {
      print: (payload) => printers.print(payload),
      test: (path, message, feedLines) => printers.test(path, message, feedLines),
      detect: (search) => printers.detect(search),
      openDrawer: (path) => printers.openDrawer(path),
    },
  };

  globalThis.varnoShell = shell;
  const spool = (path: string) => join(folder, path.replace("virtual://", ""));
  const files = (path: string) =>
    (existsSync(spool(path)) ? readdirSync(spool(path)) : []).filter((name) => name.endsWith(".txt")).sort();

  return {
    shell,
    config,
    setState: (path: string, state: "ok" | "off" | "maybe-sent") => writeFileSync(join(spool(path), "state"), state),
    /** What came out, as people read it. */
    tickets: (path: string) => files(path).map((name) => readFileSync(join(spool(path), name), "utf8")),
    clear: (path: string) => files(path).forEach((name) => rmSync(join(spool(path), name))),
    close: () => {
      globalThis.varnoShell = undefined;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
