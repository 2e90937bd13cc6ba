import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { LastSeenNotice } from "@/ui/page/LastSeenNotice";

interface LastSeenOrdersProps {
  isLoading: boolean;
  onRetry: () => void;
  children?: ReactNode;
}

/** Stands over orders that come from this till's own memory: those of an older evening may be missing. */
export const LastSeenOrders = ({ isLoading, onRetry, children }: LastSeenOrdersProps) => (
  <LastSeenNotice isLoading={isLoading} onRetry={onRetry}>
    {tr("Le serveur ne répond pas : voici les dernières commandes vues sur cette caisse, pas toutes.")}
    {children}
  </LastSeenNotice>
);
