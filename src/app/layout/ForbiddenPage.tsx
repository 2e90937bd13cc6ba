import { Lock } from "lucide-react";
import { tr } from "@/i18n";
import { EmptyState } from "@/ui/kit";

/** For whoever follows a link to a page that their rights do not open. */
export function ForbiddenPage() {
  return (
    <EmptyState
      className="min-h-0 flex-1"
      icon={<Lock size={36} />}
      title={tr("Vous n'avez pas accès à cette page")}
      description={tr("Un responsable peut vous en donner le droit dans Équipes.")}
    />
  );
}
