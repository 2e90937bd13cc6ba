import { execFileSync } from "node:child_process";
import {
  chmodSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { get } from "node:http";
import { createServer, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { ShellResult } from "@/core/platform/desktopShell";
import { startTestServer, type TestServer } from "../server/testing/testServer";
import { desktopShell } from "./desktopShell";
import { sendToDevice } from "./printer/devices";
import { isLocalAddress, printerPortsOfThisMachine } from "./printer/network";
import { PrinterArea } from "./printer/printerArea";
import { KITCHEN_PRINTER, VirtualPrinters } from "./printer/virtualPrinters";

const folder = mkdtempSync(join(tmpdir(), "varno-shell-"));
const webDir = join(folder, "web");
const dataDir = join(folder, "data");
let server: TestServer;
let token: string;

/** As a browser asks: `fetch` would not let us choose the host, nor say where the question comes from. */
const ask = (
  path: string,
  headers: Record<string, string> = {},
): Promise<{ body: string; headers: Record<string, unknown> }> =>
  new Promise((resolve, reject) => {
    get(`${server.url}${path}`, { headers }, (answer) => {
      let body = "";
      answer.on("data", (part) => (body += String(part)));
      answer.on("end", () => resolve({ body, headers: answer.headers }));
    }).on("error", reject);
  });

const tokenIn = (page: string) => /name="varno-shell" content="([^"]+)"/.exec(page)?.[1];

async function post<T>(
  name: string,
  args: unknown[],
  headers: Record<string, string> = { "x-varno-shell": token },
): Promise<{ result: T; later?: string }> {
  const answer = await fetch(`${server.url}/shell-bridge/${name}`, {
    method: "POST",
    headers: { "content-type": "application/json", ...headers },
    body: JSON.stringify(args),
  });

  if (!answer.ok) throw new Error(String(answer.status));
  return (await answer.json()) as { result: T; later?: string };
}

async function call<T>(name: string, args: unknown[], headers?: Record<string, string>): Promise<T> {
  let answer = await post<T>(name, args, headers);

  while (answer.later) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    answer = await post<T>(`later/${answer.later}`, []);
  }

  return answer.result;
}

let tickets = 0;
const ticketFor = (printerPath: string, name = "Soupe") => ({
  isKitchenReceipt: true,
  orderNumber: "12",
  items: [{ name, quantity: 2, price: 0 }],
  total: 0,
  date: "2026-03-02T12:00:00Z",
  printerPath,
});
const print = (printerPath: string, name?: string) =>
  call<ShellResult>("printer/print", [`t-${++tickets}`, ticketFor(printerPath, name)]);

const spooled = (printer: string) => {
  const at = join(dataDir, "printers", printer);

  return readdirSync(at)
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .map((name) => readFileSync(join(at, name), "utf8"));
};

beforeAll(async () => {
  mkdirSync(webDir);
  writeFileSync(join(webDir, "index.html"), "<html><head><title>VARNO</title></head></html>");
  server = await startTestServer({
    dataDir,
    webDir,
    demo: "none",
    extend: desktopShell({ dataDir, webDir, printerPort: 0 }),
  });
  token = tokenIn((await ask("/")).body) ?? "";
});
afterAll(async () => {
  await server.dispose();
  rmSync(folder, { recursive: true, force: true });
});

