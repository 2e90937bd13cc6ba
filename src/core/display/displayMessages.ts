import { isRecord } from "@/core/lib/json";

/** How the customer's screen behaves: it only shows the cart, or the customer may order on it. */
export type CustomerDisplayMode = "display" | "interactive";

/** An answer of the customer. The register's readers check its shape before they act on it. */
export type CustomerDisplayAction = unknown;

/** One message between the till and the customer's screen. Pings only travel between two windows of a browser. */
export type DisplayEnvelope =
  | { type: "update"; data: unknown }
  | { type: "ready" }
  | { type: "action"; action: CustomerDisplayAction }
  | { type: "ping"; id: string }
  | { type: "pong"; id: string };

/** Reads a message that a plugin or host app handed over as text. */
export function parseDisplayEnvelope(text: unknown): DisplayEnvelope | undefined {
  if (typeof text !== "string") return undefined;
  try {
    const value = JSON.parse(text) as unknown;
    return isRecord(value) && "type" in value ? (value as DisplayEnvelope) : undefined;
  } catch {
    return undefined;
  }
}
