import { getClient } from "@/core/http/client";
import { asRecord, type JsonRecord } from "@/core/lib/json";
import { type PermissionKey, sanitizePermissionList } from "./catalogue";

export interface RoleGrid {
  MANAGER: PermissionKey[];
  CASHIER: PermissionKey[];
}

export interface TeamPermissions {
  /** The restaurant's own grid. */
  roles: RoleGrid;
  /** What a reset of the grid goes back to. */
  defaults: RoleGrid;
  /** Everything the signed-in member may do. */
  mine: PermissionKey[];
}

const dataOf = (body: unknown): JsonRecord => asRecord(asRecord(body).data);

const readGrid = (value: unknown): RoleGrid => {
  const grid = asRecord(value);
  return { MANAGER: sanitizePermissionList(grid.MANAGER), CASHIER: sanitizePermissionList(grid.CASHIER) };
};

export async function fetchTeamPermissions(): Promise<TeamPermissions> {
  const { data } = await getClient().get("/api/admin/team/permissions");
  const { roles, defaults, mine } = dataOf(data);
  return { roles: readGrid(roles), defaults: readGrid(defaults), mine: sanitizePermissionList(mine) };
}

export async function updateRolePermissions(grid: RoleGrid): Promise<RoleGrid> {
  const { data } = await getClient().put("/api/admin/team/role-permissions", grid);
  return readGrid(dataOf(data).roles);
}
