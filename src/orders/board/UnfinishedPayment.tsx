import { useState } from "react";
import type { Order } from "@/core/orders/order";
import type { CheckoutMethod } from "@/core/payments/paymentDetails";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cardInNoBook, receivedText } from "@/payments/collect/inHand/besideCard";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { sumOf } from "@/payments/split/splitPayment";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { cn, POSButton } from "@/ui/kit";
import { useEndQuestion } from "../detail/CancelOrder";
import { PaymentPlace } from "../detail/PaymentPlace";
import { cardText, useCardQuestion } from "../detail/useCardQuestion";
import { takePayment } from "../money/takePayment";
import { useTaker } from "../money/takerOf";
import { ordersStore } from "../ordersStore";
import { onlyOnce } from "../ordersUnderWay";

export interface QuickCard {
  onRetryCard?: ((order: Order) => void) | undefined;
  isRetryingCard?: boolean;
  integratedCardReady?: boolean;
  integratedCardLabel?: string;
}

const METHODS = ["CARD", "CASH"] as const;

function gridOf(isSplit: boolean, isPaidByCard: boolean): string {
  if (isSplit) return "grid-cols-[1fr_auto]";
  return isPaidByCard ? "grid-cols-2" : "grid-flow-col auto-cols-fr";
}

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
    await action().catch(() => undefined);
    setRunning(undefined);
  };

  const take = (method: CheckoutMethod) => run("confirm", () => takePayment(order, method));
  const { can } = usePermissions();
  const { payAt, isUnderWay } = useTaker(order, isBusy);
  const { rejectOrder } = ordersStore.getState();
  const { parts, cards } = moneyInHandOf(order.id);
  const received = parts.length > 0 ? sumOf([...parts, ...cards]) : 0;
  // What this card is charged now is told by its own button.
  const card = isRetryingCard ? undefined : cardInNoBook(order);
  const { mayGoOn, dialog } = useCardQuestion(order);
  const { mayEnd, dialog: endQuestion } = useEndQuestion(order);
  const isPaidByCard = card?.isEnough === true;
  const known = [
    ...(received > 0 ? [receivedText(received)] : []),
    ...(card && !(received > 0 && card.isInHand) ? [cardText(card)] : []),
  ];

  const reject = async () => {
    const title = tr("Annuler la commande");
    const isMeant = cardInNoBook(order)
      ? mayGoOn(title)
      : mayEnd(title, tr("Annuler cette commande ? Cette action est irreversible."));

    if (await isMeant) await run("reject", () => onlyOnce(order.id, () => rejectOrder(order.id)));
  };

  const small = "h-11 min-w-0 px-2 text-sm";
  if (payAt) return <PaymentPlace payAt={payAt} onClose={() => undefined} />;
  if (isUnderWay) return <p className="text-sm font-semibold text-warning">{tr("Paiement en cours")}</p>;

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
        {known.length > 0 ? known.join(" ") : tr("Réessayer carte ou changer de moyen.")}
      </p>
      <div className={cn("mt-2 grid gap-1.5", gridOf(received > 0, isPaidByCard))}>
        {isPaidByCard && (
          <POSButton
            variant="secondary"
            disabled={isBusy || isDueUnknown}
            onClick={() => void take("COUNTER")}
            className={cn(small, "col-span-2")}
          >
            {tr("Paiement comptoir")}
          </POSButton>
        )}
        {/* "Carte" and "Espèces" ask for the whole order: what is left of it is paid in its panel. */}
        {received > 0 && (
          <POSButton variant="secondary" disabled={isBusy} onClick={onOpen} className={small}>
            {tr("Paiement séparé")}
          </POSButton>
        )}
        {/* A card that has paid is only booked by it, or asked for what the order costs more by now. */}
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
        {received === 0 && !card && offered.includes("CASH") && (
          <POSButton
            variant="secondary"
            disabled={isBusy || isDueUnknown}
            onClick={() => void take("CASH")}
            className={small}
          >
            {tr("Espèces")}
          </POSButton>
        )}
        {can("cancel_order") && (
          <POSButton
            variant="secondary"
            disabled={isBusy}
            onClick={() => void reject()}
            className={cn(small, "text-error")}
          >
            {running === "reject" ? "..." : tr("Annuler")}
          </POSButton>
        )}
      </div>
      {dialog}
      {endQuestion}
    </div>
  );
}
