import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";
import { fadeEnd, sidewaysLine } from "./sideways";

export function SegmentedControl({ className, ...rest }: ComponentPropsWithRef<"div">) {
  return (
    <div
      ref={fadeEnd}
      className={cn(sidewaysLine, "gap-1 rounded-md border border-border bg-surface p-1", className)}
      {...rest}
    />
  );
}

export interface SegmentButtonProps extends ComponentPropsWithRef<"button"> {
  active?: boolean;
}

export function SegmentButton({ active = false, className, ...rest }: SegmentButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={rest.role ? undefined : active}
      className={cn(
        "touch-target relative inline-flex shrink-0 items-center justify-center gap-2 whitespace-nowrap rounded-sm font-semibold transition-colors focus-visible:-outline-offset-2",
        active
          ? "bg-action text-action-foreground"
          : "text-muted can-hover:bg-background can-hover:text-main active:bg-background",
        className,
      )}
      {...rest}
    />
  );
}
