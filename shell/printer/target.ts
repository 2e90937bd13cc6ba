import { PrinterError } from "./printerError";

/** Where a ticket goes. Nothing but what is read here ever reaches a socket, a file or another program. */
export type PrinterTarget =
  | { kind: "tcp"; host: string; port: number }
  | { kind: "usb"; device: string }
  | { kind: "serial"; device: string; baud: number }
  | { kind: "system"; queue: string }
  | { kind: "virtual"; name: string };

const DEFAULT_PORT = 9100;
const DEFAULT_BAUD = 9600;
const BAUDS: readonly number[] = [1200, 2400, 4800, 9600, 19_200, 38_400, 57_600, 115_200];

export const VIRTUAL_SCHEME = "virtual://";

function tcpTarget(address: string): PrinterTarget {
  const [, host = "", port] = /^([^:/?#\s]+)(?::([^:/?#\s]*))?$/.exec(address) ?? [];
  if (!/^[a-z0-9](?:[a-z0-9.-]{0,251}[a-z0-9])?$/i.test(host))
    throw new PrinterError(`Hote imprimante non autorise: ${address}`);

  const number = port === undefined ? DEFAULT_PORT : Number(port);
  if (!/^\d*$/.test(port ?? "") || !Number.isInteger(number) || number < 1 || number > 65_535)
    throw new PrinterError(`Port imprimante invalide: ${port}`);
  return { kind: "tcp", host, port: number };
}

/** "serial:///dev/ttyUSB0?baud=19200", or the port's name alone. */
function serialTarget(address: string): PrinterTarget {
  const [, device = "", baud] = /^(?:\/dev\/)?(tty(?:S|USB|ACM)\d{1,3})(?:\?baud=(.*))?$/.exec(address) ?? [];
  if (!device) throw new PrinterError(`Port serie non autorise: ${address}`);

  const speed = baud === undefined ? DEFAULT_BAUD : Number(baud);
  if (!BAUDS.includes(speed)) throw new PrinterError(`Vitesse serie non supportee: ${baud}`);
  return { kind: "serial", device: `/dev/${device}`, baud: speed };
}

function systemTarget(queue: string): PrinterTarget {
  // A name that began with a dash would be an option of the command that prints.
  if (!/^[\p{L}\d_][\p{L}\d_.@+-]{0,126}$/u.test(queue))
    throw new PrinterError(`Imprimante systeme introuvable : ${queue}`);
  return { kind: "system", queue };
}

/** Reads a printer's address, without the marks before it, or says why nothing is printed there. */
export function parseTarget(path: string): PrinterTarget {
  if (path === "") throw new PrinterError("Aucune imprimante configuree");
  if (path.startsWith("tcp://")) return tcpTarget(path.slice("tcp://".length));
  if (path.startsWith("serial://")) return serialTarget(path.slice("serial://".length));
  if (path.startsWith("printer:")) return systemTarget(path.slice("printer:".length));
  if (path.startsWith(VIRTUAL_SCHEME)) return { kind: "virtual", name: path.slice(VIRTUAL_SCHEME.length) };
  if (/^\/dev\/usb\/lp\d{1,3}$/.test(path)) return { kind: "usb", device: path };
  if (path.startsWith("/dev/usb/")) throw new PrinterError(`Chemin imprimante USB non autorise: ${path}`);
  if (path.startsWith("/")) throw new PrinterError(`Chemin imprimante non autorise: ${path}`);
  throw new PrinterError(`Chemin imprimante non reconnu: ${path}`);
}
