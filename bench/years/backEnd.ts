/*
 * Runs the back end as a child process on a given data folder. Requests go to it over HTTP with
 * the owner's token, while questions about its memory and remaining work go over the process
 * channel. The start method must come first, as it sets the address, the child and the token that
 * the others use.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { performance } from "node:perf_hooks";
import { fileURLToPath } from "node:url";
import { wait } from "@/core/lib/wait";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";

/** The back end on a folder, and its owner's way to it. */
export class BackEnd {
  private child: ChildProcess | undefined;
  url = "";
  private token = "";

  constructor(private readonly dataDir: string) {}

  /** Gives back how long it took until somebody could sign in. */
  async start(): Promise<number> {
    const started = performance.now();
    const child = fork(fileURLToPath(new URL("serve.ts", import.meta.url)), {
      execArgv: ["--import", "tsx"],
      env: { ...process.env, DATA_DIR: this.dataDir },
    });

    this.child = child;
    // An exit before the first message rejects the race, so a failed start does not wait forever.
    const ended = once(child, "exit").then(() => Promise.reject(new Error("The back end does not start")));
    [this.url] = (await Promise.race([once(child, "message"), ended])) as [string];
    const ms = performance.now() - started;
    // A token from an earlier run would otherwise go along with the sign-in; an empty one leaves
    // the header out.
    this.token = "";
    this.token = await this.signIn(COMPTOIR.members[0]?.email ?? "");
    return ms;
  }

  /** Gives back the token of the session. */
  async signIn(email: string, deviceId?: string): Promise<string> {
    const answer = await this.ask("POST", "/api/auth/login", { email, password: demoPassword(), deviceId });
    return ((await answer.json()) as { token: string }).token;
  }

  ask(method: string, path: string, body?: object, token = this.token): Promise<Response> {
    const headers = { "content-type": "application/json", ...(token ? { authorization: `Bearer ${token}` } : {}) };

    // fetch throws on a GET that has a body, so a body given with GET is ignored.
    return fetch(this.url + path, {
      method,
      headers,
      ...(method === "GET" ? {} : { body: JSON.stringify(body ?? {}) }),
    });
  }

  private async tell(what: "memory" | "works"): Promise<number> {
    const { child } = this;
    if (!child) return 0;

    // Listening starts before the question is sent. The next message counts as its answer,
    // whatever it is, so two questions must not overlap.
    const answer = once(child, "message");
    child.send(what);
    const [amount] = (await answer) as [number];
    return amount;
  }

  /** In megabytes. */
  async memory(): Promise<number> {
    return (await this.tell("memory")) / 1_000_000;
  }

  /** Until what it does beside the selling is over. */
  async rest(): Promise<void> {
    while ((await this.tell("works")) > 0) await wait(1000);
  }

  async end(signal: "SIGTERM" | "SIGKILL"): Promise<void> {
    const { child } = this;
    // Cleared before the wait, so a call to tell during the shutdown gives 0 at once.
    this.child = undefined;
    if (!child || child.exitCode !== null) return;

    const ended = once(child, "exit");
    child.kill(signal);
    await ended;
  }
}
