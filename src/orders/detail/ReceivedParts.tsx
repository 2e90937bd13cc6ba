import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { type CardInNoBook, receivedText } from "@/payments/collect/inHand/besideCard";
import type { MoneyInHand } from "@/payments/collect/inHand/moneyInHand";
import { useSplitInHand } from "@/payments/collect/inHand/useSplitInHand";
import { paysRestOfDeposit } from "@/payments/credits/besideDeposit";
import { SPLIT_METHODS } from "@/payments/split/splitMethods";
import { sumOf } from "@/payments/split/splitPayment";
import { splitPaymentDialog } from "@/register/lazyParts";
import { LazyDialog } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import type { CardRetry } from "./PaymentChoices";
import { cardText } from "./useCardQuestion";
import { useSharedOrder } from "./useSharedOrder";

interface ReceivedPartsProps {
  money: MoneyInHand;
  card: CardInNoBook | undefined;
  isPaying: boolean;
  onOpen: () => void;
  /** The terminal shows that its card has paid all the rest. */
  onCounter: () => void;
}

/**
 * Some guests have paid their part, and the card of another one was refused, or the order costs more than it has paid.
 * Any single way to pay would ask for the whole order once more.
 */
export const ReceivedParts = ({ money, card, isPaying, onOpen, onCounter }: ReceivedPartsProps) => (
  <section className="flex flex-col gap-3 rounded-md bg-warning-solid/15 p-3">
    <p className="text-sm font-semibold text-warning">
      {receivedText(sumOf([...money.cards, ...money.parts]))}
      {card && !card.isInHand && ` ${cardText(card)}`}
    </p>
    {card?.isEnough && (
      <POSButton variant="secondary" disabled={isPaying} onClick={onCounter}>
        {tr("Paiement comptoir")}
      </POSButton>
    )}
    <POSButton variant="action" disabled={isPaying} onClick={onOpen}>
      {tr("Paiement séparé")}
    </POSButton>
  </section>
);

interface SplitRestProps extends Pick<CardRetry, "onRetryCard" | "integratedCardReady" | "integratedCardLabel"> {
  order: Order;
  due: number;
  /** Taken in advance, or at its table. */
  deposit: number;
  onConfirm: (payments: PaymentLine[]) => void;
  onClose: () => void;
}

/** Friends pay one after the other, and the server hears of it when all of them have: until then this till keeps it. */
export const SplitRest = ({
  order,
  due,
  deposit,
  onConfirm,
  onClose,
  onRetryCard,
  integratedCardReady = false,
  integratedCardLabel = tr("TPE indisponible"),
}: SplitRestProps) => (
  <LazyDialog
    component={splitPaymentDialog}
    title={tr("Paiement séparé")}
    onClose={onClose}
    props={{
      ...useSharedOrder(order),
      cartTotal: round2(due + deposit),
      paidBefore: deposit,
      tip: order.tip ?? 0,
      // Where no card can be charged, nothing is said of the terminal.
      methods: SPLIT_METHODS.filter(
        (method) => (method !== "CARD" || onRetryCard) && (deposit === 0 || paysRestOfDeposit(method)),
      ),
      integratedCardReady,
      integratedCardLabel,
      ...useSplitInHand(order.id),
      onConfirm,
    }}
  />
);
