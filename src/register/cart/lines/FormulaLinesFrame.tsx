import type { ReactNode } from "react";
import { formatMoney, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export interface FormulaLinesFrameProps {
  name: string;
  /** How many times the formula applies. */
  count: number;
  price: number;
  /** What the lines cost without it. */
  regular: number;
  /** All of its lines have been taken out: its place stays empty. */
  isGone: boolean;
  children: ReactNode;
}

/** The lines that one formula took, with what they cost together. */
export function FormulaLinesFrame({ name, count, price, regular, isGone, children }: FormulaLinesFrameProps) {
  return (
    <section
      aria-label={tr("Formule {{p0}}", { p0: name })}
      className={cn("mx-1 my-2 overflow-hidden rounded-lg border-2 border-action/50", isGone && "invisible")}
    >
      <header className="flex items-start gap-2 bg-action/10 px-3 py-2">
        <div className="min-w-0 flex-1">
          <span className={cn(ds.badge.base, ds.badge.action, "px-2 py-0.5")}>{tr("Formule")}</span>
          <h3 className="mt-0.5 font-semibold">{count > 1 ? `${count} × ${name}` : name}</h3>
        </div>
        <div className="shrink-0 text-end tabular-nums">
          <p className="text-lg font-bold">{formatMoney(price)}</p>
          {regular > price && <s className="text-sm text-muted">{formatMoney(regular)}</s>}
        </div>
      </header>
      {children}
    </section>
  );
}
