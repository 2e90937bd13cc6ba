import type { LucideIcon } from "lucide-react";
import { cn } from "./cn";
import { POSButton, type POSButtonProps } from "./POSButton";

export interface HeadButtonProps extends POSButtonProps {
  icon: LucideIcon;
}

/** What is done from the head of a list, beside its search: on a phone the sign alone has room there. */
export const HeadButton = ({ icon: Icon, children, className, ...rest }: HeadButtonProps) => (
  <POSButton size="sm" className={cn("min-w-11 shrink-0", className)} {...rest}>
    <Icon aria-hidden size={18} />
    <span className="max-sm:sr-only">{children}</span>
  </POSButton>
);
