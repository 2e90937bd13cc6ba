import type { LucideIcon } from "lucide-react";
import { type ComponentPropsWithRef, memo, type ReactNode } from "react";
import { cn, ds } from "@/ui/kit";

export interface QuickActionProps extends ComponentPropsWithRef<"button"> {
  title: string;
  icon: LucideIcon;
  isOn?: boolean;
  label: ReactNode;
}

/** Made once: every tap on a product draws the tiles again. */
const ActionIcon = memo(({ of: Icon }: { of: LucideIcon }) => <Icon size={18} />);

/** One of the tiles under the lines: what concerns the whole order. */
export function QuickAction({ icon, isOn = false, label, ...rest }: QuickActionProps) {
  return (
    <button
      type="button"
      aria-pressed={isOn}
      className={cn(
        ds.focusRing,
        "flex h-14 min-w-0 flex-1 basis-0 flex-col items-center justify-center gap-0.5 rounded-md border px-0.5 text-xs leading-tight font-semibold transition-colors disabled:opacity-40",
        isOn
          ? "border-action-text bg-action/10 text-action-text"
          : "border-border bg-surface text-main can-hover:bg-surface-2",
      )}
      {...rest}
    >
      <span aria-hidden className="shrink-0">
        <ActionIcon of={icon} />
      </span>
      {/* A name may be any length; the till's own words are short enough for two lines. */}
      <span className={cn("max-w-full text-center", isOn && "truncate")}>{label}</span>
    </button>
  );
}
