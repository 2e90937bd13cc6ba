import { fields, type Known } from "./known";

export const MONEY: Known = {
  "POST /api/payments/counter": fields("orderId"),
  "POST /api/payments/counter/confirm": fields("orderId paymentMethod deviceId", {
    paymentDetails: fields(
      `cashAmount cardAmount voucherAmount complementMethod creditNoteCode
      tpeTransactionId providerPaymentId cardBrand cardLast4`,
      { payments: fields("method amount") },
    ),
  }),
  "POST /api/payments/counter/reject": fields("orderId"),

  "GET /api/admin/tpe/status": fields(""),
  "GET /api/admin/tpe/providers": fields(""),
  "GET /api/admin/tpe/readers": fields(""),
  "GET /api/admin/tpe/config": fields(""),
  "GET /api/admin/tpe/sumup-payment-switch-config": fields(""),
  "PUT /api/admin/tpe/config": fields("provider apiKey merchantId locationId terminalId environment", {
    extra: fields("sumupMode sumupAffiliateKey sumupAppId baseUrl apiKey clientSecret saleId"),
  }),
  "POST /api/admin/tpe/payment": fields("orderId orderNumber amount currency isAdjustment"),

  "POST /api/admin/cash/open": fields("openingFloat deviceId"),
  "GET /api/admin/cash/current-session": fields("deviceId"),
  "POST /api/admin/cash/close": fields("closingFloat openingFloat openedAt sessionId"),
  "GET /api/admin/cash/x-report": fields("openedAt sessionId"),
  "GET /api/admin/cash/report": fields("type zLevel from to"),
  "POST /api/admin/cash/z-closures": fields("level from to"),
  "GET /api/admin/cash/closures": fields("level limit"),
  "POST /api/admin/cash/closures/:closureId/reprint": fields(""),
  "GET /api/admin/cash/movements": fields("openedAt"),
  "POST /api/admin/cash/movements": fields("type amount reason deviceId"),
  "POST /api/admin/cash/drawer-open": fields("reason orderId source printerPath"),
  "GET /api/admin/cash/controls": fields("days"),
  "GET /api/admin/cash/deferred": fields(""),
  "GET /api/admin/cash/deposits": fields("orderIds"),
  "POST /api/admin/cash/deposits": fields("orderId amount deviceId tablePartialOrderIds"),
  "POST /api/admin/cash/deposits/:orderId/refund": fields("deviceId"),
  "POST /api/admin/cash/table-partials": fields("orderId amount tableName deviceId"),

  "GET /api/admin/credit-notes": fields("page limit status"),
  "POST /api/admin/credit-notes": fields("orderId amount reason itemIds"),
  "GET /api/admin/credit-notes/:code/validate": fields(""),

  "GET /api/admin/fiscal/grand-total": fields(""),
  "GET /api/admin/fiscal/chain-status": fields(""),
  "GET /api/admin/fiscal/z-closings": fields(""),
  "GET /api/admin/fiscal/monthly-closings": fields(""),
  "POST /api/admin/fiscal/monthly-closing": fields("year month"),
  "POST /api/admin/fiscal/annual-closing": fields("year"),
  "GET /api/admin/fiscal/export": fields("from to format"),
  "GET /api/admin/fiscal/fec": fields("from to"),
  "POST /api/admin/exports/xlsx": fields("fileName", { sheets: fields("name rows") }),
};
