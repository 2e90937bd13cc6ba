import { memo, type ReactNode } from "react";
import { cn } from "@/ui/kit";

/** A step on the way from the lines to the amount due. */
export const TotalRow = memo(function TotalRow({
  label,
  amount,
  isSaving = false,
}: {
  label: ReactNode;
  amount: string;
  isSaving?: boolean;
}) {
  return (
    <div className={cn("flex items-baseline justify-between gap-3 text-sm", isSaving ? "text-success" : "text-muted")}>
      <span className="min-w-0">{label}</span>
      <span className="shrink-0 font-semibold tabular-nums">{amount}</span>
    </div>
  );
});
