import { CircleHelp } from "lucide-react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import {
  checkUnknownCharge,
  denyUnknownCharge,
  setAsideUnknownCharge,
  type UnknownCharge,
  unknownChargeStore,
} from "./chargeCard";

function Question({ charge: { orderNumber, amount, received, isChecking, isUpToPerson } }: { charge: UnknownCharge }) {
  return (
    <DialogFrame
      isAlert
      label={tr("Résultat du paiement carte inconnu")}
      describedBy="unknown-charge-text"
      maxWidth="max-w-md"
    >
      <DialogBody className="p-6">
        <div className="flex items-center gap-3">
          <CircleHelp aria-hidden size={28} className="shrink-0 text-warning" />
          <h2 className={ds.text.dialogTitle}>{tr("Résultat du paiement carte inconnu")}</h2>
        </div>
        <div id="unknown-charge-text" className="mt-4 space-y-2 text-sm">
          <p>
            {tr("Commande #{{p0}} : la carte a peut-être été débitée de {{p1}}. Ne la relancez pas.", {
              p0: orderNumber,
              p1: formatMoney(amount),
            })}
          </p>
          <p className="text-muted">
            {isUpToPerson
              ? tr(
                  "Regardez le terminal. S'il a accepté le paiement, laissez la commande en attente, puis encaissez-la en paiement comptoir (TPE externe). Sinon, dites-le ici : la carte pourra être relancée.",
                )
              : tr(
                  "La caisse interroge le terminal et termine la vente dès qu'il répond. Vous pouvez aussi laisser la commande en attente de paiement et servir le client suivant.",
                )}
          </p>
          {isUpToPerson && received > 0 && (
            <p className="text-muted">
              {tr(
                "{{p0}} ont déjà été reçus autrement : encaissez la commande sur cette caisse, qui les compte à part.",
                {
                  p0: formatMoney(received),
                },
              )}
            </p>
          )}
          {isUpToPerson && (
            <p className="text-muted">
              {tr("Si la commande coûte plus de {{p0}} d'ici là, prenez d'abord la différence au client.", {
                p0: formatMoney(amount + received),
              })}
            </p>
          )}
        </div>
        {/* The harmless button comes first for the keyboard: a scanner may press it. */}
        <div className="mt-6 flex flex-row-reverse flex-wrap gap-2">
          {!isUpToPerson && (
            <POSButton variant="action" aria-disabled={isChecking} onClick={checkUnknownCharge} className="flex-1 px-3">
              {isChecking ? tr("Verification...") : tr("Vérifier maintenant")}
            </POSButton>
          )}
          <POSButton variant="secondary" onClick={setAsideUnknownCharge} className="flex-1 px-3">
            {tr("Laisser en attente")}
          </POSButton>
          {isUpToPerson && (
            <POSButton variant="secondary" onClick={denyUnknownCharge} className="flex-1 px-3">
              {tr("Carte non débitée")}
            </POSButton>
          )}
        </div>
      </DialogBody>
    </DialogFrame>
  );
}

/**
 * The terminal has not said whether the card was charged. Nobody may charge it again until the server, or the person,
 * has said that it was not.
 */
export function UnknownChargeDialog() {
  const charge = useStore(unknownChargeStore, (state) => state.charge);
  return charge && <Question charge={charge} />;
}
