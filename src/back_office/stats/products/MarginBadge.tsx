import { Info } from "lucide-react";
import { formatAmount, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export function MarginBadge({ hasMargin, margin }: { hasMargin: boolean; margin: number | null }) {
  if (!hasMargin || margin === null) {
    return (
      <span className={cn(ds.badge.base, ds.badge.neutral, "whitespace-nowrap font-medium")}>
        <Info aria-hidden size={13} />
        {tr("Cout non renseigne")}
      </span>
    );
  }

  return (
    <span className={cn("font-semibold whitespace-nowrap", margin < 0 ? "text-error" : "text-success")}>
      {margin < 0 ? "" : "+"}
      {formatAmount(margin)}
    </span>
  );
}
