import type { BusinessFeatures } from "@/core/business/features";
import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { asRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";

/** Which ways of paying the till offers. One of cash, card and meal voucher is always on. */
export interface PaymentMethodToggles {
  cash: boolean;
  card: boolean;
  mealVoucher: boolean;
  creditNote: boolean;
}

export interface DisplayOptions {
  productInfoButton: boolean;
  allergenBadge: boolean;
  optionsLabel: boolean;
  cartImages: boolean;
  cartOptions: boolean;
}

export type CatalogLayout = "vertical" | "horizontal";

/** What the people at this till chose to see. It stays on the device, whichever restaurant is signed in. */
export interface TillPreferences {
  catalogLayout: CatalogLayout;
  showProductImages: boolean;
  customerDisplayTip: boolean;
  showLanguageSwitcher: boolean;
  showKeyboardButton: boolean;
  showTrackingTab: boolean;
  paymentMethods: PaymentMethodToggles;
  displayOptions: DisplayOptions;
  showAssistantButton: boolean;
  customerDisplayMode: CustomerDisplayMode;
}

export const PREFERENCE_KEYS = {
  catalogLayout: "caisse_catalog_layout",
  showProductImages: "caisse_show_product_images",
  customerDisplayTip: "caisse_customer_display_tip",
  showLanguageSwitcher: "caisse_language_switcher",
  showKeyboardButton: "caisse_keyboard_button",
  showTrackingTab: "caisse_tracking_tab",
  paymentMethods: keptKey("caisse_payment_methods"),
  displayOptions: "caisse_display_options",
  showAssistantButton: "caisse_assistant_button",
  customerDisplayMode: "caisse_customer_display_mode",
} as const satisfies Record<keyof TillPreferences, string>;

const ALL_METHODS: Readonly<PaymentMethodToggles> = { cash: true, card: true, mealVoucher: true, creditNote: true };
const ALL_OPTIONS: Readonly<DisplayOptions> = {
  productInfoButton: true,
  allergenBadge: true,
  optionsLabel: true,
  cartImages: true,
  cartOptions: true,
};

function parseSwitches<T extends object>(text: string | null, defaults: T): T {
  let stored: unknown;

  try {
    stored = JSON.parse(text ?? "{}");
  } catch {
    return { ...defaults };
  }

  const known = Object.entries(asRecord(stored)).filter(
    ([name, value]) => name in defaults && typeof value === "boolean",
  );

  return { ...defaults, ...Object.fromEntries(known) };
}

const moneyMethods = ({ cash, card, mealVoucher }: PaymentMethodToggles): number =>
  [cash, card, mealVoucher].filter(Boolean).length;

/** A till that can take no money at all would be a till out of service: then everything is on. */
export function parsePaymentMethodToggles(text: string | null): PaymentMethodToggles {
  const toggles = parseSwitches(text, ALL_METHODS);
  return moneyMethods(toggles) > 0 ? toggles : { ...ALL_METHODS };
}

export const parseDisplayOptions = (text: string | null): DisplayOptions => parseSwitches(text, ALL_OPTIONS);

export const normalizeCustomerDisplayMode = (text: string | null | undefined): CustomerDisplayMode =>
  text === "interactive" ? "interactive" : "display";

export function readTillPreferences(): TillPreferences {
  const text = (field: keyof TillPreferences) => storage.get(PREFERENCE_KEYS[field]);
  const isOn = (field: keyof TillPreferences) => text(field) !== "false";

  return {
    catalogLayout: text("catalogLayout") === "vertical" ? "vertical" : "horizontal",
    showProductImages: isOn("showProductImages"),
    customerDisplayTip: text("customerDisplayTip") === "true",
    showLanguageSwitcher: isOn("showLanguageSwitcher"),
    showKeyboardButton: isOn("showKeyboardButton"),
    showTrackingTab: isOn("showTrackingTab"),
    paymentMethods: parsePaymentMethodToggles(text("paymentMethods")),
    displayOptions: parseDisplayOptions(text("displayOptions")),
    showAssistantButton: isOn("showAssistantButton"),
    customerDisplayMode: normalizeCustomerDisplayMode(text("customerDisplayMode")),
  };
}

/** The toggles with one changed; null when that would leave no way to take money. */
export function withPaymentMethod(
  toggles: PaymentMethodToggles,
  method: keyof PaymentMethodToggles,
  on: boolean,
): PaymentMethodToggles | null {
  const changed = { ...toggles, [method]: on };
  return on || method === "creditNote" || moneyMethods(changed) > 0 ? changed : null;
}

/** Whether the till offers a payment method of an order. */
export function isPaymentMethodEnabled(method: string, toggles: PaymentMethodToggles): boolean {
  if (method === "CASH") return toggles.cash;
  if (method === "CARD" || method === "COUNTER") return toggles.card;
  if (method === "MEAL_VOUCHER") return toggles.mealVoucher;
  return method === "MIXED" && moneyMethods(toggles) >= 2;
}

/** The same at the counter, where sharing a bill is something that the restaurant does. */
export const isPaymentOffered = (
  method: string,
  toggles: PaymentMethodToggles,
  { splitBill }: Pick<BusinessFeatures, "splitBill">,
): boolean => isPaymentMethodEnabled(method, toggles) && (method !== "MIXED" || splitBill);

/**
 * Of the ways in which something can be paid, those that the till offers. With none of them left, money could not be
 * taken at all: then all are.
 */
export function offeredMethods<Method extends string>(
  methods: readonly Method[],
  toggles: PaymentMethodToggles,
): readonly Method[] {
  const offered = methods.filter((method) => isPaymentMethodEnabled(method, toggles));
  return offered.length > 0 ? offered : methods;
}
