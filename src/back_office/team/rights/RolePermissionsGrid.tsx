import { Check } from "lucide-react";
import { Fragment, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toggled } from "@/core/lib/toggled";
import { toast } from "@/core/notify/notifStore";
import { isRoleAbove, type PermissionKey } from "@/core/permissions/catalogue";
import { PERMISSION_GROUPS, permissionLabel } from "@/core/permissions/labels";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { fetchTeamPermissions, type RoleGrid, updateRolePermissions } from "@/core/permissions/rolePermissions";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { ErrorRetry, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { useUnsavedGuard } from "@/ui/unsaved";
import { roleLabel } from "../people";
import { mayGive } from "./handOn";
import { MemberRightsList } from "./MemberRightsList";
import { editedRights, isSameSet } from "./overrides";

const COLUMNS = ["MANAGER", "CASHIER"] as const;
type Column = (typeof COLUMNS)[number];

/** What each role may do. The owner may do everything. */
export function RolePermissionsGrid() {
  const permissions = usePermissions();
  const canEdit = permissions.can("manage_roles");
  const [edited, setEdited] = useState<RoleGrid>();
  const [isSaving, setSaving] = useState(false);
  const { value, error, isLoading, reload, change } = useLoaded("team-permissions", async () => {
    try {
      return await fetchTeamPermissions();
    } catch (failure) {
      reportError("team:grid", failure);
      toast(tr("Droits indisponibles"), "error");
      throw failure;
    }
  });
  const grid = edited ?? value?.roles;
  const isDirty =
    grid !== undefined && value !== undefined && COLUMNS.some((role) => !isSameSet(grid[role], value.roles[role]));

  const save = async () => {
    if (!grid || !value) return;
    setSaving(true);

    try {
      const { roles: now } = await fetchTeamPermissions();
      const rightsOf = (role: Column) => editedRights(now[role], value.roles[role], grid[role]);
      const roles = await updateRolePermissions({ MANAGER: rightsOf("MANAGER"), CASHIER: rightsOf("CASHIER") });
      change((saved) => ({ ...saved, roles }));
      // What was ticked meanwhile is not saved yet.
      setEdited((present) => (present === edited ? undefined : present));
      toast(tr("Droits enregistrés"), "success");
      void permissionsStore.getState().load();
    } catch (failure) {
      reportError("team:saveGrid", failure);
      toast(apiErrorMessage(failure, tr("Droits non enregistrés")), "error");
      throw failure;
    } finally {
      setSaving(false);
    }
  };

  useUnsavedGuard(isDirty, save, () => setEdited(undefined));

  if (!grid || !value)
    return error ? (
      <ErrorRetry message={tr("Droits indisponibles")} onRetry={reload} isRetrying={isLoading} />
    ) : (
      <p className="text-sm text-muted">{tr("Chargement...")}</p>
    );

  const box = (role: Column, key: PermissionKey) => {
    const isTicked = grid[role].includes(key);
    const mayTick = isTicked || mayGive(permissions, key, permissions.role === role);

    return (
      <td key={role} className="w-24 text-center">
        <label className="inline-flex size-11 cursor-pointer items-center justify-center">
          <input
            type="checkbox"
            aria-label={`${roleLabel(role)} : ${permissionLabel(key)}`}
            checked={isTicked}
            disabled={!canEdit || isRoleAbove(role, permissions.role) || !mayTick}
            onChange={() => setEdited({ ...grid, [role]: toggled(grid[role], key) })}
            className="size-5 accent-action"
          />
        </label>
      </td>
    );
  };

  return (
    <div className="flex flex-col gap-6">
      <div className="flex flex-wrap items-center gap-3">
        <p className="min-w-60 flex-1 text-sm text-muted">
          {canEdit
            ? tr("Cochez ce que chaque rôle peut faire. Le Patron a toujours tous les droits.")
            : tr("Droits appliqués selon le rôle du compte. Seul un compte autorisé peut les modifier.")}
        </p>
        {canEdit && (
          <>
            <POSButton
              variant="secondary"
              onClick={() =>
                setEdited({
                  ...value.defaults,
                  ...(isRoleAbove("MANAGER", permissions.role) ? { MANAGER: value.roles.MANAGER } : {}),
                })
              }
            >
              {tr("Réglage d’usine")}
            </POSButton>
            <POSButton
              variant="action"
              disabled={!isDirty || isSaving}
              onClick={() => void save().catch(() => undefined)}
            >
              {isSaving ? tr("Envoi...") : tr("Enregistrer")}
            </POSButton>
          </>
        )}
      </div>
      <div className="overflow-x-auto rounded-lg border border-border bg-surface">
        <table className="w-full text-sm">
          <thead className="text-muted">
            <tr>
              <th className="px-4 py-3 text-start">{tr("Droit")}</th>
              <th className="px-2">{tr("Patron")}</th>
              {COLUMNS.map((role) => (
                <th key={role} className="px-2">
                  {roleLabel(role)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {PERMISSION_GROUPS.map((group) => (
              <Fragment key={group.id}>
                <tr>
                  <th
                    colSpan={4}
                    scope="colgroup"
                    className="bg-surface-2 px-4 py-2 text-start text-xs font-semibold tracking-wider uppercase"
                  >
                    {group.label}
                  </th>
                </tr>
                {group.permissions.map((key) => (
                  <tr key={key} className="border-t border-border">
                    <td className="px-4 font-medium">{permissionLabel(key)}</td>
                    <td className="w-24 text-center">
                      <Check
                        role="img"
                        aria-label={tr("Toujours autorisé")}
                        size={20}
                        className="inline text-action-text"
                      />
                    </td>
                    {COLUMNS.map((role) => box(role, key))}
                  </tr>
                ))}
              </Fragment>
            ))}
          </tbody>
        </table>
      </div>
      {(canEdit || permissions.can("manage_employees")) && <MemberRightsList roles={value.roles} canEdit={canEdit} />}
    </div>
  );
}
