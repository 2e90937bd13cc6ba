import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import {
  alertSettings,
  readAlertSettings,
  readReportSettings,
  reportSettings,
  saveAlertSettings,
  saveReportSettings,
} from "../../settings/reports";

const REPORTS = "/api/admin/settings/reports";
const ALERTS = "/api/admin/settings/ai-alerts";
const DRIVE = "/api/admin/integrations/google-drive";
const SEES = { permission: ["view_reports", "manage_integrations"] } as const;
const CHANGES = { permission: "view_reports" } as const;

/** What the restaurant's owner and accountant are sent by themselves. */
export const reportSettingsRoutes: RouteFamily = (api, { store }) => {
  api.get(REPORTS, SEES, ({ restaurantId }) => readReportSettings(store, restaurantId));
  api.put(REPORTS, { ...CHANGES, body: reportSettings.partial() }, ({ restaurantId, body }) =>
    saveReportSettings(store, restaurantId, body),
  );

  api.get(ALERTS, SEES, ({ restaurantId }) => readAlertSettings(store, restaurantId));
  api.put(ALERTS, { ...CHANGES, body: alertSettings.partial() }, ({ restaurantId, body }) =>
    saveAlertSettings(store, restaurantId, body),
  );

  // This back end has no account of an outside storage to sign in with: it is offered nowhere, and does nothing by
  // halves.
  api.get(DRIVE, SEES, () => ({
    data: { available: false, connected: false, needsReconnect: false, frequencies: [], formats: ["PDF"] },
  }));

  const refuse = (): never => {
    throw new ApiError(409, "NOT_CONFIGURED", "Google Drive n'est pas configuré sur ce serveur.");
  };

  api.get(`${DRIVE}/connect`, CHANGES, refuse);
  api.put(DRIVE, CHANGES, refuse);
  api.post(`${DRIVE}/disconnect`, CHANGES, refuse);
  api.post(`${DRIVE}/send-now`, CHANGES, refuse);
};
