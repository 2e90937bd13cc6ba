import { useCallback } from "react";
import type { Order } from "@/core/orders/order";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { type SplitNotes, sumOf } from "@/payments/split/splitPayment";
import { worthOf } from "@/pricing/vat";
import { splitPaymentDialog } from "@/register/lazyParts";
import { LazyDialog } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import type { CardRetry } from "./PaymentChoices";

interface ReceivedPartsProps {
  parts: readonly PaymentLine[];
  isPaying: boolean;
  onOpen: () => void;
}

/**
 * Some guests have paid their part, and the card of another one was refused. Any single way to pay would ask for the
 * whole order once more.
 */
export const ReceivedParts = ({ parts, isPaying, onOpen }: ReceivedPartsProps) => (
  <section className="flex flex-col gap-3 rounded-md bg-warning-solid/15 p-3">
    <p className="text-sm font-semibold text-warning">
      {tr("{{p0}} déjà reçus pour cette commande : comptez-les dans le nouveau paiement.", {
        p0: formatMoney(sumOf(parts)),
      })}
    </p>
    <POSButton variant="action" disabled={isPaying} onClick={onOpen}>
      {tr("Paiement séparé")}
    </POSButton>
  </section>
);

interface SplitRestProps extends Pick<CardRetry, "onRetryCard" | "integratedCardReady" | "integratedCardLabel"> {
  order: Order;
  due: number;
  parts: readonly PaymentLine[];
  onConfirm: (payments: PaymentLine[]) => void;
  /** Hears of every change: the next guest has to fetch their money, and others want to pay meanwhile. */
  onNote: (parts: readonly PaymentLine[]) => void;
  onClose: () => void;
}

/** Goes on with the shared bill, from what was received. */
export const SplitRest = ({
  order,
  due,
  parts,
  onConfirm,
  onNote,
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
      cartItems: order.items.map((line) => ({
        cartId: line.id,
        name: line.name,
        quantity: line.quantity,
        price: worthOf(line) / line.quantity,
        ...(line.options ? { selectedOptions: line.options } : {}),
      })),
      cartTotal: due,
      integratedCardReady: onRetryCard !== undefined && integratedCardReady,
      integratedCardLabel,
      initialTab: "amount",
      notes: { payments: parts.map((part, group) => ({ ...part, group })), legs: [], selection: {} },
      isKept: true,
      onNote: useCallback(
        (notes: SplitNotes | null) => onNote(notes ? [...notes.payments, ...notes.legs] : []),
        [onNote],
      ),
      onConfirm,
    }}
  />
);
