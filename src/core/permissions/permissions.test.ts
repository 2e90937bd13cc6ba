import { afterAll, beforeAll, expect, it } from "vitest";
import { fetchTeamMembers, updateMemberPermissions } from "@/back_office/team/teamService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { DEFAULT_ROLE_PERMISSIONS, sanitizePermissionList, type UserRole } from "./catalogue";
import { permissionsStore } from "./permissionsStore";
import { updateRolePermissions } from "./rolePermissions";
import { getPermissions } from "./usePermissions";

let server: BackEnd;
beforeAll(async () => {
  server = await openPageOnBackEnd();
});
afterAll(() => server.dispose());

const ids = new Map<UserRole, string>();

function signIn(role: UserRole) {
  const { sessions } = server.context;
  const id = ids.get(role) ?? server.addMember("bistro", `${role}@example.com`, role);
  ids.set(role, id);
  const account = sessions.accounts.get("bistro", id);
  authStore
    .getState()
    .setAuth(
      sessions.open("bistro", account),
      { id, email: account.email, name: account.name, role, restaurantId: "bistro" },
      "",
    );
  permissionsStore.getState().setMine(null);
}

const can = (key: Parameters<ReturnType<typeof getPermissions>["can"]>[0]) => getPermissions().can(key);

it("falls back on the role until the member's own list is there, and takes an empty list at its word", () => {
  signIn("CASHIER");
  expect([can("process_payment"), can("reprint_receipt"), can("refund")]).toEqual([true, true, false]);
  expect(DEFAULT_ROLE_PERMISSIONS.CASHIER).toHaveLength(16);
  expect(DEFAULT_ROLE_PERMISSIONS.MANAGER).toHaveLength(38);
  signIn("MANAGER");
  expect([can("refund"), can("manage_roles")]).toEqual([true, false]);
  permissionsStore.getState().setMine([]);
  expect(can("process_payment")).toBe(false);
  signIn("ADMIN");
  permissionsStore.getState().setMine([]);
  expect(can("manage_roles")).toBe(true);
  expect(sanitizePermissionList([3, "", "refund", "unknown", "edit_order"])).toEqual(["refund", "edit_order"]);
  expect(sanitizePermissionList("refund")).toEqual([]);
});

it("follows the restaurant's grid and the member's exceptions", async () => {
  signIn("ADMIN");
  const grid = await updateRolePermissions({ MANAGER: ["refund"], CASHIER: ["process_payment"] });
  expect(grid).toEqual({ MANAGER: ["refund"], CASHIER: ["process_payment"] });
  expect(
    await updateMemberPermissions(ids.get("CASHIER") ?? "", { granted: ["refund"], revoked: ["process_payment"] }),
  ).toEqual(["refund"]);
  expect((await fetchTeamMembers()).find((member) => member.role === "CASHIER")).toMatchObject({
    overrides: { granted: ["refund"] },
    permissions: ["refund"],
  });
  signIn("CASHIER");
  await permissionsStore.getState().load();
  expect([can("refund"), can("process_payment")]).toEqual([true, false]);
});

it("drops the list of whoever has left the till meanwhile", async () => {
  signIn("MANAGER");
  const late = permissionsStore.getState().load();
  signIn("CASHIER");
  await late;
  expect(permissionsStore.getState().mine).toBeNull();
});
