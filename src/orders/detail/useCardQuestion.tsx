import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { type CardInNoBook, cardInNoBook } from "@/payments/collect/inHand/besideCard";
import { useConfirm } from "@/ui/dialogs";

export const cardText = ({ amount, isCertain }: CardInNoBook): string => {
  const p = { p0: formatMoney(amount) };

  return isCertain
    ? tr("La carte a payé {{p0}}.", p)
    : tr("La carte a peut-être payé {{p0}} : regardez le terminal.", p);
};

/** Whoever takes other money for an order that a card has paid, or cancels it, owes the customer that of the card. */
export function useCardQuestion(order: Order) {
  const { confirm, dialog } = useConfirm();

  const mayGoOn = async (label: string): Promise<boolean> => {
    const card = cardInNoBook(order);
    if (!card) return true;
    const question = `${cardText(card)} ${tr("Si vous continuez, cette somme est à rembourser depuis le TPE.")}`;
    return confirm(tr("Commande payée par carte ?"), question, "warning", { confirm: label, cancel: tr("Retour") });
  };

  return { mayGoOn, dialog };
}
