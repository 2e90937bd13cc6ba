import { z } from "zod";
import type { RouteFamily } from "../kernel/api";
import { editedParts } from "../kernel/edits";
import { ApiError } from "../kernel/errors";
import type { DeviceRecord } from "../model/devices";
import { nextOfDay } from "../orders/numbers";
import { availableUpdate } from "../settings/appUpdate";
import { deviceSettings, saveDeviceSettings } from "../settings/deviceSettings";
import { isOwnTill } from "../team/ownTill";

const text = z.string().max(500);
const heartbeat = z.object({
  type: z.enum(["CAISSE", "KDS", "QUEUE_DISPLAY"]),
  identifier: text.min(1),
  hardwareId: text.min(1).optional(),
  name: text,
  platform: text,
  appVersion: text,
  systemInfo: z.record(z.string(), z.unknown()).optional(),
});

/** The receipt's logo is a picture in the text of its layout. */
const LOGO_BYTES = 4 * 1024 * 1024;

/** A setting takes the place of the one before as a whole: what it holds is the till's business. */
const settingsChange = z.object({
  settings: z.object({
    printerCaisse: z.string().nullish(),
    printerKitchen: z.string().nullish(),
    autoPrintMode: z.string().optional(),
    autoPrintKitchen: z.boolean().optional(),
    kitchenPrinterRoutes: z.array(z.record(z.string(), z.unknown())).optional(),
    cashDrawerMode: z.string().optional(),
    cashDrawerPath: z.string().nullish(),
    receiptCustomization: z.record(z.string(), z.unknown()).optional(),
    kitchenReceiptCustomization: z.record(z.string(), z.unknown()).optional(),
    orderNumberSettings: z.record(z.string(), z.unknown()).optional(),
  }),
  startedFrom: z.object({ settings: z.object({ orderNumberSettings: z.record(z.string(), z.unknown()) }) }).optional(),
});

/** The tills and screens of the restaurant: each says once a minute that it is there. */
export const deviceRoutes: RouteFamily = (api, { store, sessions, dataDir }) => {
  const devices = store.kind<DeviceRecord>("device", {
    ref: (device) => device.identifier,
    state: (device) => device.type,
    label: "Appareil",
  });

  api.post(
    "/api/device/heartbeat",
    { permission: "anybody", body: heartbeat },
    ({ restaurantId, session, body, now, reply }) => {
      const known = devices.findByRef(body.identifier, restaurantId)?.record;
      // A copied disk image or browser profile: two machines would share one cash session.
      const isOtherHardware = known?.hardwareId && body.hardwareId && known.hardwareId !== body.hardwareId;
      if (known && (isOtherHardware || known.type !== body.type))
        throw new ApiError(409, "DEVICE_DUPLICATE", "Un autre appareil utilise déjà cet identifiant.");

      const beat = { ...body, systemInfo: body.systemInfo ?? {}, lastHeartbeat: now.toISOString() };
      if (known) devices.patch(restaurantId, known.id, beat);
      else devices.create(restaurantId, { ...beat, active: true, createdAt: now.toISOString() });
      const isCopy = body.type === "CAISSE" && session.deviceId !== undefined && session.deviceId !== body.identifier;
      if (isCopy && isOwnTill({ store, sessions }, session, body.identifier))
        void reply.header("x-renewed-token", sessions.openForCopy(session, body.identifier));
      return { ok: true };
    },
  );

  api.get("/api/device/settings/:deviceId", { permission: "anybody" }, ({ restaurantId, params, query, now }) => ({
    settings: deviceSettings(store, restaurantId, params.deviceId ?? "", query.posId),
    nextOrderOfDay: nextOfDay({ store, restaurantId }, now),
  }));

  api.put(
    "/api/device/settings/:deviceId",
    { permission: "by content", body: settingsChange, maxBytes: LOGO_BYTES },
    ({ restaurantId, session, params, query, body, require }) => {
      // A till may always save its own settings. To change those of another till needs the right.
      if (session.deviceId !== params.deviceId) require("manage_printers");
      const { orderNumberSettings } = body.settings;
      const numbering = orderNumberSettings && {
        orderNumberSettings: editedParts(orderNumberSettings, body.startedFrom?.settings.orderNumberSettings),
      };

      return {
        settings: saveDeviceSettings(store, restaurantId, params.deviceId ?? "", query.posId, {
          ...body.settings,
          ...numbering,
        }),
      };
    },
  );

  api.get("/api/admin/devices", { permission: "anybody" }, ({ restaurantId }) => ({
    devices: devices.list(restaurantId),
  }));

  api.get("/api/admin/app-update/check", { permission: "anybody" }, ({ query }) =>
    availableUpdate(dataDir, query.currentVersion ?? "", query.platform ?? "web"),
  );
};
