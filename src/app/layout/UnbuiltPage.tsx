import { Construction } from "lucide-react";
import { tr } from "@/i18n";
import { EmptyState } from "@/ui/kit";

/** An address that the till knows and has no screen for yet. */
export function UnbuiltPage() {
  return (
    <EmptyState
      className="min-h-0 flex-1"
      icon={<Construction size={36} />}
      title={tr("Cet écran n'est pas encore disponible")}
      description={tr("Il arrivera avec une prochaine version de la caisse.")}
    />
  );
}
