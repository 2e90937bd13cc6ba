import { Banknote, CreditCard, Store } from "lucide-react";
import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { balanceElsewhere } from "@/core/orders/keptBalances";
import type { OrderAdjustment } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatAmount, formatMoney, tr } from "@/i18n";
import { cardInNoBook } from "@/payments/collect/inHand/besideCard";
import { isKnownToPeopleOnly, openChargeOf } from "@/payments/collect/openCollections";
import { CreditNoteCode } from "@/payments/customer/CreditNoteCode";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { isIntegratedCardReady, refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { DialogBody, DialogFrame, DialogHeader, useConfirm } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { MessagesAbout } from "@/ui/toasts";
import { type BalanceMethod, collectBalance } from "../../money/collectBalance";
import { cardText, useCardQuestion } from "../useCardQuestion";

const METHODS = [
  { method: "CASH", icon: Banknote, label: () => tr("Espèces") },
  { method: "CARD", icon: CreditCard, label: () => tr("Carte") },
  { method: "COUNTER", icon: Store, label: () => tr("Comptoir"), note: () => tr("TPE externe") },
] as const;

interface SettleAdjustmentProps {
  adjustment: OrderAdjustment;
  /** The balance is collected, the credit note is noted, or whoever is there leaves it for later. */
  onSettled: () => void;
}

/** What a change of a paid order left between the restaurant and its customer. */
export function SettleAdjustment({
  adjustment: { order, delta, deltaKind, creditNoteCode },
  onSettled,
}: SettleAdjustmentProps) {
  const { confirm, dialog } = useConfirm();
  const { mayGoOn, dialog: cardQuestion } = useCardQuestion(order);
  const [isCollecting, setCollecting] = useState(false);
  const offered = useOfferedMethods(METHODS.map(({ method }) => method));
  const charge = openChargeOf(order.id);
  // What the server can say of a card, the till asks by itself before it takes anything.
  const card = charge && !isCollecting && isKnownToPeopleOnly(charge) ? cardInNoBook(order) : undefined;
  const isOffered = (method: BalanceMethod) => offered.includes(method) || (method === "COUNTER" && card !== undefined);

  const collect = async (method: BalanceMethod) => {
    if (delta <= 0 || isCollecting || trainingGuard()) return;
    setCollecting(true);

    try {
      // The card finds its own charge again, and the counter is where that is booked.
      if (method === "CASH" && card && !(await mayGoOn(tr("Encaisser autrement")))) return;
      if (method === "CARD" && !isIntegratedCardReady(await refreshTpeStatus()))
        toast(tr("TPE non disponible — choisir un autre moyen de paiement"), "error");
      else if (await collectBalance(order, method, delta)) onSettled();
    } catch (error) {
      toast(apiErrorMessage(error, tr("Erreur encaissement du solde")), "error");
    } finally {
      setCollecting(false);
    }
  };

  const leaveText = tr("Encaisser plus tard");

  const leave = async () => {
    const question = tr(
      "La commande est déjà modifiée et {{p0}} restent dus. Vous pourrez encaisser ce solde en rouvrant la commande sur cette caisse.",
      { p0: formatAmount(delta) },
    );

    if (await confirm(tr("Encaisser plus tard ?"), question, "warning", { confirm: leaveText })) onSettled();
  };

  const outcome = () => {
    if (deltaKind === "CREDIT_NOTE_ISSUED") {
      return (
        <>
          <p>
            {tr("Commande modifiee. Un avoir de")}{" "}
            <strong className="tabular-nums">{formatAmount(Math.abs(delta))}</strong> {tr("a ete genere :")}
          </p>
          <CreditNoteCode code={creditNoteCode} onClose={onSettled} />
        </>
      );
    }

    if (delta <= 0 && !isCollecting) {
      const there = balanceElsewhere(order);

      return (
        <>
          <p role="status">
            {there > 0
              ? tr(
                  "Commande modifiée entre-temps sur une autre caisse, qui demande maintenant tout le solde : {{p0}}.",
                  {
                    p0: formatMoney(there),
                  },
                )
              : tr("Commande modifiée. Son solde n'est plus dû.")}
          </p>
          <POSButton variant="action" onClick={onSettled}>
            {tr("Fermer")}
          </POSButton>
        </>
      );
    }

    return (
      <>
        <p>
          {tr("Commande modifiee. Solde du :")}{" "}
          <strong className="font-display text-2xl tabular-nums">{formatAmount(delta)}</strong>
        </p>
        {card && <p className="text-sm text-warning">{cardText(card)}</p>}
        <div className="grid grid-cols-3 gap-2">
          {METHODS.filter(({ method }) => isOffered(method)).map(({ method, icon: Icon, label, ...way }) => (
            <POSButton
              key={method}
              variant="secondary"
              disabled={isCollecting}
              onClick={() => openDrawerFirst(() => void collect(method))}
              className="h-16 flex-col gap-1! px-2 text-sm"
            >
              <Icon aria-hidden size={20} />
              <span className="leading-none">
                {label()}
                {"note" in way && <span className="block pt-0.5 text-xs font-medium text-muted">{way.note()}</span>}
              </span>
            </POSButton>
          ))}
        </div>
        <p aria-live="polite" className="min-h-5 text-sm text-muted">
          {isCollecting && tr("Encaissement en cours...")}
        </p>
        <POSButton variant="ghost" disabled={isCollecting} onClick={() => void leave()}>
          {leaveText}
        </POSButton>
      </>
    );
  };

  return (
    <DialogFrame label={tr("Regler l'ajustement")} maxWidth="max-w-md">
      <DialogHeader>{tr("Modifier commande #{{p0}}", { p0: getDisplayOrderNumber(order) })}</DialogHeader>
      <MessagesAbout ids={[order.id]} />
      <DialogBody className="flex flex-col gap-4">{outcome()}</DialogBody>
      {dialog}
      {cardQuestion}
    </DialogFrame>
  );
}
