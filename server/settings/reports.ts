import { z } from "zod";
import type { Store } from "../kernel/store";

const frequency = z.enum(["DAILY", "WEEKLY", "MONTHLY"]);
const attachments = z.array(z.enum(["PDF", "EXCEL", "CSV"])).max(3);
const address = z.union([
  z.literal(""),
  z
    .string()
    .trim()
    .max(254)
    .regex(/^[^\s@]+@[^\s@]+\.[^\s@]+$/),
]);

/** What is sent once a business day is over, and to whom. */
export const reportSettings = z.object({
  reportsEnabled: z.boolean(),
  reportEmail: address,
  reportFrequency: frequency,
  reportAttachments: attachments,
  ownerReportsEnabled: z.boolean(),
  ownerReportEmail: address,
  ownerReportFrequency: frequency,
  ownerReportAttachments: attachments,
});
type ReportSettings = z.infer<typeof reportSettings>;

export const alertSettings = z.object({ aiAlertsEnabled: z.boolean(), aiAlertsEmail: address });
type AlertSettings = z.infer<typeof alertSettings>;

/** This back end has no e-mail service: what is set up here waits for one, and tills say so. */
const SENDING = { isEmailConfigured: false };

const REPORTS = "report-emails";
const NO_REPORTS: ReportSettings = {
  reportsEnabled: false,
  reportEmail: "",
  reportFrequency: "WEEKLY",
  reportAttachments: ["PDF"],
  ownerReportsEnabled: false,
  ownerReportEmail: "",
  ownerReportFrequency: "DAILY",
  ownerReportAttachments: ["PDF"],
};
const ALERTS = "ai-alerts";
const NO_ALERTS: AlertSettings = { aiAlertsEnabled: false, aiAlertsEmail: "" };

export const readReportSettings = (store: Store, restaurantId: string) => ({
  ...store.setting(restaurantId, REPORTS, NO_REPORTS),
  ...SENDING,
});
export const readAlertSettings = (store: Store, restaurantId: string) => ({
  ...store.setting(restaurantId, ALERTS, NO_ALERTS),
  ...SENDING,
});

export function saveReportSettings(store: Store, restaurantId: string, changes: Partial<ReportSettings>) {
  store.saveSetting(restaurantId, REPORTS, { ...store.setting(restaurantId, REPORTS, NO_REPORTS), ...changes });
  return readReportSettings(store, restaurantId);
}

export function saveAlertSettings(store: Store, restaurantId: string, changes: Partial<AlertSettings>) {
  store.saveSetting(restaurantId, ALERTS, { ...store.setting(restaurantId, ALERTS, NO_ALERTS), ...changes });
  return readAlertSettings(store, restaurantId);
}
