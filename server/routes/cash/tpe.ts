/*
 * Tells a till which card terminal its restaurant uses and whether it can be used, keeps the
 * settings, and runs card payments. The state routes work out their answer from the saved settings
 * and from whether a simulator exists for the restaurant. The two payment routes share one
 * TpePayments, made at registration: the first starts a payment and waits for its outcome, the
 * second asks later about a request by its id.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { kinds } from "../../model";
import { hasSimulator, saveTpeSettings, tpeConfigAnswer, tpeConfigChange, tpeSettings } from "../../tpe/config";
import { tpePaymentRequest, TpePayments } from "../../tpe/payments";

/**
 * The status route looks names up by the provider in the settings, so a provider that can be saved
 * needs an entry here.
 */
const NAMES = {
  manual: "TPE externe",
  simulator: "TPE simulé",
  stripe: "Stripe Terminal",
  sumup: "SumUp",
  adyen: "Adyen",
  zettle: "Zettle",
  worldline: "Worldline",
  generic: "Passerelle",
} as const;

/** The card terminal: its configuration, its state, and the payments that it takes. */
export const tpeRoutes: RouteFamily = (api, { store, now }) => {
  const payments = new TpePayments(store, kinds(store), now);

  api.get("/api/admin/tpe/status", { permission: "anybody" }, ({ restaurantId }) => {
    const { provider, own } = tpeSettings(store, restaurantId);
    // Any SumUp mode other than cloud counts as the payment app, including a mode that was never
    // set.
    const isPaymentApp = provider === "sumup" && own.sumupMode !== "cloud";
    // The payment app counts as connected once its affiliate key is saved; no device is contacted.
    // The simulator must be both chosen and present. Every other provider, SumUp in cloud mode
    // included, comes out as false.
    const connected = isPaymentApp
      ? Boolean(own.sumupAffiliateKey)
      : provider === "simulator" && hasSimulator(restaurantId);
    const state = { provider, displayName: NAMES[provider], connected };
    // A manual terminal is never connected, yet this is its normal state, so it gets no message.
    // Stripe, for instance, goes on to the answer that says this server does not drive it.
    if (connected || provider === "manual") return { data: state };

    return {
      data: {
        ...state,
        message: isPaymentApp ? "Clé d'affiliation manquante" : "Ce serveur ne pilote pas ce terminal de paiement.",
      },
    };
  });

  // Offers fewer providers than NAMES knows: manual and SumUp, plus the simulator where the
  // restaurant has one.
  api.get("/api/admin/tpe/providers", { permission: "anybody" }, ({ restaurantId }) => ({
    data: (["manual", "sumup", ...(hasSimulator(restaurantId) ? (["simulator"] as const) : [])] as const).map(
      (type) => ({
        type,
        displayName: NAMES[type],
        // The payment app of a tablet takes the card; no reader is reached from here.
        ...(type === "sumup" ? { modes: ["android_payment_switch"] } : {}),
      }),
    ),
  }));

  api.get("/api/admin/tpe/readers", { permission: "anybody" }, ({ restaurantId }) => {
    // Having chosen the simulator is not enough, as the setting may stand where no simulator
    // exists. The list is then empty, which is an ordinary answer and not an error.
    const isSimulated = tpeSettings(store, restaurantId).provider === "simulator" && hasSimulator(restaurantId);

    return {
      data: isSimulated
        ? [{ id: "simulator-1", label: NAMES.simulator, serialNumber: "SIM-0001", status: "online" }]
        : [],
    };
  });

  api.get("/api/admin/tpe/config", { permission: "anybody" }, ({ restaurantId }) => ({
    data: tpeConfigAnswer(store, restaurantId),
  }));

  api.put("/api/admin/tpe/config", { permission: "manage_tpe", body: tpeConfigChange }, ({ restaurantId, body }) => {
    saveTpeSettings(store, restaurantId, body);
    // Built from the store after saving, so that the caller sees what is now in force and not an
    // echo of the body.
    return { data: tpeConfigAnswer(store, restaurantId) };
  });

  api.get("/api/admin/tpe/sumup-payment-switch-config", { permission: "process_payment" }, ({ restaurantId }) => {
    const { provider, own } = tpeSettings(store, restaurantId);
    // A missing key is refused with a 409, so a successful answer carries one; only the app id may
    // come back empty.
    if (provider !== "sumup" || !own.sumupAffiliateKey)
      throw new ApiError(409, "TPE_UNAVAILABLE", "Ce serveur ne pilote pas ce terminal de paiement.");
    return { data: { affiliateKey: own.sumupAffiliateKey, appId: own.sumupAppId ?? "" } };
  });

  api.waiting(
    "POST",
    "/api/admin/tpe/payment",
    { permission: "process_payment", body: tpePaymentRequest },
    async ({ restaurantId, body, request }) => {
      // Only the start is inside the transaction. Waiting for a card can take long, and the
      // transaction must be over before that wait begins.
      const started = store.transaction(() => payments.start(restaurantId, body));
      // Passed as a function, so that the wait can look again and again whether the till has hung
      // up, instead of knowing only how things stood at the start.
      return { data: await payments.answer(restaurantId, started, () => request.raw.socket.destroyed) };
    },
  );

  // The order id is required beside the request id, so a request is looked up together with the
  // order it should belong to.
  api.post(
    "/api/admin/tpe/payment/:requestId/lookup",
    { permission: "process_payment", body: z.object({ orderId: z.string().min(1) }) },
    ({ restaurantId, params, body }) => ({
      data: payments.lookUp(restaurantId, params.requestId ?? "", body.orderId),
    }),
  );
};
