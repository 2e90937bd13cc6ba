/*
 * Keeps what the kitchen screens and the screen of ready orders show, as one stored setting per
 * restaurant with a `kds` and a `cds` section. A read falls back on `DEFAULTS`; a write lays the
 * edited fields over the known ones and saves both sections together.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { editedParts, editOf } from "../../kernel/edits";

/**
 * Shared by the late alert and the display of ready orders: whole minutes from 1 to 240, so
 * neither can be set to zero.
 */
const minutes = z.int().min(1).max(240);
const kds = z.object({
  lateAlertMinutes: minutes,
  sound: z.boolean(),
  order: z.enum(["OLDEST_FIRST", "NEWEST_FIRST"]),
  hideReady: z.boolean(),
});
const cds = z.object({
  showPreparing: z.boolean(),
  showReady: z.boolean(),
  readyDisplayMinutes: minutes,
  sound: z.boolean(),
  idleScreen: z.enum(["LOGO", "NONE"]),
});

interface LiveTracking {
  kds: z.infer<typeof kds>;
  cds: z.infer<typeof cds>;
}

const SETTING = "live-tracking";
const DEFAULTS: LiveTracking = {
  kds: { lateAlertMinutes: 15, sound: true, order: "OLDEST_FIRST", hideReady: false },
  cds: { showPreparing: true, showReady: true, readyDisplayMinutes: 10, sound: true, idleScreen: "LOGO" },
};

/** What the kitchen's screens and the screen of ready orders show. */
export const liveTrackingRoutes: RouteFamily = (api, { store }) => {
  const path = "/api/admin/kds/settings";
  const read = (restaurantId: string) => store.setting(restaurantId, SETTING, DEFAULTS);

  api.get(path, { permission: "anybody" }, ({ restaurantId }) => ({ settings: read(restaurantId) }));

  api.put(
    path,
    { permission: "manage_devices", body: editOf(z.object({ kds: kds.partial(), cds: cds.partial() })) },
    ({ restaurantId, body }) => {
      const known = read(restaurantId);

      // Each section is merged by itself. Setting only `kds.lateAlertMinutes` to 20 keeps the
      // sound and order of `kds` and the whole of `cds`; one flat spread of the body would replace
      // a section by its few edited fields.
      return {
        settings: store.saveSetting(restaurantId, SETTING, {
          kds: { ...known.kds, ...editedParts(body.kds, body.startedFrom?.kds) },
          cds: { ...known.cds, ...editedParts(body.cds, body.startedFrom?.cds) },
        }),
      };
    },
  );
};
