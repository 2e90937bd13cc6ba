import { RefreshCw, TriangleAlert } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "./cn";
import { POSButton } from "./POSButton";

export interface ErrorRetryProps {
  message?: string;
  onRetry: () => void;
  isRetrying?: boolean;
}

export function ErrorRetry({ message, onRetry, isRetrying = false }: ErrorRetryProps) {
  return (
    <div
      role="alert"
      className="mx-auto flex w-full max-w-sm flex-col items-center gap-4 rounded-lg border border-warning-solid/40 bg-warning-solid/15 p-6 text-center"
    >
      <span
        aria-hidden
        className="flex size-12 items-center justify-center rounded-full bg-warning-solid/20 text-warning"
      >
        <TriangleAlert size={24} />
      </span>
      <p className="font-semibold text-main">{message ?? tr("Erreur de chargement")}</p>
      <POSButton variant="action" disabled={isRetrying} onClick={onRetry}>
        <RefreshCw aria-hidden size={16} className={cn(isRetrying && "animate-spin")} />
        {isRetrying ? tr("Chargement...") : tr("Reessayer")}
      </POSButton>
    </div>
  );
}
