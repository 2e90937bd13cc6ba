import { X } from "lucide-react";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";

interface PostCreateSuggestionProps {
  product: AdminProduct;
  onAddOptions: () => void;
  onCreateAnother: () => void;
  onClose: () => void;
}

export function PostCreateSuggestion({ product, onAddOptions, onCreateAnother, onClose }: PostCreateSuggestionProps) {
  return (
    <section
      aria-label={tr("Article cree")}
      className="absolute end-4 bottom-[calc(var(--caisse-bottom-nav-clearance,0px)+16px)] z-20 w-80 max-w-[calc(100%-2rem)] animate-rise-in rounded-lg border border-border bg-surface p-4 shadow-float"
    >
      <div className="flex items-start justify-between gap-2">
        <h3 className={ds.text.sectionTitle}>{tr("Article cree")}</h3>
        <button
          type="button"
          aria-label={tr("Fermer")}
          title={tr("Fermer")}
          onClick={onClose}
          className={cn(ds.iconButton, "-me-2 -mt-3")}
        >
          <X aria-hidden size={18} />
        </button>
      </div>
      <p className="mb-3 text-sm text-muted">
        {tr('"{{p0}}" a ete ajoute. Voulez-vous ajouter des personnalisations ?', { p0: product.name })}
      </p>
      <div className="flex flex-wrap gap-2">
        <POSButton variant="action" size="sm" onClick={onAddOptions}>
          {tr("Ajouter des options")}
        </POSButton>
        <POSButton variant="secondary" size="sm" onClick={onCreateAnother}>
          {tr("Creer un autre article")}
        </POSButton>
      </div>
    </section>
  );
}
