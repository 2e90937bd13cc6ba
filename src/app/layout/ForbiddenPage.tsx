import { Lock } from "lucide-react";
import { useNavigate } from "react-router";
import { tr } from "@/i18n";
import { EmptyState, POSButton } from "@/ui/kit";

/** For whoever follows a link to a page that their rights do not open. */
export function ForbiddenPage() {
  const navigate = useNavigate();

  return (
    <EmptyState
      className="min-h-0 flex-1"
      icon={<Lock size={36} />}
      title={tr("Vous n'avez pas accès à cette page")}
      description={tr("Un responsable peut vous en donner le droit dans Équipes.")}
    >
      {/* Not every page has the navigation bar. */}
      <POSButton className="mt-4" onClick={() => void navigate("/manual")}>
        {tr("Retour à la caisse")}
      </POSButton>
    </EmptyState>
  );
}
