import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";

/** Without the deposit the till would ask for money that the customer has already paid. */
export const UnknownDeposit = ({ isReloading, onRetry }: { isReloading: boolean; onRetry: () => void }) => (
  <div role="alert" className="flex flex-col gap-3 rounded-md bg-warning-solid/15 p-3 text-sm text-warning">
    {tr("Acompte inconnu : la commande pourra être encaissée dès que le serveur aura répondu.")}
    <POSButton variant="secondary" disabled={isReloading} onClick={onRetry}>
      {isReloading ? tr("Chargement...") : tr("Reessayer")}
    </POSButton>
  </div>
);
