import { Plus, UserPlus } from "lucide-react";
import { useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { plural } from "@/core/lib/text";
import { isRoleAbove } from "@/core/permissions/catalogue";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ds, ErrorRetry, HeadButton, PageBody, SearchInput } from "@/ui/kit";
import { countRoles, employeeSales } from "../people";
import { useEmployees } from "../useEmployees";
import { EmployeeCard } from "./EmployeeCard";
import { EmployeeSidePanel } from "./EmployeeSidePanel";

/** The staff, and the way to add somebody. */
export function EmployeesTab() {
  const navigate = useNavigate();
  const user = useStore(authStore, (state) => state.user);
  const { employees, visible, error, loading, load, sales, search, setSearch } = useEmployees();
  const { can, role } = usePermissions();
  const mayAdd = can("manage_employees");
  const salesOf = (person: Parameters<typeof employeeSales>[1]) =>
    can("access_stats") ? employeeSales(sales, person) : undefined;
  const [isAdding, setAdding] = useState(false);
  const own = user && employees && !employees.some(({ email }) => email === user.email) ? user : undefined;
  const { owner, manager, cashier } = countRoles([
    ...(employees ?? []).map(({ role }) => role),
    ...(own ? [own.role] : []),
  ]);
  const accounts = owner + manager;

  const team = () => {
    if (!visible)
      return error ? (
        <ErrorRetry message={tr("Erreur de chargement des employés")} onRetry={load} isRetrying={loading} />
      ) : (
        <div aria-busy className="h-40 animate-pulse rounded-lg bg-surface-2" />
      );

    return (
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(17.5rem,1fr))] gap-4">
        {own && (
          <li>
            <EmployeeCard
              name={own.name}
              email={own.email}
              role={own.role}
              sales={salesOf(own)}
              onSelect={() => void navigate(`/team/members/${encodeURIComponent(own.id)}`)}
            />
          </li>
        )}
        {visible.map((employee) => (
          <li key={employee.id}>
            <EmployeeCard
              name={employee.name}
              email={employee.email}
              role={employee.role}
              active={employee.active}
              sales={salesOf(employee)}
              {...(mayAdd || !isRoleAbove(employee.role, role)
                ? { onSelect: () => void navigate(`/team/members/${encodeURIComponent(employee.id)}`) }
                : {})}
            />
          </li>
        ))}
        {mayAdd && (
          <li>
            <button
              type="button"
              onClick={() => setAdding(true)}
              className="focus-halo flex min-h-32 w-full flex-col items-center justify-center gap-1 rounded-lg border border-dashed border-border text-muted can-hover:border-action-text can-hover:text-main"
            >
              <UserPlus aria-hidden size={22} />
              <span className="font-semibold">{tr("Ajouter un caissier")}</span>
              <span className="text-sm">{tr("Prénom + code PIN à 4 chiffres")}</span>
            </button>
          </li>
        )}
      </ul>
    );
  };

  return (
    <div className="relative flex min-h-0 flex-1">
      <PageBody className="*:max-w-[107rem]">
        <div className="flex items-center gap-2">
          <SearchInput
            value={search}
            onChange={setSearch}
            onClear={() => setSearch("")}
            placeholder={tr("Rechercher un employé...")}
            containerClassName="min-w-0 flex-1"
          />
          {mayAdd && (
            <HeadButton icon={Plus} variant="action" onClick={() => setAdding(true)}>
              {tr("Ajouter un caissier")}
            </HeadButton>
          )}
        </div>
        <div className="flex flex-wrap items-baseline gap-x-3">
          <h2 className={ds.text.sectionTitle}>{tr("Équipe")}</h2>
          {employees && (
            <p className="text-sm text-muted">
              {tr("{{p0}} compte{{p1}} · {{p2}} employé{{p3}}", {
                p0: accounts,
                p1: plural(accounts),
                p2: cashier,
                p3: plural(cashier),
              })}
            </p>
          )}
        </div>
        {team()}
        <p className="text-sm text-muted">
          {tr("Chaque commande est attribuée à l'employé connecté par son code PIN.")}
        </p>
      </PageBody>
      {isAdding && (
        <EmployeeSidePanel
          onClose={() => setAdding(false)}
          onSaved={() => {
            setAdding(false);
            load();
          }}
        />
      )}
    </div>
  );
}
