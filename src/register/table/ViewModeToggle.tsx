import { List, Map as MapIcon, PanelLeft } from "lucide-react";
import { tr } from "@/i18n";
import type { TableViewMode } from "@/tables/store/tableViewMode";
import { SegmentButton, SegmentedControl } from "@/ui/kit";

export interface ViewModeToggleProps {
  view: TableViewMode;
  onChange: (view: TableViewMode) => void;
  label?: string;
  className?: string;
}

const VIEWS = [
  { view: "list", label: "Liste", Icon: List },
  { view: "both", label: "Liste + plan", Icon: PanelLeft },
  { view: "plan", label: "Plan", Icon: MapIcon },
] as const;

export function ViewModeToggle({ view, onChange, label, className }: ViewModeToggleProps) {
  return (
    <SegmentedControl role="group" aria-label={label ?? tr("Affichage")} className={className}>
      {VIEWS.map(({ view: value, label, Icon }) => (
        <SegmentButton
          key={value}
          active={value === view}
          onClick={() => onChange(value)}
          className="h-10 px-3 text-sm"
        >
          <Icon aria-hidden size={16} className="max-sm:hidden" />
          <span className="sideways:sr-only">{tr(label)}</span>
        </SegmentButton>
      ))}
    </SegmentedControl>
  );
}
