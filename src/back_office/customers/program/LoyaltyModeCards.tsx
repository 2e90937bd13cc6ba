import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyMode } from "@/customers/loyaltyService";
import { LOYALTY_MODE_CHOICES } from "@/customers/vocabulary";
import { cn } from "@/ui/kit";

export const LoyaltyModeCards = ({ mode, onChange }: { mode: LoyaltyMode; onChange: (mode: LoyaltyMode) => void }) => (
  <div role="group" aria-label={customerTranslate("Type de programme")} className="grid gap-3 sm:grid-cols-3">
    {LOYALTY_MODE_CHOICES.map(({ mode: choice, icon: Icon, title, subtitle }) => (
      <button
        key={choice}
        type="button"
        aria-pressed={choice === mode}
        onClick={() => onChange(choice)}
        className={cn(
          "focus-halo flex items-center gap-3 rounded-lg border p-4 text-start transition-colors sm:flex-col sm:items-start",
          choice === mode ? "border-action-text bg-action/12" : "border-border bg-surface can-hover:bg-surface-2",
        )}
      >
        <Icon aria-hidden size={22} className={cn("shrink-0", choice === mode ? "text-action-text" : "text-muted")} />
        <span>
          <span className="block font-semibold">{title()}</span>
          <span className="block text-sm text-muted">{subtitle()}</span>
        </span>
      </button>
    ))}
  </div>
);