describe("who may call the shell", () => {
  it("gives its token to the till's own page on this machine, and to nobody who could read it elsewhere", async () => {
    const port = new URL(server.url).port;
    const pages: Array<[string, Record<string, string>, boolean]> = [
      ["the till opened in a browser", { "sec-fetch-site": "none", "sec-fetch-dest": "document" }, true],
      ["the till opened from a link", { "sec-fetch-site": "cross-site", "sec-fetch-dest": "document" }, true],
      ["the page asking for its new token", { "sec-fetch-site": "same-origin" }, true],
      ["a script of another site", { origin: "https://other.example" }, false],
      ["another site's frame", { "sec-fetch-site": "cross-site", "sec-fetch-dest": "iframe" }, false],
      ["another site's script tag", { "sec-fetch-site": "cross-site", "sec-fetch-dest": "script" }, false],
      ["a name that leads here", { host: `other.example:${port}` }, false],
      ["a tablet", { host: `192.168.1.20:${port}` }, false],
    ];

    for (const [who, headers, isGiven] of pages) {
      for (const path of ["/", "/index.html"])
        expect([who, tokenIn((await ask(path, headers)).body) !== undefined]).toEqual([who, isGiven]);
    }

    expect((await ask("/shell-bridge/page.js")).body).not.toContain(token);
    expect((await ask("/")).headers).toMatchObject({
      "cache-control": "no-store",
      "content-security-policy": "frame-ancestors 'self'",
    });
  });

  it("answers nobody without the token, and no other site with it", async () => {
    const refused = [{}, { "x-varno-shell": "x" }, { "x-varno-shell": token, origin: "https://other.example" }];
    for (const headers of refused)
      await expect(call("config/read", [], headers as Record<string, string>)).rejects.toThrow("403");
    await expect(call("secret/get", ["caisse_token"])).rejects.toThrow("404");
    await expect(call("constructor/x", [])).rejects.toThrow("404");
  });
});

it("starts with the virtual printers, keeps what it is told and no token", async () => {
  expect(await call("config/read", [])).toEqual({
    printerCaisse: "virtual://comptoir",
    printerKitchen: "virtual://cuisine",
    autoPrintKitchen: true,
  });
  await call("config/write", [{ printerKitchen: null, token: "secret" }]);
  await call("config/write", [{ apiUrl: "" }]);
  expect(await call("config/read", [])).toEqual({
    printerCaisse: "virtual://comptoir",
    printerKitchen: null,
    autoPrintKitchen: true,
    apiUrl: "",
  });
  expect(await call<string>("system/getHardwareId", [])).toBe(await call("system/getHardwareId", []));
  const found = await call<Array<{ path: string }>>("printer/detect", [{}]);
  expect(found.map(({ path }) => path)).toEqual(expect.arrayContaining(["virtual://comptoir", "virtual://cuisine"]));
});

