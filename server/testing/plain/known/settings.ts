import { fields, type Known } from "./known";

const KIOSK_PROFILE = fields("name hoursFrom hoursTo hiddenCategoryIds", {
  serviceModes: fields("dineIn takeaway"),
  flow: fields("upsell loyalty"),
});
const HOURS = fields("open close closed");

/**
 * The devices, and what the owner sets. The settings of the menu, of the kitchen's screens and of the kiosks' breaks
 * go back to the server with whatever it has sent: they are not here.
 */
export const SETTINGS: Known = {
  "POST /api/device/heartbeat": fields("type identifier hardwareId name platform appVersion", {
    systemInfo: fields("userAgent screenWidth screenHeight language"),
  }),
  "GET /api/device/settings/:deviceId": fields("posId"),
  "PUT /api/device/settings/:deviceId": fields("posId", {
    settings: fields("printerCaisse printerKitchen autoPrintMode autoPrintKitchen cashDrawerMode cashDrawerPath", {
      kitchenPrinterRoutes: fields(
        `id name printerPath categoryIds productIds excludedProductIds copies enabled serviceModes labelPerItem allMenu`,
      ),
      receiptCustomization: fields(
        `paperWidth logoDataUrl showLogo headerTitle headerSubtitle footerMessage legalNote showAddress showPhone
          showSiret showTvaNumber showFiscalNumber showVatBreakdown showItemOptions showItemNotes showItemUnitHT
          showPoweredBy cutFeedLines language charset textSize timeFormat partialPaymentReceipt billShowHeader billTitle
          billFooterMessage billShowVat showCovers`,
      ),
      kitchenReceiptCustomization: fields(
        `cutFeedLines largeText textSize showOptions showKitchenNote showOrigin showRouteDateTime showFooterLineCount
          showCovers showOrderNumber showTableNumber showItemNotes`,
      ),
      orderNumberSettings: fields("mode min max next"),
    }),
  }),
  "GET /api/admin/devices": fields(""),
  "GET /api/admin/app-update/check": fields("currentVersion platform"),

  "GET /api/admin/settings/business-config": fields(""),
  "PUT /api/admin/settings/business-features": {
    features: fields(
      `tables queue delivery kds kiosk customerDisplay loyalty combos splitBill upsell reservations autoPreparation
      serviceTypes sharedFloorPlan`,
    ),
  },
  "GET /api/admin/settings/sales-rules": fields(""),
  "PUT /api/admin/settings/sales-rules": fields(
    "askCustomerFirstName discountRoles changeCalculation mealVoucherDailyCap directPayment",
  ),
  "GET /api/admin/settings/restaurant-info": fields(""),
  "PUT /api/admin/settings/restaurant-info": fields("name address phone siret tvaNumber"),
  "GET /api/admin/settings/hours": fields(""),
  "PUT /api/admin/settings/hours": {
    openingHours: {
      monday: HOURS,
      tuesday: HOURS,
      wednesday: HOURS,
      thursday: HOURS,
      friday: HOURS,
      saturday: HOURS,
      sunday: HOURS,
    },
  },
  "POST /api/admin/settings/special-closure": fields("date reason"),
  "DELETE /api/admin/settings/special-closure": fields("date"),
  "PUT /api/admin/settings/currency": fields("currency"),
  "PUT /api/admin/settings/time-zone": fields("timeZone"),
  "GET /api/admin/settings/order-auto-close": fields(""),
  "PUT /api/admin/settings/order-auto-close": fields("orderAutoCloseHours"),
  "GET /api/admin/settings/credit-notes": fields(""),
  "PUT /api/admin/settings/credit-notes": fields("validityMonths"),
  "GET /api/admin/settings/loyalty": fields(""),
  "PUT /api/admin/settings/loyalty": fields(
    `enabled mode expiryMonths kioskRedeem collectPhone cashbackPercent pointsPerEuro stampsRequired rewardProductId
    resetBalances`,
    { rewards: fields("productId pointsCost") },
  ),
  "GET /api/admin/settings/reports": fields(""),
  "PUT /api/admin/settings/reports": fields(
    `reportsEnabled reportEmail reportFrequency reportAttachments
    ownerReportsEnabled ownerReportEmail ownerReportFrequency ownerReportAttachments`,
  ),
  "GET /api/admin/settings/ai-alerts": fields(""),
  "PUT /api/admin/settings/ai-alerts": fields("aiAlertsEnabled aiAlertsEmail"),
  "GET /api/admin/settings/ai-assistant": fields(""),
  "PUT /api/admin/settings/ai-assistant": fields("aiAssistantEnabled"),
  "POST /api/admin/assistant/chat": fields("message conversationId pageContext"),
  "GET /api/admin/brand-theme": fields(""),
  "PUT /api/admin/brand-theme": fields("accent primary radius"),
  "GET /api/admin/account/delete-status": fields(""),
  "POST /api/admin/account/delete-request": fields("password"),
  "POST /api/admin/account/delete-cancel": fields(""),

  "PUT /api/admin/integrations/google-drive": fields("frequencies formats"),
  "PUT /api/delivery/admin/config": fields(
    `active source externalStoreId callbackUrl apiBaseUrl clientId
    accessToken refreshToken clientSecret webhookSecret`,
  ),
  "GET /api/geocoding/suggest": fields("q"),
  "GET /api/admin/delivery-zones/match": fields("address"),

  "GET /api/admin/kiosks": fields(""),
  "POST /api/admin/kiosks/:id/lock": fields(""),
  "POST /api/admin/kiosks/:id/unlock": fields(""),
  "POST /api/admin/kiosks/:id/restart": fields(""),
  "PUT /api/admin/kiosks/:id/feature-flags": fields("cardPayment"),
  "POST /api/admin/pairing-codes": fields(""),
  "GET /api/admin/kiosk-profiles": fields(""),
  "POST /api/admin/kiosk-profiles": KIOSK_PROFILE,
  "PUT /api/admin/kiosk-profiles/:id": KIOSK_PROFILE,
  "PUT /api/admin/kiosk-profiles/:id/kiosks": fields("kioskIds"),
  "DELETE /api/admin/kiosk-profiles/:id": fields(""),
  "GET /api/admin/kiosk-slides": fields(""),
  "PUT /api/admin/kiosk-slides": fields("seconds", {
    slides: fields("id kicker title text meta image enabled"),
  }),
  "GET /api/admin/config": fields(""),
  "PUT /api/admin/config": fields(
    `primaryColor secondaryColor font attractVideo attractScreens idleTimeout attractTitle attractSubtitle
    attractButtonText attractContentPosition kioskProductColumns kioskOptionColumns kioskOptionImageFit buttonRadius`,
  ),

  "GET /api/admin/stats": fields("from to"),
  "GET /api/admin/stats/top-products": fields("from to limit fromTime toTime"),
  "GET /api/admin/stats/category-sales": fields("from to fromTime toTime"),
  "GET /api/admin/stats/period-comparison": fields("from to fromTime toTime"),
  "GET /api/admin/stats/hourly-heatmap": fields("from to fromTime toTime"),
  "GET /api/admin/stats/operational": fields("from to fromTime toTime"),
  "GET /api/admin/stats/revenue-by-hour": fields("from to fromTime toTime"),
  "GET /api/admin/stats/payment-methods": fields("from to fromTime toTime"),
  "GET /api/admin/stats/daily-comparison": fields("date"),
  "GET /api/admin/stats/customers": fields("days"),
  "GET /api/admin/stats/offers": fields("from to fromTime toTime"),
  "GET /api/admin/stats/satisfaction": fields("from to"),
  "GET /api/admin/stats/legacy-reports": fields(""),
};
