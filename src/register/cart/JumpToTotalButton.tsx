import { ArrowDown } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";

/**
 * Floats over the cart while its total is out of sight. What lies under it fades away: half a button there would be
 * pressed by mistake.
 */
export function JumpToTotalButton({ onClick, className }: { onClick: () => void; className?: string | undefined }) {
  return (
    // In the scrolling column itself, so that a finger that begins here still scrolls it.
    <div data-taps="look" className={cn("sticky bottom-0 h-0 shrink-0", className)}>
      <div className="absolute inset-x-0 bottom-0 bg-linear-to-t from-surface from-75% to-transparent pt-5 pb-3">
        <button
          type="button"
          aria-label={tr("Aller au total")}
          onClick={onClick}
          className="focus-halo mx-auto flex h-11 w-fit items-center gap-1.5 rounded-full bg-primary px-4 font-semibold text-surface shadow-float motion-safe:animate-[bounce_0.6s_3]"
        >
          <ArrowDown aria-hidden size={16} />
          {tr("Total")}
        </button>
      </div>
    </div>
  );
}
