import { SearchX } from "lucide-react";
import { tr } from "@/i18n";
import { EmptyState, POSButton } from "@/ui/kit";

export const NoSearchResults = ({ searchTerm, onClearSearch }: { searchTerm: string; onClearSearch: () => void }) => (
  <EmptyState
    icon={<SearchX size={32} />}
    title={tr("Aucun resultat")}
    description={`${tr('Aucun article ne correspond a votre recherche "')}${searchTerm}"`}
  >
    <POSButton variant="secondary" size="sm" onClick={onClearSearch} className="mt-4 px-4">
      {tr("Effacer la recherche")}
    </POSButton>
  </EmptyState>
);
