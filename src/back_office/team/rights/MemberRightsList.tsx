import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { isRoleAbove } from "@/core/permissions/catalogue";
import type { RoleGrid } from "@/core/permissions/rolePermissions";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { ds, ErrorRetry, Panel, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { employeeDisplayName, roleLabel } from "../people";
import { fetchTeamMembers, type TeamMember } from "../teamService";
import { MemberPermissionsModal } from "./MemberPermissionsModal";

const rightsText = ({ role, overrides: { granted, revoked } }: TeamMember) => {
  if (role === "ADMIN") return tr("tous les droits");
  const count = granted.length + revoked.length;
  return count > 0 ? tr("{{p0}} droit(s) personnalisé(s)", { p0: count }) : tr("droits du rôle");
};

/** Who has rights of their own. */
export function MemberRightsList({ roles, canEdit }: { roles: RoleGrid; canEdit: boolean }) {
  const { role } = usePermissions();
  const [chosen, setChosen] = useState<TeamMember>();
  const { value, error, isLoading, reload } = useLoaded("team-members", async () => {
    try {
      return await fetchTeamMembers();
    } catch (failure) {
      reportError("team:members", failure);
      throw failure;
    }
  });

  return (
    <Panel as="section" padding="none">
      <div className="px-4 py-3">
        <h2 className={ds.text.sectionTitle}>{tr("Droits par personne")}</h2>
        <p className="text-sm text-muted">
          {tr("Pour donner ou retirer un droit à une seule personne, sans changer son rôle.")}
        </p>
      </div>
      {Boolean(error) && !value && <ErrorRetry onRetry={reload} isRetrying={isLoading} />}
      <ul className="divide-y divide-border border-t border-border">
        {value?.map((member) => (
          <li key={member.id} className="flex min-h-16 flex-wrap items-center gap-3 px-4 py-2">
            <div className="min-w-40 flex-1">
              <p className="font-semibold">
                {employeeDisplayName(member)}{" "}
                {!member.active && <span className="font-normal text-muted">{tr("(inactif)")}</span>}
              </p>
              <p className="text-sm text-muted">
                {roleLabel(member.role)} · {rightsText(member)}
              </p>
            </div>
            {canEdit && member.role !== "ADMIN" && !isRoleAbove(member.role, role) && (
              <POSButton variant="secondary" size="sm" onClick={() => setChosen(member)} className="px-4">
                {tr("Personnaliser")}
              </POSButton>
            )}
          </li>
        ))}
      </ul>
      {chosen && (
        <MemberPermissionsModal
          member={chosen}
          roleRights={roles[chosen.role === "MANAGER" ? "MANAGER" : "CASHIER"]}
          onClose={() => setChosen(undefined)}
          onSaved={() => {
            setChosen(undefined);
            reload();
          }}
        />
      )}
    </Panel>
  );
}
