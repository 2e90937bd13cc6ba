/** Who works at a till. `ADMIN` is the owner. */
export type UserRole = "ADMIN" | "MANAGER" | "CASHIER" | "SUPER_ADMIN";

/**
 * Every right that a role or a member can hold, in the order in which the team screens show them, and who has it in a
 * restaurant that never changed its grid.
 */
const GIVEN_TO = {
  process_payment: "everyone",
  apply_discount: "everyone",
  offer_item: "everyone",
  open_item: "everyone",
  defer_payment: "everyone",
  void_item: "everyone",
  cancel_order: "everyone",
  edit_order: "managers",
  refund: "managers",
  issue_credit_note: "managers",
  reprint_receipt: "everyone",
  manage_tables: "everyone",
  edit_floor_plan: "everyone",
  open_drawer: "everyone",
  cash_movements: "everyone",
  close_cash_session: "managers",
  view_reports: "managers",
  fiscal_exports: "managers",
  manage_menu: "managers",
  manage_offers: "managers",
  manage_stock: "managers",
  view_customers: "everyone",
  manage_customers: "everyone",
  manage_customer_privacy: "managers",
  manage_loyalty: "managers",
  manage_customer_groups: "managers",
  manage_reservations: "everyone",
  marketing_campaigns: "managers",
  access_stats: "managers",
  view_history: "everyone",
  view_activity_log: "managers",
  manage_employees: "managers",
  manage_roles: "owner",
  access_settings: "managers",
  manage_printers: "managers",
  manage_tpe: "managers",
  manage_devices: "managers",
  manage_kiosk: "managers",
  manage_delivery: "managers",
  manage_integrations: "owner",
} as const;

export type PermissionKey = keyof typeof GIVEN_TO;

export const PERMISSION_KEYS = Object.keys(GIVEN_TO) as readonly PermissionKey[];

const isPermissionKey = (value: unknown): value is PermissionKey => PERMISSION_KEYS.includes(value as PermissionKey);

/** What a role may do in a restaurant that never changed its grid. The owner has no list: everything is allowed. */
export const DEFAULT_ROLE_PERMISSIONS: Readonly<Record<"MANAGER" | "CASHIER", readonly PermissionKey[]>> = {
  MANAGER: PERMISSION_KEYS.filter((key) => GIVEN_TO[key] !== "owner"),
  CASHIER: PERMISSION_KEYS.filter((key) => GIVEN_TO[key] === "everyone"),
};

export const isOwnerRole = (role?: string | null): boolean => role === "ADMIN" || role === "SUPER_ADMIN";

const RANKS: Readonly<Record<UserRole, number>> = { CASHIER: 0, MANAGER: 1, ADMIN: 2, SUPER_ADMIN: 2 };

/** Nobody changes anything of a role above their own, or of those who have one. */
export const isRoleAbove = (role: UserRole, own: UserRole | undefined): boolean =>
  RANKS[role] > RANKS[own ?? "CASHIER"];

export const isManagerRole = (role?: string | null): boolean => isOwnerRole(role) || role === "MANAGER";

export const roleHasPermission = (role: string | null | undefined, key: PermissionKey): boolean =>
  isOwnerRole(role) || DEFAULT_ROLE_PERMISSIONS[role === "MANAGER" ? "MANAGER" : "CASHIER"].includes(key);

/** Keeps what the catalogue knows: a right that this till has never heard of can never be granted on it. */
export const sanitizePermissionList = (value: unknown): PermissionKey[] =>
  Array.isArray(value) ? value.filter(isPermissionKey) : [];
