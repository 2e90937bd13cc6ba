import { LoaderCircle } from "lucide-react";
import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import type { RunningDownload } from "./useDownload";

/** Says that a long file is on its way, and lets whoever waits for it call it off. */
export const DownloadStatus = ({ download: { isLong, stop } }: { download: RunningDownload }) =>
  isLong && (
    <span className="inline-flex items-center gap-2 text-sm text-muted">
      <span role="status" className="inline-flex items-center gap-2">
        <LoaderCircle aria-hidden size={18} className="animate-spin motion-reduce:animate-none" />
        {tr("Export en cours...")}
      </span>
      <POSButton variant="secondary" size="sm" onClick={stop}>
        {tr("Annuler l'export")}
      </POSButton>
    </span>
  );
