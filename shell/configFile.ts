import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { ShellConfig } from "@/core/platform/desktopShell";

/** What the shell was set up with. People may edit the file while the program is stopped. */
export class ConfigFile {
  constructor(
    private readonly path: string,
    initial: ShellConfig,
  ) {
    if (!existsSync(path)) this.write(initial);
  }

  read(): ShellConfig {
    if (!existsSync(this.path)) return {};

    try {
      const config = JSON.parse(readFileSync(this.path, "utf8")) as unknown;
      if (config && typeof config === "object" && !Array.isArray(config)) return config as ShellConfig;
    } catch {
      // The message below says so.
    }

    console.error(`${this.path} is not a JSON object: the shell starts without its settings.`);
    return {};
  }

  /** Changes the given members and leaves the others. */
  write(changes: unknown): void {
    // A session's token is no setting: it has no business in a file that people open.
    const { token: _token, ...config } = {
      ...this.read(),
      ...(changes && typeof changes === "object" ? (changes as ShellConfig) : {}),
    };

    mkdirSync(dirname(this.path), { recursive: true });
    // Written beside it first: a power cut leaves the old file or the new one, never half of one.
    writeFileSync(`${this.path}.new`, `${JSON.stringify(config, null, 2)}\n`);
    renameSync(`${this.path}.new`, this.path);
  }
}
