import type { UserRole } from "@/core/permissions/catalogue";
import { tr } from "@/i18n";
import type { OperationalRow } from "../stats/data/statsService";

export interface Person {
  name?: string | null;
  email: string;
}

export type TeamTabId = "employees" | "roles" | "performance";

export const teamTabs = (): ReadonlyArray<{ id: TeamTabId; label: string }> => [
  { id: "employees", label: tr("Employés") },
  { id: "roles", label: tr("Rôles & droits") },
  { id: "performance", label: tr("Performances") },
];

export const normalizeTeamTab = (tab: string | null | undefined): TeamTabId =>
  tab === "roles" || tab === "performance" ? tab : "employees";

export const employeeDisplayName = ({ name, email }: Person): string => name || email;

export function personInitials(person: Person): string {
  const name = employeeDisplayName(person).trim();
  const [first = "", second = ""] = name.split(/\s+/);
  return (second ? first.charAt(0) + second.charAt(0) : name.slice(0, 2)).toUpperCase();
}

/** Whoever is neither owner nor manager counts as a cashier. */
export function countRoles(roles: readonly UserRole[]): { owner: number; manager: number; cashier: number } {
  const owner = roles.filter((role) => role === "ADMIN").length;
  const manager = roles.filter((role) => role === "MANAGER").length;
  return { owner, manager, cashier: roles.length - owner - manager };
}

export const roleLabel = (role: UserRole): string =>
  ({ ADMIN: tr("Patron"), MANAGER: tr("Manager"), CASHIER: tr("Caissier"), SUPER_ADMIN: "SUPER_ADMIN" })[role];

export interface PersonSales {
  orders: number;
  revenue: number;
}

/** By the member's id, so that two people of one name stay apart. */
export const salesByMember = (rows: readonly OperationalRow[]): ReadonlyMap<string, PersonSales> =>
  new Map(rows.map(({ id, label, orders, revenue }) => [id ?? label, { orders, revenue }]));

export const employeeSales = (sales: ReadonlyMap<string, PersonSales>, person: Person & { id: string }): PersonSales =>
  sales.get(person.id) ?? sales.get(employeeDisplayName(person)) ?? { orders: 0, revenue: 0 };
