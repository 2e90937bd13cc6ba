import type { ReactNode } from "react";
import { cn, ds, Panel } from "@/ui/kit";

interface LoyaltyStepCardProps {
  step: number;
  title: string;
  subtitle?: string;
  isDimmed?: boolean;
  children: ReactNode;
}

export const LoyaltyStepCard = ({ step, title, subtitle, isDimmed = false, children }: LoyaltyStepCardProps) => (
  <Panel as="section" padding="lg" className={cn("flex flex-col gap-4 transition-opacity", isDimmed && "dimmed")}>
    <div className="flex items-start gap-3">
      <span
        aria-hidden
        className="flex size-7 shrink-0 items-center justify-center rounded-full bg-action/12 text-sm font-bold text-action-text"
      >
        {step}
      </span>
      <div>
        <h3 className={ds.text.dialogTitle}>{title}</h3>
        {subtitle && <p className="text-sm text-muted">{subtitle}</p>}
      </div>
    </div>
    {children}
  </Panel>
);
