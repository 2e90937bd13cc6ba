import { asRecord, type JsonRecord } from "@/core/lib/json";
import { WEEK_DAYS } from "@/core/time/openingHours";
import { ApiError, notFound } from "../../kernel/errors";
import { kinds } from "../../model";
import { accountOf } from "../../orders/money/loyalty";
import type { Differences } from "./difference";

const refuse = (errors: string[]): void => {
  if (errors.length > 0) throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", { errors });
};

/** A record inside the body is whole too. */
const needsIn = (record: unknown, fields: readonly string[]) =>
  refuse(fields.filter((field) => asRecord(record)[field] === undefined).map((field) => `${field} : requis`));

const RULES_OF_MODE: Readonly<Record<string, readonly string[]>> = {
  POINTS: [],
  STAMPS: ["stampsRequired", "rewardProductId"],
  REWARDS: ["pointsPerEuro", "rewards"],
};

/** A program that is switched off may come without its rules. */
function needsLoyaltyRules(body: JsonRecord): void {
  if (body.enabled === false && body.mode === undefined) return;
  needsIn(body, ["mode", "expiryMonths", "kioskRedeem", ...(RULES_OF_MODE[String(body.mode)] ?? [])]);
}

const ADDRESS = ["addressLine1", "addressLine2", "postalCode", "city"];
const CONTACT = ["name", "phone", "email", "notes", "birthDate", "allergens"];

/** The group alone, the address alone, or the whole record. */
function needsCustomer(body: JsonRecord): void {
  if (CONTACT.some((field) => field in body)) needsIn(body, [...CONTACT, ...ADDRESS]);
}

const SETTINGS_AT = "PUT /api/admin/settings";

export const SETTINGS: Differences = [
  { event: "config:updated", isMissing: ({ enabledFeatures }) => enabledFeatures === undefined },

  { at: `${SETTINGS_AT}/restaurant-info`, needs: ["name", "address", "phone", "siret", "tvaNumber"] },
  { at: `${SETTINGS_AT}/hours`, before: ({ openingHours }) => needsIn(openingHours, WEEK_DAYS) },
  { at: `${SETTINGS_AT}/menu`, needs: ["vatRates", "defaultVatRate"] },
  {
    at: `${SETTINGS_AT}/sales-rules`,
    needs: ["askCustomerFirstName", "discountRoles", "changeCalculation", "mealVoucherDailyCap", "directPayment"],
  },
  {
    at: `${SETTINGS_AT}/reports`,
    needs: [
      "reportsEnabled",
      "reportEmail",
      "reportFrequency",
      "reportAttachments",
      "ownerReportsEnabled",
      "ownerReportEmail",
      "ownerReportFrequency",
      "ownerReportAttachments",
    ],
  },
  { at: `${SETTINGS_AT}/ai-alerts`, needs: ["aiAlertsEnabled", "aiAlertsEmail"] },
  { at: /settings\/(reports|ai-alerts)$/, lacks: ["isEmailConfigured"] },
  { at: "PUT /api/admin/brand-theme", needs: ["accent", "primary", "radius"] },
  {
    at: "PUT /api/admin/kds/settings",
    before: ({ kds, cds }) => {
      needsIn(kds, ["lateAlertMinutes", "sound", "order", "hideReady"]);
      needsIn(cds, ["showPreparing", "showReady", "readyDisplayMinutes", "sound", "idleScreen"]);
    },
  },
  {
    at: "PUT /api/delivery/admin/config",
    needs: ["active", "source", "externalStoreId", "callbackUrl", "apiBaseUrl", "clientId"],
  },
  { at: /^\w+ \/api\/delivery\/admin\//, lacks: ["platforms", "isReachable"] },
  {
    at: "PUT /api/device/settings/:deviceId",
    before: ({ settings }) => {
      const { orderNumberSettings } = asRecord(settings);
      if (orderNumberSettings) needsIn(orderNumberSettings, ["mode", "min", "max", "next"]);
    },
  },
  { at: "GET /api/device/settings/:deviceId", lacks: ["nextOrderOfDay"] },

  { at: "PUT /api/admin/kiosk-slides", needs: ["slides", "seconds"] },
  { at: "PUT /api/admin/kiosk-pilot", needs: ["pauseMessage", "autoResumeMinutes", "autoPauseThreshold"] },
  {
    at: "PUT /api/admin/kiosk-profiles/:id",
    needs: ["name", "hoursFrom", "hoursTo", "serviceModes", "hiddenCategoryIds", "flow"],
  },
  { at: "PUT /api/admin/kiosk-profiles/:id/kiosks", needs: ["kioskIds"] },
  {
    at: "PUT /api/admin/config",
    needs: [
      "primaryColor",
      "secondaryColor",
      "attractVideo",
      "attractScreens",
      "idleTimeout",
      "attractTitle",
      "attractSubtitle",
      "attractButtonText",
      "attractContentPosition",
      "kioskProductColumns",
      "kioskOptionColumns",
      "kioskOptionImageFit",
      "buttonRadius",
    ],
  },

  { at: `${SETTINGS_AT}/loyalty`, needs: ["enabled", "collectPhone"], before: needsLoyaltyRules },
  { at: /^\w+ \/api\/(admin\/)?loyalty\//, lacks: ["unit"] },
  {
    at: "GET /api/loyalty/lookup",
    before: (_body, { request, context }) => {
      const { restaurantId } = context.sessions.read(request.headers.authorization?.replace("Bearer ", ""));
      const { phone } = request.query as { phone?: string };
      if (!accountOf({ kinds: kinds(context.store), restaurantId }, phone)) throw notFound("Client");
    },
  },
  { at: "PUT /api/admin/customers/:id", before: needsCustomer },
  { at: "GET /api/admin/customers/:id/orders", lacks: ["status", "paymentStatus", "refundedAmount"] },
  {
    at: "PUT /api/admin/customer-groups/:id",
    needs: ["name", "discountPercent", "scope", "categoryIds", "productIds", "stackable", "active"],
  },

  { at: "PUT /api/admin/employees/:id", before: (body) => needsIn(body, "pin" in body ? ["name"] : []) },
  {
    at: "PUT /api/admin/team/members/:id/permissions",
    before: ({ role }) => refuse(role === "ADMIN" ? ["role : inconnu"] : []),
  },

  { at: "GET /api/admin/stats/operational", lacks: ["id"] },
  { at: "GET /api/admin/stats/payment-methods", lacks: ["uses"] },
  { at: "POST /api/admin/assistant/chat", lacks: ["target"] },
];
