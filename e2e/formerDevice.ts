import type { Browser } from "playwright-core";
import { COMPTOIR } from "../server/demo/signIn";
import { type DemoClient, demoClient } from "../server/testing/demoClient";
import type { Order } from "../src/core/orders/order";
import { normalizeOrder } from "../src/core/orders/service/normalizeOrder";
import type { Till } from "./harness";

/*
 * All that a till of an earlier version keeps in the middle of an evening, in the shapes that it wrote. It had no
 * version of its storage, and wrote down less than today's till does.
 */

type StorageState = Exclude<NonNullable<Parameters<Browser["newContext"]>[0]>["storageState"], string | undefined>;

const HOUR = 60 * 60_000;
const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();
const restaurantId = COMPTOIR.id;
const deviceId = "caisse-0b5f6c3e-6f5b-4a51-9a55-6f2d6c1f7a10";

const sendOrder = async (
  call: DemoClient,
  kitchenNote: string,
  productId: string,
  quantity: number,
): Promise<Order> => {
  const items = [{ productId, quantity }];
  const { body } = await call("POST", "/api/orders", { restaurantId, items, kitchenNote, serviceMode: "DINE_IN" });
  return normalizeOrder(body.order);
};

/** Two soups, one of them paid in cash, two desserts, and 5 € that somebody gave for nothing in particular. */
function openTable([soups, desserts]: [Order, Order]) {
  const line = (
    id: string,
    menuItemId: string,
    { id: backendOrderId, items: [item] }: Order,
    paidQuantity: number,
  ) => ({
    id,
    menuItemId,
    name: item?.name,
    price: item?.unitPrice,
    quantity: 2,
    paidQuantity,
    sent: true,
    isHeld: false,
    backendOrderId,
  });

  return {
    tableId: "table-5",
    couverts: 2,
    openedAt: ago(2),
    status: "bill_requested",
    billRequestedAt: ago(1),
    servedBy: { id: "claire", name: "Claire" },
    customer: null,
    items: [line("line-1", "soupe-oignon", soups, 1), line("line-2", "fondant", desserts, 0)],
    backendOrderIds: [soups.id, desserts.id],
    pendingPayments: [
      { method: "CASH", amount: 8.9 },
      { method: "COUNTER", amount: 5 },
    ],
    amountPaid: 5,
    paymentLog: [
      {
        id: `${ago(0.8)}-a1b2c3`,
        at: ago(0.8),
        legs: [{ method: "CASH", amount: 8.9 }],
        items: [{ name: "Soupe à l’oignon gratinée", quantity: 1, total: 8.9 }],
        by: "Claire",
        remainingAfter: 25.9,
        selection: [{ itemId: "line-1", quantity: 1 }],
        receiptPrinted: true,
      },
    ],
    tip: 0,
    handoffs: [],
    cancelledItems: [],
  };
}

export interface FormerDevice {
  stored: Record<string, string>;
  edits: object[];
}

