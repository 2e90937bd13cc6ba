import { asRecord } from "@/core/lib/json";
import type { ServiceMode } from "@/core/orders/order";

export type DiscountRoles = "OWNER" | "OWNER_MANAGER" | "ALL";

export interface SalesRules {
  /** The payment dialog asks for a first name to call the order. */
  askCustomerFirstName: boolean;
  /** Who may grant a discount at the till. */
  discountRoles: DiscountRoles;
  /** Cash opens the change calculator; off, it is taken for the exact amount. */
  changeCalculation: boolean;
  /** The most that one order is paid in meal vouchers. */
  mealVoucherDailyCap: number;
  /** Off, with tables: every order goes to a table and is paid there. */
  directPayment: boolean;
}

export const SALES_RULES_DEFAULTS: Readonly<SalesRules> = {
  askCustomerFirstName: false,
  discountRoles: "ALL",
  changeCalculation: true,
  mealVoucherDailyCap: 25,
  directPayment: true,
};

/** Labels go through `tr` when they are shown. */
export const DISCOUNT_ROLE_OPTIONS = [
  { value: "OWNER", label: "Patron uniquement" },
  { value: "OWNER_MANAGER", label: "Patron et manager" },
  { value: "ALL", label: "Tous les employés" },
] as const satisfies ReadonlyArray<{ value: DiscountRoles; label: string }>;

export const MEAL_VOUCHER_CAP_PRESETS = [15, 20, 25, 30, 38] as const;

/** Rules from the server or from storage over the defaults. A value of another type would stop the payment dialog. */
export function readSalesRules(value: unknown): SalesRules {
  const { askCustomerFirstName, discountRoles, changeCalculation, mealVoucherDailyCap, directPayment } = {
    ...SALES_RULES_DEFAULTS,
    ...asRecord(value),
  };
  const flag = (given: unknown, fallback: boolean) => (typeof given === "boolean" ? given : fallback);
  const cap = Number(mealVoucherDailyCap);

  return {
    askCustomerFirstName: flag(askCustomerFirstName, SALES_RULES_DEFAULTS.askCustomerFirstName),
    discountRoles:
      DISCOUNT_ROLE_OPTIONS.find((option) => option.value === discountRoles)?.value ??
      SALES_RULES_DEFAULTS.discountRoles,
    changeCalculation: flag(changeCalculation, SALES_RULES_DEFAULTS.changeCalculation),
    mealVoucherDailyCap:
      mealVoucherDailyCap !== null && Number.isFinite(cap) && cap >= 0 ? cap : SALES_RULES_DEFAULTS.mealVoucherDailyCap,
    directPayment: flag(directPayment, SALES_RULES_DEFAULTS.directPayment),
  };
}

export function isDiscountRoleAllowed(role: string | null | undefined, discountRoles: DiscountRoles): boolean {
  if (role === "ADMIN" || role === "SUPER_ADMIN" || discountRoles === "ALL") return true;
  return role === "MANAGER" && discountRoles === "OWNER_MANAGER";
}

/** A delivery has no table: it is always paid at the register. */
export const sendsToTableInsteadOfPay = ({
  hasTables,
  directPayment,
  serviceMode,
}: {
  hasTables: boolean;
  directPayment: boolean;
  serviceMode: ServiceMode;
}): boolean => hasTables && !directPayment && serviceMode !== "DELIVERY";
