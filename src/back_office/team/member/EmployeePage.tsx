import { ArrowLeft } from "lucide-react";
import { useNavigate, useParams, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { isRoleAbove } from "@/core/permissions/catalogue";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { PeriodPicker, usePeriodRange } from "@/ui/date";
import { useConfirm } from "@/ui/dialogs";
import { cn, ds, ErrorRetry, ModuleTabs, Panel, POSButton } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { MemberAccessTab } from "../access/MemberAccessTab";
import { employeeDisplayName, roleLabel } from "../people";
import { MemberPermissionsModal } from "../rights/MemberPermissionsModal";
import { deleteEmployee, updateEmployee } from "../teamService";
import { MemberOverviewTab } from "./MemberOverviewTab";
import { MemberSettingsTab } from "./MemberSettingsTab";
import { useMemberActivity } from "./memberStats";
import { MemberTipsTab } from "./MemberTipsTab";
import { MemberTraceList } from "./MemberTraceList";
import { OwnPinTab } from "./OwnPinTab";
import { useMember } from "./useMember";

const memberTabs = () =>
  [
    { id: "overview", label: tr("Aperçu") },
    { id: "tips", label: tr("Pourboires") },
    { id: "settings", label: tr("Réglages") },
    { id: "access", label: tr("Accès") },
    { id: "rights", label: tr("Droits") },
    { id: "trace", label: tr("Traçabilité") },
  ] as const;

function ActivityTabs({ memberId, tab }: { memberId: string; tab: "overview" | "tips" | "trace" }) {
  const period = usePeriodRange("today");
  const { data, failed, reload } = useMemberActivity(memberId, period.from, period.to);

  const activity = () => {
    if (failed) return <ErrorRetry message={tr("Impossible de charger l’activité.")} onRetry={reload} />;

    if (!data) {
      return (
        <div aria-busy className="grid grid-cols-2 gap-3 lg:grid-cols-4">
          {Array.from({ length: 8 }, (_, tile) => (
            <div key={tile} className="h-20 animate-pulse rounded-lg bg-surface-2" />
          ))}
        </div>
      );
    }

    if (tab === "overview") return <MemberOverviewTab stats={data.stats} />;
    if (tab === "tips") return <MemberTipsTab tips={data.tips} />;
    return <MemberTraceList key={`${period.from} ${period.to}`} entries={data.trace} />;
  };

  return (
    <div className="flex flex-col gap-4">
      <PeriodPicker period={period} withTimes={false} />
      {activity()}
    </div>
  );
}

/** One person of the staff: what they did, and what they may do. */
export function EmployeePage() {
  const { memberId = "" } = useParams();
  const [query, setQuery] = useSearchParams();
  const navigate = useNavigate();
  const own = useStore(authStore, (state) => state.user);
  const { can, role: ownRole } = usePermissions();
  const { confirm, dialog } = useConfirm();
  const { employee, setEmployee, member, roles, isNotFound, hasFailed, reload } = useMember(memberId);
  const back = () => guardedNavigate(() => void navigate("/team"));

  // A server may list its owners nowhere: who is signed in is known all the same.
  const person = employee ?? member ?? (own?.id === memberId ? own : undefined);

  if (!person && (isNotFound || hasFailed)) {
    return (
      <div className="p-6">
        {hasFailed ? (
          <ErrorRetry onRetry={reload} />
        ) : (
          <Panel className="mx-auto flex max-w-md flex-col items-center gap-4 text-center">
            <p className="font-semibold">{tr("Membre introuvable.")}</p>
            <POSButton variant="secondary" onClick={back}>
              {tr("Retour à l’équipe")}
            </POSButton>
          </Panel>
        )}
      </div>
    );
  }

  const name = employee?.name || member?.name || person?.email || "";
  const role = person?.role ?? "CASHIER";
  const mayBeChanged = !isRoleAbove(role, ownRole);
  // They have every right, at every till.
  const isOwner = role === "ADMIN";
  const isOwnOwner = isOwner && own?.id === memberId;
  const tabs = memberTabs().filter(({ id }) => {
    if (id === "settings" && isOwnOwner) return true;
    if (id === "rights") return person !== undefined && !isOwner && mayBeChanged && can("manage_roles");
    if (!can("manage_employees")) return false;
    if (id === "access" && isOwner) return false;
    if (id === "settings" || id === "access") return employee !== undefined && mayBeChanged;
    return id !== "trace" || can("view_activity_log");
  });
  const active = (tabs.find(({ id }) => id === query.get("tab")) ?? tabs[0])?.id;
  const isActivity = active === "overview" || active === "tips" || active === "trace";

  const toggleActive = async () => {
    if (!employee) return;

    try {
      const saved = await updateEmployee(employee.id, { active: !employee.active });
      setEmployee(() => saved);
      toast(saved.active ? tr("Employé activé") : tr("Employé désactivé"), "info");
    } catch (error) {
      toast(apiErrorMessage(error, tr("Erreur lors de la mise à jour")), "error");
    }
  };

  const remove = async () => {
    if (
      !employee ||
      !(await confirm(
        tr("Supprimer"),
        tr("Supprimer le compte de {{p0}} ?", { p0: employeeDisplayName(employee) }),
        "warning",
      ))
    )
      return;

    try {
      await deleteEmployee(employee.id);
      toast(tr("Employé supprimé"), "success");
      void navigate("/team");
    } catch (error) {
      toast(apiErrorMessage(error, tr("Erreur lors de la suppression")), "error");
    }
  };

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <header className="shrink-0 border-b border-border bg-surface px-4 pt-3 md:px-6">
        <div className="flex items-center gap-3">
          <button
            type="button"
            aria-label={tr("Retour à l’équipe")}
            title={tr("Retour à l’équipe")}
            onClick={back}
            className={ds.iconButton}
          >
            <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
          </button>
          <span
            aria-hidden
            className="flex size-11 shrink-0 items-center justify-center rounded-full bg-surface-2 font-display text-lg font-bold"
          >
            {name.charAt(0).toUpperCase() || "?"}
          </span>
          <div className="min-w-0">
            <h1 className={cn(ds.text.pageTitle, "truncate")}>{name || tr("Chargement…")}</h1>
            {person && (
              <p className="flex flex-wrap gap-x-2 text-sm text-muted">
                {roleLabel(role)}
                {employee && (
                  <strong className={employee.active ? "text-success" : "text-error"}>
                    {employee.active ? tr("Actif") : tr("Inactif")}
                  </strong>
                )}
                <span>{person.email}</span>
              </p>
            )}
          </div>
        </div>
        {active && (
          <ModuleTabs
            aria-label={name}
            tabs={tabs}
            active={active}
            onChange={(tab) => setQuery({ tab })}
            className="mt-1"
          />
        )}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className={cn("mx-auto p-4 md:p-6", isActivity ? "max-w-7xl" : "max-w-3xl")}>
          {person && !active && <p className="text-muted">{tr("Vous n'avez pas accès à ces informations.")}</p>}
          {isActivity && <ActivityTabs key={memberId} memberId={memberId} tab={active} />}
          {isOwnOwner && active === "settings" && <OwnPinTab memberId={memberId} />}
          {employee && !isOwnOwner && active === "settings" && (
            <MemberSettingsTab
              key={employee.id}
              employee={employee}
              roleLabel={roleLabel(role)}
              onSaved={(saved) => setEmployee(() => saved)}
              onToggleActive={() => void toggleActive()}
              onDelete={() => void remove()}
            />
          )}
          {employee && active === "access" && (
            <MemberAccessTab key={employee.id} employee={employee} onSaved={(saved) => setEmployee(() => saved)} />
          )}
          {active === "rights" && member && roles && (
            <MemberPermissionsModal
              key={JSON.stringify([member.id, member.role, member.overrides])}
              embedded
              member={member}
              roles={roles}
              roleRights={roles[member.role === "MANAGER" ? "MANAGER" : "CASHIER"]}
              canChangeRole={member.id !== own?.id}
              onClose={back}
              onSaved={reload}
            />
          )}
        </div>
      </div>
      {dialog}
    </div>
  );
}
