import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { isCancellable } from "./orderCapabilities";
import { isPartialSelection, selectionAmount } from "./orderMoney";

interface GivingBackProps {
  order: Order;
  selected: ReadonlySet<string>;
  onCancel: (() => void) | undefined;
  onRefund: ((itemIds?: string[]) => void) | undefined;
}

/** Takes an order back, before or after it was paid. Both are asked about first. */
export function GivingBack({ order, selected, onCancel, onRefund }: GivingBackProps) {
  const { confirm, dialog } = useConfirm();
  const amount = formatMoney(selectionAmount(order, selected));
  const isPartial = isPartialSelection(selected, order.items.length);

  const cancel = async () => {
    if (await confirm(tr("Annuler la commande"), tr("Annuler cette commande ? Cette action est irreversible."), "danger")) onCancel?.();
  };
  const refund = async () => {
    const question = isPartial
      ? tr("Rembourser {{p0}} article{{p1}} ({{p2}}) ?", { p0: selected.size, p1: selected.size > 1 ? "s" : "", p2: amount })
      : tr("Rembourser la totalite de cette commande ?");
    if (await confirm(tr("Rembourser"), question, "warning")) onRefund?.(selected.size > 0 ? [...selected] : undefined);
  };
  return (
    <>
      {onCancel && isCancellable(order) && (
        <POSButton variant="secondary" onClick={() => void cancel()} className="shrink-0 text-error">
          {tr("Annuler la commande")}
        </POSButton>
      )}
      {onRefund && (
        <POSButton variant="secondary" onClick={() => void refund()} className="shrink-0">
          {isPartial ? tr("Rembourser la selection ({{p0}})", { p0: amount }) : tr("Rembourser la commande")}
        </POSButton>
      )}
      {dialog}
    </>
  );
}
