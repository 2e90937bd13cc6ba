import { Clock } from "lucide-react";
import type { Order } from "@/core/orders/order";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { formatElapsedMinutes, minutesSince, paymentUrgency } from "./orderCardTexts";

export const ELAPSED_REDRAW_MS = 10_000;

function colourOf({ isCritical, isUrgent }: ReturnType<typeof paymentUrgency>): string {
  if (isCritical) return "text-error";
  return isUrgent ? "text-warning" : "text-muted";
}

/** How long ago the order was taken. It is all of a card that time alone changes. */
export function ElapsedBadge({ createdAt, status }: Pick<Order, "createdAt" | "status">) {
  const minutes = minutesSince(createdAt, useNow("server", ELAPSED_REDRAW_MS));
  const text = formatElapsedMinutes(minutes);
  if (!text) return null;

  return (
    <span
      className={cn(
        "inline-flex shrink-0 items-center gap-1 text-xs font-semibold tabular-nums",
        colourOf(paymentUrgency(status, minutes)),
      )}
    >
      <Clock aria-hidden size={14} />
      {text}
    </span>
  );
}
