import { ChevronRight, MapPin } from "lucide-react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { cn } from "@/ui/kit";
import { isDeliveryAddressSet } from "./deliveryDraft";
import { deliveryZoneStore } from "./deliveryZoneStore";

/** Where the order goes, and what that costs. */
export function DeliveryBanner({ onOpen }: { onOpen: () => void }) {
  const draft = useStore(deliveryDraftStore, (state) => state.draft);
  const status = useStore(deliveryZoneStore, (state) => state.status);
  const isSet = isDeliveryAddressSet(draft);
  const fee = draft.zoneFee > 0 ? ` · +${formatMoney(draft.zoneFee, { compact: true })}` : "";
  const text = isSet ? `${draft.address}${fee}` : tr("Adresse à renseigner");

  return (
    <button
      type="button"
      onClick={onOpen}
      className={cn(
        "focus-halo mx-3 mt-3 flex min-h-13 w-[calc(100%-24px)] items-center gap-3 rounded-md border px-3 py-1.5 text-start",
        isSet ? "border-border bg-surface" : "border-warning-solid bg-warning-solid/15",
      )}
    >
      <MapPin aria-hidden size={20} className="shrink-0 text-muted" />
      <span className="min-w-0 flex-1">
        <span className="block text-sm font-semibold">{tr("Livraison")}</span>
        <span className={cn("block truncate text-sm", isSet ? "text-muted" : "font-semibold text-warning")}>
          {text}
        </span>
        {isSet && status === "searching" && (
          <span className="block text-sm text-muted">{tr("Calcul du frais de livraison…")}</span>
        )}
        {isSet && status === "error" && (
          <span className="block text-sm font-semibold text-error">
            {tr("Le frais de livraison n'a pas pu être calculé.")}
          </span>
        )}
      </span>
      <ChevronRight aria-hidden size={18} className="shrink-0 text-muted rtl:-scale-x-100" />
    </button>
  );
}
