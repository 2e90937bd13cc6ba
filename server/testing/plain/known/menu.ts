import { ANYTHING, fields, type Known } from "./known";

/** By language. */
const TRANSLATIONS = { translations: ANYTHING };

const PRODUCT = fields(
  `name description price categoryId vatRate pricingType image imageUrls allergens optionGroupIds additionalCategoryIds
  isVegetarian isVegan isGlutenFree isSpicy isNew isPopular isPromo promoPrice visibleOnKiosk visibleOnline takeawayPrice
  happyHourEnabled happyHourPrice happyHourFrom happyHourTo happyHourDays happyHourLabel active order`,
  { ...TRANSLATIONS, tieredPricing: fields("minQty price") },
);
const CATEGORY = fields(
  "name description image order parentId availableFrom availableTo availableDays active",
  TRANSLATIONS,
);
const MENU = fields(
  `name description image position active scheduleEnabled scheduleFrom scheduleTo scheduleDays categoryIds productIds`,
);
const OPTION_GROUP = fields(
  "name description notes type minSelect maxSelect freeCount maxQtyPerItem categoryIds productIds",
  TRANSLATIONS,
);
const OPTION = "name price image isDefault productId maxQuantity catalogId";
const DAILY_SPECIAL = fields(
  `productId specialPrice discountPercent date dayOfWeek badge isActive
  customName customDescription customImageUrl customPrice highlightColor`,
);
const UPSELL = fields("name triggerProductId triggerCategoryIds suggestedProductIds message priority");
const SUPPLIER = fields("name contactName email phone notes");
const FORMULA = fields(
  `name description image kind price buyQuantity getQuantity getPercent percent stackable autoApply active
  availableFrom availableTo availableDays categoryId order`,
  { groups: fields("role name quantity categoryIds productIds optional addOnPrice") },
);

/**
 * What is sold, and its stock. Where a server proposes a record itself (an offer of the assistant) or gets its own
 * back whole (a formula), it knows more than these names: such an endpoint is not here.
 */
export const MENU_AND_STOCK: Known = {
  "GET /api/menu/:restaurantId": fields(""),
  "GET /api/menu/:restaurantId/upsell": fields(""),
  "GET /api/admin/combos": fields(""),

  "GET /api/admin/products": fields("includeSystem"),
  "POST /api/admin/products": { ...PRODUCT, ...fields("force") },
  "PUT /api/admin/products/:id": PRODUCT,
  "DELETE /api/admin/products/:id": fields(""),
  "POST /api/admin/products/bulk": fields("action productIds active categoryId"),

  "GET /api/admin/categories": fields(""),
  "POST /api/admin/categories": CATEGORY,
  "PUT /api/admin/categories/:id": CATEGORY,
  "DELETE /api/admin/categories/:id": fields(""),
  "PUT /api/admin/categories/reorder": fields("categoryIds"),
  "PUT /api/admin/categories/:id/products/reorder": fields("productIds"),
  "POST /api/admin/translate-batch": fields("targetLangs", { items: fields("id type name description") }),

  "GET /api/admin/menus": fields(""),
  "POST /api/admin/menus": MENU,
  "PUT /api/admin/menus/:id": MENU,
  "DELETE /api/admin/menus/:id": fields(""),
  "PUT /api/admin/menus/reorder": fields("menuIds"),
  "GET /api/admin/menus/:id/overrides": fields(""),
  "PUT /api/admin/menus/:id/overrides": fields("productId priceOverride isVisible"),
  "DELETE /api/admin/menus/:id/overrides/:productId": fields(""),

  "GET /api/admin/options": fields(""),
  "POST /api/admin/options": OPTION_GROUP,
  "PUT /api/admin/options/:id": OPTION_GROUP,
  "DELETE /api/admin/options/:id": fields(""),
  "POST /api/admin/options/:id/duplicate": fields("copyAssignments"),
  "POST /api/admin/options/:id/items": fields(`${OPTION} force`),
  "PUT /api/admin/options/:id/items/reorder": fields("itemIds"),
  "PUT /api/admin/options/items/:id": fields(`${OPTION} includedFree`),
  "DELETE /api/admin/options/items/:id": fields(""),

  "GET /api/admin/option-catalog": fields(""),
  "GET /api/admin/option-catalog/items-flat": fields(""),
  "GET /api/admin/option-catalog/movements": fields("page limit type search"),
  "POST /api/admin/option-catalog": fields("name price image stock lowStockThreshold", {
    groupAssignments: fields("groupId price"),
  }),
  "PUT /api/admin/option-catalog/:id": fields(
    `name price image stock lowStockThreshold active
    isAvailable temporaryUnavailableUntil temporaryUnavailableReason`,
    { groupAssignments: fields("groupId price") },
  ),
  "DELETE /api/admin/option-catalog/:id": fields(""),
  "POST /api/admin/option-catalog/promote": fields("name price image optionItemIds productId"),

  "GET /api/admin/formulas": fields(""),
  "POST /api/admin/formulas": FORMULA,
  "DELETE /api/admin/formulas/:id": fields(""),
  "GET /api/admin/offers": fields(""),
  "PUT /api/admin/offers/:id": fields(
    `name description image badgeText discountType discountValue productIds categoryIds startsAt endsAt
    availableFrom availableTo availableDays active priority`,
  ),
  "DELETE /api/admin/offers/:id": fields(""),
  "GET /api/admin/daily-specials": fields(""),
  "POST /api/admin/daily-specials": DAILY_SPECIAL,
  "PUT /api/admin/daily-specials/:id": DAILY_SPECIAL,
  "DELETE /api/admin/daily-specials/:id": fields(""),
  "GET /api/admin/upsell": fields(""),
  "POST /api/admin/upsell": UPSELL,
  "PUT /api/admin/upsell/:id": UPSELL,
  "DELETE /api/admin/upsell/:id": fields(""),

  "GET /api/admin/stock/products": fields(""),
  "GET /api/admin/stock/alerts": fields(""),
  "GET /api/admin/stock/barcode/:code": fields(""),
  "PUT /api/admin/stock/:id": fields(
    `quantity isAvailable temporaryUnavailableUntil temporaryUnavailableReason lowStockThreshold
    autoReorder reorderQuantity supplier`,
  ),
  "GET /api/admin/stock/movements": fields("page limit type search"),
  "GET /api/admin/stock/:id/movements": fields("page limit"),
  "POST /api/admin/stock/:id/movements": fields("type quantity reason"),
  "PUT /api/admin/stock/:id/supplier": fields("supplierId"),
  "GET /api/admin/stock/suppliers": fields(""),
  "POST /api/admin/stock/suppliers": SUPPLIER,
  "PUT /api/admin/stock/suppliers/:id": SUPPLIER,
  "DELETE /api/admin/stock/suppliers/:id": fields(""),
};
