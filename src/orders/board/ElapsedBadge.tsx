import { Clock } from "lucide-react";
import type { Order } from "@/core/orders/order";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { formatElapsedMinutes, minutesSince, paymentUrgency } from "./orderCardTexts";

export const ELAPSED_REDRAW_MS = 10_000;

/** How long ago the order was taken. It is all of a card that time alone changes. */
export function ElapsedBadge({ createdAt, status }: Pick<Order, "createdAt" | "status">) {
  const minutes = minutesSince(createdAt, useNow("server", ELAPSED_REDRAW_MS));
  const text = formatElapsedMinutes(minutes);
  const { isUrgent, isCritical } = paymentUrgency(status, minutes);
  if (!text) return null;
  return (
    <span className={cn("inline-flex shrink-0 items-center gap-1 text-xs font-semibold tabular-nums", isCritical ? "text-error" : isUrgent ? "text-warning" : "text-muted")}>
      <Clock aria-hidden size={14} />
      {text}
    </span>
  );
}
