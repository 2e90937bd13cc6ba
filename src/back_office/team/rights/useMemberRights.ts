import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { PERMISSION_KEYS, type PermissionKey } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import type { RoleGrid } from "@/core/permissions/rolePermissions";
import { tr } from "@/i18n";
import { employeeDisplayName } from "../people";
import { fetchTeamMembers, type TeamMember, updateMemberPermissions } from "../teamService";
import { editedOverrides, isSameSet, type OverrideMap, overrideMapOf, overridesOf, switchRight } from "./overrides";

/** Owners make owners: the only one has to name another before they leave. */
export type GivenRole = "CASHIER" | "MANAGER" | "ADMIN";

/** One person's rights under edit: the role's, and the exceptions from them. */
export function useMemberRights(
  member: TeamMember,
  roleRights: readonly PermissionKey[],
  roles: RoleGrid | undefined,
  onSaved: () => void,
) {
  const baseRole = member.role === "MANAGER" ? "MANAGER" : "CASHIER";
  const saved = overrideMapOf(member.overrides);
  const [role, setRole] = useState<GivenRole>(baseRole);
  const [overrides, setOverrides] = useState<OverrideMap>(saved);
  const [isSaving, setSaving] = useState(false);
  const rights = role === "ADMIN" ? PERMISSION_KEYS : (roles?.[role] ?? roleRights);
  const { granted, revoked } = overridesOf(overrides);

  return {
    role,
    rights,
    overrides,
    isSaving,
    isDirty:
      role !== baseRole ||
      !isSameSet(granted, member.overrides.granted) ||
      !isSameSet(revoked, member.overrides.revoked),
    toggle: (key: PermissionKey) =>
      setOverrides(switchRight(overrides, role === baseRole ? saved : new Map(), rights, key)),
    dropOverride: (key: PermissionKey) => setOverrides(new Map([...overrides].filter(([known]) => known !== key))),
    chooseRole: (next: GivenRole) => {
      if (next === role) return;
      setRole(next);
      setOverrides(new Map());
    },
    reset: () => {
      setRole(baseRole);
      setOverrides(saved);
    },
    save: async () => {
      setSaving(true);

      try {
        if (role === baseRole) {
          const now = (await fetchTeamMembers()).find(({ id }) => id === member.id)?.overrides ?? member.overrides;
          await updateMemberPermissions(member.id, overridesOf(editedOverrides(overrideMapOf(now), saved, overrides)));
        } else await updateMemberPermissions(member.id, { granted, revoked, role });
        toast(tr("Droits de {{p0}} enregistrés", { p0: employeeDisplayName(member) }), "success");
        void permissionsStore.getState().load();
        onSaved();
      } catch (error) {
        reportError("team:saveMember", error);
        toast(apiErrorMessage(error, tr("Droits non enregistrés")), "error");
        throw error;
      } finally {
        setSaving(false);
      }
    },
  };
}
