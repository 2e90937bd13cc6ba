import { Merge } from "lucide-react";
import { useState } from "react";
import { formatMoney, tr } from "@/i18n";
import { payPlace } from "@/tables/otherTills/payPlace";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";
import { POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";

/**
 * Two waiters have opened the same table, each at a till of their own: the guests would leave without paying what
 * stands on the other bill.
 */
export function OtherTillBanner({ tableId }: { tableId: string }) {
  const other = useOtherTills().get(tableId);
  const isShown = useIsShown();
  const [isBusy, setBusy] = useState(false);
  if (!other) return null;

  const bringHere = async () => {
    setBusy(true);
    await payPlace(other).open();
    if (isShown.current) setBusy(false);
  };

  return (
    <div
      role="alert"
      className="flex items-center justify-between gap-3 rounded-md bg-warning-solid/15 py-1 ps-3 pe-1 text-warning"
    >
      <span className="min-w-0 text-sm font-semibold">
        {tr("Aussi ouverte sur {{p0}}\u00a0: {{p1}}", {
          p0: other.deviceName || tr("l’autre caisse"),
          p1: formatMoney(other.left),
        })}
      </span>
      <POSButton
        variant="ghost"
        size="sm"
        disabled={isBusy}
        onClick={() => void bringHere()}
        className="shrink-0 text-warning"
      >
        <Merge aria-hidden size={16} />
        {tr("Réunir ici")}
      </POSButton>
    </div>
  );
}
