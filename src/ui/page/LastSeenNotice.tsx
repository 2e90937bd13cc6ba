import { RefreshCw } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent } from "react";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { tr } from "@/i18n";
import { POSButton } from "../kit/POSButton";

interface LastSeenNoticeProps {
  /** What the list below still has, and what it may lack. */
  children: ReactNode;
  isLoading: boolean;
  onRetry: () => void;
}

/**
 * Stands over what was read before the server stopped answering: nobody may take it for all there is. It reads again by
 * itself once the server is back, or it would go on saying that it is away.
 */
export function LastSeenNotice({ children, isLoading, onRetry }: LastSeenNoticeProps) {
  const retry = useEffectEvent(onRetry);
  useEffect(() => ConnectionStore.subscribe((now, before) => now.retryTick !== before.retryTick && retry()), []);

  return (
    <div
      role="alert"
      className="flex flex-wrap items-center justify-between gap-2 rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning"
    >
      <span className="min-w-0 flex-1 basis-56">{children}</span>
      <POSButton variant="secondary" disabled={isLoading} onClick={onRetry}>
        <RefreshCw aria-hidden size={16} />
        {tr("Reessayer")}
      </POSButton>
    </div>
  );
}