describe("virtual printers", () => {
  const setState = (state: string) => writeFileSync(join(dataDir, "printers", "cuisine", "state"), state);
  beforeEach(() => setState("ok"));

  it("keep each ticket as a person reads it", async () => {
    expect(await print(KITCHEN_PRINTER)).toEqual({ success: true });
    expect(spooled("cuisine").at(-1)).toContain("2x  Soupe");
    await call("printer/openDrawer", ["virtual://comptoir"]);
    await call("printer/test", ["58mm:virtual://comptoir", "Ana", 3]);
    const [drawer, page = ""] = spooled("comptoir").slice(-2);
    expect(drawer).toBe("[tiroir-caisse ouvert]\n");
    expect(page).toContain("Ana");
    expect(Math.max(...page.split("\n").map((line) => line.length))).toBe(32);
  });

  it("show the hour of the restaurant, wherever the computer thinks it is", async () => {
    const ticket = { ...ticketFor(KITCHEN_PRINTER), isKitchenReceipt: false, timeZone: "Asia/Tokyo" };
    await call("printer/print", ["in Tokyo", ticket]);
    expect(spooled("cuisine").at(-1)).toContain("Date: 02/03/2026 21:00");
    await call("printer/print", ["label", { ...ticket, printerPath: "tspl:virtual://cuisine", labelPerItem: true }]);
    expect(spooled("cuisine").at(-1)).toContain("02/03 21:00");
  });

  it("stick a label on each product, whatever its name would order the printer to do", async () => {
    const items = [{ name: 'Thé "glacé"\r\nPRINT 99', quantity: 2, price: 0 }];
    const labels = { ...ticketFor("tspl:virtual://cuisine"), labelPerItem: true, items };
    expect(await call("printer/print", ["labels", labels])).toEqual({ success: true });
    const [text = ""] = spooled("cuisine").slice(-1);
    expect(text.match(/1x Thé "glacé"/g)).toHaveLength(2);
    const folder = join(dataDir, "printers", "cuisine");
    const commands = readFileSync(
      join(
        folder,
        readdirSync(folder)
          .filter((name) => name.endsWith(".bin"))
          .sort()
          .at(-1) ?? "",
      ),
      "latin1",
    ).split("\r\n");

    expect(commands.filter((command) => command.startsWith("PRINT"))).toEqual(["PRINT 1", "PRINT 1"]);
    expect(commands.find((command) => command.includes("glacé"))).toMatch(
      /^TEXT 24,\d+,"3",0,1,1,"1x Thé \\\["\]glacé\\\["\]/,
    );
    expect(await call("printer/print", ["cancelled", { ...labels, isKitchenCancellation: true }])).toEqual({
      success: true,
    });
    expect(spooled("cuisine").at(-1)).toMatch(/^ANNULATION/);
  });

  it.each(["tspl:58mm:", "58mm:tspl:"])("print labels where the address begins with %s", async (marks) => {
    expect(await print(`${marks}virtual://cuisine`)).toEqual({ success: true });
    expect(spooled("cuisine").at(-1)).toMatch(/^N° [\s\S]*2x Soupe/);
  });

  it("can be off, or fail in the middle of a ticket", async () => {
    const before = spooled("cuisine").length;
    setState("off");
    expect(await print(KITCHEN_PRINTER)).toEqual({ success: false, error: "Imprimante non connectee (cuisine)" });
    expect(spooled("cuisine")).toHaveLength(before);
    setState("maybe-sent\n");
    expect((await print(KITCHEN_PRINTER)).error).toContain("PRINT_MAYBE_SENT");
    expect(spooled("cuisine")).toHaveLength(before + 1);
  });

  it("print a ticket once, however often a page that lost the answer asks for it", async () => {
    const before = spooled("cuisine").length;
    const ask = () => call("printer/print", ["same", ticketFor(KITCHEN_PRINTER)]);
    expect(await Promise.all([ask(), ask()])).toEqual([{ success: true }, { success: true }]);
    expect(await ask()).toEqual({ success: true });
    expect(spooled("cuisine")).toHaveLength(before + 1);
  });
});

it.each([
  ["", "Aucune imprimante configuree"],
  ["tcp://8.8.8.8:9100", "Hote imprimante non autorise (LAN uniquement): 8.8.8.8"],
  ["58mm:tcp://8.8.8.8", "Hote imprimante non autorise (LAN uniquement): 8.8.8.8"],
  ["tcp://a b:9100", "Hote imprimante non autorise: a b:9100"],
  ["tcp://10.0.0.5:99999", "Port imprimante invalide: 99999"],
  ["tcp://10.0.0.5:91x", "Port imprimante invalide: 91x"],
  ["/dev/usb/../sda", "Chemin imprimante USB non autorise: /dev/usb/../sda"],
  ["/etc/passwd", "Chemin imprimante non autorise: /etc/passwd"],
  ["/dev/usb/lp97", "Imprimante USB debranchee ou eteinte (/dev/usb/lp97)"],
  ["serial:///dev/sda", "Port serie non autorise: /dev/sda"],
  ["serial://ttyUSB97?baud=1;reboot", "Vitesse serie non supportee: 1;reboot"],
  ["serial://ttyUSB97?baud=9600", "Imprimante non connectee (/dev/ttyUSB97)"],
  ["printer:-o /etc/passwd", "Imprimante systeme introuvable : -o /etc/passwd"],
  ["printer:Bar", "Imprimante systeme introuvable : Bar"],
  ["tspl:tcp://8.8.8.8:9100", "Hote imprimante non autorise (LAN uniquement): 8.8.8.8"],
  ["virtual://../../x", "Chemin imprimante non reconnu: virtual://../../x"],
  ["file:///tmp/x", "Chemin imprimante non reconnu: file:///tmp/x"],
])("says why nothing comes out on %j", async (path, error) => {
  expect(await print(path)).toEqual({ success: false, error });
});

