/*
 * Serves the business configuration, the feature switches, the brand theme, the automatic closing
 * of orders and the assistant's switch. Features belong to the business settings, while the other
 * three are store settings of their own, each with a default for a restaurant that never saved
 * one. Changes of features, theme and assistant also go out as `config:updated`, carrying only the
 * part concerned; the automatic closing is saved without an event.
 */
import { z } from "zod";
import type { BusinessFeatures } from "@/core/business/features";
import type { RouteFamily } from "../../kernel/api";
import { AUTO_CLOSE_SETTING, DEFAULT_AUTO_CLOSE } from "../../orders/clock";
import { businessSettings, saveBusinessSettings } from "../../settings/business";

/**
 * Optional, so that a request names only the switches it changes.
 */
const flag = z.boolean().optional();
const featureChanges = z.object({
  tables: flag,
  queue: flag,
  delivery: flag,
  kds: flag,
  kiosk: flag,
  customerDisplay: flag,
  loyalty: flag,
  combos: flag,
  splitBill: flag,
  upsell: flag,
  reservations: flag,
  autoPreparation: flag,
  serviceTypes: z.array(z.enum(["dine_in", "takeaway", "counter", "delivery"])).optional(),
  sharedFloorPlan: flag,
});

/**
 * Trimmed before the pattern and upper-cased after it, so one colour has one stored spelling: "
 * #e04848 " becomes "#E04848". The short form "#e48" is refused, and null stands for no colour.
 */
const colour = z
  .string()
  .trim()
  .regex(/^#[0-9a-f]{6}$/i)
  .toUpperCase()
  .nullable();
const brandTheme = z.object({ accent: colour, primary: colour, radius: z.enum(["sharp", "default", "round"]) });
const DEFAULT_BRAND_THEME: z.infer<typeof brandTheme> = { accent: null, primary: null, radius: "default" };

export const AI_ASSISTANT_SETTING = "ai-assistant";

/** The settings that the whole restaurant shares. */
export const settingsRoutes: RouteFamily = (api, { store }) => {
  api.get("/api/admin/settings/business-config", { permission: "anybody" }, ({ restaurantId }) => ({
    data: businessSettings(store, restaurantId),
  }));

  // With "by content" the handler itself decides on the right, so its `require` has to stay ahead
  // of the save. A body of `autoPreparation` alone needs `process_payment`; adding `tables` to it
  // raises that to `access_settings`. An empty `features` counts as the first case, because
  // `every` is true for an empty list.
  api.put(
    "/api/admin/settings/business-features",
    { permission: "by content", body: z.object({ features: featureChanges }) },
    ({ restaurantId, body, emit, require }) => {
      // The switch of automatic preparation stands on the order board, where everybody who sells works.
      require(
        Object.keys(body.features).every((name) => name === "autoPreparation") ? "process_payment" : "access_settings",
      );
      const { businessType, label, features } = saveBusinessSettings(store, restaurantId, {
        features: body.features as Partial<BusinessFeatures>,
      });

      // Sent after the save, with the features it returned, so tills receive the full set and not
      // just the switches that were flipped.
      emit("config:updated", { enabledFeatures: features });
      return { data: { businessType, label, features } };
    },
  );

  api.get("/api/admin/brand-theme", { permission: "anybody" }, ({ restaurantId }) => ({
    data: { theme: store.setting(restaurantId, "brand-theme", DEFAULT_BRAND_THEME) },
  }));

  api.put(
    "/api/admin/brand-theme",
    { permission: "access_settings", isForManagers: true, body: brandTheme.partial() },
    (call) => {
      // The stored theme, or the default, lies under the sent fields: sending only `radius` keeps
      // both colours. A null that is sent does overwrite, which is how a colour is cleared.
      const theme = store.saveSetting(call.restaurantId, "brand-theme", {
        ...store.setting(call.restaurantId, "brand-theme", DEFAULT_BRAND_THEME),
        ...call.body,
      });

      call.emit("config:updated", { brandTheme: theme });
      return { data: { theme } };
    },
  );

  api.get("/api/admin/settings/order-auto-close", { permission: "anybody" }, ({ restaurantId }) => ({
    orderAutoClose: store.setting(restaurantId, AUTO_CLOSE_SETTING, DEFAULT_AUTO_CLOSE),
  }));

  // Whole hours from 0 to 168, the length of a week. The checked body is stored as it is, so its
  // field name is also the name in the stored setting.
  api.put(
    "/api/admin/settings/order-auto-close",
    { permission: "access_settings", body: z.object({ orderAutoCloseHours: z.int().min(0).max(168) }) },
    ({ restaurantId, body }) => ({
      orderAutoClose: store.saveSetting(restaurantId, AUTO_CLOSE_SETTING, body),
    }),
  );

  // The default is true: the assistant counts as enabled until somebody saves otherwise.
  api.get("/api/admin/settings/ai-assistant", { permission: "anybody" }, ({ restaurantId }) => ({
    aiAssistantEnabled: store.setting(restaurantId, AI_ASSISTANT_SETTING, true),
  }));

  api.put(
    "/api/admin/settings/ai-assistant",
    { permission: "access_settings", body: z.object({ aiAssistantEnabled: z.boolean() }) },
    ({ restaurantId, body, emit }) => {
      emit("config:updated", { aiAssistantEnabled: body.aiAssistantEnabled });
      return { aiAssistantEnabled: store.saveSetting(restaurantId, AI_ASSISTANT_SETTING, body.aiAssistantEnabled) };
    },
  );
};
