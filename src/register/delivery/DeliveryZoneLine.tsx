import { LoaderCircle, RotateCw } from "lucide-react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { POSButton } from "@/ui/kit";
import { deliveryZoneStore } from "./deliveryZoneStore";

/** What is known of the fee for the address typed. */
export function DeliveryZoneLine() {
  const { status, zoneName, retry } = useStore(deliveryZoneStore);
  const zoneFee = useStore(deliveryDraftStore, (state) => state.draft.zoneFee);

  switch (status) {
    case "searching":
      return (
        <p className="flex items-center gap-2 text-muted">
          <LoaderCircle aria-hidden size={16} className="motion-safe:animate-spin" />
          {tr("Calcul du frais de livraison…")}
        </p>
      );
    case "matched":
      return (
        <p className="font-semibold text-success">{`${zoneName} ${tr("· frais de livraison")} ${formatMoney(zoneFee)}`}</p>
      );
    case "no-match":
      return (
        <p className="font-semibold text-warning">{tr("Cette adresse n'est couverte par aucune zone de livraison.")}</p>
      );
    case "error":
      return (
        <div className="flex items-center gap-3">
          <p className="min-w-0 flex-1 font-semibold text-error">
            {tr("Le frais de livraison n'a pas pu être calculé.")}
          </p>
          <POSButton variant="secondary" onClick={retry} className="shrink-0">
            <RotateCw aria-hidden size={18} />
            {tr("Réessayer")}
          </POSButton>
        </div>
      );
    default:
      return null;
  }
}
