import { ArrowRightLeft, CircleX, Hand, type LucideIcon, Merge, Redo2 } from "lucide-react";
import { tr } from "@/i18n";
import { FIVE_TILES } from "@/register/cart/CartPanelShell";
import { cn, ds } from "@/ui/kit";

export interface TableActionBarProps {
  onMoveItems: () => void;
  onMoveTable: () => void;
  onMerge: () => void;
  onClose: () => void;
  /** Only for a table that the waiter app holds. */
  onTakeOver?: (() => void) | undefined;
  /** Something on the table is still to be paid. */
  hasItems: boolean;
  canManageTables: boolean;
}

interface BarAction {
  label: string;
  short: string;
  Icon: LucideIcon;
  onClick: () => void;
  disabled?: boolean;
  isDanger?: boolean;
}

/** What can be done with the table as a whole. */
export function TableActionBar({
  onMoveItems,
  onMoveTable,
  onMerge,
  onClose,
  onTakeOver,
  hasItems,
  canManageTables,
}: TableActionBarProps) {
  const takeOver: BarAction[] = onTakeOver
    ? [{ label: tr("Reprendre la table"), short: tr("Reprendre"), Icon: Hand, onClick: onTakeOver }]
    : [];
  const actions: BarAction[] = [
    ...(canManageTables
      ? [
          {
            label: tr("Transférer des articles"),
            short: tr("Transférer"),
            Icon: Redo2,
            onClick: onMoveItems,
            disabled: !hasItems,
          },
          { label: tr("Changer de table"), short: tr("Changer"), Icon: ArrowRightLeft, onClick: onMoveTable },
          { label: tr("Fusionner avec une table"), short: tr("Fusionner"), Icon: Merge, onClick: onMerge },
          ...takeOver,
        ]
      : []),
    { label: tr("Fermer la table"), short: tr("Fermer"), Icon: CircleX, onClick: onClose, isDanger: true },
  ];

  return (
    <div className={cn("grid auto-cols-fr grid-flow-col", actions.length > 4 ? FIVE_TILES : "gap-1")}>
      {actions.map(({ label, short, Icon, onClick, disabled, isDanger }) => (
        <button
          key={label}
          type="button"
          aria-label={label}
          title={label}
          disabled={disabled}
          onClick={onClick}
          className={cn(
            ds.button.base,
            ds.button.ghost,
            ds.focusRing,
            "h-11 min-w-0 flex-col gap-0.5 px-0.5 text-xs",
            isDanger ? "text-error can-hover:text-error" : "text-main",
          )}
        >
          <Icon aria-hidden size={18} />
          <span className="max-w-full truncate">{short}</span>
        </button>
      ))}
    </div>
  );
}
