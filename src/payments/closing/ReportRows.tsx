import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { toNumber } from "@/core/lib/json";
import { formatAmount, tr } from "@/i18n";
import { cn } from "@/ui/kit";

interface RowProps {
  label: string;
  children: ReactNode;
  className?: string;
}

const Row = ({ label, children, className }: RowProps) => (
  <div className={cn("flex items-center justify-between gap-4 py-1.5 text-main", className)}>
    <dt>{label}</dt>
    <dd dir="ltr" className="font-semibold tabular-nums">
      {children}
    </dd>
  </div>
);

export type ReportRow = [label: string, value: unknown, look?: "bold" | "count" | "error"];

/** The figures of a report. A row whose figure the server did not give is left out. */
export const ReportRows = ({ rows, children }: { rows: readonly ReportRow[]; children?: ReactNode }) => (
  <dl className="divide-y divide-border text-sm">
    {rows
      .filter(([, value]) => value !== undefined && value !== null)
      .map(([label, value, look]) => (
        <Row
          key={label}
          label={label}
          className={cn(look === "bold" && "text-lg font-bold", look === "error" && "text-error")}
        >
          {look === "count" ? Math.round(toNumber(value)) : formatAmount(value)}
        </Row>
      ))}
    {children}
  </dl>
);

/** What the drawer held more or less than it should have. */
export function CashDifferenceRow({ value }: { value: unknown }) {
  if (value === undefined || value === null) return null;
  const difference = toNumber(value);
  const isBalanced = Math.abs(difference) < 0.01;

  return (
    <Row label={tr("Ecart de caisse")} className={cn("font-semibold", isBalanced ? "text-success" : "text-error")}>
      <span className="inline-flex items-center gap-1.5">
        {!isBalanced && <TriangleAlert aria-hidden size={16} />}
        {difference >= 0 ? "+" : ""}
        {formatAmount(difference)}
      </span>
    </Row>
  );
}
