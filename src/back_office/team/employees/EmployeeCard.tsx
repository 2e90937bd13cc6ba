import type { UserRole } from "@/core/permissions/catalogue";
import { formatMoney, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { type PersonSales, personInitials, roleLabel } from "../people";

interface EmployeeCardProps {
  name: string | null | undefined;
  email: string;
  role: UserRole;
  /** Nothing for who may not see figures. */
  sales: PersonSales | undefined;
  active?: boolean;
  onSelect?: () => void;
}

const ROLES: Partial<Record<UserRole, string>> = { ADMIN: "bg-main text-surface", MANAGER: ds.badge.action };

export function EmployeeCard({ name, email, role, sales, active = true, onSelect }: EmployeeCardProps) {
  const content = (
    <>
      <span className="flex w-full items-start gap-3">
        <span
          aria-hidden
          className="flex size-11 shrink-0 items-center justify-center rounded-full bg-surface-2 font-display font-bold"
        >
          {personInitials({ name: name ?? null, email })}
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate font-display font-bold">{name || "—"}</span>
            <span className={cn(ds.badge.base, "shrink-0", ROLES[role] ?? ds.badge.neutral)}>
              {role === "ADMIN" || role === "MANAGER" ? roleLabel(role) : tr("Caissier")}
            </span>
          </span>
          <span className="block truncate text-sm text-muted">{email}</span>
        </span>
      </span>
      <span className="mt-4 grid w-full grid-cols-[auto_1fr_auto] gap-3 text-sm">
        {[
          [tr("Cmds auj."), sales ? String(sales.orders) : "—"],
          [tr("CA auj."), sales ? formatMoney(sales.revenue) : "—"],
        ].map(([label, value]) => (
          <span key={label} className="min-w-0">
            <span className="block truncate text-xs text-muted">{label}</span>
            <span className="font-semibold tabular-nums">{value}</span>
          </span>
        ))}
        <span>
          <span className="block text-xs text-muted">{tr("Statut")}</span>
          <span className="flex items-center gap-1.5 font-semibold">
            <span aria-hidden className={cn("size-2 rounded-full", active ? "bg-success-solid" : "bg-error")} />
            {active ? tr("Actif") : tr("Inactif")}
          </span>
        </span>
      </span>
    </>
  );
  const frame = cn(ds.card, "flex w-full flex-col items-start p-4 text-start");
  if (!onSelect) return <div className={frame}>{content}</div>;

  return (
    <button
      type="button"
      onClick={onSelect}
      className={cn(frame, "focus-halo transition-colors can-hover:border-action-text active:bg-surface-2")}
    >
      {content}
    </button>
  );
}
