import { CloudUpload } from "lucide-react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { chipTones, headerButton, headerChip, noNotes } from "../headerStyles";

/** The sales that the server refused, sent again at a press, and those that still wait for it. */
export function SalesBacklog() {
  const refused = useStore(ConnectionStore, (state) => state.rejectedOfflineOrders);
  const waiting = useStore(ConnectionStore, (state) => state.offlineQueue.length);

  return (
    <>
      {refused.length > 0 && (
        <button
          type="button"
          title={refused
            .map(({ rejectionReason }) => rejectionReason)
            .filter(Boolean)
            .join(" / ")}
          onClick={() => ConnectionStore.getState().retryRejectedOfflineOrders()}
          className={cn(headerButton, chipTones.alarm, "px-3")}
        >
          <span aria-hidden className="size-2 rounded-full bg-error-solid" />
          {refused.length} <span className={noNotes}>{tr("vente(s) refusee(s) — renvoyer")}</span>
        </button>
      )}
      {waiting > 0 && (
        <span
          role="status"
          title={tr("{{p0}} hors-ligne", { p0: waiting })}
          className={cn(headerChip, chipTones.warning, "rounded-full")}
        >
          <CloudUpload aria-hidden size={16} className="animate-pulse" />
          <span className="tabular-nums md:hidden group-data-[tight~=notes]/header:inline">{waiting}</span>
          <span className="tabular-nums max-md:hidden group-data-[tight~=notes]/header:hidden">
            {tr("{{p0}} hors-ligne", { p0: waiting })}
          </span>
        </span>
      )}
    </>
  );
}
