import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import type { Edit } from "@/core/lib/edits";
import { asList, asRecord, type JsonRecord, withNumbers } from "@/core/lib/json";
import { readTrace, type TraceEntry } from "@/core/orders/service/orderTrace";
import { type PermissionKey, sanitizePermissionList, type UserRole } from "@/core/permissions/catalogue";

export interface PermissionOverrides {
  granted: PermissionKey[];
  revoked: PermissionKey[];
}

export interface TeamMember {
  id: string;
  name?: string | null;
  email: string;
  role: UserRole;
  active: boolean;
  overrides: PermissionOverrides;
  permissions: PermissionKey[];
}

/** A staff account as the back office edits it. */
export interface Employee {
  id: string;
  name?: string | null;
  email: string;
  role: UserRole;
  active: boolean;
  /** Days from 0 (Monday) to 6 (Sunday), and one range of hours for all of them. */
  schedule?: { days: number[]; hours: { start: string; end: string } | null } | null;
  /** The tills on which the member may sign in; nothing or an empty list means every till. */
  allowedDeviceIds?: string[] | null;
}

export interface NewEmployee {
  name: string;
  email: string;
  password: string;
  pin?: string;
}

export interface EmployeeChanges {
  name?: string;
  pin?: string;
  active?: boolean;
  workDays?: number[];
  workHours?: { start: string; end: string } | null;
  allowedDeviceIds?: string[];
}

export interface MemberTip {
  orderId: string;
  orderNumber: string | number;
  at: string;
  amount: number;
  tableName?: string | null;
  source?: string | null;
  paymentMethod?: string | null;
}

export interface MemberStats {
  revenue: number;
  orders: number;
  avgTicket: number;
  itemsSold: number;
  discountAmount: number;
  tips: number;
  refundedAmount: number;
  refunds: number;
  cancelled: number;
  byPaymentMethod: Array<{ method: string; orders: number; revenue: number }>;
  topProducts: Array<{ name: string; quantity: number; revenue: number }>;
}

export interface MemberActivity {
  stats: MemberStats;
  trace: TraceEntry[];
  tips: MemberTip[];
}

const dataOf = (body: unknown): JsonRecord => asRecord(asRecord(body).data);

export async function fetchTeamMembers(): Promise<TeamMember[]> {
  const { data } = await getClient().get("/api/admin/team/members");

  return asList(dataOf(data).members).map((value) => {
    const member = asRecord(value);
    const overrides = asRecord(member.overrides);

    return {
      ...(member as unknown as TeamMember),
      overrides: {
        granted: sanitizePermissionList(overrides.granted),
        revoked: sanitizePermissionList(overrides.revoked),
      },
      permissions: sanitizePermissionList(member.permissions),
    };
  });
}

/** A plain server gives the roles of cashier and manager only. */
export const canNameOwners = (): boolean => knowsAdditions();

export async function updateMemberPermissions(
  memberId: string,
  changes: PermissionOverrides & { role?: UserRole },
): Promise<PermissionKey[]> {
  const { data } = await getClient().put(
    `/api/admin/team/members/${encodeURIComponent(memberId)}/permissions`,
    changes,
  );

  return sanitizePermissionList(dataOf(data).permissions);
}

const readStats = (stats: MemberStats): MemberStats => ({
  ...withNumbers(stats, "revenue", "avgTicket", "discountAmount", "tips", "refundedAmount"),
  byPaymentMethod: stats.byPaymentMethod.map((method) => withNumbers(method, "revenue")),
  topProducts: stats.topProducts.map((product) => withNumbers(product, "revenue")),
});

/** What a member sold, earned in tips and did. `from` and `to` are ISO times. */
export async function fetchMemberActivity(memberId: string, from: string, to: string): Promise<MemberActivity> {
  const { data } = await getClient().get(`/api/admin/team/members/${encodeURIComponent(memberId)}/activity`, {
    params: { from, to },
  });
  // Some servers answer with the record itself.
  const { stats, trace, tips } = asRecord(asRecord(data).data ?? data);

  return {
    stats: readStats(stats as MemberStats),
    trace: readTrace(trace),
    tips: (asList(tips) as MemberTip[]).map((tip) => withNumbers(tip, "amount")),
  };
}

const EMPLOYEES = "/api/admin/employees";

export async function fetchEmployees(): Promise<Employee[]> {
  const { data } = await getClient().get<{ data: Employee[] }>(EMPLOYEES);
  return data.data;
}

/**
 * `key` is made once for an entry: after a lost answer the same entry makes no second account, and is not refused for
 * the first.
 */
export async function createEmployee(body: NewEmployee, key: string): Promise<Employee> {
  const { data } = await getClient().post<{ data: Employee }>(EMPLOYEES, body, {
    headers: { ours: { "idempotency-key": key } },
  });

  return data.data;
}

export async function updateEmployee(id: string, body: Edit<EmployeeChanges>): Promise<Employee> {
  const { data } = await getClient().put<{ data: Employee }>(`${EMPLOYEES}/${encodeURIComponent(id)}`, body);
  return data.data;
}

export async function deleteEmployee(id: string): Promise<void> {
  await getClient().delete(`${EMPLOYEES}/${encodeURIComponent(id)}`);
}
