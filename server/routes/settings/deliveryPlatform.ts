/*
 * Registers the routes that read, save and re-key a restaurant's delivery platform, all under one
 * admin path. The handlers pass the store and the restaurant's id to the delivery module and wrap
 * what it answers as `config`. The test route refuses every call.
 */
import { deliveryAnswer, deliveryChange, regenerateWebhookSecret, saveDelivery } from "../../delivery/platform";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";

const PATH = "/api/delivery/admin";
const MANAGES = { permission: "manage_delivery" } as const;

/** The outside platform whose orders the restaurant takes. */
export const deliveryPlatformRoutes: RouteFamily = (api, { store }) => {
  // Reading names two permissions, while the routes that change something ask for
  // `manage_delivery` alone.
  api.get(`${PATH}/config`, { permission: ["manage_delivery", "manage_integrations"] }, ({ restaurantId }) => ({
    config: deliveryAnswer(store, restaurantId),
  }));

  api.put(`${PATH}/config`, { ...MANAGES, body: deliveryChange }, ({ restaurantId, body }) => ({
    config: saveDelivery(store, restaurantId, body),
  }));

  api.post(`${PATH}/regenerate-secret`, { ...MANAGES, isAnswerSecret: true }, ({ restaurantId }) => {
    const secret = regenerateWebhookSecret(store, restaurantId);
    // Checked before the answer is built, so a successful answer carries a secret next to the
    // config.
    if (!secret) throw new ApiError(409, "NOT_CONFIGURED", "Enregistre d'abord une plateforme de livraison.");
    return { config: deliveryAnswer(store, restaurantId), secret };
  });

  // An order made up here would show a connection that does not exist.
  api.post(`${PATH}/test`, MANAGES, () => {
    throw new ApiError(
      409,
      "NOT_CONFIGURED",
      "Les plateformes de livraison ne sont pas configurées sur ce serveur : aucune commande n'a été créée.",
    );
  });
};
