import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";
import { ds } from "./tokens";

const SIZES = {
  sm: "h-11 gap-2 px-3 text-sm",
  md: "h-12 px-5 text-base",
  lg: "h-14 px-6 text-base",
  xl: "h-16 px-8 text-lg",
} as const;

export type POSButtonVariant = "action" | "primary" | "secondary" | "danger" | "success" | "warning" | "info" | "ghost";

export interface POSButtonProps extends ComponentPropsWithRef<"button"> {
  variant?: POSButtonVariant;
  size?: keyof typeof SIZES;
}

export function POSButton({ variant = "primary", size = "md", type = "button", className, ...rest }: POSButtonProps) {
  return (
    <button
      type={type}
      className={cn(ds.button.base, ds.focusRing, "gap-2.5", ds.button[variant], SIZES[size], className)}
      {...rest}
    />
  );
}
