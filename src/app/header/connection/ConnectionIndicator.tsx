import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { tr } from "@/i18n";
import { useNow } from "@/ui/date/useNow";
import { chipTones, headerChip, noWords } from "../headerStyles";
import { formatDuration } from "./formatDuration";

/** Whether the server answers, and since when it does not. */
export function ConnectionIndicator() {
  const isReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const offlineSince = useStore(ConnectionStore, (state) => state.offlineSince);
  const now = useNow("server", 1000, !isReachable).getTime();

  if (isReachable) {
    return (
      <span role="status" title={tr("Connecté")} className={`${headerChip} ${chipTones.quiet} max-xl:px-2`}>
        <span aria-hidden className="size-2 rounded-full bg-success-solid" />
        <span className="max-xl:sr-only">{tr("Connecté")}</span>
      </span>
    );
  }

  return (
    <span className={`${headerChip} ${chipTones.alarm} max-sm:px-1.5`}>
      <span aria-hidden className="size-2 rounded-full bg-error-solid max-sm:group-data-[tight~=words]/header:hidden" />
      {/* The seconds that follow would be read out one by one. */}
      <span role="status" className={`max-sm:sr-only ${noWords}`}>
        {tr("Hors ligne")}
      </span>
      {/* On a phone in two lines: the cash buttons beside it need the room. */}
      <span className="tabular-nums max-sm:max-w-11 max-sm:whitespace-normal max-sm:text-center max-sm:text-xs max-sm:leading-3.5">
        {formatDuration(offlineSince === null ? 0 : now - offlineSince)}
      </span>
    </span>
  );
}
