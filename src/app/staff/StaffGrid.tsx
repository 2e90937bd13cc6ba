import { staffRoleLabel, type StaffMember } from "@/core/staff/staffService";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export interface StaffGridProps {
  staff: readonly StaffMember[];
  currentUserId?: string;
  onPick: (member: StaffMember) => void;
  /** Members who cannot be chosen now. */
  isUnavailable?: (member: StaffMember) => boolean;
}

// A last row with a single name on it looks like a mistake.
const widthFor = (count: number) => (count % 3 === 1 ? "md:w-[calc((100%-3.1rem)/4)]" : "md:w-[calc((100%-2.1rem)/3)]");

export function StaffGrid({ staff, currentUserId, onPick, isUnavailable }: StaffGridProps) {
  return (
    <div role="group" aria-label={tr("Équipe")} className="flex w-full flex-wrap justify-center gap-3 md:gap-4">
      {staff.map((member) => {
        const isCurrent = member.id === currentUserId;

        return (
          <button
            key={member.id}
            type="button"
            aria-current={isCurrent || undefined}
            disabled={isUnavailable?.(member)}
            onClick={() => onPick(member)}
            className={cn(
              "flex min-h-44 w-[calc(50%-7px)] flex-col items-center gap-1 rounded-lg border bg-surface px-3 py-5 text-center transition-colors can-hover:border-action-text active:bg-surface-2 disabled:pointer-events-none disabled:opacity-45",
              ds.focusRing,
              widthFor(staff.length),
              isCurrent ? "border-action-text ring-1 ring-action-text" : "border-border",
            )}
          >
            <span
              aria-hidden
              className={cn(
                "mb-2 grid size-16 place-items-center rounded-full font-display text-2xl font-bold",
                isCurrent ? "bg-action text-action-foreground" : "bg-surface-2 text-main",
              )}
            >
              {[...member.name][0]?.toUpperCase()}
            </span>
            <span
              dir="auto"
              className="line-clamp-2 max-w-full rtl:px-[0.9em] font-display text-lg font-semibold leading-tight text-main [overflow-wrap:anywhere]"
            >
              {member.name}
            </span>
            <span className="text-sm text-muted">{staffRoleLabel(member.role)}</span>
            {!member.pinSet && (
              <span className={cn(ds.badge.base, ds.badge.warning, "mt-1")}>{tr("Pas encore de code")}</span>
            )}
          </button>
        );
      })}
    </div>
  );
}
