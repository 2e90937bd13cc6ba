import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Context, Messenger } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { CustomerRecord } from "../model";

const channel = z.enum(["EMAIL", "SMS"]);
const segment = z.enum(["all", "new", "occasional", "regular", "inactive"]);

export const recipientsQuery = z.object({ channel, segment });
export const newCampaign = recipientsQuery.extend({
  name: z.string().trim().min(1).max(80),
  subject: z.string().trim().min(1).max(120).optional(),
  message: z.string().trim().min(1).max(1000),
});
type Recipients = z.infer<typeof recipientsQuery>;
type NewCampaign = z.infer<typeof newCampaign>;

export interface CampaignRecord extends Recipients {
  id: string;
  name: string;
  sentCount: number;
  failedCount: number;
  sentAt: string;
}

export const campaignsIn = (store: Store) =>
  store.kind<CampaignRecord>("campaign", { at: ({ sentAt }) => sentAt, label: "Campagne" });

/** The customers of a segment, as the list of customers sorts them. */
const SEGMENTS: Readonly<Record<Recipients["segment"], string>> = {
  all: "1",
  new: "orders = 1",
  occasional: "orders = 2",
  regular: "orders > 2",
  inactive: "orders < 1",
};

/** The numbers or addresses of those who agreed to hear from the restaurant. Nobody is written to twice. */
export function recipientsOf(store: Store, restaurantId: string, query: Recipients): string[] {
  const field: keyof CustomerRecord = query.channel === "EMAIL" ? "email" : "phone";
  const rows = store.db
    .prepare(
      `SELECT json_extract(body, '$.${field}') AS contact FROM customer_card JOIN records USING (restaurant_id, id)
       WHERE restaurant_id = ? AND kind = 'customer' AND ${SEGMENTS[query.segment]} AND json_extract(body, '$.consentGiven') = 1 AND contact IS NOT NULL`,
    )
    .all(restaurantId) as Row[];

  return [...new Set(rows.map(({ contact }) => String(contact)))];
}

/** What is on its way now: whoever asks for the same campaign again waits for its end instead of starting it anew. */
const underWay = new Map<string, Promise<CampaignRecord>>();

async function deliver(
  store: Store,
  restaurantId: string,
  { id }: CampaignRecord,
  send: Messenger,
  { subject, message }: NewCampaign,
  recipients: readonly string[],
): Promise<CampaignRecord> {
  const campaigns = campaignsIn(store);
  // Nothing leaves for a campaign that could not be written down.
  campaigns.get(restaurantId, id);

  for (const to of recipients) {
    const hasLeft = await send({ to, text: message, isOffer: true, ...(subject ? { subject } : {}) }).catch(
      () => false,
    );

    // After each: a power cut in the middle leaves the true numbers.
    store.transaction(() => {
      const { sentCount, failedCount } = campaigns.get(restaurantId, id);
      campaigns.patch(restaurantId, id, hasLeft ? { sentCount: sentCount + 1 } : { failedCount: failedCount + 1 });
    });
  }

  return campaigns.get(restaurantId, id);
}

/**
 * Sends a campaign. It is written down before its first message leaves: asked for again with the same key, it is the
 * same one.
 */
export async function sendCampaign(
  { store, messengers }: Pick<Context, "store" | "messengers">,
  {
    restaurantId,
    now,
    body,
    once,
  }: { restaurantId: string; now: Date; body: NewCampaign; once: (work: () => string) => string },
): Promise<CampaignRecord> {
  const send = messengers[body.channel];
  if (!send)
    throw new ApiError(
      400,
      "CHANNEL_NOT_CONFIGURED",
      "L'envoi n'est pas configuré sur le serveur : rien n'a été envoyé.",
    );
  if (body.channel === "EMAIL" && !body.subject)
    throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", { errors: ["subject"] });

  const { name, channel: by, segment: to } = body;
  const id = once(() => {
    const recipients = recipientsOf(store, restaurantId, body);
    if (recipients.length === 0)
      throw new ApiError(
        400,
        "NO_RECIPIENTS",
        "Aucun client à contacter pour ce segment (consentement et coordonnées requis).",
      );

    const campaign = campaignsIn(store).create(restaurantId, {
      id: randomUUID(),
      name,
      channel: by,
      segment: to,
      sentCount: 0,
      failedCount: 0,
      sentAt: now.toISOString(),
    });
    const delivery = Promise.resolve().then(() => deliver(store, restaurantId, campaign, send, body, recipients));
    underWay.set(campaign.id, delivery);
    void delivery.finally(() => underWay.delete(campaign.id)).catch(() => undefined);
    return campaign.id;
  });

  return (await underWay.get(id)) ?? campaignsIn(store).get(restaurantId, id);
}
