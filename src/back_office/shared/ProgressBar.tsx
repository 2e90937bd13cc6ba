import { cn } from "@/ui/kit";

export const ProgressBar = ({
  label,
  value,
  max,
  className,
}: {
  label: string;
  value: number;
  max: number;
  className?: string;
}) => (
  <div
    role="progressbar"
    aria-label={label}
    aria-valuenow={value}
    aria-valuemin={0}
    aria-valuemax={max}
    className={cn("h-2 overflow-hidden rounded-full bg-border", className)}
  >
    <div className="h-full bg-action transition-[width]" style={{ width: `${max > 0 ? (100 * value) / max : 0}%` }} />
  </div>
);