/** `known`: what the server gives every till, as this one last had it. */
export async function formerDevice({ server }: Till, known: Readonly<Record<string, string>>): Promise<FormerDevice> {
  const call = demoClient(server, "claire", deviceId);
  const { body: opened } = await call("POST", "/api/admin/cash/open", { openingFloat: 100, deviceId });
  const ordered: [Order, Order] = [
    await sendOrder(call, "Table 5", "soupe-oignon", 2),
    await sendOrder(call, "Table 5", "fondant", 2),
  ];

  // The drawer's figures have the cash of the soup.
  await call("POST", "/api/admin/cash/table-partials", {
    orderId: ordered[0].id,
    amount: 8.9,
    tableName: "5",
    deviceId,
  });
  const late = await sendOrder(call, "Table 7 — sans sel", "curry", 1);

  const floor = JSON.parse(known.caisse_table_data ?? "{}");
  const receipt = {
    paperWidth: "58",
    headerTitle: "Chez Claire",
    footerMessage: "À bientôt",
    partialPaymentReceipt: true,
  };
  const zone = {
    id: "zone-1",
    name: "Bar",
    printerPath: "virtual://comptoir",
    categoryIds: ["bieres", "vins"],
    productIds: [],
    copies: 1,
    enabled: true,
  };
  const saleLine = { menuItemId: "terrine", name: "Terrine de campagne", price: 8.5, quantity: 2 };
  const sale = (id: string) => ({
    id: `offline-${id}`,
    payload: {
      restaurantId,
      items: [saleLine],
      applyFormulas: true,
      serviceMode: "DINE_IN",
      idempotencyKey: id,
      offlineCreatedAt: ago(0),
    },
    paymentMethod: "CASH",
    paymentDetails: { cashAmount: 20 },
    createdAt: ago(0),
  });
  const cartLine = {
    cartId: "fondant",
    menuItemId: "fondant",
    name: "Fondant au chocolat",
    price: 8.5,
    quantity: 1,
    image: null,
  };
  const reservation = {
    id: "reservation-1",
    customerName: "Mme Martin",
    phone: "0601020304",
    date: ago(0).slice(0, 10),
    time: "20:00",
    partySize: 4,
    status: "CONFIRMED",
    source: "PHONE",
    tableId: "table-2",
    createdAt: ago(24),
  };
  const values: Record<string, unknown> = {
    caisse_user: { id: "claire", email: "claire@comptoir.example", name: "Claire", role: "ADMIN", restaurantId },
    business_config: JSON.parse(known.business_config ?? "{}"),
    caisse_restaurant_info: JSON.parse(known.caisse_restaurant_info ?? "{}"),
    caisse_cash_session: {
      isOpen: true,
      openingFloat: 100,
      openedAt: opened.openedAt,
      serverSessionId: opened.sessionId,
    },
    caisse_menu_cache: JSON.parse(known.caisse_menu_cache ?? "{}"),
    caisse_combos_cache: JSON.parse(known.caisse_combos_cache ?? "{}").combos,
    caisse_admin_menus_cache: JSON.parse(known.caisse_admin_menus_cache ?? "[]"),
    caisse_admin_products_cache: [],
    caisse_admin_categories_cache: [
      { id: "entrees", name: "Entrées", parentId: null, order: 0, active: true, children: [] },
    ],
    caisse_admin_options_cache: [{ id: "cuisson", name: "Cuisson", items: [{ id: "bleu", name: "Bleu", price: 0 }] }],
    caisse_admin_option_catalog_cache: [{ id: "bleu", name: "Bleu", price: 0 }],
    caisse_admin_daily_specials_cache: [],
    caisse_stock_products_cache: [{ id: "cola", name: "Cola", stock: { quantity: 4, lowStockThreshold: 5 } }],
    caisse_stock_alerts_cache: [],
    caisse_stock_movements_cache: { cola: [{ id: "m1", type: "OUT", quantity: 1, createdAt: ago(5) }] },
    caisse_active_orders_cache: [late],
    caisse_history_orders_cache: [late],
    caisse_customers_cache: [{ id: "c1", name: "Mme Martin", phone: "0601020304", loyaltyPoints: 12 }],
    caisse_customers_cache_meta: { restaurantId, cachedAt: ago(3) },
    caisse_reservations_cache: [reservation],
    caisse_x_report_cache: { openedAt: opened.openedAt, xReport: {} },
    caisse_cash_period_report_cache: { key: "{}", report: {} },
    caisse_cash_movements_cache: { openedAt: opened.openedAt, movements: [] },
    caisse_table_data: {
      ...floor,
      sessions: { "table-5": openTable(ordered) },
      history: [
        {
          id: "h1",
          tableId: "table-1",
          tableName: "1",
          couverts: 2,
          openedAt: ago(4),
          closedAt: ago(3),
          closeReason: "paid",
          itemCount: 3,
          revenue: 31.5,
        },
      ],
    },
    caisse_handoffs_traced: ["event-1"],
    caisse_cart: [cartLine],
    caisse_cart_draft: {
      items: [cartLine],
      kitchenNote: "pressé",
      discount: { type: "percent", value: 10 },
      tip: 0,
      loyalty: null,
      customer: null,
      customerGroup: null,
    },
    caisse_offline_queue: [sale("2f0c4b1a-93a7-4a3e-8f49-1f1c5a1f0001")],
    caisse_offline_rejected: [
      { ...sale("2f0c4b1a-93a7-4a3e-8f49-1f1c5a1f0002"), rejectionReason: "Produit indisponible", serverFailures: 1 },
    ],
    caisse_kitchen_retry_queue: [
      {
        orderId: late.id,
        label: late.displayOrderNumber,
        order: { ...late, source: "POS", kitchenTableName: "7", kitchenNote: "sans sel" },
        printedRoutes: [],
        owned: false,
        firstFailedAt: Date.now() - 10 * 60_000,
        attempts: 3,
        nextAttemptAt: Date.now() - 1000,
      },
    ],
    caisse_kitchen_done_pending: [ordered[0].id],
    caisse_kitchen_printer_routes: [zone],
    caisse_receipt_customization: receipt,
    caisse_kitchen_receipt_customization: { textSize: "xlarge" },
    caisse_order_number_settings: { prefix: "A", length: 3 },
    caisse_device_settings_by_scope: {
      [`${restaurantId}:CAISSE-02`]: {
        printerCaisse: "virtual://comptoir",
        printerKitchen: "virtual://cuisine",
        autoPrintMode: "detailed",
        autoPrintKitchen: true,
        kitchenPrinterRoutes: [zone],
        receiptCustomization: receipt,
      },
    },
    "caisse-known-printers": [{ path: "virtual://cuisine", name: "Cuisine", type: "network" }],
    caisse_display_options: { allergenBadge: false, cartOptions: true, productInfoButton: false },
    caisse_payment_methods: { cash: true, card: true, mealVoucher: false, creditNote: true },
    caisse_sales_rules: {
      askCustomerFirstName: false,
      discountRoles: "ALL",
      changeCalculation: true,
      mealVoucherDailyCap: 25,
      directPayment: true,
    },
    caisse_update_tracking: { version: "1.2.28", mandatory: false, firstSeenAt: Date.now() - HOUR, hiddenUntil: 0 },
    "caisse-brand-theme": { accent: null, primary: "#7c3aed", radius: "default" },
  };
  const texts: Record<string, string> = {
    caisse_token: call.token,
    caisse_api_url: server.url,
    caisse_pos_id: "CAISSE-02",
    caisse_last_restaurant_id: restaurantId,
    caisse_last_email: "claire@comptoir.example",
    brivon_device_id: deviceId,
    brivon_device_name: "Comptoir",
    business_auto_preparation: "false",
    caisse_last_heartbeat: String(Date.now() - HOUR),
    caisse_offline_since: String(Date.now() - HOUR),
    caisse_printer_caisse: "virtual://comptoir",
    caisse_printer_kitchen: "virtual://cuisine",
    caisse_auto_print_mode: "detailed",
    caisse_auto_print_kitchen: "true",
    caisse_cash_drawer_mode: "printer",
    caisse_cash_drawer_path: "",
    caisse_catalog_layout: "vertical",
    caisse_show_product_images: "false",
    caisse_tracking_tab: "true",
    caisse_language_switcher: "false",
    caisse_keyboard_button: "true",
    caisse_assistant_button: "false",
    caisse_virtual_keyboard: "false",
    caisse_customer_display_mode: "interactive",
    caisse_customer_display_tip: "true",
    caisse_collect_view: "grid",
    caisse_service_mode: "TAKEAWAY",
    caisse_training_mode: "false",
    caisse_printer_reminder_dismissed: "true",
    caisse_z_reminder_snoozed_until: String(Date.now() - HOUR),
    caisse_update_last_notified_version: "1.2.28",
    caisse_owner_access_enabled: "false",
    caisse_owner_access_failed_attempts: "0",
    caisse_device_heartbeat_conflict_identifier: "",
    caisse_floor_overview_background: "",
    "caisse-theme": "dark",
    "caisse-language": "fr",
    "caisse-currency": "EUR",
    "caisse-tax-country": "FR",
    "caisse-tax-id-label": "TVA",
    // Another restaurant was at this till before.
    "caisse_table_data@restaurant:brasserie": JSON.stringify({ ...floor, sessions: { "table-5": openTable(ordered) } }),
    "caisse_receipt_customization@restaurant:brasserie": JSON.stringify(receipt),
  };

  return {
    stored: {
      ...Object.fromEntries(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)])),
      ...texts,
    },
    edits: [
      {
        id: 1,
        method: "post",
        path: "/api/admin/categories",
        data: { name: "Brunch" },
        entityKind: "category",
        tempId: "offline-temp:category:5d0c",
        responseKey: "category",
        createdAt: ago(0.4),
        retries: 0,
      },
      {
        id: 2,
        method: "post",
        path: "/api/admin/cash/movements",
        data: { type: "OUT", amount: 12, reason: "Pain", deviceId },
        entityKind: "cashMovement",
        createdAt: ago(0.3),
        retries: 1,
      },
    ],
  };
}

/** A browser profile with all that. */
export const profileOf = (url: string, { stored, edits }: Pick<FormerDevice, "stored" | "edits">): StorageState =>
  ({
    cookies: [],
    origins: [
      {
        origin: url,
        localStorage: Object.entries(stored).map(([name, value]) => ({ name, value })),
        indexedDB: [
          {
            name: "caisse-admin-offline-db",
            version: 1,
            stores: [
              {
                name: "mutations",
                keyPath: "id",
                autoIncrement: true,
                indexes: [],
                records: edits.map((value) => ({ value })),
              },
              {
                name: "mappings",
                autoIncrement: false,
                indexes: [],
                records: [{ key: "offline-temp:x", value: "entrees" }],
              },
            ],
          },
        ],
      },
    ],
  }) as unknown as StorageState;
