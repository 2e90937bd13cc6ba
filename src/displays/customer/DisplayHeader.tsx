/*
 * Draws the bar at the top of the customer's screen, with fallbacks for a missing logo or name and
 * a back button when a handler is given. The clock holds its own time, so a tick renders Clock
 * again and not the whole header.
 */
import { ArrowLeft } from "lucide-react";
import { useEffect, useState } from "react";
import { appIconUrl } from "@/core/product/product";
import { dateLocale, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface DisplayHeaderProps {
  restaurantName: string | undefined;
  logo: string | undefined;
  /** Only where the till has no other window. */
  onBack?: () => void;
}

/**
 * The clock shows hours and minutes only, so a tick every 15 seconds leaves it about that far
 * behind at most when a minute turns.
 */
const CLOCK_MS = 15_000;

function Clock() {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const ticking = setInterval(() => setNow(new Date()), CLOCK_MS);
    // Without this, the interval would go on running after the header is gone.
    return () => clearInterval(ticking);
  }, []);

  return (
    <time className="font-display text-2xl font-semibold text-muted tabular-nums">
      {now.toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit" })}
    </time>
  );
}

export const DisplayHeader = ({ restaurantName, logo, onBack }: DisplayHeaderProps) => (
  <header className="flex h-18 shrink-0 items-center gap-4 border-b border-border bg-surface px-6">
    <span
      className={cn(
        "flex h-12 max-w-40 min-w-12 shrink-0 items-center justify-center overflow-hidden rounded-md",
        !logo && "bg-white p-1",
      )}
    >
      <img src={logo ?? appIconUrl} alt="" draggable={false} className="h-full max-w-full object-contain" />
    </span>
    <p className="min-w-0 flex-1 truncate font-display text-2xl font-bold">{restaurantName ?? "VARNO"}</p>
    {onBack && (
      <button
        type="button"
        onClick={onBack}
        className={cn(ds.button.base, ds.button.secondary, "focus-halo h-12 shrink-0 px-4")}
      >
        <ArrowLeft aria-hidden className="size-5 rtl:-scale-x-100" />
        {tr("Retour caisse")}
      </button>
    )}
    <Clock />
  </header>
);