it("knows the restaurant's network from the rest of the world", () => {
  const addresses = [
    "10.1.2.3",
    "172.31.0.1",
    "192.168.0.9",
    "169.254.3.3",
    "127.0.0.1",
    "::1",
    "fe80::1",
    "172.32.0.1",
    "8.8.8.8",
    "2001:4860::1",
    "010.0.0.1",
    "x",
  ];

  expect(addresses.filter(isLocalAddress)).toEqual(addresses.slice(0, 7));
});

describe("network printers", () => {
  const printers: Server[] = [];
  afterAll(() => printers.forEach((printer) => printer.close()));

  const startPrinter = async (serve: (socket: Socket) => void): Promise<string> => {
    const printer = createServer(serve);
    printers.push(printer);
    await new Promise<void>((resolve) => printer.listen(0, "127.0.0.1", resolve));
    const { port } = printer.address() as { port: number };
    printerPortsOfThisMachine.add(port);
    return `tcp://127.0.0.1:${port}`;
  };

  it("on this machine are the virtual one alone: other programs here get nothing", async () => {
    const { port } = new URL(server.url);
    for (const host of ["127.0.0.1", "127.1.2.3", "localhost"])
      expect((await print(`tcp://${host}:${port}`)).error).toBe(
        `Hote imprimante non autorise (cet ordinateur): ${host}:${port}`,
      );
    expect(await call("printer/detect", [{ extraTargets: [`127.0.0.1:${port}`] }])).not.toContainEqual(
      expect.objectContaining({ type: "network" }),
    );
  });

  it("get their tickets whole and one after the other", async () => {
    const jobs: string[] = [];
    let open = 0;
    let most = 0;
    const path = await startPrinter((socket) => {
      most = Math.max(most, ++open);
      let text = "";
      socket.on("data", (part) => (text += part.toString("latin1")));
      // A slow printer: the next ticket may not begin meanwhile.
      socket.on("end", () => setTimeout(() => socket.end(), 30));
      socket.on("close", () => {
        open -= 1;
        jobs.push(text);
      });
    });
    const names = ["Soupe", "Tarte", "Salade"];
    expect(await Promise.all(names.map((name, index) => print(index === 1 ? `58mm:${path}` : path, name)))).toEqual(
      names.map(() => ({ success: true })),
    );
    expect(jobs.map((job) => names.find((name) => job.includes(name)))).toEqual(names);
    expect(jobs.every((job) => job.includes("\x1dV\0"))).toBe(true);
    expect(most).toBe(1);
  });

  it("that fail in the middle may have printed; those that do not answer have not", async () => {
    const path = await startPrinter((socket) => socket.on("data", () => socket.resetAndDestroy()));
    expect((await print(path)).error).toContain("PRINT_MAYBE_SENT");
    const closed = await startPrinter(() => undefined);
    await new Promise((resolve) => printers.at(-1)?.close(resolve));
    expect((await print(closed)).error).toBe(
      `Imprimante reseau injoignable (${closed.slice("tcp://".length)} - ECONNREFUSED)`,
    );
  });

  it("that are slow hold no connection of the page, which learns later how each ticket ended", async () => {
    const path = await startPrinter((socket) => {
      socket.pause();
      setTimeout(() => socket.resume(), 1200);
    });
    const { later } = await post<ShellResult>("printer/print", ["slow", ticketFor(path)]);
    expect(later).toBeTruthy();
    expect(await post(`later/${later}`, [])).toEqual({ later });
    // A page that lost the number asks by the ticket's own.
    expect(await call("printer/print", ["slow", ticketFor(path)])).toEqual({ success: true });
    expect(await post(`later/${later}`, [])).toEqual({ result: { success: true } });
    await expect(post("later/unknown", [])).rejects.toThrow("404");
    await expect(post(`later/${later}`, [], {})).rejects.toThrow("403");
  });

  it("open their drawer at once or not at all", async () => {
    const received: string[] = [];
    let isReached: () => void = () => undefined;
    const reached = new Promise<void>((resolve) => (isReached = resolve));
    const path = await startPrinter((socket) => {
      isReached();
      setTimeout(() => socket.on("data", (part) => received.push(part.toString("latin1"))), 400);
    });
    const area = new PrinterArea(new VirtualPrinters(join(folder, "drawer")), 100);
    const ticket = area.print(ticketFor(path));
    await reached;
    expect(await area.openDrawer(path)).toEqual({ success: false, error: `Imprimante non connectee (${path})` });
    expect(await ticket).toEqual({ success: true });
    expect(await area.print(ticketFor(path, "Tarte"))).toEqual({ success: true });
    expect(received.join("")).not.toContain("\x1bp");
    expect(await area.openDrawer(path)).toEqual({ success: true });
    expect(received.join("")).toContain("\x1bp");
  });

  it("are found by an address that somebody typed", async () => {
    const path = await startPrinter((socket) => socket.end());
    const found = await call<Array<{ path: string }>>("printer/detect", [
      { extraTargets: [path.slice("tcp://".length), "8.8.8.8", "nowhere;x"] },
    ]);

    expect(found[0]).toMatchObject({ path, type: "network" });
  });
});

