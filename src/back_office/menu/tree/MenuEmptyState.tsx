import { UtensilsCrossed } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";

interface MenuEmptyStateProps {
  onCreateCategory: () => void;
  onUseTemplate?: () => void;
  onImportCsv?: () => void;
}

const steps = () => [
  { title: tr("Creez des categories"), text: tr("Entrees, Plats, Desserts, Boissons...") },
  { title: tr("Ajoutez vos articles"), text: tr("Nom, prix, photo, description") },
  { title: tr("Configurez les options"), text: tr("Tailles, sauces, supplements depuis chaque article") },
];

/** The first steps of a restaurant that sells nothing yet. */
export function MenuEmptyState({ onCreateCategory, onUseTemplate, onImportCsv }: MenuEmptyStateProps) {
  return (
    <section className={cn(ds.card, "mx-auto w-full max-w-3xl overflow-hidden")}>
      <div className="flex flex-col items-center px-6 py-10 text-center">
        <UtensilsCrossed aria-hidden size={48} className="mb-4 text-light" />
        <h2 className={ds.text.pageTitle}>{tr("Creez votre menu")}</h2>
        <p className="mt-2 max-w-prose text-muted">
          {tr(
            "Commencez par creer une categorie (Entrees, Plats, Boissons...) puis ajoutez vos articles directement dedans.",
          )}
        </p>
        <div className="mt-6 flex flex-wrap justify-center gap-2 max-sm:w-full max-sm:flex-col">
          <POSButton variant="action" onClick={onCreateCategory}>
            {tr("Creer une categorie")}
          </POSButton>
          {onUseTemplate && (
            <POSButton variant="secondary" onClick={onUseTemplate}>
              {tr("Utiliser un template")}
            </POSButton>
          )}
          {onImportCsv && (
            <POSButton variant="secondary" onClick={onImportCsv}>
              {tr("Importer un CSV")}
            </POSButton>
          )}
        </div>
      </div>
      <div className="border-t border-border bg-surface-2 px-6 py-5">
        <h3 className={cn(ds.text.sectionTitle, "mb-3")}>{tr("Comment ca marche")}</h3>
        <ol className="grid gap-4 md:grid-cols-3">
          {steps().map(({ title, text }, index) => (
            <li key={title} className="flex gap-3">
              <span className="flex size-7 shrink-0 items-center justify-center rounded-full bg-action text-sm font-semibold text-action-foreground">
                {index + 1}
              </span>
              <span className="min-w-0">
                <span className="block text-sm font-semibold">{title}</span>
                <span className="block text-sm text-muted">{text}</span>
              </span>
            </li>
          ))}
        </ol>
      </div>
    </section>
  );
}
