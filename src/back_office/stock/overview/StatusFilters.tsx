import { tr } from "@/i18n";
import { AdminSegmentButton, AdminSegmentedControl } from "@/ui/kit";
import type { StatusFilter } from "../stockRows";

interface StatusFiltersProps {
  status: StatusFilter;
  onChange: (status: StatusFilter) => void;
  /** How many there are of each. */
  counts?: Readonly<Record<StatusFilter, number>>;
  className?: string;
}

/** All, what runs low, what has run out. */
export function StatusFilters({ status, onChange, counts, className }: StatusFiltersProps) {
  const filters: ReadonlyArray<readonly [StatusFilter, string]> = [
    ["all", tr("Tous")],
    ["low", tr("Stock bas")],
    ["out", tr("Rupture")],
  ];

  return (
    <AdminSegmentedControl role="group" aria-label={tr("Statut")} className={className}>
      {filters.map(([value, label]) => (
        <AdminSegmentButton
          key={value}
          active={value === status}
          onClick={() => onChange(value)}
          className="h-9 px-3 text-sm max-sm:px-2"
        >
          {label}
          {counts && <span className="tabular-nums">{counts[value]}</span>}
        </AdminSegmentButton>
      ))}
    </AdminSegmentedControl>
  );
}
