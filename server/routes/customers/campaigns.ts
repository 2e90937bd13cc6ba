/*
 * Lists marketing campaigns, counts whom one would reach, and sends it. The handlers only pass on
 * the checked request; the work is done by the campaign functions, over the store and messengers
 * of the context.
 */
import { campaignsIn, newCampaign, recipientsOf, recipientsQuery, sendCampaign } from "../../customers/campaigns";
import type { RouteFamily } from "../../kernel/api";

const CAMPAIGNS = "/api/admin/campaigns";
const SENDS = { permission: "marketing_campaigns" } as const;

/** Offers to the customers who agreed to get them. */
export const campaignRoutes: RouteFamily = (api, context) => {
  const { store, messengers } = context;

  api.get(CAMPAIGNS, SENDS, ({ restaurantId }) => ({
    data: campaignsIn(store).list(restaurantId, { order: "newest" }),
  }));

  // A channel counts as available when the context holds a messenger for it.
  api.get(`${CAMPAIGNS}/channels`, SENDS, () => ({ email: Boolean(messengers.EMAIL), sms: Boolean(messengers.SMS) }));

  api.post(`${CAMPAIGNS}/preview`, { ...SENDS, body: recipientsQuery }, ({ restaurantId, body }) => ({
    recipients: recipientsOf(store, restaurantId, body).length,
  }));

  api.waiting("POST", CAMPAIGNS, { ...SENDS, body: newCampaign }, async (call) => ({
    data: await sendCampaign(context, call),
  }));
};
