import { useState } from "react";
import type { PayAt } from "@/core/orders/orderActs";
import { tr } from "@/i18n";
import { payPlace } from "@/tables/otherTills/payPlace";
import { POSButton } from "@/ui/kit";

/** Its guests may have paid a part already: what is open at a table is paid there, and the way leads to it. */
export function PaymentPlace({ payAt, onClose }: { payAt: PayAt; onClose: () => void }) {
  const [isOpening, setOpening] = useState(false);
  const { label, hint, open } = payPlace(payAt);

  const go = async () => {
    setOpening(true);
    const address = await open();
    setOpening(false);
    if (!address) return;

    window.location.hash = `#${address}`;
    onClose();
  };

  return (
    <section className="flex flex-col gap-3 rounded-md bg-surface-2 p-3">
      <p className="font-semibold">{hint}</p>
      <POSButton variant="action" disabled={isOpening} onClick={() => void go()}>
        {label}
      </POSButton>
    </section>
  );
}

/** Somebody pays it at this moment: until that has ended, the order stays as it is. */
export const PaymentElsewhere = ({ isHere }: { isHere: boolean }) => (
  <p role="status" className="rounded-md bg-warning-solid/15 p-3 font-semibold text-warning">
    {isHere ? tr("Paiement en cours") : tr("Paiement en cours sur une autre caisse")}
  </p>
);
