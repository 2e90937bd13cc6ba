import { useStore } from "zustand";
import { isOwnerRole, isRoleAbove, type PermissionKey } from "@/core/permissions/catalogue";
import { PERMISSION_GROUPS, permissionLabel } from "@/core/permissions/labels";
import type { RoleGrid } from "@/core/permissions/rolePermissions";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, Panel, POSButton, SegmentButton, SegmentedControl, StickySaveBar, ToggleSwitch } from "@/ui/kit";
import { guardedNavigate, useUnsavedGuard } from "@/ui/unsaved";
import { employeeDisplayName, roleLabel } from "../people";
import { canNameOwners, type TeamMember } from "../teamService";
import { mayGive } from "./handOn";
import { isAllowed } from "./overrides";
import { type GivenRole, useMemberRights } from "./useMemberRights";

export interface MemberPermissionsModalProps {
  member: TeamMember;
  /** What the member's role may do. */
  roleRights: readonly PermissionKey[];
  onClose: () => void;
  onSaved: () => void;
  /** Part of a page instead of a dialog. */
  embedded?: boolean;
  /** With them the member's role can be chosen. */
  roles?: RoleGrid;
  canChangeRole?: boolean;
}

type Rights = ReturnType<typeof useMemberRights>;

function RoleChoice({ rights, canChangeRole }: { rights: Rights; canChangeRole: boolean }) {
  const ownRole = usePermissions().role;
  // Nobody can give a role above their own.
  const offered = (["CASHIER", "MANAGER", "ADMIN"] as const satisfies readonly GivenRole[]).filter((role) =>
    role === "ADMIN" ? isOwnerRole(ownRole) && canNameOwners() : !isRoleAbove(role, ownRole),
  );

  return (
    <Panel as="section">
      <h3 className={ds.text.sectionTitle}>{tr("Rôle")}</h3>
      <p className="mb-3 text-sm text-muted">
        {canChangeRole
          ? tr("Choisir un rôle applique ses droits ; personnalisez ensuite droit par droit.")
          : tr("Vous ne pouvez pas changer votre propre rôle.")}
      </p>
      <SegmentedControl role="group" aria-label={tr("Rôle")} className="w-fit">
        {offered.map((role) => (
          <SegmentButton
            key={role}
            active={role === rights.role}
            disabled={!canChangeRole}
            onClick={() => rights.chooseRole(role)}
            className="h-11 px-4 text-sm"
          >
            {roleLabel(role)}
          </SegmentButton>
        ))}
      </SegmentedControl>
      {rights.role === "ADMIN" && (
        <p className="mt-3 text-sm text-warning">
          {tr("Un patron a tous les droits. Ses droits ne se retirent plus ici : il est l’égal de celui qui le nomme.")}
        </p>
      )}
    </Panel>
  );
}

function RightsList({ rights, isOneself }: { rights: Rights; isOneself: boolean }) {
  const permissions = usePermissions();

  return PERMISSION_GROUPS.map((group) => (
    <section key={group.id}>
      <h3 className={cn(ds.text.eyebrow, "mb-2")}>{group.label}</h3>
      <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
        {group.permissions.map((key) => {
          const isOn = isAllowed(rights.overrides, rights.rights, key);

          return (
            <li key={key} className="flex min-h-13 items-center gap-3 px-4 py-1.5">
              <span className="min-w-0 flex-1 font-medium">{permissionLabel(key)}</span>
              {rights.overrides.has(key) && (
                <button
                  type="button"
                  title={tr("Revenir au droit du rôle")}
                  onClick={() => rights.dropOverride(key)}
                  className={cn(ds.badge.base, ds.badge.warning, "touch-target focus-halo relative")}
                >
                  {tr("Personnalisé")}
                </button>
              )}
              <ToggleSwitch
                size="settings"
                label={permissionLabel(key)}
                checked={isOn}
                disabled={!isOn && !mayGive(permissions, key, isOneself)}
                onChange={() => rights.toggle(key)}
              />
            </li>
          );
        })}
      </ul>
    </section>
  ));
}

/** What one person may do: the rights of their role, and what is different for them. */
export function MemberPermissionsModal({
  member,
  roleRights,
  onClose,
  onSaved,
  embedded = false,
  roles,
  canChangeRole = true,
}: MemberPermissionsModalProps) {
  const isOneself = useStore(authStore, (state) => state.user?.id) === member.id;
  const rights = useMemberRights(member, roleRights, roles, onSaved);
  useUnsavedGuard(rights.isDirty, rights.save, rights.reset);
  const close = () => guardedNavigate(onClose);
  const title = tr("Droits de {{p0}}", { p0: employeeDisplayName(member) });
  const save = () => void rights.save().catch(() => undefined);
  const content = (
    <div className="flex flex-col gap-5">
      <p className="text-sm text-muted">
        {tr("Les droits sont ceux de son rôle ; un droit changé ici ne vaut que pour cette personne.")}
        {/* It keeps its room while there are none: with the first one, the switches would move under the finger. */}
        <span className={cn(rights.overrides.size === 0 && "invisible")}>
          {` ${tr("{{p0}} droit(s) personnalisé(s).", { p0: rights.overrides.size })}`}
        </span>
      </p>
      {roles && <RoleChoice rights={rights} canChangeRole={canChangeRole} />}
      {rights.role !== "ADMIN" && <RightsList rights={rights} isOneself={isOneself} />}
    </div>
  );

  if (embedded) {
    return (
      <section aria-label={title}>
        <h2 className="mb-2 font-display text-lg font-bold">{title}</h2>
        {content}
        <StickySaveBar dirty={rights.isDirty} saving={rights.isSaving} onSave={save} onReset={rights.reset} />
      </section>
    );
  }

  return (
    <DialogFrame label={title} maxWidth="max-w-2xl" height="tall" onDismiss={close}>
      <DialogHeader onClose={close}>{title}</DialogHeader>
      <DialogBody className="bg-background">{content}</DialogBody>
      <footer className={cn(ds.dialogActions, "shrink-0 border-t border-border p-4")}>
        <POSButton variant="secondary" onClick={close}>
          {tr("Annuler")}
        </POSButton>
        <POSButton variant="action" disabled={rights.isSaving} onClick={save}>
          {rights.isSaving ? tr("Envoi...") : tr("Enregistrer")}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
