import { lookup } from "node:dns/promises";
import { readFileSync } from "node:fs";
import { BlockList, connect, isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { causeOf, MaybeSentError, PrinterError } from "./printerError";

const CONNECT_MS = 4000;
/** A printer that is out of breath, or busy printing, may pause for long. */
const SILENCE_MS = 20_000;

const local = new BlockList();
for (const [network, bits] of [
  ["10.0.0.0", 8],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
  ["169.254.0.0", 16],
  ["127.0.0.0", 8],
] as const)
  local.addSubnet(network, bits, "ipv4");
for (const [network, bits] of [
  ["fc00::", 7],
  ["fe80::", 10],
  ["::1", 128],
] as const)
  local.addSubnet(network, bits, "ipv6");

export const isLocalAddress = (address: string): boolean =>
  isIP(address) !== 0 && local.check(address, isIP(address) === 6 ? "ipv6" : "ipv4");

const loopback = new BlockList();
loopback.addSubnet("127.0.0.0", 8, "ipv4");
loopback.addAddress("::1", "ipv6");

/**
 * The ports of this machine on which a printer listens. Behind any other one is a program that trusts whoever speaks to
 * it from here, and a ticket can be made to say a lot.
 */
export const printerPortsOfThisMachine = new Set<number>();

/** The address to connect to. A name is looked up once: asked again, it could lead out of the restaurant. */
async function lanAddress(host: string, port: number): Promise<string> {
  const address = isIP(host)
    ? host
    : await lookup(host).then(
        (found) => found.address,
        () => undefined,
      );

  if (address === undefined) throw new PrinterError(`Imprimante reseau injoignable (${host})`);
  if (!isLocalAddress(address)) throw new PrinterError(`Hote imprimante non autorise (LAN uniquement): ${host}`);
  if (loopback.check(address, isIP(address) === 6 ? "ipv6" : "ipv4") && !printerPortsOfThisMachine.has(port))
    throw new PrinterError(`Hote imprimante non autorise (cet ordinateur): ${host}:${port}`);
  return address;
}

/** Hands the bytes to a network printer. Done once all of them are written and the printer has closed too. */
export async function sendTcp(host: string, port: number, bytes: Uint8Array): Promise<void> {
  const address = await lanAddress(host, port);
  await new Promise<void>((resolve, reject) => {
    let isStarted = false;
    let isWritten = false;
    let cause: unknown = "ECLOSED";
    const socket = connect({ host: address, port });
    socket.setTimeout(CONNECT_MS, () => socket.destroy(Object.assign(new Error("Silence"), { code: "ETIMEDOUT" })));
    socket.on("connect", () => {
      isStarted = true;
      socket.setTimeout(SILENCE_MS);
      socket.end(bytes);
    });
    socket.on("finish", () => {
      isWritten = true;
    });
    // What a printer says of itself is of no use here, but unread it would keep the connection open.
    socket.resume();
    socket.on("error", (error) => {
      cause = error;
    });
    socket.on("close", (hadError) => {
      if (isWritten && !hadError) resolve();
      else
        reject(
          isStarted
            ? new MaybeSentError()
            : new PrinterError(`Imprimante reseau injoignable (${host}:${port} - ${causeOf(cause)})`),
        );
    });
  });
}

// ── The search ──

interface LocalNetwork {
  address: string;
  prefix: string;
  bits: number;
}

const isContainerBridge = (name: string) => /^(docker|veth|br-|virbr)/.test(name);

function localNetworks(): LocalNetwork[] {
  return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
    addresses
      .filter(
        ({ family, internal, address }) =>
          family === "IPv4" && !internal && !isContainerBridge(name) && isLocalAddress(address),
      )
      .map(({ address, cidr }) => ({
        address,
        prefix: address.split(".").slice(0, 3).join("."),
        bits: Number(cidr?.split("/")[1] ?? 24),
      })),
  );
}

export const networkInfo = () => ({
  networks: localNetworks().map(({ prefix, bits }) => `${prefix}.0/${Math.max(24, bits)}`),
  addresses: localNetworks().map(({ address }) => address),
});

/** The devices that this machine has spoken with lately. */
function neighbours(): string[] {
  try {
    return readFileSync("/proc/net/arp", "utf8")
      .split("\n")
      .slice(1)
      .flatMap((line) => line.split(/\s+/)[0] || []);
  } catch {
    return [];
  }
}

const answers = (host: string, port: number, timeoutMs: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect({ host, port, timeout: timeoutMs });

    const end = (isOpen: boolean) => () => {
      socket.destroy();
      resolve(isOpen);
    };

    socket.on("connect", end(true)).on("error", end(false)).on("timeout", end(false));
  });

const PARALLEL_PROBES = 64;

export interface NetworkSearch {
  scan?: "full" | "quick";
  ports: readonly number[];
  timeoutMs: number;
  /** Addresses that somebody typed. */
  extra: ReadonlyArray<{ host: string; port?: number }>;
}

/** Every address of these networks, or only those that this machine has heard of lately. */
const hostsFor = (scan: "full" | "quick", networks: readonly LocalNetwork[]): string[] =>
  scan === "quick"
    ? neighbours()
    : networks.flatMap(({ prefix }) => Array.from({ length: 254 }, (_, index) => `${prefix}.${index + 1}`));

/** The addresses of the restaurant's network on which something takes print jobs. */
export async function findNetworkPrinters({
  scan,
  ports,
  timeoutMs,
  extra,
}: NetworkSearch): Promise<Array<{ host: string; port: number }>> {
  const own = localNetworks();
  const hosts = scan ? hostsFor(scan, own) : [];
  const others = hosts.filter((host) => isLocalAddress(host) && !own.some(({ address }) => address === host));
  const typed = extra.flatMap(({ host, port }) => (port ? [port] : ports).map((each) => ({ host, port: each })));
  const probes = [...typed, ...others.flatMap((host) => ports.map((port) => ({ host, port })))];
  const found = new Map<string, { host: string; port: number }>();
  let next = 0;

  const work = async () => {
    while (next < probes.length) {
      const probe = probes[next++];
      const address = probe && (await lanAddress(probe.host, probe.port).catch(() => undefined));
      if (probe && address && (await answers(address, probe.port, timeoutMs)))
        found.set(`${probe.host}:${probe.port}`, probe);
    }
  };

  await Promise.all(Array.from({ length: PARALLEL_PROBES }, work));
  return [...found.values()];
}
