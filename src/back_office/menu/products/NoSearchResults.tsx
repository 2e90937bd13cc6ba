import { SearchX } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds, EmptyState } from "@/ui/kit";

export const NoSearchResults = ({ searchTerm, onClearSearch }: { searchTerm: string; onClearSearch: () => void }) => (
  <EmptyState
    icon={<SearchX size={32} />}
    title={tr("Aucun resultat")}
    description={`${tr('Aucun article ne correspond a votre recherche "')}${searchTerm}"`}
  >
    <button
      type="button"
      onClick={onClearSearch}
      className={cn(ds.button.base, ds.button.secondary, ds.focusRing, "mt-4 h-11 px-4 text-sm")}
    >
      {tr("Effacer la recherche")}
    </button>
  </EmptyState>
);
