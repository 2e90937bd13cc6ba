import { useSearchParams } from "react-router";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { ModuleHeader, PageBody } from "@/ui/kit";
import { EmployeesTab } from "./employees/EmployeesTab";
import { normalizeTeamTab, teamTabs } from "./people";
import { PerformanceTab } from "./PerformanceTab";
import { RolePermissionsGrid } from "./rights/RolePermissionsGrid";

/** Who works here, what each role may do, and who sold what. */
export function TeamPage() {
  const [query, setQuery] = useSearchParams();
  const { can } = usePermissions();
  const tabs = teamTabs().filter(({ id }) => id !== "performance" || can("access_stats"));
  const wanted = normalizeTeamTab(query.get("tab"));
  const active = tabs.some(({ id }) => id === wanted) ? wanted : "employees";

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Équipes")}
        settings="equipe"
        tabs={tabs}
        active={active}
        onChange={(tab) => setQuery({ tab })}
      />
      {active === "employees" ? (
        <EmployeesTab />
      ) : (
        <PageBody key={active} className="*:max-w-5xl">
          {active === "roles" ? <RolePermissionsGrid /> : <PerformanceTab />}
        </PageBody>
      )}
    </div>
  );
}