it("writes to a cable as fast as the printer reads, and gives up on one that stopped", async () => {
  const pipe = join(folder, "lp");
  execFileSync("mkfifo", [pipe]);
  await expect(sendToDevice(pipe, Uint8Array.of(1))).rejects.toThrow("Imprimante USB debranchee ou eteinte");
  const bytes = new Uint8Array(300_000).fill(65);
  const reader = openSync(pipe, constants.O_RDONLY | constants.O_NONBLOCK);
  await expect(sendToDevice(pipe, bytes, 100)).rejects.toThrow("PRINT_MAYBE_SENT");
  // Busy from the start, it has nothing of the ticket: another printer may take it.
  await expect(sendToDevice(pipe, bytes, 100)).rejects.toThrow(/^Imprimante non connectee/);
  let read = 0;

  const readOn = () => {
    try {
      read += readSync(reader, new Uint8Array(20_000));
    } catch {
      // Nothing there yet.
    }
  };

  while (read < 65_536) readOn();
  read = 0;
  const timer = setInterval(readOn, 2);
  await sendToDevice(pipe, bytes);
  while (read < bytes.length) readOn();
  clearInterval(timer);
  closeSync(reader);
  expect(read).toBe(bytes.length);
});

it("hands a ticket to a queue of the computer by name, and to no other program", async () => {
  const tools = join(folder, "bin");
  mkdirSync(tools);

  const tool = (name: string, script: string) => {
    writeFileSync(join(tools, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(tools, name), 0o755);
  };

  tool("lpstat", "echo Bar; echo Plonge");
  tool("lp", `[ "$2" = Plonge ] && exit 1; echo "$@" > ${folder}/args; cat > ${folder}/job`);
  const { PATH } = process.env;
  process.env.PATH = `${tools}:${PATH}`;

  try {
    expect(await print("printer:Bar")).toEqual({ success: true });
    expect(readFileSync(join(folder, "args"), "utf8")).toBe("-d Bar -o raw -s\n");
    expect(readFileSync(join(folder, "job"), "latin1")).toContain("Soupe");
    expect(await print("printer:Plonge")).toEqual({ success: false, error: "Imprimante non connectee (Plonge)" });
    expect((await print("printer:Bar; touch x")).error).toBe("Imprimante systeme introuvable : Bar; touch x");
    expect(existsSync("x")).toBe(false);
  } finally {
    process.env.PATH = PATH;
  }
});
