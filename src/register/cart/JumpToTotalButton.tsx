import { ArrowDown } from "lucide-react";
import { tr } from "@/i18n";

interface JumpToTotalButtonProps {
  label: string;
  onClick: () => void;
}

/**
 * Stands in the total's own row, where it covers no line, and leads to what lies below the view: what the total is made
 * of, and what concerns the whole order.
 */
export const JumpToTotalButton = ({ label, onClick }: JumpToTotalButtonProps) => (
  <button
    type="button"
    data-taps="look"
    aria-label={tr("Aller au total")}
    onClick={onClick}
    className="touch-target focus-halo relative flex h-9 min-w-0 items-center gap-1.5 rounded-full border border-border bg-surface px-2 font-semibold text-main motion-safe:animate-[bounce_0.6s_3]"
  >
    <ArrowDown aria-hidden size={16} className="shrink-0" />
    <span className="truncate">{label}</span>
  </button>
);
