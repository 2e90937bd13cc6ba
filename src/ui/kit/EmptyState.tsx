import type { ComponentPropsWithRef, ReactNode } from "react";
import { cn } from "./cn";

export interface EmptyStateProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  icon?: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  compact?: boolean;
}

export function EmptyState({
  icon,
  title,
  description,
  compact = false,
  className,
  children,
  ...rest
}: EmptyStateProps) {
  return (
    <div
      className={cn(
        "flex flex-col items-center justify-center px-6 text-center text-muted",
        compact ? "py-4" : "py-12",
        className,
      )}
      {...rest}
    >
      {icon && (
        <span aria-hidden className={cn("text-light", compact ? "mb-2" : "mb-3")}>
          {icon}
        </span>
      )}
      <p className={cn("font-semibold text-main", compact ? "text-xs" : "text-base")}>{title}</p>
      {description && (
        <p className={cn("mt-1 max-w-prose text-muted", compact ? "text-xs" : "text-sm")}>{description}</p>
      )}
      {children}
    </div>
  );
}
