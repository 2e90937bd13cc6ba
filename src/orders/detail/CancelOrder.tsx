import { tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";

interface CancelOrderProps {
  /** Its payment failed: the order ends with it. */
  onReject: (() => void) | undefined;
  onCancel: (() => void) | undefined;
  /** Somebody is taking its money on this till. */
  isBeingPaid: boolean;
}

/** Ends an order that nobody paid. It is asked about first. */
export function CancelOrder({ onReject, onCancel, isBeingPaid }: CancelOrderProps) {
  const { confirm, dialog } = useConfirm();
  if (!onReject && !onCancel) return null;
  const title = onReject ? tr("Rejeter la commande") : tr("Annuler la commande");

  const end = async () => {
    const question = onReject
      ? tr("Le paiement a echoue. Rejeter cette commande ? Cette action est irreversible.")
      : tr("Annuler cette commande ? Cette action est irreversible.");

    // "Annuler" alone would keep the order.
    if (await confirm(title, question, "danger", { confirm: title, cancel: tr("Garder la commande") }))
      (onReject ?? onCancel)?.();
  };

  return (
    <>
      <POSButton variant="secondary" disabled={isBeingPaid} onClick={() => void end()} className="shrink-0 text-error">
        {title}
      </POSButton>
      {dialog}
    </>
  );
}
