import type { PricedMenu } from "@/back_office/shared/prices/usePriceDrafts";
import { tr, trPlural } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { articleCount } from "./TreeCategoryCard";

interface DeleteCategoryDialogProps {
  category: string;
  productCount: number;
  /** The articles of each of its subcategories, which are not among `productCount`. */
  subcategoryProducts: readonly number[];
  /** The one whose list was shown: whoever looks at it may mean to take the category out of that menu alone. */
  menu: PricedMenu;
  /** The category that the products would move to. */
  destination: string | undefined;
  isBusy: boolean;
  onKeepItems: () => void;
  onDeleteAll: () => void;
  onClose: () => void;
}

const answer = "focus-halo w-full rounded-md border px-4 py-3 text-start disabled:opacity-50";

/** A category goes; its products may stay. */
export function DeleteCategoryDialog({
  category,
  productCount,
  subcategoryProducts,
  menu,
  destination,
  isBusy,
  onKeepItems,
  onDeleteAll,
  onClose,
}: DeleteCategoryDialogProps) {
  const within = subcategoryProducts.reduce((sum, count) => sum + count, 0);

  return (
    <ModalShell
      title={tr("Supprimer la categorie")}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" disabled={isBusy} onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
        </div>
      }
    >
      <p className="font-semibold">
        {category} · {articleCount(productCount)}
        {subcategoryProducts.length > 0 &&
          ` · ${trPlural(subcategoryProducts.length, "{{n}} sous-catégorie", "{{n}} sous-catégories")} (${articleCount(within)})`}
      </p>
      {menu && (
        <p className="mt-1 text-[15px] text-error">
          {tr("Elle sera supprimée de tout le restaurant, et pas seulement du menu « {{p0}} ».", { p0: menu.name })}
        </p>
      )}
      <p className="mt-1 mb-4 text-[15px] text-muted">{tr("Que faire des articles de cette categorie ?")}</p>
      <div className="flex flex-col gap-2">
        <button
          type="button"
          disabled={destination === undefined || isBusy}
          onClick={onKeepItems}
          className={cn(answer, "border-border can-hover:bg-surface-2")}
        >
          <span className="block font-semibold">{tr("Conserver les articles")}</span>
          <span className="block text-sm text-muted">
            {destination === undefined
              ? tr("Indisponible : aucune autre categorie ou disponible")
              : tr("Les articles seront deplaces vers « {{p0}} »", { p0: destination })}
          </span>
        </button>
        <button
          type="button"
          disabled={isBusy}
          onClick={onDeleteAll}
          className={cn(answer, "border-error/40 can-hover:bg-error/10")}
        >
          <span className="block font-semibold text-error">{tr("Tout supprimer")}</span>
          <span className="block text-sm text-muted">{tr("La categorie et tous ses articles seront supprimes")}</span>
        </button>
      </div>
    </ModalShell>
  );
}
