import { isRecord } from "@/core/lib/json";

/** How the customer's screen behaves: it only shows the cart, or the customer may order on it. */
export type CustomerDisplayMode = "display" | "interactive";

/** An option that the customer chose, by its id: the till looks everything else up itself. */
export interface OptionRef {
  id: string;
  removed?: true;
}

/** What the customer's screen sends to the till, which checks the shape of what arrives before it acts on it. */
export type CustomerDisplayAction =
  | { type: "add-item"; menuItemId: string; options: OptionRef[]; upsell?: true }
  | { type: "set-quantity"; cartId: string; quantity: number }
  | { type: "upsell-dismiss" }
  | { type: "loyalty-phone"; phone: string }
  | { type: "loyalty-skip" }
  | { type: "tip"; amount: number }
  | { type: "confirm" }
  | { type: "report-error" };

/** One message between the till and the customer's screen. Pings only travel between two windows of a browser. */
export type DisplayEnvelope =
  | { type: "update"; data: unknown }
  | { type: "ready" }
  | { type: "action"; action: unknown }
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
