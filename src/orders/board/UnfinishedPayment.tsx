import { useState } from "react";
import type { Order } from "@/core/orders/order";
import { isChargedElsewhere } from "@/core/orders/orderActs";
import { usePermissions } from "@/core/permissions/usePermissions";
import { getDeviceId } from "@/core/session/device";
import { formatMoney, tr } from "@/i18n";
import { receivedPartsOf } from "@/payments/collect/receivedParts";
import { sumOf } from "@/payments/split/splitPayment";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { useNow } from "@/ui/date/useNow";
import { cn, POSButton } from "@/ui/kit";
import { ordersStore } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";
import { ELAPSED_REDRAW_MS } from "./ElapsedBadge";

export interface QuickCard {
  onRetryCard?: ((order: Order) => void) | undefined;
  isRetryingCard?: boolean;
  integratedCardReady?: boolean;
  integratedCardLabel?: string;
}

const METHODS = ["CARD", "CASH"] as const;

/** The ways out for an order whose payment did not go through. The store says what came of them. */
export function UnfinishedPayment({
  order,
  isCritical,
  isDueUnknown,
  onOpen,
  onRetryCard,
  isRetryingCard = false,
  integratedCardReady = false,
  integratedCardLabel = tr("TPE indisponible"),
}: QuickCard & { order: Order; isCritical: boolean; isDueUnknown: boolean; onOpen: () => void }) {
  const [running, setRunning] = useState<"confirm" | "reject">();
  const offered = useOfferedMethods(METHODS);
  const isBusy = running !== undefined || isRetryingCard;

  const run = async (what: "confirm" | "reject", action: () => Promise<unknown>) => {
    setRunning(what);
    await onlyOnce(order.id, action).catch(() => undefined);
    setRunning(undefined);
  };

  const { can } = usePermissions();
  // Its end comes as an event; a till that died in the middle lets the order go by itself.
  const isElsewhere = isChargedElsewhere(
    order,
    getDeviceId(),
    useNow("server", ELAPSED_REDRAW_MS, order.charging !== undefined),
  );
  const { confirmOrder, rejectOrder } = ordersStore.getState();
  const received = sumOf(receivedPartsOf(order.id));
  const small = "h-11 min-w-0 px-2 text-sm";
  if (isElsewhere) return <p className="text-sm font-semibold text-warning">{tr("Paiement en cours")}</p>;

  return (
    // A finger that slips off a button must not carry the card away.
    <div
      role="group"
      aria-label={tr("Paiement à finaliser")}
      data-no-drag
      className={cn(
        "rounded-md border p-2.5",
        isCritical ? "border-error/30 bg-error/10" : "border-warning/30 bg-warning/10",
      )}
    >
      <p className={cn("text-sm font-semibold", isCritical ? "text-error" : "text-warning")}>
        {tr("Paiement à finaliser")}
      </p>
      <p className="text-xs text-muted">
        {received > 0
          ? tr("{{p0}} déjà reçus pour cette commande : comptez-les dans le nouveau paiement.", {
              p0: formatMoney(received),
            })
          : tr("Réessayer carte ou changer de moyen.")}
      </p>
      <div className={cn("mt-2 grid grid-flow-col gap-1.5", received > 0 ? "grid-cols-[1fr_auto]" : "auto-cols-fr")}>
        {/* "Carte" and "Espèces" ask for the whole order: what is left of it is paid in its panel. */}
        {received > 0 && (
          <POSButton variant="secondary" disabled={isBusy} onClick={onOpen} className={small}>
            {tr("Paiement séparé")}
          </POSButton>
        )}
        {received === 0 && offered.includes("CARD") && (
          <POSButton
            variant="secondary"
            title={integratedCardReady ? tr("Relancer le paiement carte") : integratedCardLabel}
            disabled={!integratedCardReady || !onRetryCard || isBusy}
            onClick={() => onRetryCard?.(order)}
            className={small}
          >
            {isRetryingCard ? tr("Carte...") : tr("Carte")}
          </POSButton>
        )}
        {received === 0 && offered.includes("CASH") && (
          <POSButton
            variant="secondary"
            disabled={isBusy || isDueUnknown}
            onClick={() => void run("confirm", () => confirmOrder(order, "CASH"))}
            className={small}
          >
            {tr("Espèces")}
          </POSButton>
        )}
        {can("cancel_order") && (
          <POSButton
            variant="secondary"
            disabled={isBusy}
            onClick={() => void run("reject", () => rejectOrder(order.id))}
            className={cn(small, "text-error")}
          >
            {running === "reject" ? "..." : tr("Annuler")}
          </POSButton>
        )}
      </div>
    </div>
  );
}
