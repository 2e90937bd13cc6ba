import { ArrowDown } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";

/** Floats over the cart while its total is out of sight. */
export function JumpToTotalButton({ onClick, className }: { onClick: () => void; className?: string | undefined }) {
  return (
    <button
      type="button"
      aria-label={tr("Aller au total")}
      onClick={onClick}
      className={cn("focus-halo absolute inset-x-0 bottom-3 mx-auto flex h-11 w-fit items-center gap-1.5 rounded-full bg-primary px-4 font-semibold text-surface shadow-float motion-safe:animate-[bounce_0.6s_3]", className)}
    >
      <ArrowDown aria-hidden size={16} />
      {tr("Total")}
    </button>
  );
}
