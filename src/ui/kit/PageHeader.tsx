import type { ComponentPropsWithRef, ReactNode } from "react";
import { cn } from "./cn";
import { ds } from "./tokens";

export interface PageHeaderProps extends Omit<ComponentPropsWithRef<"header">, "title"> {
  title: ReactNode;
  subtitle?: ReactNode;
  leading?: ReactNode;
  actions?: ReactNode;
}

export function PageHeader({ title, subtitle, leading, actions, children, className, ...rest }: PageHeaderProps) {
  return (
    <header className={cn("flex shrink-0 flex-wrap items-center gap-3", className)} {...rest}>
      {leading}
      <div className="min-w-min flex-1">
        <h1 className={ds.text.pageTitle}>{title}</h1>
        {subtitle && <p className={cn("mt-0.5", ds.text.pageSubtitle)}>{subtitle}</p>}
      </div>
      {actions && (
        <div className="flex max-w-full shrink-0 flex-wrap items-center justify-end gap-2 lg:order-last">{actions}</div>
      )}
      {children}
    </header>
  );
}
