import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { wait } from "@/core/lib/wait";
import type { SimulatedOutcome } from "../../server/tpe/simulator";
import { IS_PLAIN, PLAIN } from "./serverKind";

/** A back end that can lose its power at any moment. */
export class BackEnd {
  readonly dataDir = mkdtempSync(join(tmpdir(), "varno-evening-"));
  url = "";
  private child: ChildProcess | undefined;
  private cut: Promise<void> | undefined;
  private readonly visits = new Set<Promise<unknown>>();

  async start(): Promise<void> {
    const child = spawn(
      process.execPath,
      ["--import", "tsx", fileURLToPath(new URL("serve.ts", import.meta.url)), ...(IS_PLAIN ? [PLAIN] : [])],
      {
        env: { ...process.env, DATA_DIR: this.dataDir, PORT: this.url ? new URL(this.url).port : "0" },
        stdio: ["ignore", "pipe", "inherit"],
      },
    );

    this.child = child;
    this.url = await new Promise<string>((resolve, reject) => {
      child.stdout.once("data", (data: Buffer) => resolve(data.toString().trim()));
      child.once("exit", () => reject(new Error("The back end does not start")));
    });
  }

  /** Asks until there is an answer: it may be down. */
  async ask(path: string, request: RequestInit): Promise<Response> {
    for (;;) {
      const response = await fetch(this.url + path, request).catch(() => null);
      if (response) return response;
      await wait(500);
    }
  }

  /** What becomes of the cards from now on. */
  async setTerminal(outcome: SimulatedOutcome): Promise<void> {
    await this.ask("/terminal", {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ outcome }),
    });
  }

  /** For whoever does not ask again. */
  async whileUp<T>(work: () => Promise<T>): Promise<T> {
    while (this.cut) await this.cut;
    const visit = work();
    this.visits.add(visit);
    return visit.finally(() => this.visits.delete(visit));
  }

  /** Both tills may lose their back end at once: it comes back once. */
  cutPower(ms: number): Promise<void> {
    this.cut ??= Promise.allSettled(this.visits)
      .then(() => this.kill())
      .then(() => wait(ms))
      .then(() => this.start())
      .finally(() => {
        this.cut = undefined;
      });
    return this.cut;
  }

  /** What a power cut does: nothing is finished, nothing is closed. */
  async kill(): Promise<void> {
    const { child } = this;
    this.child = undefined;
    if (!child || child.exitCode !== null) return;

    const isGone = new Promise((resolve) => child.once("exit", resolve));
    child.kill("SIGKILL");
    await isGone;
  }

  async dispose(): Promise<void> {
    await this.kill();
    rmSync(this.dataDir, { recursive: true, force: true });
  }
}
