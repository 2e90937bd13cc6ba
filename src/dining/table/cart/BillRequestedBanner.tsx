import { RotateCcw } from "lucide-react";
import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";

export interface BillRequestedBannerProps {
  onReopen: () => void;
  busy: boolean;
}

/** The table is waiting to pay; it can go on ordering all the same. */
export const BillRequestedBanner = ({ onReopen, busy }: BillRequestedBannerProps) => (
  <div className="flex items-center justify-between gap-3 rounded-md bg-warning-solid/15 py-1 ps-3 pe-1 text-warning">
    <span className="font-semibold">{tr("Addition demandée")}</span>
    <POSButton variant="ghost" size="sm" disabled={busy} onClick={onReopen} className="text-warning">
      <RotateCcw aria-hidden size={16} />
      {tr("Rouvrir")}
    </POSButton>
  </div>
);
