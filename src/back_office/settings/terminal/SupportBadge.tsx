import { cn, ds } from "@/ui/kit";
import { TPE_SUPPORT_LABELS, type TerminalMethod } from "./terminalMethods";

/** How well a method works. Where the server does not have it, its row says so instead. */
export function SupportBadge({ support }: Pick<TerminalMethod, "support">) {
  const { label, tone } = TPE_SUPPORT_LABELS()[support];
  return <span className={cn(ds.badge.base, ds.badge[tone])}>{label}</span>;
}
