import { useEffect, useState } from "react";
import { onDisplayUpdate, sendDisplayReady } from "@/core/display/displayTransport";
import { type DisplayPreview, parsePreviewMessage } from "@/register/display/displayPreview";
import { parseUpsellMessage, type UpsellOffer } from "@/register/display/upsell";
import {
  type CustomerDisplayState,
  type DisplayCatalogCategory,
  EMPTY_DISPLAY_STATE,
  normalizeDisplayState,
  parseCatalogMessage,
} from "./displayState";

const LOYALTY_MESSAGE_MS = 10_000;

export interface DisplayMessages {
  data: CustomerDisplayState;
  /** Undefined until the till has sent it. */
  catalog: DisplayCatalogCategory[] | undefined;
  preview: DisplayPreview | undefined;
  upsell: UpsellOffer | undefined;
}

const NOTHING_YET: DisplayMessages = {
  data: EMPTY_DISPLAY_STATE,
  catalog: undefined,
  preview: undefined,
  upsell: undefined,
};

/** What a message of the till changes. Each replaces its own part whole. */
export function readDisplayMessage(message: unknown): Partial<DisplayMessages> {
  const preview = parsePreviewMessage(message);
  if (preview) return { preview: preview.product };

  const upsell = parseUpsellMessage(message);
  if (upsell) return { upsell: upsell.offer };

  const catalog = parseCatalogMessage(message);
  if (catalog) return { catalog };

  const data = normalizeDisplayState(message);
  return data ? { data } : {};
}

/** Everything that the customer's screen shows. It keeps nothing: after a reload the till tells it again. */
export function useDisplayMessages(): DisplayMessages {
  const [messages, setMessages] = useState(NOTHING_YET);
  useEffect(() => {
    const stop = onDisplayUpdate((message) =>
      setMessages((current) => ({ ...current, ...readDisplayMessage(message) })),
    );

    sendDisplayReady();
    return stop;
  }, []);

  const { data } = messages;
  useEffect(() => {
    if (!data.loyaltyMessage) return undefined;
    const end = setTimeout(
      () => setMessages((current) => ({ ...current, data: { items: [], total: 0, mode: data.mode } })),
      LOYALTY_MESSAGE_MS,
    );

    return () => clearTimeout(end);
  }, [data]);
  return messages;
}
