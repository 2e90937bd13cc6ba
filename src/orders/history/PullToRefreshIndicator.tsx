import { ArrowDown, LoaderCircle } from "lucide-react";
import { cn } from "@/ui/kit";
import { PULL_THRESHOLD } from "./usePullToRefresh";

const MIN_SHOWN = 4;

export function PullToRefreshIndicator({ distance, isRefreshing }: { distance: number; isRefreshing: boolean }) {
  if (distance <= MIN_SHOWN && !isRefreshing) return null;
  const ratio = Math.min(1, distance / PULL_THRESHOLD);

  return (
    <div aria-hidden className="flex items-center justify-center overflow-hidden" style={{ height: distance }}>
      {isRefreshing ? (
        <LoaderCircle size={24} className="animate-spin text-action-text" />
      ) : (
        <ArrowDown
          size={24}
          className={cn(ratio === 1 ? "text-action-text" : "text-muted")}
          style={{ rotate: `${180 * ratio}deg` }}
        />
      )}
    </div>
  );
}
