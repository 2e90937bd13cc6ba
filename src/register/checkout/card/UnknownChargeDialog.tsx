import { CircleHelp } from "lucide-react";
import { formatMoney, tr } from "@/i18n";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { checkUnknownCharge, setAsideUnknownCharge } from "./chargeCard";
import type { UnknownCharge } from "../checkoutStore";

/** The terminal has not said whether the card was charged. The till keeps asking; nobody may charge it again meanwhile. */
export function UnknownChargeDialog({ charge: { orderNumber, amount, isChecking } }: { charge: UnknownCharge }) {
  const trap = useFocusTrap();
  return (
    <DialogLayer className={ds.overlay}>
      <div ref={trap} role="alertdialog" aria-modal="true" aria-labelledby="unknown-charge" aria-describedby="unknown-charge-text" className={cn(ds.modal, "mx-4 max-h-full w-full max-w-md overflow-y-auto p-6")}>
        <div className="flex items-center gap-3">
          <CircleHelp aria-hidden size={28} className="shrink-0 text-warning" />
          <h2 id="unknown-charge" className={ds.text.dialogTitle}>
            {tr("Résultat du paiement carte inconnu")}
          </h2>
        </div>
        <div id="unknown-charge-text" className="mt-4 space-y-2 text-sm">
          <p>{tr("Commande #{{p0}} : la carte a peut-être été débitée de {{p1}}. Ne la relancez pas.", { p0: orderNumber, p1: formatMoney(amount) })}</p>
          <p className="text-muted">{tr("La caisse interroge le terminal et termine la vente dès qu'il répond. Vous pouvez aussi laisser la commande en attente de paiement et servir le client suivant.")}</p>
        </div>
        {/* The harmless button comes first for the keyboard: a scanner may press it. */}
        <div className="mt-6 flex flex-row-reverse flex-wrap gap-2">
          <POSButton variant="action" aria-disabled={isChecking} onClick={checkUnknownCharge} className="flex-1 px-3">
            {isChecking ? tr("Verification...") : tr("Vérifier maintenant")}
          </POSButton>
          <POSButton variant="secondary" onClick={setAsideUnknownCharge} className="flex-1 px-3">
            {tr("Laisser en attente")}
          </POSButton>
        </div>
      </div>
    </DialogLayer>
  );
}
