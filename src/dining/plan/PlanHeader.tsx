import { History, Pencil, ReceiptText, Check } from "lucide-react";
import type { ReactNode } from "react";
import { editPlanLabel } from "@/floor/planTexts";
import { tr } from "@/i18n";
import { ViewModeToggle } from "@/register/table/ViewModeToggle";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableViewMode } from "@/tables/store/tableViewMode";
import { TABLES_TO_COLLECT_TITLE } from "@/tables/sync/externalBills";
import { cn, ds, POSButton } from "@/ui/kit";
import { StatusLegend } from "./StatusLegend";
import { TableSearch } from "./TableSearch";

export interface PlanHeaderProps {
  summary: string;
  view: TableViewMode;
  onView: (view: TableViewMode) => void;
  onFind: (table: FloorTable) => void;
  toCollect: number;
  onCollect: () => void;
  onHistory: () => void;
  isEditing: boolean;
  /** Given to those who may change the plan. */
  onEdit?: () => void;
}

function Action({
  icon,
  label,
  title = label,
  isOn = false,
  isMinor = false,
  onClick,
  children,
}: {
  icon: ReactNode;
  label: string;
  title?: string;
  isOn?: boolean;
  isMinor?: boolean;
  onClick: () => void;
  children?: ReactNode;
}) {
  return (
    <POSButton
      variant={isOn ? "action" : "secondary"}
      size="sm"
      data-meaning={isOn}
      title={title}
      aria-label={children ? undefined : title}
      onClick={onClick}
      className="shrink-0"
    >
      {icon}
      <span className={isMinor ? "max-2xl:sr-only" : "max-xl:sr-only"}>{label}</span>
      {children}
    </POSButton>
  );
}

export function PlanHeader({
  summary,
  view,
  onView,
  onFind,
  toCollect,
  onCollect,
  onHistory,
  isEditing,
  onEdit,
}: PlanHeaderProps) {
  return (
    <header
      className={cn(
        "flex shrink-0 flex-wrap items-center gap-2 border-b border-border bg-surface px-4 py-2 sideways:flex-nowrap",
        !isEditing &&
          "sideways:col-start-2 sideways:row-start-1 sideways:border-0 sideways:bg-background sideways:ps-0 sideways:pe-2 sideways:pb-0",
      )}
    >
      <div className={cn("min-w-0 flex-1 basis-44", !isEditing && "sideways:sr-only")}>
        <h1 className={ds.text.pageTitle}>{tr("Plan de salle")}</h1>
        <p className={cn(ds.text.pageSubtitle, "tabular-nums sm:truncate")}>{summary}</p>
      </div>
      <TableSearch onPick={onFind} />
      <StatusLegend />
      {toCollect > 0 && (
        <Action icon={<ReceiptText aria-hidden size={18} />} label={tr(TABLES_TO_COLLECT_TITLE)} onClick={onCollect}>
          <span className="rounded-sm bg-warning-solid px-1.5 text-varno-green-900 tabular-nums">{toCollect}</span>
        </Action>
      )}
      <Action
        icon={<History aria-hidden size={18} />}
        label={tr("Tables fermées")}
        title={tr("Historique des tables")}
        isMinor
        onClick={onHistory}
      />
      {!isEditing && <ViewModeToggle label={tr("Affichage des tables")} view={view} onChange={onView} />}
      {onEdit && (
        <Action
          icon={isEditing ? <Check aria-hidden size={18} /> : <Pencil aria-hidden size={18} />}
          label={editPlanLabel(isEditing)}
          isOn={isEditing}
          onClick={onEdit}
        />
      )}
    </header>
  );
}
